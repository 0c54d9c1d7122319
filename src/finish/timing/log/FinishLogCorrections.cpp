// Changes rows and the finishes of their teams.
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "finish/timing/log/FinishLog.h"
#include "framework/controls/forms/Guard.h"

#include <QScopedValueRollback>

#include <set>

// --- Changing rows and finishes together ---

// Removes all old finishes before it writes new ones: in a swap each row gets the other's runner.
std::vector<TLogRow> TFinishLog::ChangeResults(TChanges& changes) {
    for (auto& [before, after, isChosen, isRecheck] : changes) {
        const bool stays = after && after->IsOfRunner(before);
        if (before.FCode == LogFehler::None) Teams.SettleLNr(before);
        if (after && !after->IsSameAs(before)) {
            after->ChipCnt &= ~(LogFlag::Sent | LogFlag::Late | LogFlag::WasAbsent);
        }
        if (stays) {
            after->LNr = before.LNr;
            after->ChipCnt |= before.ChipCnt & LogFlag::WasAbsent;
        }
        if (after && !isChosen) isChosen = Teams.IsByCard(*after);
        if (after && isChosen) Teams.SettleLNr(*after);
    }
    std::vector<TLogRow> cleared;
    for (const auto& [before, after, isChosen, isRecheck] : changes) {
        const bool stays = after && after->StartNr == before.StartNr && after->LNr == before.LNr &&
                           after->Zeit == before.Zeit;
        if (!stays && Teams.ClearLegResult(before)) cleared.push_back(before);
    }
    for (TChange& change : changes) {
        if (change.IsRecheck) {
            if (Recheck(change)) cleared.push_back(change.Before);
        } else if (change.After) {
            Teams.Read(change.After->StartNr);
            // A computed time gives way to a finish that the runner has, and to his other times.
            const bool isFree = LegFinish(*change.After) >= Zeit::Keine &&
                                !(std::ranges::count(cleared, change.Before) > 0 &&
                                  FindOtherTime(change.Before, changes));
            if (change.After->IsTaken() ? HasOtherFinish(*change.After) : !isFree) {
                Teams.CheckRunner(*change.After, change.IsChosen);
            } else {
                Teams.ApplyLegResult(*change.After, change.IsChosen);
            }
        }
    }
    for (const TLogRow& former : cleared) {
        const std::optional<TLogRow> other = FindOtherTime(former, changes);
        if (!other) continue;
        TLogRow counts = *other;
        counts.ChipCnt &= ~LogFlag::Sent;
        Teams.ApplyLegResult(counts, true);
        changes.push_back({.Before = *other, .After = counts, .IsRecheck = true});
    }
    return cleared;
}

// If so, nobody is asked again which runner of the leg it was.
static bool WasChosen(const TLogRow& row) {
    return row.FCode == LogFehler::None || row.FCode == LogFehler::BeforeStart;
}

// Checks a time after its runner's start has changed: it may be too early now, or not any more.
bool TFinishLog::Recheck(TChange& change) {
    TLogRow& row = *change.After;
    Teams.Read(row.StartNr);
    row.FCode = Teams.Check(row);
    if (row.FCode == LogFehler::BeforeStart) {
        return LegFinish(row) != Zeit::Keine && Teams.ClearLegResult(row);
    }
    if (row.FCode == LogFehler::None && LegFinish(row) == Zeit::Keine) {
        row.ChipCnt &= ~LogFlag::Sent;
        Teams.ApplyLegResult(row, WasChosen(change.Before));
    }
    return false;
}

// Returns the newest other time of a runner who has lost his finish and got no new one.
std::optional<TLogRow> TFinishLog::FindOtherTime(const TLogRow& former, const TChanges& changes) {
    const auto isHis = [&](const TLogRow& row) {
        return row.StartNr == former.StartNr && row.LNr == former.LNr && row.HasZeit() &&
               row.FCode == LogFehler::None && IsOfRace(row);
    };
    Teams.Read(former.StartNr);
    if (LegFinish(former) != Zeit::Keine) return {};
    for (auto known = rows_.rbegin(); known != rows_.rend(); ++known) {
        const int idNr = known->first;
        const bool isChanging =
            std::any_of(changes.begin(), changes.end(),
                        [&](const auto& change) { return change.Before.IdNr == idNr; });
        if (!isChanging && isHis(known->second)) return known->second;
    }
    return {};
}

// Calls plan within the transaction, so that nobody else can change the rows that it reads.
bool TFinishLog::Change(const std::function<TChanges()>& plan, bool callerSends) {
    TChanges changes;
    std::vector<TLogRow> cleared;
    const auto writeRows = [&] {
        for (TChange& change : changes) {
            if (change.After) {
                change.After->IdNr > 0 ? WriteRow(*change.After) : AppendRow(*change.After);
            } else if (logDB_.Locate(FinishLog::IdNr, change.Before.IdNr)) {
                logDB_.Delete();
            }
        }
    };
    const auto withTeams = [this](std::vector<TOwnTable*> tables, const auto& work) {
        TOwnTable teams(Teams.Teams()), runners(Teams.Runners()), cards(Teams.Cards());
        tables.insert(tables.end(), {&teams, &runners, &cards});
        TTableTransaction transaction(tables);
        Teams.Open();
        work();
        transaction.Commit();
    };
    if (isNotfall_) {
        InTransaction([&] {
            changes = plan();
            TChanges applied = changes;
            if (TryTeams([&] { withTeams({}, [&] { cleared = ChangeResults(applied); }); })) {
                changes = applied;
            } else {
                cleared.clear();
            }
            writeRows();
        });
    } else {
        WithLog([&] {
            TOwnTable log(logDB_);
            withTeams({&log}, [&] {
                logDB_.Refresh();
                ReadSettings();
                TakeIn();
                changes = plan();
                cleared = ChangeResults(changes);
                writeRows();
            });
        });
    }

    for (const TLogRow& row : cleared) {
        if (IsFoundByChip(row)) Guarded([&] { OnFinishTaken(row.ChipNr); });
    }
    std::set<int> startNrs;
    for (const TChange& change : changes) {
        startNrs.insert(change.Before.StartNr);
        if (change.After) {
            startNrs.insert(change.After->StartNr);
            Remember(*change.After);
            const bool isToSend =
                change.After->FCode == LogFehler::None && !(change.After->ChipCnt & LogFlag::Sent);
            if (isToSend && (change.IsRecheck || !callerSends)) {
                Guarded([&] { OnCountsAgain(change.After->IdNr); });
            }
        } else {
            rows_.erase(change.Before.IdNr);
            changed_.erase(change.Before.IdNr);
            Guarded([&] { OnRowDeleted(change.Before.IdNr); });
        }
    }
    TellNews();
    for (const int startNr : startNrs) RecheckTeamRows(startNr);
    return !changes.empty();
}

// Returns whether the runner is the first one with his card. The receiver PC gets only the card's
// number, and looks for that one.
bool TFinishLog::IsFoundByChip(const TLogRow& row) noexcept {
    std::vector<TChipOwner> owners;
    TryTeams([&] { owners = Teams.FindChip(row.ChipNr); });
    return !owners.empty() && owners.front().Has(row);
}

// Goes leg by leg, since a new finish changes the start of the next leg.
void TFinishLog::RecheckTeamRows(int startNr) noexcept {
    if (startNr <= 0 || isRechecking_) return;
    const QScopedValueRollback rechecking(isRechecking_, true);
    std::multimap<int, int> rows; // leg → IdNr
    for (const auto& [idNr, row] : rows_) {
        if (row.StartNr == startNr) rows.emplace(SplitLNr(row.LNr).Leg, idNr);
    }
    const auto isOutdated = [&](const TLogRow& row) {
        return row.StartNr == startNr && row.HasZeit() && row.FCode != LogFehler::XtraOpen &&
               row.FCode != Teams.Check(row) && IsOfRace(row);
    };
    const auto readTeam = [&] { return TryTeams([&] { Teams.Read(startNr); }); };
    if (!readTeam()) return;
    for (const auto& [leg, idNr] : rows) {
        if (!Row(idNr)) continue;
        if (isOutdated(*Row(idNr))) {
            TryChanges(logDB_, [&] {
                Change([&]() -> TChanges {
                    const TLogRow* const row = Row(idNr);
                    if (!row || !isOutdated(*row)) return {};
                    return {{.Before = *row, .After = *row, .IsRecheck = true}};
                });
            });
            if (!readTeam()) return;
        }
        if (Row(idNr)) Remember(TLogRow(*Row(idNr)));
    }
}

// --- Corrections by people ---

static TLogRow Reassigned(TLogRow row, const TLogAssignment& assignment) {
    row.Assignment() = assignment;
    row.ChipCnt |= LogFlag::Corrected;
    row.ChipCnt &= ~(LogFlag::Late | LogFlag::Guessed);
    row.FCode = LogFehler::Unchecked;
    return row;
}

// Returns what stays of a row whose runner moves away; std::nullopt if its time wasn't taken.
static std::optional<TLogRow> Left(const TLogRow& row) {
    if (!row.IsTaken()) return {};
    TLogRow left = Reassigned(row, {});
    left.ChipCnt &= LogFlag::Taken;
    return left;
}

// Returns the stored row, or nullptr if it is gone or has changed.
const TLogRow* TFinishLog::AsSeen(const TLogRow& seen) const {
    const TLogRow* const row = Row(seen.IdNr);
    return row && row->IsSameAs(seen) ? row : nullptr;
}

// Returns the row with the punch that belongs to a time assigned by hand: the nearest one, since
// the runner may have tried his card before. Returns nullptr if that punch has a taken time which a
// person has assigned too, or which is a minute away: the number may be mistyped.
const TLogRow* TFinishLog::PunchFor(const TLogRow& time) const {
    const TLogRow* punch = nullptr;
    int nearest = INT_MAX;
    for (const auto& [idNr, row] : rows_) {
        const bool isHis = row.IdNr != time.IdNr && row.ChipStempel < Zeit::Keine &&
                           row.IsOfRunner(time) && IsOfRace(row);
        if (!isHis || std::abs(ZeitOf(row) - time.Zeit) >= nearest) continue;
        nearest = std::abs(ZeitOf(row) - time.Zeit);
        punch = &row;
    }
    const bool stays = punch && punch->IsTaken() &&
                       (punch->SaidBy() == TSaidBy::Person || nearest >= Zeit::Minute);
    return stays ? nullptr : punch;
}

// Moves the punch of a runner who loses this time to another time of his, or to a new row.
TFinishLog::TChange TFinishLog::FreePunch(const TLogRow& former) const {
    const auto other = std::ranges::find_if(rows_, [&](const auto& entry) {
        const TLogRow& row = entry.second;
        return row.IdNr != former.IdNr && row.HasZeit() && row.ChipStempel >= Zeit::Keine &&
               row.IsOfRunner(former) && IsOfRace(row);
    });
    if (other != rows_.end()) {
        TLogRow own = other->second;
        own.SetPunch(former);
        return {.Before = other->second, .After = own, .IsRecheck = true};
    }
    TLogRow punch;
    punch.Assignment() = former;
    punch.Lesezeit = former.StempelLesezeit;
    return {.After = punch};
}

// The first change must give a time to a runner by hand. Adds the changes that move his punch.
void TFinishLog::MovePunches(TChanges& changes) {
    const TLogRow former = changes.front().Before;
    TLogRow time = *changes.front().After;
    if (!former.IsTaken()) {
        // The correction says whose the punch is, unless the card with that punch has been read.
        if (former.IsOfRunner(time) || isNotfall_ || !Teams.HasRun(former)) return;
        time.ChipCnt |= LogFlag::Typed;
    }
    const TLogRow* const own = PunchFor(time);
    const bool hadPunch = former.StartNr > 0 && former.ChipStempel < Zeit::Keine;
    if (hadPunch && !former.IsOfRunner(time)) {
        if (time.StartNr > 0) changes.push_back(FreePunch(former));
        time.SetPunch({});
    }
    if (own && time.ChipStempel >= Zeit::Keine) {
        time.SetPunch(*own);
        changes.push_back({*own, Left(*own)});
    }
    changes.front().After = time;
}

// Assigns the times around the corrected one anew: it may show whose they are.
bool TFinishLog::Correct(const std::function<TChanges()>& plan) {
    QDateTime came;
    const auto planAndNote = [&] {
        TChanges changes = plan();
        if (!changes.empty()) came = changes.front().Before.Lesezeit;
        return changes;
    };
    const bool isDone = Change(planAndNote, true);
    turn_.setRemainingTime(1000 * TPunchTimes::StaysOpen);
    // Cards are read minutes later. Runners who came in together are looked at as they were then.
    if (came.isValid()) GiveTimes(came.addSecs(TPunchTimes::StaysOpen / 2), true);
    GiveTimes(Clock.Now());
    return isDone;
}

// Also accepts a row to which the program has given another runner while the user typed.
bool TFinishLog::Assign(TLogRow seen, int startNr, int lNr, bool isChosen) {
    return Correct([&]() -> TChanges {
        const TLogRow* const row = Row(seen.IdNr);
        const bool isSame = row && row->IsTaken() && row->Zeit == seen.Zeit;
        if (!(isSame && row->SaidBy() != TSaidBy::Person) && !AsSeen(seen)) return {};
        TLogRow after = Reassigned(*row, *row);
        after.StartNr = startNr;
        after.LNr = lNr;
        after.ChipNr = -1;
        after.ZTyp = LogTyp::Ziel;
        TChanges changes{{*row, after, isChosen}};
        MovePunches(changes);
        return changes;
    });
}

// If the runner has punched, he gets another time.
bool TFinishLog::CancelAssignment(TLogRow seen) {
    return Correct([&]() -> TChanges {
        const TLogRow* const row = AsSeen(seen);
        if (!row || !row->IsAssigned() || !row->HasZeit()) return {};
        if (!row->IsTaken()) return {{*row, std::nullopt}};
        TChanges changes{{*row, Reassigned(*row, {})}};
        if (row->ChipStempel < Zeit::Keine) changes.push_back(FreePunch(*row));
        return changes;
    });
}

bool TFinishLog::Shift(TLogRow from, TLogRow to) {
    return Correct([&]() -> TChanges {
        const TLogRow* const source = AsSeen(from);
        const TLogRow* const target = AsSeen(to);
        if (!source || !target || !source->IsAssigned() || target->IsAssigned()) return {};
        return {{*source, Left(*source)},
                {*target, Reassigned(*target, *source), WasChosen(*source)}};
    });
}

bool TFinishLog::Swap(TLogRow one, TLogRow other) {
    return Correct([&]() -> TChanges {
        const TLogRow* const first = AsSeen(one);
        const TLogRow* const second = AsSeen(other);
        if (!first || !second) return {};
        return {{*first, Reassigned(*first, *second), WasChosen(*second)},
                {*second, Reassigned(*second, *first), WasChosen(*first)}};
    });
}

bool TFinishLog::Delete(TLogRow seen) {
    return Correct([&]() -> TChanges {
        const TLogRow* const row = AsSeen(seen);
        if (!row || !CanDelete(*row)) return {};
        return {{*row, std::nullopt}};
    });
}
