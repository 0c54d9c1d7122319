#include "finish/timing/log/FinishLog.h"

#include "data/rules/Strecken.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/times/LegResult.h"
#include "data/rules/times/RaceDay.h"
#include "finish/cards/CardTables.h"
#include "finish/protocol/HandoverDoubt.h"
#include "framework/basics/MomentText.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/Guard.h"
#include "framework/tabledb/DBTables.h"
#include "platform/files/Files.h"

#include <QElapsedTimer>

#include <ranges>

static constexpr std::size_t FewTeams = 10; // up to so many are read one by one
static constexpr int MostLocked = 3;
// After all teams were read, pauses FollowingShare times as long as that took beyond Quick ms.
static constexpr int FollowingShare = 20;
static constexpr int Quick = 50;

TFinishLog::TFinishLog(TQVWKDaten& wk)
    : Teams(wk), wk_(wk), logDB_(wk.aktWKVerz, FinishLog::Table) {}

// --- Tables ---

// A failure closes the tables: files that were open when the network failed stay unusable.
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
    mark_.reset(); // marks don't hold for tables that are opened again
    teamsMarks_.reset();
}

void TFinishLog::InTransaction(const std::function<void()>& work) {
    WithLog([&] {
        TTableTransaction transaction(logDB_);
        logDB_.Refresh();
        ReadSettings();
        TakeIn();
        work();
        transaction.Commit();
    });
}

// In the emergency mode the competition's folder may be unreachable.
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

// The row must have been read in this transaction.
void TFinishLog::WriteRow(TLogRow& row) {
    logDB_.Locate(FinishLog::IdNr, row.IdNr);
    logDB_.Edit();
    row.Put(logDB_);
    logDB_.Post();
    row = TLogRow::Of(logDB_); // without what didn't fit into its field
}

void TFinishLog::AppendRow(TLogRow& row) {
    logDB_.Append();
    row.Put(logDB_);
    PostNumbered(logDB_);
    row = TLogRow::Of(logDB_);
}

// --- The copy of the rows ---

void TFinishLog::Open() {
    Clock.Follow(wk_.aktWKVerz);
    WithLog([this] { Teams.Open(); });
}

void TFinishLog::Reload() {
    teamsMarks_.reset();
    TryTeams([this] { Teams.ReadAll(); });
    ReadRows();
}

void TFinishLog::ReadRows() {
    WithLog([this] { TakeIn(); });
    changed_.clear();
    deleted_.clear();
    moved_.clear();
}

void TFinishLog::TakeNews() {
    WithLog([this] { TakeIn(); });
    TellNews();
}

void TFinishLog::CatchUp() {
    if (!isNotfall_) Clock.Follow(wk_.aktWKVerz);
    TakeNews();
    const bool isDue = areTimesGiven_ ? !turn_.hasExpired() : pendingPause_.hasExpired();
    if (isDue) GiveTimes(Clock.Now());
    if (isNotfall_) return;
    ApplyPending();
    FollowTeams();
}

// Takes the mark before the rows, so that changes by others meanwhile are found next time.
void TFinishLog::TakeIn() {
    const TChangeMark mark = ChangeMark(logDB_);
    if (mark_ == mark) return;
    logDB_.ReadWhole();
    std::map<int, TLogRow> rows;
    for (const TLogRow& row : TLogRow::AllOf(logDB_)) {
        rows.emplace_hint(rows.end(), row.IdNr, row);
        const TLogRow* const known = Row(row.IdNr);
        if (known && *known == row) continue;
        changed_.insert(row.IdNr);
        if (known && known->IsSameAs(row)) continue;
        turn_.setRemainingTime(0);
        if (known || row.SaidBy() != TSaidBy::Person)
            moved_.emplace(row.IdNr, known ? *known : TLogRow());
    }
    for (const auto& [idNr, row] : rows_) {
        if (rows.contains(idNr)) continue;
        deleted_.insert(idNr);
        moved_.emplace(idNr, row);
    }
    rows_ = std::move(rows);
    mark_ = mark;
}

void TFinishLog::TellNews() {
    for (const int idNr : std::exchange(deleted_, {})) {
        if (!Row(idNr)) Guarded([&] { OnRowDeleted(idNr); });
    }
    std::set<int> changed = std::exchange(changed_, {});
    std::set<int> startNrs;
    for (const int idNr : changed) {
        if (const TLogRow* const row = Row(idNr); row && row->StartNr > 0) {
            startNrs.insert(row->StartNr);
        }
    }
    if (!startNrs.empty()) {
        TryTeams([&] {
            if (startNrs.size() > FewTeams) return Teams.ReadAll();
            for (const int startNr : startNrs) Teams.Read(startNr);
        });
        for (const auto& [idNr, row] : rows_) {
            if (startNrs.contains(row.StartNr)) changed.insert(idNr);
        }
    }
    for (const int idNr : changed) {
        if (const TLogRow* const row = Row(idNr)) Guarded([&] { OnRow(TLogRow(*row)); });
    }
    for (const auto& [idNr, former] : std::exchange(moved_, {})) {
        const bool wasHis = former.HasZeit() && former.FCode == LogFehler::None;
        if (wasHis && IsFoundByChip(former)) Guarded([&] { OnFinishTaken(former.ChipNr); });
        if (Row(idNr) && IsSendable(*Row(idNr))) Guarded([&] { OnCountsAgain(idNr); });
    }
}

// Reads the teams if they have changed: a card, another window or another PC may have set a finish,
// or the entries may name the owner of a card now.
void TFinishLog::FollowTeams() {
    if (rows_.empty() || !teamsPause_.hasExpired()) return;
    const auto read = [this] {
        std::map<int, std::pair<int, QString>> shown;
        const TTimed timed = TimedRunners();
        for (const auto& [idNr, row] : rows_) {
            shown[idNr] = {LegFinish(row), FehlerText(row, &timed)};
        }
        return shown;
    };
    std::map<int, std::pair<int, QString>> shown;
    WithLog([&] {
        const TLogTeams::TMarks marks = Teams.Marks();
        if (teamsMarks_ == marks) return;
        shown = read();
        QElapsedTimer time;
        time.start();
        Teams.ReadAll();
        teamsMarks_ = marks;
        teamsPause_.setRemainingTime(FollowingShare * std::max<qint64>(0, time.elapsed() - Quick));
    });
    if (shown.empty()) return;
    for (const auto& [idNr, now] : read()) {
        if (shown[idNr] != now && Row(idNr)) Remember(TLogRow(*Row(idNr)));
    }
    FindRunners();
    FollowRuns();
}

// The row is stored by now, so the caller must not see a failure of the handler.
void TFinishLog::Remember(const TLogRow& row) {
    rows_[row.IdNr] = row;
    changed_.erase(row.IdNr);
    Guarded([&] { OnRow(TLogRow(row)); });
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

bool TFinishLog::HasFinish(int startNr, int lNr) const {
    const TRaceTeam* const team = Teams.Find(startNr);
    const bool hasFinish = team && team->ZielOf(lNr) < Zeit::Keine;
    return hasFinish || std::ranges::any_of(rows_, [&](const auto& entry) {
               const TLogRow& row = entry.second;
               return row.StartNr == startNr && row.LNr == lNr && row.HasZeit() && IsOfRace(row);
           });
}

int TFinishLog::LegAt(int startNr, int zeit, int shown) const {
    const TRaceTeam* const team = Teams.Find(startNr);
    if (!team || !team->Kat) return shown;
    const auto cameInThen = [&](int leg) { return std::abs(team->ZielOf(leg) - zeit) < SameRun; };
    const auto isOut = [&](int leg) {
        return team->Leg(leg).Start < Zeit::Keine && team->ZielOf(leg) >= Zeit::Keine;
    };
    const auto legs = std::views::iota(1, team->Kat->AnzL + 1);
    if (const auto then = std::ranges::find_if(legs, cameInThen); then != legs.end()) return *then;
    if (shown <= 0) return team->Kat->AnzL == 1 ? 1 : 0;
    if (isOut(shown) || team->HasXtra(shown)) return shown;
    const auto first = std::ranges::find_if(legs, isOut);
    if (first != legs.end()) return *first;
    return team->ZielOf(shown) < Zeit::Keine ? 0 : shown;
}

// --- What a row says ---

TFinishLog::TTimed TFinishLog::TimedRunners() const {
    TTimed timed;
    for (const auto& [idNr, row] : rows_) {
        if (row.StartNr > 0 && MatchesLegFinish(row)) timed.emplace(row.StartNr, row.LNr);
    }
    return timed;
}

bool TFinishLog::HasOtherFinish(const TLogRow& row, const TTimed* timed) const {
    if (!row.HasZeit() || LegFinish(row) >= Zeit::Keine || MatchesLegFinish(row)) return false;
    if (timed) return !timed->contains({row.StartNr, row.LNr});
    return std::ranges::none_of(rows_, [&](const auto& entry) {
        return entry.second.IsOfRunner(row) && MatchesLegFinish(entry.second);
    });
}

// If no time was taken, the finish is the row's punch, or one up to three minutes later: a runner
// who isn't sure punches again.
bool TFinishLog::CountsByPunch(const TLogRow& row, const TTimed* timed) const {
    const int finish = LegFinish(row);
    if (!UsesZielStempel(wk_.ChipOptions) || finish >= Zeit::Keine) return false;
    if (row.IsTaken()) return row.FCode == LogFehler::None && HasOtherFinish(row, timed);
    const int later = Between(row.ChipStempel, finish + wk_.NullZeit);
    return later > -Zeit::Sekunde && later < SameRun;
}

bool TFinishLog::LacksTime(const TLogRow& row) const {
    return !row.HasZeit() && row.StartNr > 0 && LegFinish(row) >= Zeit::Keine &&
           !UsesZielStempel(wk_.ChipOptions);
}

// Stops at a time a minute away: rows are in time order, except typed ones and some of two PCs.
std::vector<const TLogRow*> TFinishLog::TakenWith(const TLogRow& row) const {
    std::vector<const TLogRow*> near;
    const auto own = rows_.find(row.IdNr);
    const auto add = [&](const auto& entry) {
        const TLogRow& other = entry.second;
        const int between = std::abs(other.Zeit - row.Zeit);
        if (other.IsTaken() && between <= TLogRow::Near) near.push_back(&other);
        return !other.IsTaken() || between < Zeit::Minute;
    };
    if (own == rows_.end() || !row.IsTaken()) return near;
    (void)std::find_if_not(std::next(own), rows_.end(), add);
    (void)std::find_if_not(std::make_reverse_iterator(own), rows_.rend(), add);
    return near;
}

const TLogRow* TFinishLog::CloseRival(const TLogRow& row) const {
    const TRaceTeam* const team = Teams.Find(row.StartNr);
    const auto isLast = [&](const TLogRow& each) {
        return team && team->Kat && SplitLNr(each.LNr).Leg == team->Kat->AnzL &&
               MatchesLegFinish(each);
    };
    if (!isLast(row)) return nullptr;
    const std::vector<const TLogRow*> near = TakenWith(row);
    const auto rival = std::ranges::find_if(near, [&](const TLogRow* other) {
        const TRaceTeam* const others = Teams.Find(other->StartNr);
        const bool isBehind = std::tie(row.Zeit, row.IdNr) < std::tie(other->Zeit, other->IdNr);
        return isBehind && row.CameInWith(*other) && isLast(*other) && others->IsCloseTo(*team);
    });
    return rival == near.end() ? nullptr : *rival;
}

bool TFinishLog::IsSendable(const TLogRow& row) const {
    return row.HasZeit() && row.FCode == LogFehler::None && MatchesLegFinish(row);
}

bool TFinishLog::IsOfRace(const TLogRow& row) const {
    return TRaceDay(wk_).IsOfRace(row.Lesezeit);
}

QString TFinishLog::FehlerText(const TLogRow& row, const TTimed* timed) const {
    if (!IsOfRace(row)) {
        return "*** " + MLText("Von einem anderen Tag:") + ' ' + MomentText(row.Lesezeit);
    }
    const TRaceTeam* const team = Teams.Find(row.StartNr);
    if (row.FCode == LogFehler::None && team) {
        constexpr int ToldDifference = Zeit::Minute; // the card is punched some way behind the line
        const bool counts = !row.HasZeit() || MatchesLegFinish(row);
        if (!counts && LegFinish(row) < Zeit::Keine && !HasOtherFinish(row, timed)) {
            return "*** " + MLText("Mehrere Zeiten, es gilt das \"Ziel\"");
        }
        if (std::abs(LegFinish(row) - row.Zeit) >= ToldDifference && HasOtherFinish(row, timed)) {
            return "*** " + MLText("Hat eine andere Zielzeit, die bleibt");
        }
        if (row.ChipCnt & LogFlag::Late) {
            return "*** " +
                   MLText("Zielzeit und Zielstempel liegen mehr als eine Minute auseinander.");
        }
        if (counts && Teams.IsBesideCard(row)) return "*** " + MLText(BesideCardText);
        if (row.SaidBy() == TSaidBy::Guess && MatchesLegFinish(row)) {
            return "*** " + MLText("Nur vermutet: ist es seine Zeit?");
        }
        if (const TLogRow* const rival = CloseRival(row)) {
            return "*** " + MLText("Fast gleichzeitig mit %1: wer war vorn?").arg(rival->StartNr);
        }
        const QString doubt = HandoverDoubt(team->Legs, row.LNr, LegFinish(row));
        if (!doubt.isEmpty()) return "*** " + doubt;
        const int leg = SplitLNr(row.LNr).Leg;
        const bool lacksStart = leg == 1 && row.HasZeit() && team->Leg(leg).Start >= Zeit::Keine;
        if (lacksStart) return "*** " + MLText("Keine Startzeit definiert");
    }
    if (CountsByPunch(row, timed)) return MLText("Es gilt der Zielstempel auf dem Chip");
    if (LacksTime(row)) return "*** " + MLText("Ohne Zeit: tippen Sie die Nummer zu seiner Zeit");
    const QStringList holders =
        row.FCode == LogFehler::Chip ? Teams.StartNrsOf(row.ChipNr) : QStringList();
    if (holders.size() > 1) {
        return "*** " + MLText("Doppelte Chipnummer:") + ' ' + holders.join(", ");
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
    row.Lesezeit = time.Lesezeit;
    if (time.StartNr > 0) {
        // On a leg with extra runners, a second time belongs to another runner.
        const int leg = SplitLNr(time.LNr).Leg;
        const TRaceTeam* const team = Teams.Find(time.StartNr);
        const bool isMates = team && team->HasXtra(leg) && team->ZielOf(time.LNr) < Zeit::Keine;
        row.StartNr = time.StartNr;
        row.LNr = isMates ? leg : time.LNr;
        row.ChipCnt |= LogFlag::Numbered;
    }
    InTransaction([&] {
        row.Zeit += time.Nullzeit.value_or(wk_.NullZeit) - wk_.NullZeit;
        const TLogRow* const taken = time.MayBeStored ? FindTaken(row) : nullptr;
        if (!taken) return AppendRow(row);
        // Another window may have found the time on the disk before it got its number.
        const bool isFree = !taken->IsAssigned() && taken->SaidBy() != TSaidBy::Person;
        if (row.StartNr <= 0 || !isFree) return void(row = *taken);
        row.IdNr = taken->IdNr;
        WriteRow(row);
    });
    // The time is stored, so nothing may throw from here on.
    Remember(row);
    TellNews();
    const bool isOpen = row.StartNr > 0 && row.FCode == LogFehler::Unchecked;
    const bool isApplied = !isOpen || Apply(row);
    return WithTimes({.IdNr = row.IdNr, .IsTime = true, .IsApplied = isApplied, .IsToSend = true});
}

const TLogRow* TFinishLog::FindTaken(const TLogRow& time) const {
    const auto found = std::ranges::find_if(rows_, [&](const auto& entry) {
        return entry.second.Zeit == time.Zeit && entry.second.Lesezeit == time.Lesezeit;
    });
    return found == rows_.end() ? nullptr : &found->second;
}

// A refused time is pending again if the reason for that is gone.
bool TFinishLog::IsPending(const TLogRow& row) const {
    if (row.FCode == LogFehler::None || row.FCode == LogFehler::XtraOpen ||
        row.FCode == Teams.Check(row)) {
        return false;
    }
    // A time before the handover stays refused while a correction removes the handover.
    const TRaceTeam* const team = Teams.Find(row.StartNr);
    const int leg = SplitLNr(row.LNr).Leg;
    return row.FCode != LogFehler::BeforeStart || leg == 1 || !team ||
           team->Leg(leg).Start < Zeit::Keine;
}

// Does nothing if another PC has applied the row already.
bool TFinishLog::Apply(TLogRow row, bool isLate) noexcept {
    TryChanges(logDB_, [&] {
        Change(
            [&] {
                const TLogRow* const now = AsSeen(row);
                if (!now || !IsPending(*now)) return TChanges();
                const bool wasRefused = now->FCode > LogFehler::StartNr;
                TChanges changes{{.Before = *now, .After = *now, .IsRecheck = wasRefused}};
                if (!wasRefused) MovePunches(changes);
                return changes;
            },
            !isLate);
    });
    const TLogRow* const applied = Row(row.IdNr);
    return applied && !IsPending(*applied);
}

std::vector<TLogRow> TFinishLog::Pending() const {
    std::vector<TLogRow> pending;
    for (const auto& [idNr, row] : rows_) {
        const bool isFinish = row.StartNr > 0 && row.HasZeit() && row.ZTyp == LogTyp::Ziel;
        if (isFinish && IsPending(row) && IsOfRace(row)) pending.push_back(row);
    }
    return pending;
}

void TFinishLog::ApplyPending() noexcept {
    if (!pendingPause_.hasExpired()) return;
    const std::vector<TLogRow> pending = Pending();
    int locked = 0; // some locked teams are skipped; more would block the window
    for (auto row = pending.begin(); row != pending.end() && locked < MostLocked; ++row) {
        locked += !Apply(*row, true);
    }
    if (locked > 0) pendingPause_.setRemainingTime(PendingPause);
}

void TFinishLog::SetSent(int idNr, bool sent) noexcept {
    TryChanges(logDB_, [&] {
        std::optional<TLogRow> row;
        InTransaction([&] {
            if (const TLogRow* const stored = Row(idNr)) row = *stored;
            if (!row || bool(row->ChipCnt & LogFlag::Sent) == sent) return;
            row->ChipCnt ^= LogFlag::Sent;
            WriteRow(*row);
        });
        if (row) Remember(*row);
        TellNews();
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

// Older versions stored single punches without a date.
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
