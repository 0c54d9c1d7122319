// Finds what is still open at the finish: runners who may still be out, incomplete results, and
// legs where an extra runner is better than the runner who counts.
//
// People search for missing runners by this list. So a runner is removed only by sure evidence of
// this race: a finish after his start, a card that shows his run (not one only tried out at the
// reader), or the result code "not started" or "given up".
#pragma once

#include "chips/card/ChipSatz.h"
#include "finish/checks/Sightings.h"

#include <QSet>

// What is wrong with a runner's finish. The finish check lists the issues in this order.
enum class TFinishIssue {
    None,
    Missing,    // the runner may still be out
    NotStarted, // waits for his start, or for a runner who may be out
    NoStartTime,
    NoFinishTime,
    GuessedTime, // the finish is only guessed, and may decide a rank
    NoCard,
};

struct TFinishCount {
    int Total = 0; // runners
    int Missing = 0;
};

class TFinishCheck {
public:
    // The snapshot must outlive this object. If `now` isn't during the race, or the competition has
    // no date, all starts count as past.
    TFinishCheck(const TQVWKDaten& wk, const TZielSnapshot& snapshot,
                 const QDateTime& now = QDateTime::currentDateTime());

    const TSightings& Sightings() const { return sightings_; }

    // Returns false for reserve teams, and for vacant start places that no team has taken.
    static bool TakesPart(const TZielStaffel& staffel);
    TFinishIssue IssueOf(const TZielLaeufer& laeufer) const;
    std::map<int, TFinishCount> CountMissingByKat() const; // by KatNr, without the reserve class
    // Returns the cards that were read since the first start, but belong to no entered runner. The
    // runners who carried them are back.
    const std::vector<const TZielLaeufer*>& UnknownCards() const { return unknownCards_; }

    // --- The evidence ---

    // Returns the runner's finish punch if no time was taken for it. If his start isn't known, the
    // punch may be from an earlier run, and he may still be out.
    std::optional<TSighting> FindZielStempelWithoutZeitnahme(const TZielLaeufer& laeufer) const;
    // Returns the punch that shows where a runner without a finish time was last seen. A punch that
    // surely belongs to his run is preferred to a later one that may be from another run. A finish
    // punch counts only if it is surely his.
    std::optional<TSighting> FindLastSighting(const TZielLaeufer& laeufer) const;
    // Returns whether the runner could have started, by the clock or by a handover.
    bool CanHaveStarted(const TZielLaeufer& laeufer) const;
    // Returns whether the race is on and the runner hasn't started yet: his start time is still to
    // come, or a teammate before him is still out.
    bool IsYetToStart(const TZielLaeufer& laeufer) const;
    // Returns the time of the handover, of the mass restart, or of the runner's chasing start.
    int StartOf(const TZielLaeufer& laeufer) const;
    int RunningTimeSoFar(int start) const; // until now; Zeit::Keine if it isn't known

    bool IsCardReadAfterRun(const TZielLaeufer& laeufer) const;
    bool HasSurelyFinished(const TZielLaeufer& laeufer) const;

private:
    TChipSatz* CardOf(const TZielLaeufer& laeufer) const;
    bool CardShowsRun(const TZielLaeufer& laeufer) const;
    void CollectUnknownCards();
    void CollectPossibleHolders(TChipSatz& card);

    bool IsPast(int start) const;
    int StoredStartUnlessFromTrial(const TZielLaeufer& laeufer) const;
    int SureStartOf(const TZielLaeufer& laeufer) const;
    int LatestStartOf(const TZielLaeufer& laeufer) const;
    int ComputeLatestStart(const TZielLaeufer& laeufer) const;
    const TZielLaeufer* FindUnseenPreviousTeammate(const TZielLaeufer& laeufer) const;
    int FindReturnTime(const TZielLaeufer& laeufer) const;
    bool CanHaveStartedUntimed(const TZielLaeufer& laeufer) const;
    bool CanBeSentOffByUnknownCard(const TZielLaeufer& laeufer) const;
    bool IsKnownToBeBack(const TZielLaeufer& laeufer) const;
    bool IsZielOfRace(const TZielLaeufer& laeufer) const;
    auto FinishesOfSameKatAndLeg(const TZielLaeufer& laeufer, int from, int to) const;
    bool IsRankUncertain(const TZielLaeufer& laeufer) const;
    bool MayBeSwappedWithRival(const TZielLaeufer& laeufer) const;
    bool WasSurelySeenAtFinish(const TZielLaeufer& laeufer) const;

    const TQVWKDaten& wk_;
    const TZielSnapshot& snapshot_;
    const TSightings sightings_;
    const TRaceDay race_;
    const QDateTime now_;
    const bool isRaceTime_;
    std::set<std::array<int, 4>> finishes_; // KatNr, leg, time and team
    std::vector<const TZielLaeufer*> unknownCards_;
    QSet<int> holders_; // IdNrs of runners who may have carried an unknown card
    mutable std::optional<std::map<int, TChipSatz>> cards_;
    mutable QHash<int, bool> runs_; // by IdNr: whether the card shows the runner's run
    mutable QHash<const TZielLaeufer*, int> latestStarts_;
};

// Whether a leg with extra runners has the right result for the team. If several values apply, the
// first one is returned.
enum class TXtraVerdict { NotFinished, NotClassified, NotFastest, OK };

std::vector<const TZielLaeufer*> LaeuferOfLeg(const TZielStaffel& staffel, int leg);
TXtraVerdict XtraLegVerdict(const TZielStaffel& staffel, int leg);
