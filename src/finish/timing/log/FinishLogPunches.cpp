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
           std::abs(Between(row.ChipStempel, punch.CodeZeit)) < SameRun;
}

// Returns the first finish of this card that isIt accepts, or nullptr.
const TLogRow* TFinishLog::FindRowOfChip(int chipNr,
                                         const std::function<bool(const TLogRow&)>& isIt) const {
    for (const auto& [idNr, row] : rows_) {
        const bool isFinish = row.ZTyp == LogTyp::Ziel && row.FCode != LogFehler::BeforeStart;
        if (isFinish && chipNr > 0 && row.ChipNr == chipNr && isIt(row) && IsOfRace(row)) {
            return &row;
        }
    }
    return nullptr;
}

// A runner without a finish counts as back once he has punched.
const TChipOwner* TFinishLog::FindOwner(std::vector<TChipOwner>& owners, int zeit) const {
    for (TChipOwner& owner : owners) {
        if (owner.Run.Ziel < Zeit::Keine) continue;
        const TLogRow* const row =
            FindRowOfChip(owner.ChipNr, [&](const TLogRow& own) { return owner.Has(own); });
        if (!row) continue;
        owner.Run.Ziel = ZeitOf(*row);
    }
    return OwnerAt(owners, zeit);
}

TPunchTimes TFinishLog::LastTimes(const QDateTime& now, bool isPast) const {
    constexpr int enough = 40; // taken times, to know clock and way if the beam has failed
    std::vector<TLogRow> last;
    int times = 0;
    const TRaceDay race(wk_);
    for (const auto& [idNr, row] : std::views::reverse(rows_)) {
        const bool isFull = last.size() >= TPunchTimes::Rows;
        if (isFull && times >= enough) break;
        if ((isFull && !row.IsTaken()) || row.ZTyp != LogTyp::Ziel) continue;
        if (!race.IsOfRace(row.Lesezeit) || (isPast && row.Lesezeit > now)) continue;
        if (!row.HasZeit() && row.FCode == LogFehler::None) continue; // the runner was back before
        last.push_back(row);
        times += row.IsTaken();
    }
    return {std::move(last), wk_.NullZeit, now};
}

// Without a time, converts the punch to the clock that takes the times.
int TFinishLog::ZeitOf(const TLogRow& row) const {
    if (row.HasZeit()) return row.Zeit;
    return TChipSatz(wk_).GetWKZeitsc6(row.ChipStempelTag.value_or(-1), row.ChipStempel) -
           LastTimes().ClockAhead(row).value_or(0);
}

// Returns the time from crossing the line to punching, by the two clocks.
int TFinishLog::WayOf(const TLogRow& pair) const {
    return Between(pair.Zeit + wk_.NullZeit, pair.ChipStempel);
}

// Uses the smallest difference, because times arrive late and are cut. Three that agree end the
// search: older ones may be from before a clock was set or the device exchanged.
int TFinishLog::PCAhead() const {
    constexpr int enough = 10, several = 3, alike = 150;
    const QDateTime now = QDateTime::currentDateTime();
    const qint64 pcAhead = Clock.At(now).msecsTo(now);
    const int exact = (pcAhead == 0 ? 1 : 3) * Zeit::Sekunde; // precision of TFolderClock
    const TRaceDay race(wk_);
    std::vector<int> ahead;
    for (const auto& [idNr, row] : std::views::reverse(rows_)) {
        const bool isDevices = row.ChipCnt & LogFlag::Device && row.FCode == LogFehler::None;
        if (!isDevices || row.StartNr <= 0 || !row.Lesezeit.isValid() || !IsOfRace(row)) continue;
        const QDateTime here = row.Lesezeit.addMSecs(pcAhead);
        const QTime came = here.addSecs(race.StationsAhead(here)).time();
        ahead.push_back(Between(row.Zeit + wk_.NullZeit, came.msecsSinceStartOfDay() / 10));
        const auto isAlike = [&](int other) { return std::abs(other - ahead.back()) <= alike; };
        if (ahead.size() == enough || std::ranges::count_if(ahead, isAlike) == several) break;
    }
    const int least = ahead.empty() ? 0 : std::ranges::min(ahead);
    return std::abs(least) > exact ? least : 0;
}

qint64 TFinishLog::SincePunched(int codeNr, int codeZeit) const {
    int ahead = 0, nearest = 2 * Zeit::Tag;
    const auto compare = [&](int says, const QDateTime& came, int rank) {
        const int apart = std::abs(Between(says, codeZeit)) + rank * Zeit::Tag;
        if (!came.isValid() || apart >= nearest) return;
        nearest = apart;
        ahead = Between(came.time().msecsSinceStartOfDay() / 10, says);
    };
    const TRaceDay race(wk_);
    for (const auto& [idNr, row] : rows_) {
        if (!race.IsOfRace(row.Lesezeit)) continue;
        const bool isOfStation = row.CodeNr == codeNr && row.ChipStempel < Zeit::Keine;
        if (isOfStation) compare(row.ChipStempel, row.StempelLesezeit, 0);
        if (row.IsTaken()) compare(row.Zeit + wk_.NullZeit, row.Lesezeit, 1);
    }
    const int shown = Clock.Now().time().msecsSinceStartOfDay() / 10 + ahead;
    const int since = ((shown - codeZeit) % Zeit::Tag + Zeit::Tag) % Zeit::Tag;
    return 10LL * (since > Zeit::Tag - Zeit::Stunde ? since - Zeit::Tag : since);
}

static void Put(const TFinishPunch& punch, TLogRow& row) {
    row.ChipStempel = punch.CodeZeit;
    row.ChipStempelTag = punch.CodeTag;
    row.StempelLesezeit = punch.Lesezeit;
    row.CodeNr = punch.CodeNr;
}

// Gives the punch's runner the time that was typed for his leg without saying who it was.
void TFinishLog::ChooseRunner(std::vector<TChipOwner>& owners, const TLogRow& punch) {
    const TChipOwner* const owner = FindOwner(owners, ZeitOf(punch));
    if (!owner) return;
    const int ahead = LastTimes().ClockAhead(punch).value_or(0);
    std::optional<TLogRow> own;
    int least = LateForNumber;
    for (const auto& [idNr, row] : rows_) {
        if (row.FCode != LogFehler::XtraOpen || !owner->Has(row) || !IsOfRace(row)) continue;
        const int late = std::abs(Between(row.Zeit + wk_.NullZeit, punch.ChipStempel) - ahead);
        if (late < least) own = row;
        least = std::min(least, late);
    }
    if (own) Assign(*own, owner->StartNr, owner->LNr, true);
}

TFinishLog::TStored TFinishLog::MergeChipPunch(const TFinishPunch& punch) {
    if (punch.CodeZeit >= Zeit::AlsNull) return {};
    TLogRow row;
    row.Lesezeit = punch.Lesezeit;
    Put(punch, row);
    std::vector<TChipOwner> owners;
    bool isHome = false;
    int wentBack = 0; // when his card was read: he may have gone back for a control
    const auto findOwners = [&] {
        owners = Teams.FindChip(punch.ChipNr, punch.IsDazetag);
        for (const TChipOwner& owner : owners) Teams.Read(owner.StartNr);
        const int zeit = ZeitOf(row);
        const TChipOwner* const owner = punch.IsOfCard ? nullptr : FindOwner(owners, zeit);
        const std::optional<int> read = owner ? Teams.ReadAfterFinish(*owner) : std::nullopt;
        if (!read || *read >= zeit) return;
        isHome = Teams.IsOK(*owner);
        wentBack = *read;
    };
    if (isNotfall_) {
        TryTeams(findOwners);
    } else { // throws if tables are locked: otherwise the punch would stay without a runner
        WithLog([&] {
            Teams.Open();
            findOwners();
        });
    }

    ChooseRunner(owners, row);
    bool isOwn = false;
    InTransaction([&] {
        const int ahead = LastTimes().ClockAhead(row).value_or(0);
        const TChipOwner* const owner = FindOwner(owners, ZeitOf(row));
        const auto isHis = [&](const TLogRow& own) {
            if (ZeitOf(own) < wentBack) return false;
            // Some minutes later it is another finish of his: he may not have been back before.
            const bool isSaid = own.SaidBy() == TSaidBy::Person;
            if (own.IsTaken() && !isSaid && !CanBePunchOf(own, punch)) return false;
            if (owner && own.StartNr > 0) return owner->Has(own);
            // If two runners may have the card, a typed start number doesn't tell whose it is.
            return CanBePunchOf(own, punch) && (own.StartNr <= 0 || owners.empty());
        };
        if (const TLogRow* const own = FindRowOfChip(owner ? owner->ChipNr : punch.ChipNr, isHis)) {
            row = *own;
            isOwn = true;
            // A runner who isn't sure punches twice: the first punch counts. After three minutes it
            // is the one nearer to the taken time, since he may have tried his card before.
            const auto way = [&](const TLogRow& pair) { return std::abs(WayOf(pair) - ahead); };
            TLogRow now = row;
            Put(punch, now);
            const bool hasPunched = row.ChipStempel < Zeit::Keine;
            const bool stays = CanBePunchOf(row, punch) || (row.IsTaken() && way(row) <= way(now));
            if (hasPunched && stays) return;
            row = now;
        }
        if (!row.IsTaken()) row.Lesezeit = punch.Lesezeit; // an earlier punch may have been a trial
        if (isOwn && row.SaidBy() == TSaidBy::Person) {
            // The punch was matched by the start number, which may be mistyped.
            row.ChipCnt &= ~(LogFlag::Merged | LogFlag::Late);
            const int way = row.HasZeit() ? WayOf(row) : 0;
            if (std::min(std::abs(way), std::abs(way - ahead)) >= LateForNumber) {
                row.ChipCnt |= LogFlag::Late;
            }
        }
        if (!isOwn) {
            row.StartNr = owner ? owner->StartNr : -1;
            row.LNr = owner ? owner->LNr : -1;
            row.ChipNr = owner ? owner->ChipNr : punch.ChipNr;
            // A runner who is back already and punches again needs no time.
            row.FCode = isHome            ? LogFehler::None
                        : row.StartNr > 0 ? LogFehler::Unchecked
                                          : LogFehler::Chip;
            if (punch.IsOfCard) row.ChipCnt = LogFlag::OfCard;
        }
        isOwn ? WriteRow(row) : AppendRow(row);
    });
    Remember(row);
    TellNews();
    return WithTimes({.IdNr = row.IdNr, .IsToSend = !isOwn});
}

// --- Assigning times to punches ---

namespace {

// Changes that move a runner between rows, and are stored together or not at all.
struct TGroup {
    std::set<std::pair<int, int>> Punches = {};
    std::vector<TRowChange> Changes = {};
};

std::vector<TGroup> Groups(const std::vector<TRowChange>& changes) {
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

// Assigns the times of the last minute anew. Call it after each time and punch, and regularly in
// between: both show whose the times are. A locked team gets its time later, and the others don't
// wait.
void TFinishLog::GiveTimes(const QDateTime& now, bool isPast) noexcept {
    const std::vector<TRowChange> changes = LastTimes(now, isPast).Changes();
    areTimesGiven_ = changes.empty() || Give(changes);
    if (areTimesGiven_) return;
    pendingPause_.setRemainingTime(PendingPause);
    const std::vector<TGroup> groups = Groups(changes);
    for (std::size_t i = 0; i < groups.size() && groups.size() > 1; ++i) Give(groups[i].Changes);
}

// Returns whether people have overruled this row: its runner has "N Ang", another finish or none.
bool TFinishLog::IsOverruled(const TLogRow& row) {
    const bool wasHis = row.StartNr > 0 && row.HasZeit() && row.FCode == LogFehler::None;
    if (!wasHis || isNotfall_) return false;
    Teams.Read(row.StartNr);
    return LegFinish(row) >= Zeit::Keine || HasOtherFinish(row);
}

// Returns false if something is locked. Does nothing if another PC has changed a row: the next call
// of GiveTimes() considers that. Skips groups in which people have overruled a row.
bool TFinishLog::Give(const std::vector<TRowChange>& given) noexcept {
    using namespace std::chrono_literals;
    const auto isOverruled = [this](const TRowChange& change) {
        const TLogRow* const row = Row(change.Before.IdNr);
        return row && IsOverruled(*row);
    };
    const auto plan = [&] {
        TChanges changes;
        for (const TGroup& group : Groups(given)) {
            if (std::ranges::any_of(group.Changes, isOverruled)) continue;
            for (const auto& [before, after] : group.Changes) {
                const TLogRow* const row = Row(before.IdNr);
                if (before.IdNr > 0 && (!row || *row != before)) return TChanges();
                const bool isSame = after && after->IsSameAs(before); // only the flags differ
                const bool isRecheck = isSame && after->FCode == LogFehler::None;
                changes.push_back({.Before = before, .After = after, .IsRecheck = isRecheck});
            }
        }
        return changes;
    };
    const auto wait = pendingPause_.hasExpired() ? LockWait : 0ms;
    return bool(RunUnattended(wait, [&] { Change(plan); }));
}

// Assigns the times of the last minute anew. The stored punch may be in the row of its time then,
// or already reported to the receiver PC.
TFinishLog::TStored TFinishLog::WithTimes(TStored stored) noexcept {
    const TLogRow* row = Row(stored.IdNr);
    if (!row) return stored;
    const TLogRow before = *row;
    turn_.setRemainingTime(1000 * TPunchTimes::StaysOpen);
    // A punch from a card or a station's memory may be old: it belongs to the times of its minute.
    const QDateTime end =
        std::max(row->Lesezeit, row->StempelLesezeit).addSecs(TPunchTimes::StaysOpen);
    const bool isLate =
        std::ranges::any_of(rows_, [&](const auto& entry) { return entry.second.Lesezeit > end; });
    isLate ? GiveTimes(end.addSecs(-TPunchTimes::StaysOpen / 2), true) : GiveTimes();
    row = Row(stored.IdNr);
    if (!row) {
        row = FindRowOfChip(before.ChipNr, [&](const TLogRow& one) {
            return one.ChipStempel == before.ChipStempel;
        });
    }
    if (row) stored.IdNr = row->IdNr;
    stored.IsToSend &= row && *row == before;
    return stored;
}

void TFinishLog::Follow() {
    TFinishLog log(*AktWK());
    log.Reload();
    log.ApplyPending();
    log.FindRunners();
    log.FollowRuns();
}

void TFinishLog::FollowChangedLegs(int startNr, int earlier, int later) {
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
    const TLogRow one = lastOf(earlier), other = lastOf(later);
    if (one.HasZeit() && other.HasZeit() && one.Zeit > other.Zeit) log.Swap(one, other);
}

void TFinishLog::FollowCard(TFinishPunch punch) {
    TFinishLog log(*AktWK());
    log.Open();
    log.ReadRows();
    for (const TChipOwner& owner : log.Teams.FindChip(punch.ChipNr)) log.Teams.Read(owner.StartNr);
    for (const auto& [idNr, row] : log.rows_) {
        if (row.ChipNr == punch.ChipNr) log.Teams.Read(row.StartNr);
    }
    log.FollowRuns();
    bool areTimesTaken = false, hasDevice = false;
    int nearest = Zeit::Tag;
    const TRaceDay race(log.wk_);
    for (const auto& [idNr, row] : log.rows_) {
        if (!race.IsOfRace(row.Lesezeit)) continue;
        areTimesTaken |= row.IsTaken();
        hasDevice |= row.CodeNr > 0 || row.ChipCnt & LogFlag::Device;
        const bool hasPunch = row.ChipStempel < Zeit::Keine;
        const int apart = hasPunch ? std::abs(Between(row.ChipStempel, punch.CodeZeit)) : nearest;
        if (apart >= nearest) continue;
        nearest = apart;
        punch.CodeNr = row.CodeNr; // cards don't say at which station it was
    }
    if (!areTimesTaken || !hasDevice) return;
    punch.IsOfCard = true;
    punch.Lesezeit = log.Clock.Now().addMSecs(-log.SincePunched(punch.CodeNr, punch.CodeZeit));
    const int idNr = log.MergeChipPunch(punch).IdNr;
    // A punch long before the first time gets no time, since most are trials. This one is on a read
    // card, so it gets one.
    log.Change([&]() -> TChanges {
        const TLogRow* const row = log.Row(idNr);
        if (!row || row->HasZeit() || row->StartNr <= 0) return {};
        TLogRow timed = *row;
        timed.Zeit = log.ZeitOf(*row);
        timed.ChipCnt |= LogFlag::Guessed;
        return {{.Before = *row, .After = timed}};
    });
}

// Looks again for the runners of punches whose card nobody had, or two who were out: the entries
// may have been corrected. A finish that the runner has by now stays.
void TFinishLog::FindRunners() {
    std::vector<TLogRow> unknown;
    for (const auto& [idNr, row] : rows_) {
        if (row.FCode == LogFehler::Chip && IsOfRace(row)) unknown.push_back(row);
    }
    std::vector<std::pair<TLogRow, std::vector<TChipOwner>>> known;
    WithLog([&] {
        Teams.Open();
        for (const TLogRow& row : unknown) {
            if (Teams.StartNrsOf(row.ChipNr).isEmpty()) continue;
            known.emplace_back(row, Teams.FindChip(row.ChipNr));
        }
    });
    for (auto& [row, owners] : known) {
        const int zeit = ZeitOf(row);
        const TChipOwner* const owner = FindOwner(owners, zeit);
        if (!owner || owner->Run.KatStart > zeit) continue;
        Change([&]() -> TChanges {
            const TLogRow* const now = AsSeen(row);
            if (!now) return {};
            TLogRow named = *now;
            named.StartNr = owner->StartNr;
            named.LNr = owner->LNr;
            Teams.Read(named.StartNr);
            TChange typed = FreePunch(named);
            typed.After->ChipNr = named.ChipNr;
            const bool isOfTyped = typed.Before.IdNr > 0 && !now->IsTaken() &&
                                   std::abs(typed.After->Zeit - zeit) < LateForNumber;
            if (isOfTyped) return {typed, {.Before = *now}};
            const bool hasFinish = LegFinish(named) < Zeit::Keine;
            return {{.Before = *now, .After = named, .IsRecheck = hasFinish}};
        });
    }
}

// If a card's run was given to another runner, he gets its time too: he had run with that card.
void TFinishLog::FollowRuns() {
    const auto hasLeft = [this](const TLogRow& row) {
        const bool isByChip = row.ChipNr > 0 && row.ChipStempel < Zeit::Keine &&
                              !(row.ChipCnt & (LogFlag::Numbered | LogFlag::Corrected));
        const TRaceTeam* const team = isByChip ? Teams.Find(row.StartNr) : nullptr;
        const TRaceRunner* const runner = team ? team->Runner(row.LNr) : nullptr;
        return runner && runner->ChipNr != row.ChipNr && IsOfRace(row) &&
               !Teams.StartNrsOf(row.ChipNr).isEmpty();
    };
    std::vector<TLogRow> left;
    for (const auto& [idNr, row] : rows_) {
        if (hasLeft(row)) left.push_back(row);
    }
    if (left.empty()) return;
    TChanges moves;
    WithLog([&] {
        Teams.Open();
        for (const TLogRow& row : left) {
            for (const TChipOwner& owner : Teams.FindChip(row.ChipNr)) {
                TLogRow moved = row;
                moved.StartNr = owner.StartNr;
                moved.LNr = owner.LNr;
                moved.FCode = LogFehler::Unchecked;
                if (!Teams.HasRun(moved)) continue;
                moves.push_back({.Before = row, .After = moved});
                break;
            }
        }
    });
    if (moves.empty()) return;
    Change([&] {
        TChanges changes = moves;
        std::erase_if(changes, [&](const TChange& change) { return !AsSeen(change.Before); });
        return changes;
    });
}
