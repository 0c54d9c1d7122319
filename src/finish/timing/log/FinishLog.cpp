#include "finish/timing/log/FinishLog.h"

#include "data/rules/Strecken.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/times/LegResult.h"
#include "data/rules/times/RaceDay.h"
#include "finish/cards/CardTables.h"
#include "finish/protocol/HandoverWarning.h"
#include "framework/basics/MomentText.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/Guard.h"
#include "framework/tabledb/DBTables.h"
#include "platform/files/Files.h"

#include <QElapsedTimer>

#include <ranges>

static constexpr std::size_t FewTeams = 10; // up to this number, teams are read one by one
static constexpr int MaxLocked = 3;
// If reading all teams takes longer than Quick (ms), the next reading waits FollowingShare ms for
// each ms beyond Quick.
static constexpr int FollowingShare = 20;
static constexpr int Quick = 50;

TFinishLog::TFinishLog(TQVWKDaten& wk)
    : Teams(wk), wk_(wk), logDB_(wk.aktWKVerz, FinishLog::Table) {}

// --- Tables ---

// Closes the tables after a failure: files that were open when the network failed stay unusable.
void TFinishLog::RunWithLog(const std::function<void()>& work) {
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
    logMark_.reset(); // marks are invalid after a table is opened again
    teamsMarks_.reset();
}

void TFinishLog::InTransaction(const std::function<void()>& work) {
    RunWithLog([&] {
        TTableTransaction transaction(logDB_);
        logDB_.Refresh();
        ReadSettings();
        ReadChangedRows();
        work();
        transaction.Commit();
    });
}

// In the emergency mode, the competition's folder may be unreachable.
void TFinishLog::ReadSettings() {
    if (!isNotfall_) wk_.ReadWKCfgOrThrow();
}

bool TFinishLog::TryWithTeams(const std::function<void()>& work) noexcept {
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
void TFinishLog::OverwriteRow(TLogRow& row) {
    logDB_.Locate(FinishLog::IdNr, row.IdNr);
    logDB_.Edit();
    row.WriteTo(logDB_);
    logDB_.Post();
    row = TLogRow::ReadFrom(logDB_); // values that didn't fit into their fields are missing
}

void TFinishLog::AppendRow(TLogRow& row) {
    logDB_.Append();
    row.WriteTo(logDB_);
    PostWithNewIdNr(logDB_);
    row = TLogRow::ReadFrom(logDB_);
}

// --- The copy of the rows ---

void TFinishLog::Open() {
    Clock.MeasureClockDifference(wk_.aktWKVerz);
    RunWithLog([this] { Teams.Open(); });
}

void TFinishLog::Reload() {
    teamsMarks_.reset();
    TryWithTeams([this] { Teams.ReadAll(); });
    ReadRowsWithoutEvents();
}

void TFinishLog::ReadRowsWithoutEvents() {
    RunWithLog([this] { ReadChangedRows(); });
    changed_.clear();
    deleted_.clear();
    formerRows_.clear();
}

void TFinishLog::ReadAndReportChanges() {
    RunWithLog([this] { ReadChangedRows(); });
    ReportChanges();
}

void TFinishLog::RefreshAndApplyPending() {
    if (!isNotfall_) Clock.MeasureClockDifference(wk_.aktWKVerz);
    ReadAndReportChanges();
    const bool isDue =
        areTimesAssigned_ ? !reassignPeriod_.hasExpired() : pendingPause_.hasExpired();
    if (isDue) ReassignRecentTimes(Clock.Now());
    if (isNotfall_) return;
    ApplyPendingTimes();
    RefreshTeams();
}

// Reads the change mark before the rows, so that the next call finds changes made meanwhile.
void TFinishLog::ReadChangedRows() {
    const TChangeMark mark = ChangeMark(logDB_);
    if (logMark_ == mark) return;
    logDB_.PrefetchAll();
    std::map<int, TLogRow> rows;
    for (const TLogRow& row : TLogRow::ReadAll(logDB_)) {
        rows.emplace_hint(rows.end(), row.IdNr, row);
        const TLogRow* const known = FindRow(row.IdNr);
        if (known && *known == row) continue;
        changed_.insert(row.IdNr);
        if (known && known->HasSameTimeAndRunner(row)) continue;
        reassignPeriod_.setRemainingTime(0);
        if (known || row.AssignedBy() != TAssignedBy::Person)
            formerRows_.emplace(row.IdNr, known ? *known : TLogRow());
    }
    for (const auto& [idNr, row] : rows_) {
        if (rows.contains(idNr)) continue;
        deleted_.insert(idNr);
        formerRows_.emplace(idNr, row);
    }
    rows_ = std::move(rows);
    logMark_ = mark;
}

void TFinishLog::ReportChanges() {
    for (const int idNr : std::exchange(deleted_, {})) {
        if (!FindRow(idNr)) Guarded([&] { OnRowDeleted(idNr); });
    }
    std::set<int> changed = std::exchange(changed_, {});
    std::set<int> startNrs;
    for (const int idNr : changed) {
        if (const TLogRow* const row = FindRow(idNr); row && row->StartNr > 0) {
            startNrs.insert(row->StartNr);
        }
    }
    if (!startNrs.empty()) {
        TryWithTeams([&] {
            if (startNrs.size() > FewTeams) return Teams.ReadAll();
            for (const int startNr : startNrs) Teams.Read(startNr);
        });
        for (const auto& [idNr, row] : rows_) {
            if (startNrs.contains(row.StartNr)) changed.insert(idNr);
        }
    }
    for (const int idNr : changed) {
        if (const TLogRow* const row = FindRow(idNr)) Guarded([&] { OnRowChanged(TLogRow(*row)); });
    }
    for (const auto& [idNr, former] : std::exchange(formerRows_, {})) {
        const bool wasFinish = former.HasZeit() && former.FCode == LogFehler::None;
        if (wasFinish && IsOfFirstChipOwner(former)) Guarded([&] { OnFinishLost(former.ChipNr); });
        if (FindRow(idNr) && IsSendable(*FindRow(idNr))) Guarded([&] { OnFinishGained(idNr); });
    }
}

void TFinishLog::RefreshTeams() {
    if (rows_.empty() || !teamsPause_.hasExpired()) return;
    const auto readDisplayedValues = [this] {
        std::map<int, std::pair<int, QString>> values;
        const TTimedRunners timed = RunnersWithFinishFromLog();
        for (const auto& [idNr, row] : rows_) {
            values[idNr] = {LegFinish(row), FehlerText(row, &timed)};
        }
        return values;
    };
    std::map<int, std::pair<int, QString>> formerValues;
    RunWithLog([&] {
        const TLogTeams::TMarks marks = Teams.OpenAndReadChangeMarks();
        if (teamsMarks_ == marks) return;
        formerValues = readDisplayedValues();
        QElapsedTimer time;
        time.start();
        Teams.ReadAll();
        teamsMarks_ = marks;
        teamsPause_.setRemainingTime(FollowingShare * std::max<qint64>(0, time.elapsed() - Quick));
    });
    if (formerValues.empty()) return;
    for (const auto& [idNr, currentValue] : readDisplayedValues()) {
        if (formerValues[idNr] != currentValue && FindRow(idNr))
            CacheAndReportRow(TLogRow(*FindRow(idNr)));
    }
    AssignRunnersOfUnknownChips();
    MoveTimesWithCards();
}

// The row is already stored, so the caller must not see a failure of the event handler.
void TFinishLog::CacheAndReportRow(const TLogRow& row) {
    rows_[row.IdNr] = row;
    changed_.erase(row.IdNr);
    Guarded([&] { OnRowChanged(TLogRow(row)); });
}

const TLogRow* TFinishLog::FindRow(int idNr) const {
    const auto found = rows_.find(idNr);
    return found == rows_.end() ? nullptr : &found->second;
}

bool TFinishLog::ReadTeamIfReachable(int startNr) {
    return TryWithTeams([&] { Teams.Read(startNr); });
}

bool TFinishLog::HasFinishInTeamOrLog(int startNr, int lNr) const {
    const TRaceTeam* const team = Teams.Find(startNr);
    const bool hasFinish = team && team->ZielOf(lNr) < Zeit::Keine;
    return hasFinish || std::ranges::any_of(rows_, [&](const auto& entry) {
               const TLogRow& row = entry.second;
               return row.StartNr == startNr && row.LNr == lNr && row.HasZeit() && IsOfRace(row);
           });
}

int TFinishLog::FindLegForZiel(int startNr, int zeit, int displayedLeg) const {
    const TRaceTeam* const team = Teams.Find(startNr);
    if (!team || !team->Kat) return displayedLeg;
    const auto finishedThen = [&](int leg) {
        return std::abs(team->ZielOf(leg) - zeit) < MaxSameRunGap;
    };
    const auto isRunning = [&](int leg) {
        return team->Leg(leg).Start < Zeit::Keine && team->ZielOf(leg) >= Zeit::Keine;
    };
    const auto legs = std::views::iota(1, team->Kat->AnzL + 1);
    if (const auto finishedLeg = std::ranges::find_if(legs, finishedThen);
        finishedLeg != legs.end())
        return *finishedLeg;
    if (displayedLeg <= 0) return team->Kat->AnzL == 1 ? 1 : 0;
    if (isRunning(displayedLeg) || team->HasXtra(displayedLeg)) return displayedLeg;
    const auto first = std::ranges::find_if(legs, isRunning);
    if (first != legs.end()) return *first;
    return team->ZielOf(displayedLeg) < Zeit::Keine ? 0 : displayedLeg;
}

// --- Properties of rows ---

TFinishLog::TTimedRunners TFinishLog::RunnersWithFinishFromLog() const {
    TTimedRunners timed;
    for (const auto& [idNr, row] : rows_) {
        if (row.StartNr > 0 && MatchesLegFinish(row)) timed.emplace(row.StartNr, row.LNr);
    }
    return timed;
}

bool TFinishLog::HasFinishOutsideLog(const TLogRow& row, const TTimedRunners* timed) const {
    if (!row.HasZeit() || LegFinish(row) >= Zeit::Keine || MatchesLegFinish(row)) return false;
    if (timed) return !timed->contains({row.StartNr, row.LNr});
    return std::ranges::none_of(rows_, [&](const auto& entry) {
        return entry.second.IsOfRunner(row) && MatchesLegFinish(entry.second);
    });
}

// Returns whether the finish punch on the runner's card counts instead of this row's time. The
// punch on the card may be up to three minutes later than the row's.
bool TFinishLog::IsReplacedByZielStempel(const TLogRow& row, const TTimedRunners* timed) const {
    const int finish = LegFinish(row);
    if (!UsesZielStempel(wk_.ChipOptions) || finish >= Zeit::Keine) return false;
    if (row.IsMeasured()) return row.FCode == LogFehler::None && HasFinishOutsideLog(row, timed);
    const int later = TimeOfDayDifference(row.ChipStempel, finish + wk_.NullZeit);
    return later > -Zeit::Sekunde && later < MaxSameRunGap;
}

bool TFinishLog::LacksRequiredTime(const TLogRow& row) const {
    return !row.HasZeit() && row.StartNr > 0 && LegFinish(row) >= Zeit::Keine &&
           !UsesZielStempel(wk_.ChipOptions);
}

// Rows are nearly in time order, so the search ends at a time that is a minute away.
std::vector<const TLogRow*> TFinishLog::FindTimesNear(const TLogRow& row) const {
    std::vector<const TLogRow*> nearTimes;
    const auto ownRow = rows_.find(row.IdNr);
    const auto add = [&](const auto& entry) {
        const TLogRow& other = entry.second;
        const int difference = std::abs(other.Zeit - row.Zeit);
        if (other.IsMeasured() && difference <= TLogRow::Near) nearTimes.push_back(&other);
        return !other.IsMeasured() || difference < Zeit::Minute;
    };
    if (ownRow == rows_.end() || !row.IsMeasured()) return nearTimes;
    (void)std::find_if_not(std::next(ownRow), rows_.end(), add);
    (void)std::find_if_not(std::make_reverse_iterator(ownRow), rows_.rend(), add);
    return nearTimes;
}

const TLogRow* TFinishLog::FindRivalJustBehind(const TLogRow& row) const {
    const TRaceTeam* const team = Teams.Find(row.StartNr);
    const auto isLast = [&](const TLogRow& each) {
        return team && team->Kat && SplitLNr(each.LNr).Leg == team->Kat->AnzL &&
               MatchesLegFinish(each);
    };
    if (!isLast(row)) return nullptr;
    const std::vector<const TLogRow*> nearTimes = FindTimesNear(row);
    const auto rival = std::ranges::find_if(nearTimes, [&](const TLogRow* other) {
        const TRaceTeam* const rivalTeam = Teams.Find(other->StartNr);
        const bool isBehind = std::tie(row.Zeit, row.IdNr) < std::tie(other->Zeit, other->IdNr);
        return isBehind && row.MayHaveSwappedRunnersWith(*other) && isLast(*other) &&
               rivalTeam->HasSlightlyDifferentTotal(*team);
    });
    return rival == nearTimes.end() ? nullptr : *rival;
}

bool TFinishLog::IsSendable(const TLogRow& row) const {
    return row.HasZeit() && row.FCode == LogFehler::None && MatchesLegFinish(row);
}

bool TFinishLog::IsOfRace(const TLogRow& row) const {
    return TRaceDay(wk_).IsOfRace(row.Lesezeit);
}

QString TFinishLog::FehlerText(const TLogRow& row, const TTimedRunners* timed) const {
    if (!IsOfRace(row)) {
        return "*** " + MLText("Von einem anderen Tag:") + ' ' + MomentText(row.Lesezeit);
    }
    const TRaceTeam* const team = Teams.Find(row.StartNr);
    if (row.FCode == LogFehler::None && team) {
        // Smaller differences between a card's finish and the measured time are normal.
        constexpr int ToldDifference = Zeit::Minute;
        const bool counts = !row.HasZeit() || MatchesLegFinish(row);
        if (!counts && LegFinish(row) < Zeit::Keine && !HasFinishOutsideLog(row, timed)) {
            return "*** " + MLText("Mehrere Zeiten, es gilt das \"Ziel\"");
        }
        if (std::abs(LegFinish(row) - row.Zeit) >= ToldDifference &&
            HasFinishOutsideLog(row, timed)) {
            return "*** " + MLText("Hat eine andere Zielzeit, die bleibt");
        }
        if (row.ChipCnt & LogFlag::PunchFarAway) {
            return "*** " +
                   MLText("Zielzeit und Zielstempel liegen mehr als eine Minute auseinander.");
        }
        if (counts && Teams.IsZielFarFromLastPosten(row))
            return "*** " + MLText(FarFromLastPostenText);
        if (row.AssignedBy() == TAssignedBy::Guess && MatchesLegFinish(row)) {
            return "*** " + MLText("Nur vermutet: ist es seine Zeit?");
        }
        if (const TLogRow* const rival = FindRivalJustBehind(row)) {
            return "*** " + MLText("Fast gleichzeitig mit %1: wer war vorn?").arg(rival->StartNr);
        }
        const QString doubt = StartAtHandoverWarning(team->Legs, row.LNr, LegFinish(row));
        if (!doubt.isEmpty()) return "*** " + doubt;
        const int leg = SplitLNr(row.LNr).Leg;
        const bool lacksStart = leg == 1 && row.HasZeit() && team->Leg(leg).Start >= Zeit::Keine;
        if (lacksStart) return "*** " + MLText("Keine Startzeit definiert");
    }
    if (IsReplacedByZielStempel(row, timed)) return MLText("Es gilt der Zielstempel auf dem Chip");
    if (LacksRequiredTime(row))
        return "*** " + MLText("Ohne Zeit: tippen Sie die Nummer zu seiner Zeit");
    const QStringList holders =
        row.FCode == LogFehler::UnknownChip ? Teams.StartNrsOf(row.ChipNr) : QStringList();
    if (holders.size() > 1) {
        return "*** " + MLText("Doppelte Chipnummer:") + ' ' + holders.join(", ");
    }
    return GetZeitnahmeFehlerTextQV(row.FCode);
}

// --- New times ---

TFinishLog::TStored TFinishLog::AppendFinishLog(const TMeasuredTime& time) {
    if (time.Zeit >= Zeit::Keine) return {};
    TLogRow row;
    row.Zeit = time.Zeit;
    row.ChipCnt = time.Flags;
    row.ChipStempelTag = -1;
    row.Lesezeit = time.Lesezeit;
    if (time.StartNr > 0) {
        // If this runner has finished and his leg has extra runners, the time is another runner's.
        const int leg = SplitLNr(time.LNr).Leg;
        const TRaceTeam* const team = Teams.Find(time.StartNr);
        const bool isOfOtherRunner =
            team && team->HasXtra(leg) && team->ZielOf(time.LNr) < Zeit::Keine;
        row.StartNr = time.StartNr;
        row.LNr = isOfOtherRunner ? leg : time.LNr;
        row.ChipCnt |= LogFlag::Numbered;
    }
    InTransaction([&] {
        row.Zeit += time.Nullzeit.value_or(wk_.NullZeit) - wk_.NullZeit;
        const TLogRow* const storedTime = time.MayBeStored ? FindStoredTime(row) : nullptr;
        if (!storedTime) return AppendRow(row);
        // If another window has stored this time without a bib number, adds the number.
        const bool isFree =
            !storedTime->IsAssigned() && storedTime->AssignedBy() != TAssignedBy::Person;
        if (row.StartNr <= 0 || !isFree) return void(row = *storedTime);
        row.IdNr = storedTime->IdNr;
        OverwriteRow(row);
    });
    // The time is stored, so nothing may throw from here on.
    CacheAndReportRow(row);
    ReportChanges();
    const bool isOpen = row.StartNr > 0 && row.FCode == LogFehler::Unchecked;
    const bool isApplied = !isOpen || ApplyPendingRow(row);
    return ReassignTimesAround(
        {.IdNr = row.IdNr, .IsTime = true, .IsApplied = isApplied, .IsToSend = true});
}

const TLogRow* TFinishLog::FindStoredTime(const TLogRow& time) const {
    const auto found = std::ranges::find_if(rows_, [&](const auto& entry) {
        return entry.second.Zeit == time.Zeit && entry.second.Lesezeit == time.Lesezeit;
    });
    return found == rows_.end() ? nullptr : &found->second;
}

// A refused time is pending again once the reason for its refusal is gone.
bool TFinishLog::IsPending(const TLogRow& row) const {
    if (row.FCode == LogFehler::None || row.FCode == LogFehler::XtraOpen ||
        row.FCode == Teams.ComputeLogFehler(row)) {
        return false;
    }
    // A correction may remove the leg's start for a moment. Until it is back, a time refused as too
    // early stays refused.
    const TRaceTeam* const team = Teams.Find(row.StartNr);
    const int leg = SplitLNr(row.LNr).Leg;
    return row.FCode != LogFehler::BeforeStart || leg == 1 || !team ||
           team->Leg(leg).Start < Zeit::Keine;
}

// Does nothing if another PC has applied the row.
bool TFinishLog::ApplyPendingRow(TLogRow row, bool reportsFinish) noexcept {
    TryChanges(logDB_, [&] {
        StoreChanges(
            [&] {
                const TLogRow* const currentRow = FindUnchangedRow(row);
                if (!currentRow || !IsPending(*currentRow)) return TChanges();
                const bool wasRefused = currentRow->FCode > LogFehler::UnknownStartNr;
                TChanges changes{
                    {.Before = *currentRow, .After = *currentRow, .IsRecheck = wasRefused}};
                if (!wasRefused) AddPunchMoves(changes);
                return changes;
            },
            !reportsFinish);
    });
    const TLogRow* const applied = FindRow(row.IdNr);
    return applied && !IsPending(*applied);
}

std::vector<TLogRow> TFinishLog::PendingTimes() const {
    std::vector<TLogRow> pending;
    for (const auto& [idNr, row] : rows_) {
        const bool isFinish = row.StartNr > 0 && row.HasZeit() && row.ZTyp == LogTyp::Ziel;
        if (isFinish && IsPending(row) && IsOfRace(row)) pending.push_back(row);
    }
    return pending;
}

void TFinishLog::ApplyPendingTimes() noexcept {
    if (!pendingPause_.hasExpired()) return;
    const std::vector<TLogRow> pending = PendingTimes();
    int locked = 0; // locked teams; too many would block the window
    for (auto row = pending.begin(); row != pending.end() && locked < MaxLocked; ++row) {
        locked += !ApplyPendingRow(*row, true);
    }
    if (locked > 0) pendingPause_.setRemainingTime(PendingPause);
}

void TFinishLog::StoreSent(int idNr, bool sent) noexcept {
    TryChanges(logDB_, [&] {
        std::optional<TLogRow> row;
        InTransaction([&] {
            if (const TLogRow* const stored = FindRow(idNr)) row = *stored;
            if (!row || bool(row->ChipCnt & LogFlag::Sent) == sent) return;
            row->ChipCnt ^= LogFlag::Sent;
            OverwriteRow(*row);
        });
        if (row) CacheAndReportRow(*row);
        ReportChanges();
    });
}

std::vector<TXtraCandidate> TFinishLog::EnsureXtraLNrOfRunners(int startNr, int leg) {
    std::vector<TXtraCandidate> candidates;
    RunWithLog([&] {
        Teams.Open();
        candidates = Teams.EnsureXtraLNrOfRunners(startNr, leg);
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

TFinishLog::TOtherRacesSummary TFinishLog::OtherRacesSummary() const {
    TOtherRacesSummary former;
    for (const auto& [idNr, row] : rows_) {
        if (IsOfRace(row)) continue;
        if (former.Count++ == 0) former.First = row.Lesezeit;
        former.Last = row.Lesezeit;
    }
    return former;
}

// A row without a date belongs to the race of the next row with a date.
void TFinishLog::DeleteTimesOfOtherRaces() {
    std::vector<int> idNrsToDelete;
    bool isOfRace = true;
    for (const auto& [idNr, row] : std::views::reverse(rows_)) {
        if (row.Lesezeit.isValid()) isOfRace = IsOfRace(row);
        if (!isOfRace) idNrsToDelete.push_back(idNr);
    }
    InTransaction([&] {
        for (const int idNr : idNrsToDelete) {
            if (logDB_.Locate(FinishLog::IdNr, idNr)) logDB_.Delete();
        }
    });
}
