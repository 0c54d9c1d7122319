// Finds the runner of a finish punch, and the time that belongs to it.
#include "chips/card/ChipSatz.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/times/RaceDay.h"
#include "finish/timing/log/FinishLog.h"
#include "framework/controls/forms/Guard.h"
#include "framework/controls/forms/Unattended.h"

#include <ranges>

static constexpr int LateForNumber = Zeit::Minute;

static bool CanBePunchOf(const TLogRow& row, const TFinishPunch& punch) {
    return row.ChipStempel >= Zeit::Keine ||
           std::abs(TimeOfDayDifference(row.ChipStempel, punch.CodeZeit)) < MaxSameRunGap;
}

const TLogRow*
TFinishLog::FindFinishRowOfChip(int chipNr,
                                const std::function<bool(const TLogRow&)>& accepts) const {
    for (const auto& [idNr, row] : rows_) {
        const bool isFinish = row.ZTyp == LogTyp::Ziel && row.FCode != LogFehler::BeforeStart;
        if (isFinish && chipNr > 0 && row.ChipNr == chipNr && accepts(row) && IsOfRace(row)) {
            return &row;
        }
    }
    return nullptr;
}

// Sets missing finish times in `owners` from the log. Returns the owner who was running at `zeit`.
const TChipOwner* TFinishLog::UpdateZieleAndFindOwnerAt(std::vector<TChipOwner>& owners,
                                                        int zeit) const {
    for (TChipOwner& owner : owners) {
        if (owner.Run.Ziel < Zeit::Keine) continue;
        const TLogRow* const row = FindFinishRowOfChip(
            owner.ChipNr, [&](const TLogRow& own) { return owner.HasTeamAndLegOf(own); });
        if (!row) continue;
        owner.Run.Ziel = ZeitOrStempelZeit(*row);
    }
    return FindOwnerAt(owners, zeit);
}

TPunchMatcher TFinishLog::CreatePunchMatcher(const QDateTime& asOf, bool ignoresLaterRows) const {
    constexpr int enough = 40; // measured times, for the usual delay if the beam has failed
    std::vector<TLogRow> last;
    int times = 0;
    const TRaceDay race(wk_);
    for (const auto& [idNr, row] : std::views::reverse(rows_)) {
        const bool isFull = last.size() >= TPunchMatcher::MaxRows;
        if (isFull && times >= enough) break;
        if ((isFull && !row.IsMeasured()) || row.ZTyp != LogTyp::Ziel) continue;
        if (!race.IsOfRace(row.Lesezeit) || (ignoresLaterRows && row.Lesezeit > asOf)) continue;
        // Skips a punch that needs no time, because its runner had already finished. Such a row has
        // neither a time nor an error code.
        if (!row.HasZeit() && row.FCode == LogFehler::None) continue;
        last.push_back(row);
        times += row.IsMeasured();
    }
    return {std::move(last), wk_.NullZeit, asOf};
}

// If the row has no time, converts its punch to the clock that takes the times.
int TFinishLog::ZeitOrStempelZeit(const TLogRow& row) const {
    if (row.HasZeit()) return row.Zeit;
    return TChipSatz(wk_).GetWKZeitsc6(row.ChipStempelTag.value_or(-1), row.ChipStempel) -
           CreatePunchMatcher().StationClockAhead(row).value_or(0);
}

// Includes any difference between the clocks that took the time and the punch.
int TFinishLog::DelayFromTimeToPunch(const TLogRow& pair) const {
    return TimeOfDayDifference(pair.Zeit + wk_.NullZeit, pair.ChipStempel);
}

// Compares the device's times with this PC's clock at their arrival. Times arrive late and
// truncated, so the smallest difference counts. Once three differences agree, older times are
// ignored: they may be from another device, or from before a clock was set.
int TFinishLog::PCClockAhead() const {
    constexpr int maxCount = 10, agreeingCount = 3, tolerance = 150;
    const QDateTime now = QDateTime::currentDateTime();
    const qint64 pcAhead = Clock.ToFolderTime(now).msecsTo(now);
    const int precision = (pcAhead == 0 ? 1 : 3) * Zeit::Sekunde; // precision of TFolderClock
    const TRaceDay race(wk_);
    std::vector<int> differences;
    for (const auto& [idNr, row] : std::views::reverse(rows_)) {
        const bool isDevices = row.ChipCnt & LogFlag::Device && row.FCode == LogFehler::None;
        if (!isDevices || row.StartNr <= 0 || !row.Lesezeit.isValid() || !IsOfRace(row)) continue;
        const QDateTime pcTime = row.Lesezeit.addMSecs(pcAhead);
        const QTime arrival = pcTime.addSecs(race.ClockChangeSeconds(pcTime)).time();
        differences.push_back(
            TimeOfDayDifference(row.Zeit + wk_.NullZeit, arrival.msecsSinceStartOfDay() / 10));
        const auto isAlike = [&](int other) {
            return std::abs(other - differences.back()) <= tolerance;
        };
        if (differences.size() == maxCount ||
            std::ranges::count_if(differences, isAlike) == agreeingCount)
            break;
    }
    const int smallest = differences.empty() ? 0 : std::ranges::min(differences);
    return std::abs(smallest) > precision ? smallest : 0;
}

qint64 TFinishLog::MsSincePunch(int codeNr, int codeZeit) const {
    int ahead = 0, nearest = 2 * Zeit::Tag;
    const auto compare = [&](int deviceTime, const QDateTime& arrival, int rank) {
        const int distance = std::abs(TimeOfDayDifference(deviceTime, codeZeit)) + rank * Zeit::Tag;
        if (!arrival.isValid() || distance >= nearest) return;
        nearest = distance;
        ahead = TimeOfDayDifference(arrival.time().msecsSinceStartOfDay() / 10, deviceTime);
    };
    const TRaceDay race(wk_);
    for (const auto& [idNr, row] : rows_) {
        if (!race.IsOfRace(row.Lesezeit)) continue;
        const bool isOfStation = row.CodeNr == codeNr && row.ChipStempel < Zeit::Keine;
        if (isOfStation) compare(row.ChipStempel, row.StempelLesezeit, 0);
        if (row.IsMeasured()) compare(row.Zeit + wk_.NullZeit, row.Lesezeit, 1);
    }
    const int stationTime = Clock.Now().time().msecsSinceStartOfDay() / 10 + ahead;
    const int since = ((stationTime - codeZeit) % Zeit::Tag + Zeit::Tag) % Zeit::Tag;
    return 10LL * (since > Zeit::Tag - Zeit::Stunde ? since - Zeit::Tag : since);
}

static void CopyPunch(const TFinishPunch& punch, TLogRow& row) {
    row.ChipStempel = punch.CodeZeit;
    row.ChipStempelTag = punch.CodeTag;
    row.StempelLesezeit = punch.Lesezeit;
    row.CodeNr = punch.CodeNr;
}

// On a leg with extra runners, a time may have a team and leg, but no runner yet. Gives the nearest
// of these times to the runner who made `punch`.
void TFinishLog::AssignNearestXtraTimeToOwner(std::vector<TChipOwner>& owners,
                                              const TLogRow& punch) {
    const TChipOwner* const owner = UpdateZieleAndFindOwnerAt(owners, ZeitOrStempelZeit(punch));
    if (!owner) return;
    const int ahead = CreatePunchMatcher().StationClockAhead(punch).value_or(0);
    std::optional<TLogRow> nearestTime;
    int smallestDelay = LateForNumber;
    for (const auto& [idNr, row] : rows_) {
        if (row.FCode != LogFehler::XtraOpen || !owner->HasTeamAndLegOf(row) || !IsOfRace(row))
            continue;
        const int delay =
            std::abs(TimeOfDayDifference(row.Zeit + wk_.NullZeit, punch.ChipStempel) - ahead);
        if (delay < smallestDelay) nearestTime = row;
        smallestDelay = std::min(smallestDelay, delay);
    }
    if (nearestTime) Assign(*nearestTime, owner->StartNr, owner->LNr, true);
}

TFinishLog::TStored TFinishLog::MergeChipPunch(const TFinishPunch& punch) {
    if (punch.CodeZeit >= Zeit::AlsNull) return {};
    TLogRow row;
    row.Lesezeit = punch.Lesezeit;
    CopyPunch(punch, row);
    std::vector<TChipOwner> owners;
    bool isHome = false;
    int wentBack = 0; // when the card was read, if the runner then went back for a control
    const auto findOwners = [&] {
        owners = Teams.FindChipOwners(punch.ChipNr, punch.IsDazetag);
        for (const TChipOwner& owner : owners) Teams.Read(owner.StartNr);
        const int zeit = ZeitOrStempelZeit(row);
        const TChipOwner* const owner =
            punch.IsFromCard ? nullptr : UpdateZieleAndFindOwnerAt(owners, zeit);
        const std::optional<int> read =
            owner ? Teams.FindLesezeitAfterFinish(*owner) : std::nullopt;
        if (!read || *read >= zeit) return;
        isHome = Teams.HasResultOK(*owner);
        wentBack = *read;
    };
    if (isNotfall_) {
        TryWithTeams(findOwners);
    } else { // throws if tables are locked: otherwise the punch would stay without a runner
        RunWithLog([&] {
            Teams.Open();
            findOwners();
        });
    }

    AssignNearestXtraTimeToOwner(owners, row);
    bool isOwn = false;
    InTransaction([&] {
        const int ahead = CreatePunchMatcher().StationClockAhead(row).value_or(0);
        const TChipOwner* const owner = UpdateZieleAndFindOwnerAt(owners, ZeitOrStempelZeit(row));
        const auto belongsToPunch = [&](const TLogRow& ownRow) {
            if (ZeitOrStempelZeit(ownRow) < wentBack) return false;
            // If `ownRow` has a punch that is minutes away from the new one, the new punch gets a
            // row of its own.
            const bool isByPerson = ownRow.AssignedBy() == TAssignedBy::Person;
            if (ownRow.IsMeasured() && !isByPerson && !CanBePunchOf(ownRow, punch)) return false;
            if (owner && ownRow.StartNr > 0) return owner->HasTeamAndLegOf(ownRow);
            // If it is unknown which of the card's owners has punched, rejects rows with a bib
            // number: they may be another owner's.
            return CanBePunchOf(ownRow, punch) && (ownRow.StartNr <= 0 || owners.empty());
        };
        if (const TLogRow* const ownRow =
                FindFinishRowOfChip(owner ? owner->ChipNr : punch.ChipNr, belongsToPunch)) {
            row = *ownRow;
            isOwn = true;
            // If a runner punches twice within three minutes, the first punch counts. If the
            // punches are further apart, the one nearer to the measured time counts: the other may
            // be a trial.
            const auto distanceToTime = [&](const TLogRow& pair) {
                return std::abs(DelayFromTimeToPunch(pair) - ahead);
            };
            TLogRow updatedRow = row;
            CopyPunch(punch, updatedRow);
            const bool hasPunched = row.ChipStempel < Zeit::Keine;
            const bool stays =
                CanBePunchOf(row, punch) ||
                (row.IsMeasured() && distanceToTime(row) <= distanceToTime(updatedRow));
            if (hasPunched && stays) return;
            row = updatedRow;
        }
        if (!row.IsMeasured())
            row.Lesezeit = punch.Lesezeit; // not that of an earlier punch, which was a trial
        if (isOwn && row.AssignedBy() == TAssignedBy::Person) {
            // Marks the row if time and punch are far apart: the typed bib number may be wrong.
            row.ChipCnt &= ~(LogFlag::Merged | LogFlag::PunchFarAway);
            const int delay = row.HasZeit() ? DelayFromTimeToPunch(row) : 0;
            if (std::min(std::abs(delay), std::abs(delay - ahead)) >= LateForNumber) {
                row.ChipCnt |= LogFlag::PunchFarAway;
            }
        }
        if (!isOwn) {
            row.StartNr = owner ? owner->StartNr : -1;
            row.LNr = owner ? owner->LNr : -1;
            row.ChipNr = owner ? owner->ChipNr : punch.ChipNr;
            // LogFehler::None marks a punch that needs no time: the runner had already finished.
            row.FCode = isHome            ? LogFehler::None
                        : row.StartNr > 0 ? LogFehler::Unchecked
                                          : LogFehler::UnknownChip;
            if (punch.IsFromCard) row.ChipCnt = LogFlag::FromCard;
        }
        isOwn ? OverwriteRow(row) : AppendRow(row);
    });
    CacheAndReportRow(row);
    ReportChanges();
    return ReassignTimesAround({.IdNr = row.IdNr, .IsToSend = !isOwn});
}

// --- Assigning times to punches ---

namespace {

// Changes of rows that contain the same punches, and so are stored together or not at all.
struct TGroup {
    std::set<std::pair<int, int>> Punches = {};
    std::vector<TRowChange> Changes = {};
};

std::vector<TGroup> GroupChangesByPunch(const std::vector<TRowChange>& changes) {
    std::vector<TGroup> groups;
    for (const TRowChange& change : changes) {
        TGroup own{.Changes = {change}};
        for (const TLogRow& row : {change.Before, change.After.value_or(TLogRow())}) {
            if (row.IsAssigned()) own.Punches.emplace(row.ChipNr, row.ChipStempel);
        }
        std::erase_if(groups, [&](TGroup& group) {
            const bool isPart = std::ranges::any_of(
                group.Punches, [&](const auto& punch) { return own.Punches.contains(punch); });
            if (!isPart) return false;
            own.Punches.merge(group.Punches);
            own.Changes.insert(own.Changes.end(), group.Changes.begin(), group.Changes.end());
            return true;
        });
        groups.push_back(std::move(own));
    }
    return groups;
}

} // namespace

// Matches the times of the last minute with punches again. Call this after each time and punch, and
// also regularly: if an expected punch doesn't arrive, the time may be another runner's. If a team
// is locked, stores the changes of the other teams.
void TFinishLog::ReassignRecentTimes(const QDateTime& asOf, bool ignoresLaterRows) noexcept {
    const std::vector<TRowChange> changes =
        CreatePunchMatcher(asOf, ignoresLaterRows).ComputeChanges();
    areTimesAssigned_ = changes.empty() || StoreReassignmentsUnlessLocked(changes);
    if (areTimesAssigned_) return;
    pendingPause_.setRemainingTime(PendingPause);
    const std::vector<TGroup> groups = GroupChangesByPunch(changes);
    for (std::size_t i = 0; i < groups.size() && groups.size() > 1; ++i)
        StoreReassignmentsUnlessLocked(groups[i].Changes);
}

// Returns whether the row's time was its runner's finish until people deleted it, or entered
// another finish or "N Ang" (not started).
bool TFinishLog::IsFinishChangedByPerson(const TLogRow& row) {
    const bool wasFinish = row.StartNr > 0 && row.HasZeit() && row.FCode == LogFehler::None;
    if (!wasFinish || isNotfall_) return false;
    Teams.Read(row.StartNr);
    return LegFinish(row) >= Zeit::Keine || HasFinishOutsideLog(row);
}

// Stores `reassignments`, except for rows whose finish was corrected by hand. If another PC has
// changed one of the rows meanwhile, stores nothing. Returns false if a table or team is locked.
bool TFinishLog::StoreReassignmentsUnlessLocked(
    const std::vector<TRowChange>& reassignments) noexcept {
    using namespace std::chrono_literals;
    const auto isOverruled = [this](const TRowChange& change) {
        const TLogRow* const row = FindRow(change.Before.IdNr);
        return row && IsFinishChangedByPerson(*row);
    };
    const auto plan = [&] {
        TChanges changes;
        for (const TGroup& group : GroupChangesByPunch(reassignments)) {
            if (std::ranges::any_of(group.Changes, isOverruled)) continue;
            for (const auto& [before, after] : group.Changes) {
                const TLogRow* const row = FindRow(before.IdNr);
                if (before.IdNr > 0 && (!row || *row != before)) return TChanges();
                const bool isSame =
                    after && after->HasSameTimeAndRunner(before); // only the flags differ
                const bool isRecheck = isSame && after->FCode == LogFehler::None;
                changes.push_back({.Before = before, .After = after, .IsRecheck = isRecheck});
            }
        }
        return changes;
    };
    const auto wait = pendingPause_.hasExpired() ? LockWait : 0ms;
    return bool(RunUnattended(wait, [&] { StoreChanges(plan); }));
}

// Matches the times and punches around the row `stored.IdNr` again. This may move the row's punch
// to another row and delete the old row. Then returns the IdNr of the row that has the punch now.
// If the returned row was changed, OnFinishGained has already sent it to the receiver PC, so
// IsToSend becomes false.
TFinishLog::TStored TFinishLog::ReassignTimesAround(TStored stored) noexcept {
    const TLogRow* row = FindRow(stored.IdNr);
    if (!row) return stored;
    const TLogRow before = *row;
    reassignPeriod_.setRemainingTime(1000 * TPunchMatcher::ReassignSeconds);
    // A punch from a card or a station's memory may be old. Then matches it with the times around
    // it, not with the latest ones.
    const QDateTime end =
        std::max(row->Lesezeit, row->StempelLesezeit).addSecs(TPunchMatcher::ReassignSeconds);
    const bool isLate =
        std::ranges::any_of(rows_, [&](const auto& entry) { return entry.second.Lesezeit > end; });
    isLate ? ReassignRecentTimes(end.addSecs(-TPunchMatcher::ReassignSeconds / 2), true)
           : ReassignRecentTimes();
    row = FindRow(stored.IdNr);
    if (!row) {
        row = FindFinishRowOfChip(before.ChipNr, [&](const TLogRow& other) {
            return other.ChipStempel == before.ChipStempel;
        });
    }
    if (row) stored.IdNr = row->IdNr;
    stored.IsToSend &= row && *row == before;
    return stored;
}

void TFinishLog::UpdateAfterStartOrCardChanges() {
    TFinishLog log(*AktWK());
    log.Reload();
    log.ApplyPendingTimes();
    log.AssignRunnersOfUnknownChips();
    log.MoveTimesWithCards();
}

void TFinishLog::SortTimesOfLegs(int startNr, int earlier, int later) {
    TFinishLog log(*AktWK());
    log.Reload();
    const auto lastOf = [&](int lNr) {
        const auto row = std::ranges::find_if(log.rows_ | std::views::reverse, [&](auto& entry) {
            const TLogRow& each = entry.second;
            return each.StartNr == startNr && each.LNr == lNr && each.HasZeit() &&
                   log.IsOfRace(each);
        });
        return row == log.rows_.rend() ? TLogRow() : row->second;
    };
    const TLogRow earlierTime = lastOf(earlier), laterTime = lastOf(later);
    if (earlierTime.HasZeit() && laterTime.HasZeit() && earlierTime.Zeit > laterTime.Zeit)
        log.SwapAssignments(earlierTime, laterTime);
}

void TFinishLog::AssignTimeByCardPunch(TFinishPunch punch) {
    TFinishLog log(*AktWK());
    log.Open();
    log.ReadRowsWithoutEvents();
    for (const TChipOwner& owner : log.Teams.FindChipOwners(punch.ChipNr))
        log.Teams.Read(owner.StartNr);
    for (const auto& [idNr, row] : log.rows_) {
        if (row.ChipNr == punch.ChipNr) log.Teams.Read(row.StartNr);
    }
    log.MoveTimesWithCards();
    bool areTimesTaken = false, hasDevice = false;
    int nearest = Zeit::Tag;
    const TRaceDay race(log.wk_);
    for (const auto& [idNr, row] : log.rows_) {
        if (!race.IsOfRace(row.Lesezeit)) continue;
        areTimesTaken |= row.IsMeasured();
        hasDevice |= row.CodeNr > 0 || row.ChipCnt & LogFlag::Device;
        const bool hasPunch = row.ChipStempel < Zeit::Keine;
        const int distance =
            hasPunch ? std::abs(TimeOfDayDifference(row.ChipStempel, punch.CodeZeit)) : nearest;
        if (distance >= nearest) continue;
        nearest = distance;
        punch.CodeNr = row.CodeNr; // cards don't contain the code of the station
    }
    if (!areTimesTaken || !hasDevice) return;
    punch.IsFromCard = true;
    punch.Lesezeit = log.Clock.Now().addMSecs(-log.MsSincePunch(punch.CodeNr, punch.CodeZeit));
    const int idNr = log.MergeChipPunch(punch).IdNr;
    // The log gives no time to a punch long before the first measured time, since it is mostly a
    // trial. This punch is on a card that was read, so it gets a time here.
    log.StoreChanges([&]() -> TChanges {
        const TLogRow* const row = log.FindRow(idNr);
        if (!row || row->HasZeit() || row->StartNr <= 0) return {};
        TLogRow timed = *row;
        timed.Zeit = log.ZeitOrStempelZeit(*row);
        timed.ChipCnt |= LogFlag::Guessed;
        return {{.Before = *row, .After = timed}};
    });
}

// Looks again for the runners of punches whose card was unknown or had two possible runners, since
// people may have corrected the card numbers. A runner who already has a finish keeps it.
void TFinishLog::AssignRunnersOfUnknownChips() {
    std::vector<TLogRow> unknown;
    for (const auto& [idNr, row] : rows_) {
        if (row.FCode == LogFehler::UnknownChip && IsOfRace(row)) unknown.push_back(row);
    }
    std::vector<std::pair<TLogRow, std::vector<TChipOwner>>> known;
    RunWithLog([&] {
        Teams.Open();
        for (const TLogRow& row : unknown) {
            if (Teams.StartNrsOf(row.ChipNr).isEmpty()) continue;
            known.emplace_back(row, Teams.FindChipOwners(row.ChipNr));
        }
    });
    for (auto& [row, owners] : known) {
        const int zeit = ZeitOrStempelZeit(row);
        const TChipOwner* const owner = UpdateZieleAndFindOwnerAt(owners, zeit);
        if (!owner || owner->Run.KatStart > zeit) continue;
        StoreChanges([&]() -> TChanges {
            const TLogRow* const currentRow = FindUnchangedRow(row);
            if (!currentRow) return {};
            TLogRow named = *currentRow;
            named.StartNr = owner->StartNr;
            named.LNr = owner->LNr;
            Teams.Read(named.StartNr);
            TChange punchMove = PlanPunchMove(named);
            punchMove.After->ChipNr = named.ChipNr;
            const bool isOfTyped = punchMove.Before.IdNr > 0 && !currentRow->IsMeasured() &&
                                   std::abs(punchMove.After->Zeit - zeit) < LateForNumber;
            if (isOfTyped) return {punchMove, {.Before = *currentRow}};
            const bool hasFinish = LegFinish(named) < Zeit::Keine;
            return {{.Before = *currentRow, .After = named, .IsRecheck = hasFinish}};
        });
    }
}

// If a time was assigned by a card's punch, and the card now belongs to another runner, moves the
// time to him.
void TFinishLog::MoveTimesWithCards() {
    const auto hasOtherRunner = [this](const TLogRow& row) {
        const bool isByChip = row.ChipNr > 0 && row.ChipStempel < Zeit::Keine &&
                              !(row.ChipCnt & (LogFlag::Numbered | LogFlag::Corrected));
        const TRaceTeam* const team = isByChip ? Teams.Find(row.StartNr) : nullptr;
        const TRaceRunner* const runner = team ? team->Runner(row.LNr) : nullptr;
        return runner && runner->ChipNr != row.ChipNr && IsOfRace(row) &&
               !Teams.StartNrsOf(row.ChipNr).isEmpty();
    };
    std::vector<TLogRow> rowsToMove;
    for (const auto& [idNr, row] : rows_) {
        if (hasOtherRunner(row)) rowsToMove.push_back(row);
    }
    if (rowsToMove.empty()) return;
    TChanges moves;
    RunWithLog([&] {
        Teams.Open();
        for (const TLogRow& row : rowsToMove) {
            for (const TChipOwner& owner : Teams.FindChipOwners(row.ChipNr)) {
                TLogRow moved = row;
                moved.StartNr = owner.StartNr;
                moved.LNr = owner.LNr;
                moved.FCode = LogFehler::Unchecked;
                if (!Teams.IsPunchOnCard(moved)) continue;
                moves.push_back({.Before = row, .After = moved});
                break;
            }
        }
    });
    if (moves.empty()) return;
    StoreChanges([&] {
        TChanges changes = moves;
        std::erase_if(changes,
                      [&](const TChange& change) { return !FindUnchangedRow(change.Before); });
        return changes;
    });
}
