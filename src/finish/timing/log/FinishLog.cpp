#include "finish/timing/log/FinishLog.h"

#include "data/rules/LegResult.h"
#include "data/rules/RaceDay.h"
#include "data/rules/Strecken.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "finish/protocol/HandoverDoubt.h"
#include "framework/basics/MomentText.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/Guard.h"
#include "framework/tabledb/DBTables.h"
#include "platform/Files.h"

TFinishLog::TFinishLog(TQVWKDaten& wk)
    : Teams(wk), wk_(wk), logDB_(wk.aktWKVerz, FinishLog::Table) {}

// --- Tables ---

// Files that were open when a network went don't come back with it: a failure closes them.
void TFinishLog::WithLog(const std::function<void()>& work) {
    try {
        if (logDB_.Active()) {
            logDB_.Refresh();
        } else {
            logDB_.Open();
        }
        work();
    } catch (...) {
        Close();
        throw;
    }
}

void TFinishLog::Close() noexcept {
    TryChanges(logDB_, [this] { logDB_.Close(); });
    Teams.Close();
}

void TFinishLog::InTransaction(const std::function<void()>& work) {
    WithLog([&] {
        TTableTransaction transaction(logDB_);
        logDB_.Refresh();
        ReadSettings();
        work();
        transaction.Commit();
    });
}

// In the emergency mode the competition's folder may be away.
void TFinishLog::ReadSettings() {
    if (!isNotfall_) wk_.FetchWKCfg();
}

bool TFinishLog::TryTeams(const std::function<void()>& work) noexcept {
    try {
        Teams.Open();
        work();
        return true;
    } catch (...) {
        Teams.Close();
        return false;
    }
}

std::optional<TLogRow> TFinishLog::ReadRow(int idNr) {
    if (!logDB_.Locate(FinishLog::IdNr, idNr)) return {};
    return TLogRow::Of(logDB_);
}

// It was read in this transaction.
void TFinishLog::WriteRow(const TLogRow& row) {
    logDB_.Locate(FinishLog::IdNr, row.IdNr);
    logDB_.Edit();
    row.Put(logDB_);
    logDB_.Post();
}

void TFinishLog::AppendRow(TLogRow& row, const QDateTime& lesezeit) {
    logDB_.Append();
    row.Put(logDB_);
    if (lesezeit.isValid()) logDB_.FieldByName(FinishLog::ChipLesezeit).SetValue(lesezeit);
    PostNumbered(logDB_);
    row = TLogRow::Of(logDB_);
}

// --- The copy of the rows ---

void TFinishLog::Open() {
    WithLog([this] { Teams.Open(); });
}

void TFinishLog::Reload() {
    TryTeams([this] { Teams.ReadAll(); });
    std::map<int, TLogRow> rows;
    WithLog([&] {
        for (logDB_.First(); !logDB_.Eof(); logDB_.Next()) {
            const TLogRow row = TLogRow::Of(logDB_);
            rows.emplace_hint(rows.end(), row.IdNr, row);
        }
    });
    rows_ = std::move(rows);
}

void TFinishLog::ReloadRow(int idNr) {
    std::optional<TLogRow> row;
    WithLog([&] { row = ReadRow(idNr); });
    if (!row) return;
    TryTeams([&] { Teams.Read(row->StartNr); });
    Remember(*row);
}

// Whatever goes wrong in the handler, the row is stored, and nobody may take it for a failure.
void TFinishLog::Remember(const TLogRow& row) {
    const TLogRow& kept = rows_[row.IdNr] = row;
    Guarded([&] { OnRow(kept); });
}

void TFinishLog::CatchUp() {
    const int known = rows_.empty() ? 0 : rows_.rbegin()->first;
    std::vector<TLogRow> newer;
    WithLog([&] {
        for (logDB_.FindNearest({known}); !logDB_.Eof(); logDB_.Next()) {
            if (const TLogRow row = TLogRow::Of(logDB_); row.IdNr > known) newer.push_back(row);
        }
    });
    for (const TLogRow& row : newer) {
        if (row.StartNr > 0) TryTeams([&] { Teams.Read(row.StartNr); });
        Remember(row);
    }
}

const TLogRow* TFinishLog::Row(int idNr) const {
    const auto found = rows_.find(idNr);
    return found == rows_.end() ? nullptr : &found->second;
}

std::optional<bool> TFinishLog::HasTeam(int startNr) {
    const bool isRead = TryTeams([&] { Teams.Read(startNr); });
    if (Teams.Find(startNr)) return true;
    return isRead ? std::optional(false) : std::nullopt;
}

bool TFinishLog::HasTime(int startNr, int lNr) const {
    return std::any_of(rows_.begin(), rows_.end(), [&](const auto& entry) {
        const TLogRow& row = entry.second;
        return row.StartNr == startNr && row.LNr == lNr && row.HasZeit() && IsOfRace(row);
    });
}

// --- What a row says ---

int TFinishLog::LegFinish(const TLogRow& row) const {
    const TRaceTeam* const team = Teams.Find(row.StartNr);
    return team ? team->ZielOf(row.LNr) : Zeit::Keine;
}

bool TFinishLog::MatchesLegFinish(const TLogRow& row) const {
    return CutZeit(row.Zeit, wk_.ChipOptions.WKCalcZeitFormat) == LegFinish(row);
}

bool TFinishLog::IsSendable(const TLogRow& row) const {
    return row.HasZeit() && row.FCode == LogFehler::None && MatchesLegFinish(row);
}

bool TFinishLog::IsOfRace(const TLogRow& row) const {
    return TRaceDay(wk_).IsOfRace(row.Lesezeit);
}

QString TFinishLog::FehlerText(const TLogRow& row) const {
    if (!IsOfRace(row)) {
        return "*** " + MLText("Von einem anderen Tag:") + ' ' + MomentText(row.Lesezeit);
    }
    const TRaceTeam* const team = Teams.Find(row.StartNr);
    if (row.FCode == LogFehler::None && team) {
        const int leg = SplitLNr(row.LNr).Leg;
        const QString doubt = HandoverDoubt(row.LNr, team->Leg(leg).Start, LegFinish(row),
                                            team->Legs.IsOutBefore(leg));
        if (!doubt.isEmpty()) return "*** " + doubt;
        const bool lacksStart = leg == 1 && row.HasZeit() && team->Leg(leg).Start >= Zeit::Keine;
        if (lacksStart) return "*** " + MLText("Keine Startzeit definiert");
    }
    return GetZeitnahmeFehlerTextQV(row.FCode);
}

// --- New times ---

TFinishLog::TStored TFinishLog::AppendFinishLog(const TTakenTime& time) {
    if (time.Zeit >= Zeit::Keine) return {};
    TLogRow row;
    row.Zeit = time.Zeit;
    row.ChipCnt = time.Flags;
    row.ChipStempelTag = -1;
    if (time.StartNr > 0) {
        row.StartNr = time.StartNr;
        row.LNr = time.LNr;
        row.ChipCnt |= LogFlag::Numbered;
    }
    CatchUp();
    InTransaction([&] {
        row.Zeit += time.Nullzeit.value_or(wk_.NullZeit) - wk_.NullZeit;
        AppendRow(row, time.Lesezeit);
    });
    TStored stored = ApplyNewRow(row);
    stored.IsTime = true;
    return stored;
}

// The row is stored: nothing is raised any more.
TFinishLog::TStored TFinishLog::ApplyNewRow(const TLogRow& row) {
    TStored stored{.IdNr = row.IdNr, .IsToSend = true};
    TryChanges(logDB_, [this] { CatchUp(); }); // another PC may have come in between
    Remember(row);
    if (row.StartNr <= 0) return stored;
    TryChanges(logDB_, [&] {
        Change([&] {
            const std::optional<TLogRow> now = ReadRow(row.IdNr);
            return now ? TChanges{{*now, now}} : TChanges();
        });
    });
    const TLogRow* const applied = Row(row.IdNr);
    stored.IsApplied = applied && applied->FCode != LogFehler::Unchecked;
    return stored;
}

void TFinishLog::SetSent(int idNr, bool sent) noexcept {
    TryChanges(logDB_, [&] {
        std::optional<TLogRow> row;
        InTransaction([&] {
            row = ReadRow(idNr);
            if (!row || bool(row->ChipCnt & LogFlag::Sent) == sent) return;
            row->ChipCnt ^= LogFlag::Sent;
            WriteRow(*row);
        });
        if (row) Remember(*row);
    });
}

std::vector<TXtraCandidate> TFinishLog::XtraCandidates(int startNr, int leg) {
    std::vector<TXtraCandidate> candidates;
    WithLog([&] {
        Teams.Open();
        candidates = Teams.XtraCandidates(startNr, leg);
    });
    return candidates;
}

// --- The emergency mode ---

void TFinishLog::StartNotfallModus() {
    TKarteiTable notfallDB;
    wk_.CheckNotfallFinishLogDB(-1, notfallDB);
    notfallDB.Open();
    Close();
    AssignTableLink(notfallDB, logDB_);
    isNotfall_ = true;
    rows_.clear();
}

QString TFinishLog::FileName() const {
    return WithSlash(logDB_.DatabaseName()) + logDB_.TableName() + ".DAT";
}

TFinishLog::TFormerTimes TFinishLog::FormerTimes() const {
    TFormerTimes former;
    for (const auto& [idNr, row] : rows_) {
        if (IsOfRace(row)) continue;
        if (former.Count++ == 0) former.First = row.Lesezeit;
        former.Last = row.Lesezeit;
    }
    return former;
}

// A punch alone used to have no date.
void TFinishLog::DeleteFormerTimes() {
    std::vector<int> former, undated;
    for (const auto& [idNr, row] : rows_) {
        if (!row.Lesezeit.isValid()) undated.push_back(idNr);
        if (IsOfRace(row)) continue;
        former.insert(former.end(), undated.begin(), undated.end());
        former.push_back(idNr);
        undated.clear();
    }
    InTransaction([&] {
        for (const int idNr : former) {
            if (logDB_.Locate(FinishLog::IdNr, idNr)) logDB_.Delete();
        }
    });
}
