// Changes rows of the finish log together with the finishes of their teams.
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "finish/timing/log/FinishLog.h"
#include "framework/controls/forms/Guard.h"

#include <QScopedValueRollback>

#include <set>

// --- Changing rows and finishes together ---

// Removes all old finishes before it writes new ones, since two rows may exchange their runners.
void TFinishLog::ApplyChangesToTeams(TChanges& changes, std::vector<TLogRow>& cleared) {
    cleared.clear();
    for (auto& [before, after, isChosen, isRecheck] : changes) {
        const bool stays = after && after->IsOfRunner(before);
        if (before.FCode == LogFehler::None) Teams.EnsureXtraLNrInRow(before);
        if (after && !after->HasSameTimeAndRunner(before)) {
            after->ChipCnt &= ~(LogFlag::Sent | LogFlag::PunchFarAway | LogFlag::WasNotStarted);
        }
        if (stays) {
            after->LNr = before.LNr;
            after->ChipCnt |= before.ChipCnt & LogFlag::WasNotStarted;
        }
        if (after && !isChosen) isChosen = Teams.HasChipOfRunner(*after);
        if (after && isChosen) Teams.EnsureXtraLNrInRow(*after);
    }
    for (const auto& [before, after, isChosen, isRecheck] : changes) {
        const bool stays = after && after->StartNr == before.StartNr && after->LNr == before.LNr &&
                           after->Zeit == before.Zeit;
        if (!stays && Teams.ClearLegResult(before)) cleared.push_back(before);
    }
    for (TChange& change : changes) {
        if (change.IsRecheck) {
            ReapplyOrClearFinish(change, cleared);
        } else if (change.After) {
            Teams.Read(change.After->StartNr);
            // A time that was only computed from a punch becomes the runner's finish only if he has
            // no finish and no other time in the log.
            const bool isFree = LegFinish(*change.After) >= Zeit::Keine &&
                                !(std::ranges::count(cleared, change.Before) > 0 &&
                                  FindSubstituteTime(change.Before, changes));
            if (change.After->IsMeasured() ? HasFinishOutsideLog(*change.After) : !isFree) {
                Teams.CheckAndCompleteRow(*change.After, change.IsRunnerChosen);
            } else {
                Teams.ApplyLegResult(*change.After, change.IsRunnerChosen);
            }
        }
    }
    for (const TLogRow& former : cleared) {
        const std::optional<TLogRow> other = FindSubstituteTime(former, changes);
        if (!other) continue;
        TLogRow newFinish = *other;
        newFinish.ChipCnt &= ~LogFlag::Sent;
        Teams.ApplyLegResult(newFinish, true);
        changes.push_back({.Before = *other, .After = newFinish, .IsRecheck = true});
    }
}

// Returns whether it is already decided which runner of the leg has this time.
static bool IsRunnerOfTimeDecided(const TLogRow& row) {
    return row.FCode == LogFehler::None || row.FCode == LogFehler::BeforeStart;
}

// After the runner's start has changed, removes a finish that is now before it, or stores a finish
// time that is now valid.
void TFinishLog::ReapplyOrClearFinish(TChange& change, std::vector<TLogRow>& cleared) {
    TLogRow& row = *change.After;
    Teams.Read(row.StartNr);
    row.FCode = Teams.ComputeLogFehler(row);
    if (row.FCode == LogFehler::BeforeStart) {
        if (LegFinish(row) != Zeit::Keine && Teams.ClearLegResult(row)) {
            cleared.push_back(change.Before);
        }
    } else if (row.FCode == LogFehler::None && LegFinish(row) == Zeit::Keine) {
        row.ChipCnt &= ~LogFlag::Sent;
        Teams.ApplyLegResult(row, IsRunnerOfTimeDecided(change.Before));
    }
}

// If the runner of the row `former` has no finish any more, returns the newest of his other times.
std::optional<TLogRow> TFinishLog::FindSubstituteTime(const TLogRow& former,
                                                      const TChanges& changes) {
    const auto isOtherTime = [&](const TLogRow& row) {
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
        if (!isChanging && isOtherTime(known->second)) return known->second;
    }
    return {};
}

// Calls `plan` within the transaction, so that nobody else can change the rows that it reads.
bool TFinishLog::StoreChanges(const std::function<TChanges()>& plan, bool callerSendsFinishes) {
    TChanges changes;
    std::vector<TLogRow> cleared;
    const auto writeRows = [&] {
        for (TChange& change : changes) {
            if (change.After) {
                change.After->IdNr > 0 ? OverwriteRow(*change.After) : AppendRow(*change.After);
            } else if (logDB_.Locate(FinishLog::IdNr, change.Before.IdNr)) {
                logDB_.Delete();
            }
        }
    };
    const auto withTeams = [this](std::vector<TTableCursor*> tables, const auto& work) {
        TTableCursor teams(Teams.Teams()), runners(Teams.Runners()), cards(Teams.Cards());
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
            if (TryWithTeams(
                    [&] { withTeams({}, [&] { ApplyChangesToTeams(applied, cleared); }); })) {
                changes = applied;
            } else {
                cleared.clear();
            }
            writeRows();
        });
    } else {
        RunWithLog([&] {
            TTableCursor log(logDB_);
            withTeams({&log}, [&] {
                logDB_.Refresh();
                ReadSettings();
                ReadChangedRows();
                changes = plan();
                ApplyChangesToTeams(changes, cleared);
                writeRows();
            });
        });
    }

    for (const TLogRow& row : cleared) {
        if (IsOfFirstChipOwner(row)) Guarded([&] { OnFinishLost(row.ChipNr); });
    }
    std::set<int> startNrs;
    for (const TChange& change : changes) {
        startNrs.insert(change.Before.StartNr);
        if (change.After) {
            startNrs.insert(change.After->StartNr);
            CacheAndReportRow(*change.After);
            const bool isToSend =
                change.After->FCode == LogFehler::None && !(change.After->ChipCnt & LogFlag::Sent);
            if (isToSend && (change.IsRecheck || !callerSendsFinishes)) {
                Guarded([&] { OnFinishGained(change.After->IdNr); });
            }
        } else {
            rows_.erase(change.Before.IdNr);
            changed_.erase(change.Before.IdNr);
            Guarded([&] { OnRowDeleted(change.Before.IdNr); });
        }
    }
    ReportChanges();
    for (const int startNr : startNrs) RecheckTeamRows(startNr);
    return !changes.empty();
}

// Returns whether the row's runner is the first one with this card. The PC that receives the
// finishes gets only the card number, and assigns the finish to this runner.
bool TFinishLog::IsOfFirstChipOwner(const TLogRow& row) noexcept {
    std::vector<TChipOwner> owners;
    TryWithTeams([&] { owners = Teams.FindChipOwners(row.ChipNr); });
    return !owners.empty() && owners.front().HasTeamAndLegOf(row);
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
               row.FCode != Teams.ComputeLogFehler(row) && IsOfRace(row);
    };
    if (!ReadTeamIfReachable(startNr)) return;
    for (const auto& [leg, idNr] : rows) {
        if (!FindRow(idNr)) continue;
        if (isOutdated(*FindRow(idNr))) {
            TryChanges(logDB_, [&] {
                StoreChanges([&]() -> TChanges {
                    const TLogRow* const row = FindRow(idNr);
                    if (!row || !isOutdated(*row)) return {};
                    return {{.Before = *row, .After = *row, .IsRecheck = true}};
                });
            });
            if (!ReadTeamIfReachable(startNr)) return;
        }
        if (FindRow(idNr)) CacheAndReportRow(TLogRow(*FindRow(idNr)));
    }
}

// --- Corrections by people ---

static TLogRow Reassigned(TLogRow row, const TLogAssignment& assignment) {
    row.Assignment() = assignment;
    row.ChipCnt |= LogFlag::Corrected;
    row.ChipCnt &= ~(LogFlag::PunchFarAway | LogFlag::Guessed);
    row.FCode = LogFehler::Unchecked;
    return row;
}

// Returns the row without its runner, or std::nullopt if it has no measured time and must be
// deleted.
static std::optional<TLogRow> MeasuredPartOf(const TLogRow& row) {
    if (!row.IsMeasured()) return {};
    TLogRow rowWithoutRunner = Reassigned(row, {});
    rowWithoutRunner.ChipCnt &= LogFlag::Measured;
    return rowWithoutRunner;
}

const TLogRow* TFinishLog::FindUnchangedRow(const TLogRow& seen) const {
    const TLogRow* const row = FindRow(seen.IdNr);
    return row && row->HasSameTimeAndRunner(seen) ? row : nullptr;
}

// A person has assigned `time` to a runner. Returns the row with this runner's nearest punch. The
// caller moves the punch to `time`.
//
// Returns nullptr if the punch's row has a measured time that a person has assigned too, or that is
// a minute or more from `time`. In the second case, the bib number of `time` may be wrong.
const TLogRow* TFinishLog::FindMovablePunchFor(const TLogRow& time) const {
    const TLogRow* punch = nullptr;
    int nearest = INT_MAX;
    for (const auto& [idNr, row] : rows_) {
        const bool isRunnersPunch = row.IdNr != time.IdNr && row.ChipStempel < Zeit::Keine &&
                                    row.IsOfRunner(time) && IsOfRace(row);
        if (!isRunnersPunch || std::abs(ZeitOrStempelZeit(row) - time.Zeit) >= nearest) continue;
        nearest = std::abs(ZeitOrStempelZeit(row) - time.Zeit);
        punch = &row;
    }
    const bool stays = punch && punch->IsMeasured() &&
                       (punch->AssignedBy() == TAssignedBy::Person || nearest >= Zeit::Minute);
    return stays ? nullptr : punch;
}

// Returns the change that puts the punch of the row `former` into another row of the same runner,
// or into a new row.
TFinishLog::TChange TFinishLog::PlanPunchMove(const TLogRow& former) const {
    const auto other = std::ranges::find_if(rows_, [&](const auto& entry) {
        const TLogRow& row = entry.second;
        return row.IdNr != former.IdNr && row.HasZeit() && row.ChipStempel >= Zeit::Keine &&
               row.IsOfRunner(former) && IsOfRace(row);
    });
    if (other != rows_.end()) {
        TLogRow rowWithPunch = other->second;
        rowWithPunch.SetPunch(former);
        return {.Before = other->second, .After = rowWithPunch, .IsRecheck = true};
    }
    TLogRow punch;
    punch.Assignment() = former;
    punch.Lesezeit = former.StempelLesezeit;
    return {.After = punch};
}

// Call this when changes.front() assigns a row's time to a runner. Adds the changes that put this
// runner's punch into the row. If the row has another runner's punch, takes that punch out.
void TFinishLog::AddPunchMoves(TChanges& changes) {
    const TLogRow former = changes.front().Before;
    TLogRow time = *changes.front().After;
    if (!former.IsMeasured()) {
        // The row has a punch, but no measured time. The new runner gets the punch, unless it is on
        // the card that was read for the former runner.
        if (former.IsOfRunner(time) || isNotfall_ || !Teams.IsPunchOnCard(former)) return;
        time.ChipCnt |= LogFlag::Typed;
    }
    const TLogRow* const punchRow = FindMovablePunchFor(time);
    const bool hadPunch = former.StartNr > 0 && former.ChipStempel < Zeit::Keine;
    if (hadPunch && !former.IsOfRunner(time)) {
        if (time.StartNr > 0) changes.push_back(PlanPunchMove(former));
        time.SetPunch({});
    }
    if (punchRow && time.ChipStempel >= Zeit::Keine) {
        time.SetPunch(*punchRow);
        changes.push_back({*punchRow, MeasuredPartOf(*punchRow)});
    }
    changes.front().After = time;
}

// A correction may show to whom the times around it belong. So matches these times again.
bool TFinishLog::StoreCorrection(const std::function<TChanges()>& plan) {
    QDateTime receivedAt;
    const auto planAndNote = [&] {
        TChanges changes = plan();
        if (!changes.empty()) receivedAt = changes.front().Before.Lesezeit;
        return changes;
    };
    const bool isDone = StoreChanges(planAndNote, true);
    reassignPeriod_.setRemainingTime(1000 * TPunchMatcher::ReassignSeconds);
    // Matches times with punches again: first around the corrected row, then the latest ones.
    if (receivedAt.isValid())
        ReassignRecentTimes(receivedAt.addSecs(TPunchMatcher::ReassignSeconds / 2), true);
    ReassignRecentTimes(Clock.Now());
    return isDone;
}

// Assigns the time even if the program has assigned it to another runner after the user saw it.
bool TFinishLog::Assign(TLogRow seen, int startNr, int lNr, bool isRunnerChosen) {
    return StoreCorrection([&]() -> TChanges {
        const TLogRow* const row = FindRow(seen.IdNr);
        const bool isSame = row && row->IsMeasured() && row->Zeit == seen.Zeit;
        if (!(isSame && row->AssignedBy() != TAssignedBy::Person) && !FindUnchangedRow(seen))
            return {};
        TLogRow after = Reassigned(*row, *row);
        after.StartNr = startNr;
        after.LNr = lNr;
        after.ChipNr = -1;
        after.ZTyp = LogTyp::Ziel;
        TChanges changes{{*row, after, isRunnerChosen}};
        AddPunchMoves(changes);
        return changes;
    });
}

bool TFinishLog::UnassignOrDelete(TLogRow seen) {
    return StoreCorrection([&]() -> TChanges {
        const TLogRow* const row = FindUnchangedRow(seen);
        if (!row || !row->IsAssigned() || !row->HasZeit()) return {};
        if (!row->IsMeasured()) return {{*row, std::nullopt}};
        TChanges changes{{*row, Reassigned(*row, {})}};
        if (row->ChipStempel < Zeit::Keine) changes.push_back(PlanPunchMove(*row));
        return changes;
    });
}

bool TFinishLog::MoveAssignment(TLogRow from, TLogRow to) {
    return StoreCorrection([&]() -> TChanges {
        const TLogRow* const source = FindUnchangedRow(from);
        const TLogRow* const target = FindUnchangedRow(to);
        if (!source || !target || !source->IsAssigned() || target->IsAssigned()) return {};
        return {{*source, MeasuredPartOf(*source)},
                {*target, Reassigned(*target, *source), IsRunnerOfTimeDecided(*source)}};
    });
}

bool TFinishLog::SwapAssignments(TLogRow firstRow, TLogRow secondRow) {
    return StoreCorrection([&]() -> TChanges {
        const TLogRow* const first = FindUnchangedRow(firstRow);
        const TLogRow* const second = FindUnchangedRow(secondRow);
        if (!first || !second) return {};
        return {{*first, Reassigned(*first, *second), IsRunnerOfTimeDecided(*second)},
                {*second, Reassigned(*second, *first), IsRunnerOfTimeDecided(*first)}};
    });
}

bool TFinishLog::Delete(TLogRow seen) {
    return StoreCorrection([&]() -> TChanges {
        const TLogRow* const row = FindUnchangedRow(seen);
        if (!row || !CanDelete(*row)) return {};
        return {{*row, std::nullopt}};
    });
}
