// What the finish has yet to attend to: who may still be out, whose result lacks something, and
// which leg with extra runners doesn't have the right time.
//
// People search by this. So only what is surely of this race and of his own run takes a runner off
// the list: his card or his finish after he was sent off, a card that shows the run, or that
// somebody has marked him as not started or given up. A card that he tried beforehand doesn't, not
// even with a finish punch on it.
#pragma once

#include "chips/card/ChipSatz.h"
#include "finish/checks/Sightings.h"

#include <QSet>

// In the order of the check's sections.
enum class TFinishIssue {
    None,
    Missing,    // he may be out
    NotStarted, // as far as is known: he waits for his start or for a runner who may be out
    NoStartTime,
    NoFinishTime,
    GuessedTime, // his finish is a mere guess, and it may be about a place
    NoCard,
};

struct TFinishCount {
    int Total = 0; // of runners
    int Missing = 0;
};

class TFinishCheck {
public:
    // stand must outlive this. Without a day of its own a race is over: all starts are past.
    TFinishCheck(const TQVWKDaten& wk, const TZielSnapshot& stand,
                 const QDateTime& now = QDateTime::currentDateTime());

    const TSightings& Sightings() const { return sightings_; }

    // Nothing is expected of vacant places where nobody is entered, nor of reserve teams.
    static bool IsExpected(const TZielStaffel& staffel);
    TFinishIssue IssueOf(const TZielLaeufer& laeufer) const;
    std::map<int, TFinishCount>
    CountMissing() const; // by KatNr, of each class but the reserve class
    // Cards of the reserve class that were read since the first start, and whose numbers nobody is
    // entered with. Their runners are back, whoever they are.
    const std::vector<const TZielLaeufer*>& UnknownCards() const { return unknownCards_; }

    // --- How that is known ---

    // His punch at the finish, for which no time was taken. It isn't sure that it is of this run
    // while nobody knows when he was sent off. His card tells; until then he may be out.
    std::optional<TSighting> FindUntimedZielStempel(const TZielLaeufer& laeufer) const;
    // That, or the latest sign that he is on his way, a sure one first: a control, the start or the
    // check.
    std::optional<TSighting> FindLastSighting(const TZielLaeufer& laeufer) const;
    // By the clock, or by a handover, he could have started. So he has, as long as nobody says no.
    bool CanHaveStarted(const TZielLaeufer& laeufer) const;
    // The race is on, and his start is still ahead: by the clock, or because somebody of his team
    // who was seen is still out.
    bool IsStartAhead(const TZielLaeufer& laeufer) const;
    // His start as it is known, in a restart the calculated one, else that of the mass start or
    // restart of his leg.
    int StartOf(const TZielLaeufer& laeufer) const;
    int RunningTime(int start) const; // until now; Zeit::Keine when it can't be told

    bool IsCardReadAfterRun(const TZielLaeufer& laeufer) const; // his card, after this run
    bool IsFinished(const TZielLaeufer& laeufer) const; // there is a time that is surely his

private:
    TChipSatz* CardOf(const TZielLaeufer& laeufer) const;
    bool CardShowsRun(const TZielLaeufer& laeufer) const; // his card
    void FindUnknownCards();
    void CollectPossibleHolders(TChipSatz& card); // of such a card

    bool IsPast(int start) const;
    int HandoverTimeOf(const TZielLaeufer& laeufer) const;
    int SureStartOf(const TZielLaeufer& laeufer) const;
    int LatestStartOf(const TZielLaeufer& laeufer) const;
    int ComputeLatestStart(const TZielLaeufer& laeufer) const;
    const TZielLaeufer* FindMissingPredecessor(const TZielLaeufer& laeufer) const;
    int ReturnTimeOf(const TZielLaeufer& laeufer) const;
    bool IsHandoverPossible(const TZielLaeufer& laeufer) const;
    bool CanBeSentOffByUnknownCard(const TZielLaeufer& laeufer) const;
    bool CanBeBack(const TZielLaeufer& laeufer) const;
    bool IsZielOfRace(const TZielLaeufer& laeufer) const;
    // Those of his class and leg from then to then, his own among them.
    auto FinishesBetween(const TZielLaeufer& laeufer, int from, int to) const;
    bool IsRankUncertain(const TZielLaeufer& laeufer) const;
    bool HasCloseRival(const TZielLaeufer& laeufer) const;
    bool WasSeenAtFinish(const TZielLaeufer& laeufer) const;

    const TQVWKDaten& wk_;
    const TZielSnapshot& snapshot_;
    const TSightings sightings_;
    const TRaceDay race_;
    const QDateTime now_;
    const bool isRaceTime_;
    std::set<std::array<int, 4>> finishes_; // KatNr, leg, time and team
    std::vector<const TZielLaeufer*> unknownCards_;
    QSet<int> holders_; // IdNrs of those who may have had one of them
    mutable std::optional<std::map<int, TChipSatz>> cards_;
    mutable QHash<int, bool> runs_; // by IdNr: his card shows his run
    mutable QHash<const TZielLaeufer*, int> latestStarts_;
};

// In the order of their precedence.
enum class TXtraVerdict { NotFinished, NotClassified, NotFastest, OK };

std::vector<const TZielLaeufer*> LaeuferOfLeg(const TZielStaffel& staffel, int leg);
// Whether a leg with extra runners has the right result for the team.
TXtraVerdict GetXtraVerdict(const TZielStaffel& staffel, int leg);
