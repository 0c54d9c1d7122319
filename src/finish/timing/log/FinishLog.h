// The finish log of a competition, and what its rows do to the teams.
//
//     TFinishLog log(*AktWK());
//     log.Reload();
//     log.AppendFinishLog({.Zeit = zeit, .Flags = LogFlag::PCUhr, .StartNr = 12, .LNr = 1});
//
// What always holds:
// - The log on the disk is the only one. What others have changed is taken in before each punch and
//   each correction, and a row is chosen within the transaction that stores it.
// - A new time or punch is on the disk before its team is touched. When that call raises, it isn't
//   stored; when only the team can't be written, the row keeps its start number, IsApplied is
//   false, and CatchUp tries again.
// - A correction is stored with the finishes it changes, whole or not at all. In the emergency mode
//   it is stored also when the teams can't be reached.
// - No result code that people have decided is changed, but "N Ang" gives way to a finish.
// - A finish from elsewhere stays.
// - A guess is no decision: whose a time of the last minute is may change with each new time and
//   punch (PunchTimes.h). What a person has said stays, also elsewhere: a finish that he deletes,
//   or "N Ang".
// - Of several rows of a runner the one applied last counts. When that one goes to somebody else,
//   the newest of the others does. A time before his start is no finish, whichever of the two
//   becomes known first.
// - Rows of another race (RaceDay.h) stay as they are, and nothing is made of them.
// - Nothing is shown or asked, and no events are let through. After a failure the tables are opened
//   anew with the next call.
//
// For a window it keeps a copy of the rows, which CatchUp brings up to date.
#pragma once

#include "finish/timing/FolderClock.h"
#include "finish/timing/log/LogTeams.h"
#include "finish/timing/log/PunchTimes.h"
#include "framework/controls/forms/Event.h"
#include "tables/engine/ChangeMark.h"

#include <QDeadlineTimer>

#include <map>
#include <set>

struct TTakenTime {
    int Zeit = Zeit::Keine;
    int Flags = 0; // where it comes from: LogFlag
    int StartNr = -1;
    int LNr = -1;
    QDateTime Lesezeit = QDateTime::currentDateTime();
    // From which it counts, should that change before it is stored.
    std::optional<int> Nullzeit = {};
    bool MayBeStored = false; // by an attempt that seemed to fail, or before a crash
};

struct TFinishPunch {
    int ChipNr = -1;
    int CodeNr = -1;
    int CodeTag = -1;
    int CodeZeit = Zeit::Keine; // time of day
    bool IsDazetag = false;     // ChipNr may be a runner's Num2
    QDateTime Lesezeit = QDateTime::currentDateTime();
    bool IsOfCard = false; // that was read, and not from the station
};

class TFinishLog {
public:
    explicit TFinishLog(TQVWKDaten& wk);

    TLogTeams Teams;
    TFolderClock Clock; // of the times and punches that it gets

    // A row is new or changed, here or on another PC, or its team has other times. Not during
    // Reload.
    TEvent<const TLogRow&> OnRow;
    TEvent<int /*idNr*/> OnRowDeleted;
    // What a correction does beside the row that it is about: the runner with that chip has lost
    // his finish, though he may get another one with it; a row is its runner's finish again, or
    // only now, since his team was locked.
    TEvent<int /*chipNr*/> OnFinishTaken;
    TEvent<int /*idNr*/> OnCountsAgain;

    // --- Reading ---

    void Open(); // the log and the teams
    void Close() noexcept;
    void Reload(); // the rows; the teams too if they can be reached
    // What others have changed; one short file call when it is nothing. Pending times get to their
    // teams now, punches whose runners weren't known once the entries say who they are, and a
    // doubtful handover is looked at again once its team has changed. Who has come in the last
    // minute may get another time.
    void CatchUp();
    // The same after a change of starts or of the runs that cards have been given to, whether a
    // window shows the log or not.
    static void Follow();
    // The same for two of a team who have changed legs and cards, where people have typed whose the
    // times are: by their numbers, or in the order of the legs.
    static void FollowChangedLegs(int startNr, int earlier, int later);
    // The same when only the card of somebody who has no time shows that he has punched: he gets
    // one as if the timing had heard it then. Nothing happens where nobody takes the times, or only
    // by hand: there the next number that is typed is that of the last time.
    static void FollowCard(TFinishPunch punch);
    const std::map<int, TLogRow>& Rows() const { return rows_; } // by IdNr
    const TLogRow* Row(int idNr) const;
    // Reads the team again. Empty when the tables can't be reached and it wasn't known before.
    std::optional<bool> HasTeam(int startNr);
    bool HasFinish(int startNr, int lNr) const;
    // Which leg a number means that was typed to that time without one: that on which the team came
    // in about then. shown is the leg that stands beside it, if any: it is the same one if the team
    // is out there, else the first on which it is. 0 when people have to say.
    int LegAt(int startNr, int zeit, int shown = 0) const;

    int LegFinish(const TLogRow& row) const { return Teams.LegFinish(row); }
    bool MatchesLegFinish(const TLogRow& row) const { return Teams.MatchesLegFinish(row); }
    // Whose finish is a time of the log, by start number and LNr. Whoever asks about many rows
    // finds them first: else the whole log is searched for each.
    using TTimed = std::set<std::pair<int, int>>;
    TTimed TimedRunners() const;
    // Its runner has a finish that is none of his rows' times: it was typed, or is his card's.
    bool HasOtherFinish(const TLogRow& row, const TTimed* timed = nullptr) const;
    bool LacksTime(const TLogRow& row) const;                        // he has punched
    std::vector<const TLogRow*> TakenWith(const TLogRow& row) const; // near it
    bool IsSendable(const TLogRow& row) const;
    // Only a hint without "***".
    QString FehlerText(const TLogRow& row, const TTimed* timed = nullptr) const;
    bool IsOfRace(const TLogRow& row) const;
    // By how much this PC's clock is ahead of the device that has timed the last runners; 0 when
    // they go alike. Who takes the times in its place goes by its clock.
    int PCAhead() const;
    // How many ms ago that station has taken this time of day. Its clock is known from what has
    // come from it, and else goes like the one that takes the times.
    qint64 SincePunched(int codeNr, int codeZeit) const;
    // Times that their teams haven't got, but can get now: those were locked when they came in or
    // weren't there, the program ended just then, or a start was wrong.
    std::vector<TLogRow> Pending() const;

    // --- New times and punches ---

    struct TStored {
        int IdNr = -1;         // of its row; -1 for what is no time
        bool IsTime = false;   // a new one, and no punch
        bool IsApplied = true; // false: the team couldn't be written
        bool IsToSend = false; // the receiver PC has to hear of it
    };
    // With it, the punches of the last minute may get other times.
    TStored AppendFinishLog(const TTakenTime& time);
    // The punch goes to the row of its runner, else into one of its own. At once it gets its
    // likeliest time, whose row then has both.
    TStored MergeChipPunch(const TFinishPunch& punch);

    // --- Corrections, of rows as the user saw them. False, and nothing has changed, when one is
    // gone, is another one by now, or doesn't allow it ---

    // Without a start number it is nobody's. See TLogTeams::ApplyLegResult for isChosen.
    bool Assign(TLogRow seen, int startNr, int lNr, bool isChosen = false);
    bool CancelAssignment(TLogRow seen); // of a time, which is nobody's then
    // To a row that is nobody's. A row without a time goes.
    bool Shift(TLogRow from, TLogRow to);
    bool Swap(TLogRow one, TLogRow other);
    bool Delete(TLogRow seen); // not a time that is somebody's
    static bool CanDelete(const TLogRow& row) { return !row.HasZeit() || !row.IsAssigned(); }

    void SetSent(int idNr, bool sent) noexcept;
    std::vector<TXtraCandidate> XtraCandidates(int startNr, int leg);

    // --- The emergency mode: the log is one on this PC, for good. Reload afterwards ---

    void StartNotfallModus();
    bool IsNotfallModus() const { return isNotfall_; }
    QString FileName() const;
    // The times of other races.
    struct TFormerTimes {
        int Count = 0;
        QDateTime First, Last;
    };
    TFormerTimes FormerTimes() const;
    void DeleteFormerTimes(); // with the punches between them

private:
    static constexpr int PendingPause = 5000; // ms; somebody may edit a team for minutes

    struct TChange {
        TLogRow Before;               // without a number: it is new
        std::optional<TLogRow> After; // none: it is deleted
        bool IsChosen = false;        // see TLogTeams::ApplyLegResult
        bool IsRecheck = false;       // it has the same runner, and only his start is another one
    };
    using TChanges = std::vector<TChange>;

    // FinishLog.cpp
    void WithLog(const std::function<void()>& work);
    void ReadSettings(); // as other PCs have set them; within the transaction that goes by them
    void InTransaction(const std::function<void()>& work);
    bool TryTeams(const std::function<void()>& work) noexcept;
    void WriteRow(TLogRow& row);
    void AppendRow(TLogRow& row);
    const TLogRow* FindTaken(const TLogRow& time) const;
    bool CountsByPunch(const TLogRow& row, const TTimed* timed) const;
    // Who came in behind him and may have changed places with him on the way to the station, where
    // it decides a place; null when there is nobody, or somebody has said who it was.
    const TLogRow* CloseRival(const TLogRow& row) const;
    void ReadRows();
    void TakeIn();
    void TellNews();
    void TakeNews();
    void FollowTeams();
    void Remember(const TLogRow& row);
    bool IsPending(const TLogRow& row) const;
    // False when its team can't be written now. A late one hasn't been sent yet.
    bool Apply(TLogRow row, bool isLate = false) noexcept;
    void ApplyPending() noexcept;

    // FinishLogCorrections.cpp
    const TLogRow* AsSeen(const TLogRow& seen) const;
    // Tells of the rows that have become finishes, but not of those that the caller sends.
    bool Change(const std::function<TChanges()>& plan, bool callerSends = false);
    bool Correct(const std::function<TChanges()>& plan);
    std::vector<TLogRow> ChangeResults(TChanges& changes); // which were finishes, and aren't
    bool Recheck(TChange& change);                         // the same of this one
    std::optional<TLogRow> FindOtherTime(const TLogRow& former, const TChanges& changes);
    void RecheckTeamRows(int startNr) noexcept;
    bool IsFoundByChip(const TLogRow& row) noexcept;
    const TLogRow* PunchFor(const TLogRow& time) const;
    TChange FreePunch(const TLogRow& former) const;
    void MovePunches(TChanges& changes);

    // FinishLogPunches.cpp
    const TLogRow* FindRowOfChip(int chipNr, const std::function<bool(const TLogRow&)>& isIt) const;
    const TChipOwner* FindOwner(std::vector<TChipOwner>& owners, int zeit) const;
    void ChooseRunner(std::vector<TChipOwner>& owners, const TLogRow& punch);
    TPunchTimes LastTimes(const QDateTime& now = {}, bool isPast = false) const;
    int ZeitOf(const TLogRow& row) const;
    int WayOf(const TLogRow& pair) const;
    void GiveTimes(const QDateTime& now = {}, bool isPast = false) noexcept;
    bool IsOverruled(const TLogRow& row);
    bool Give(const std::vector<TRowChange>& given) noexcept;
    TStored WithTimes(TStored stored) noexcept;
    void FindRunners();
    void FollowRuns();

    TQVWKDaten& wk_;
    TKarteiTable logDB_;
    std::map<int, TLogRow> rows_;
    std::optional<TChangeMark> mark_;             // of the table when they were read
    std::optional<TLogTeams::TMarks> teamsMarks_; // when they were last read
    QDeadlineTimer teamsPause_;                   // until they may be read again
    std::set<int> changed_, deleted_;             // IdNrs; not yet told
    // What rows were that other PCs have given to somebody else: those may have no receiver.
    std::map<int, TLogRow> moved_;
    QDeadlineTimer pendingPause_; // until times are tried again whose teams are locked
    // Who has stored the last time or punch goes on working out the last minute.
    QDeadlineTimer turn_;
    bool areTimesGiven_ = true; // else a table or team was locked
    bool isNotfall_ = false;
    bool isRechecking_ = false;
};
