// Stores the times taken at the finish line and the finish punches of the cards, and writes the
// resulting finishes to the teams.
//
//     TFinishLog log(*AktWK());
//     log.Reload();
//     log.AppendFinishLog({.Zeit = zeit, .Flags = LogFlag::PCUhr, .StartNr = 12, .LNr = 1});
//
// Rules:
// - Each change is planned and stored in one transaction, after those of other PCs were read.
// - A new time or punch is stored before its team is written. If the call throws, nothing is
//   stored. If only the team can't be written, IsApplied is false, and RefreshAndApplyPending()
//   tries again.
// - A correction and its finishes are stored together or not at all. In the emergency mode, the
//   correction is stored even if the teams can't be reached.
// - The log replaces no typed finish, no finish from a card and no result code set by people,
//   except "N Ang" (not started).
// - For a minute, new times and punches may move a time to another runner (PunchMatcher.h). The
//   time stays if people have assigned it or changed its runner's finish.
// - If a runner has several rows, the one applied last counts. If that row goes to another runner,
//   the newest of the others counts. A time before the runner's start never counts.
// - Rows of another race (RaceDay.h) are ignored.
// - No function shows a message, asks the user or processes events. After a failure, the next call
//   opens the tables again.
//
// The object keeps a copy of the rows for windows. RefreshAndApplyPending() updates it.
#pragma once

#include "finish/timing/FolderClock.h"
#include "finish/timing/log/LogTeams.h"
#include "finish/timing/log/PunchMatcher.h"
#include "framework/controls/forms/Event.h"
#include "tables/engine/ChangeMark.h"

#include <QDeadlineTimer>

#include <map>
#include <set>

struct TMeasuredTime {
    int Zeit = Zeit::Keine;
    int Flags = 0; // what took the time, see LogFlag
    int StartNr = -1;
    int LNr = -1;
    QDateTime Lesezeit = QDateTime::currentDateTime();
    // The zero time from which Zeit counts. Set it if the competition's zero time may change before
    // Zeit is stored.
    std::optional<int> Nullzeit = {};
    bool MayBeStored = false; // an earlier attempt may have stored the time
};

struct TFinishPunch {
    int ChipNr = -1;
    int CodeNr = -1;
    int CodeTag = -1;
    int CodeZeit = Zeit::Keine; // time of day
    bool IsDazetag = false;     // ChipNr may be in the field Num2 of the runner
    QDateTime Lesezeit = QDateTime::currentDateTime();
    bool IsFromCard = false;
};

class TFinishLog {
public:
    explicit TFinishLog(TQVWKDaten& wk);

    TLogTeams Teams;
    TFolderClock Clock; // gives new times and punches their Lesezeit

    // Called if a row is new, or if the row or its team's times have changed on any PC. Reload()
    // doesn't call it.
    TEvent<const TLogRow&> OnRowChanged;
    TEvent<int /*idNr*/> OnRowDeleted;
    // The handlers tell the receiver PC that a runner has lost his finish, or that the time of a
    // row is now a runner's finish. If you correct a row, OnFinishGained isn't called for this row:
    // send the finish to the receiver PC yourself.
    TEvent<int /*chipNr*/> OnFinishLost;
    TEvent<int /*idNr*/> OnFinishGained;

    // --- Reading ---

    void Open(); // the log and the teams
    void Close() noexcept;
    void Reload(); // the rows; the teams too if they can be reached
    // Reads the changes of other PCs. Writes times whose team was locked before, and finds the
    // runners of newly entered card numbers. Times of the last minute may move to other runners.
    // Cheap if nothing has changed.
    void RefreshAndApplyPending();
    // Call this after start times have changed or cards have got other runners. Writes times that
    // are now valid to the teams, and moves the times and punches of a card to its new runner.
    static void UpdateAfterStartOrCardChanges();
    // Call this after two runners of a team have exchanged their legs. If the earlier leg now has
    // the later finish time, swaps the two times.
    static void SortTimesOfLegs(int startNr, int earlier, int later);
    // Handles the finish punch on a read card as if the station had sent it, so that a runner
    // without a time gets one. Does nothing if no times are taken, or only by hand.
    static void AssignTimeByCardPunch(TFinishPunch punch);
    const std::map<int, TLogRow>& Rows() const { return rows_; } // by IdNr
    const TLogRow* FindRow(int idNr) const;
    // Reads the team into Teams, or removes a deleted team from Teams. Returns false if the tables
    // can't be read.
    bool ReadTeamIfReachable(int startNr);
    bool HasFinishInTeamOrLog(int startNr, int lNr) const;
    // Returns the leg of a time for which only the bib number was typed: the leg on which the
    // team finished about then, else `displayedLeg` if the team is running it, else the first leg
    // that it is running. Returns 0 if the user has to type the leg.
    int FindLegForZiel(int startNr, int zeit, int displayedLeg = 0) const;

    int LegFinish(const TLogRow& row) const { return Teams.StoredZielOf(row); }
    bool MatchesLegFinish(const TLogRow& row) const { return Teams.MatchesStoredZiel(row); }
    // Returns the runners whose finish is a time of the log, by bib number and LNr. Pass this set
    // to the functions below if you call them for many rows.
    using TTimedRunners = std::set<std::pair<int, int>>;
    TTimedRunners RunnersWithFinishFromLog() const;
    // Returns whether the runner has a typed finish, or one from his card.
    bool HasFinishOutsideLog(const TLogRow& row, const TTimedRunners* timed = nullptr) const;
    bool LacksRequiredTime(const TLogRow& row) const;
    // Returns the other times that are at most TLogRow::Near away.
    std::vector<const TLogRow*> FindTimesNear(const TLogRow& row) const;
    bool IsSendable(const TLogRow& row) const;
    // Warnings begin with "***".
    QString FehlerText(const TLogRow& row, const TTimedRunners* timed = nullptr) const;
    bool IsOfRace(const TLogRow& row) const;
    // Returns by how much this PC's clock is ahead of the timing device's. This corrects times
    // taken with the space bar if the device fails.
    int PCClockAhead() const;
    // Returns how many milliseconds ago the station's clock showed `codeZeit`. The clock may be
    // wrong: its error is estimated from the log.
    qint64 MsSincePunch(int codeNr, int codeZeit) const;
    // Returns times that couldn't be written to their teams before, but can be now.
    std::vector<TLogRow> PendingTimes() const;

    // --- New times and punches ---

    struct TStored {
        int IdNr = -1; // -1 if nothing was stored
        bool IsTime = false;
        bool IsApplied = true; // false: the team couldn't be written
        bool IsToSend = false; // the receiver PC must get it
    };
    // Adds the time. Punches of the last minute may then get another time than before.
    TStored AppendFinishLog(const TMeasuredTime& time);
    // Stores a punch in its runner's row or in a new one. If the time of another row fits the punch
    // better, moves the punch there.
    TStored MergeChipPunch(const TFinishPunch& punch);

    // --- Corrections ---
    //
    // Pass the rows as the user saw them. If a row is gone, has changed since or doesn't allow the
    // correction, these functions change nothing and return false.

    // Assigns the time to nobody if startNr is -1. For isRunnerChosen see
    // TLogTeams::ApplyLegResult.
    bool Assign(TLogRow seen, int startNr, int lNr, bool isRunnerChosen = false);
    bool UnassignOrDelete(TLogRow seen); // takes the time from its runner
    // Moves the runner to a row without a runner. Deletes the old row if it has no measured time.
    bool MoveAssignment(TLogRow from, TLogRow to);
    bool SwapAssignments(TLogRow firstRow, TLogRow secondRow);
    bool Delete(TLogRow seen); // only if CanDelete()
    static bool CanDelete(const TLogRow& row) { return !row.HasZeit() || !row.IsAssigned(); }

    void StoreSent(int idNr, bool sent) noexcept;
    std::vector<TXtraCandidate> EnsureXtraLNrOfRunners(int startNr, int leg);

    // --- The emergency mode: the log is on this PC from then on. Call Reload() afterwards ---

    void StartNotfallModus();
    bool IsNotfallModus() const { return isNotfall_; }
    QString FileName() const;
    struct TOtherRacesSummary {
        int Count = 0;
        QDateTime First, Last;
    };
    TOtherRacesSummary OtherRacesSummary() const;
    void DeleteTimesOfOtherRaces(); // also deletes undated punches before them

private:
    static constexpr int PendingPause = 5000; // ms, until locked teams are tried again

    struct TChange {
        TLogRow Before;               // IdNr is 0 if the row is new
        std::optional<TLogRow> After; // std::nullopt deletes the row
        bool IsRunnerChosen = false;  // see TLogTeams::ApplyLegResult
        bool IsRecheck = false;       // only checks the time again; replaces no other finish
    };
    using TChanges = std::vector<TChange>;

    // FinishLog.cpp
    void RunWithLog(const std::function<void()>& work);
    void ReadSettings(); // call it within the transaction that depends on them
    void InTransaction(const std::function<void()>& work);
    bool TryWithTeams(const std::function<void()>& work) noexcept;
    void OverwriteRow(TLogRow& row);
    void AppendRow(TLogRow& row);
    const TLogRow* FindStoredTime(const TLogRow& time) const;
    bool IsReplacedByZielStempel(const TLogRow& row, const TTimedRunners* timed) const;
    // Returns the row of the next runner if the two may have punched in the wrong order and a place
    // depends on it. Otherwise returns nullptr.
    const TLogRow* FindRivalJustBehind(const TLogRow& row) const;
    void ReadRowsWithoutEvents();
    void ReadChangedRows();
    void ReportChanges();
    void ReadAndReportChanges();
    void RefreshTeams();
    void CacheAndReportRow(const TLogRow& row);
    bool IsPending(const TLogRow& row) const;
    // Returns false if the team can't be written now.
    bool ApplyPendingRow(TLogRow row, bool reportsFinish = false) noexcept;
    void ApplyPendingTimes() noexcept;

    // FinishLogCorrections.cpp
    const TLogRow* FindUnchangedRow(const TLogRow& seen) const;
    // Stores the changes that `plan` returns, and the resulting finishes of the teams. Calls
    // OnFinishGained for new finishes unless `callerSendsFinishes` is true.
    bool StoreChanges(const std::function<TChanges()>& plan, bool callerSendsFinishes = false);
    bool StoreCorrection(const std::function<TChanges()>& plan);
    // Both functions write the rows that have lost their finish into `cleared`.
    void ApplyChangesToTeams(TChanges& changes, std::vector<TLogRow>& cleared);
    void ReapplyOrClearFinish(TChange& change, std::vector<TLogRow>& cleared);
    std::optional<TLogRow> FindSubstituteTime(const TLogRow& former, const TChanges& changes);
    void RecheckTeamRows(int startNr) noexcept;
    bool IsOfFirstChipOwner(const TLogRow& row) noexcept;
    const TLogRow* FindMovablePunchFor(const TLogRow& time) const;
    TChange PlanPunchMove(const TLogRow& former) const;
    void AddPunchMoves(TChanges& changes);

    // FinishLogPunches.cpp
    const TLogRow* FindFinishRowOfChip(int chipNr,
                                       const std::function<bool(const TLogRow&)>& accepts) const;
    const TChipOwner* UpdateZieleAndFindOwnerAt(std::vector<TChipOwner>& owners, int zeit) const;
    void AssignNearestXtraTimeToOwner(std::vector<TChipOwner>& owners, const TLogRow& punch);
    TPunchMatcher CreatePunchMatcher(const QDateTime& asOf = {},
                                     bool ignoresLaterRows = false) const;
    int ZeitOrStempelZeit(const TLogRow& row) const;
    int DelayFromTimeToPunch(const TLogRow& pair) const;
    void ReassignRecentTimes(const QDateTime& asOf = {}, bool ignoresLaterRows = false) noexcept;
    bool IsFinishChangedByPerson(const TLogRow& row);
    bool StoreReassignmentsUnlessLocked(const std::vector<TRowChange>& reassignments) noexcept;
    TStored ReassignTimesAround(TStored stored) noexcept;
    void AssignRunnersOfUnknownChips();
    void MoveTimesWithCards();

    TQVWKDaten& wk_;
    TKarteiTable logDB_;
    std::map<int, TLogRow> rows_;
    std::optional<TChangeMark> logMark_;          // of the log when the rows were read
    std::optional<TLogTeams::TMarks> teamsMarks_; // of the teams when they were read
    QDeadlineTimer teamsPause_;                   // until the teams may be read again
    std::set<int> changed_, deleted_;             // IdNrs that the events have yet to report
    // The former versions of rows that other PCs have changed. This PC reports these changes too,
    // since the other PCs may have no connection to the receiver PC.
    std::map<int, TLogRow> formerRows_;
    QDeadlineTimer pendingPause_; // until times of locked teams are tried again
    // While this timer runs, this PC may still move recent times to other runners. Storing a time
    // or punch restarts the timer. A change by another PC stops it.
    QDeadlineTimer reassignPeriod_;
    bool areTimesAssigned_ = true; // false: a table or team was locked
    bool isNotfall_ = false;
    bool isRechecking_ = false;
};
