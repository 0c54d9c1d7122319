// What the finish has yet to attend to: who may still be out, whose result lacks something, and
// which leg with extra runners doesn't have the right time.
//
// People search by this. So only what is surely of this race and of his own run takes a runner off
// the list: his card or his finish after he was sent off, a card that shows the run, or that
// somebody has marked him as not started or given up. A card that he tried beforehand doesn't, not
// even with a finish punch on it.
#pragma once

#include "chips/card/ChipSatz.h"
#include "finish/checks/SeenPunches.h"

#include <QSet>

// In the order of the check's sections.
enum class TZielMangel {
    Keiner,
    Fehlt,          // he may be out
    NichtGestartet, // as far as is known: he waits for his start or for a runner who may be out
    OhneStartzeit,
    OhneZielzeit,
    Vermutet, // his finish is a mere guess, and it may be about a place
    OhneChip,
};

struct TZielCount {
    int Anzahl = 0; // of runners
    int Fehlen = 0;
};

class TFinishCheck {
public:
    // stand must outlive this. Without a day of its own a race is over: all starts are past.
    TFinishCheck(const TQVWKDaten& wk, const TZielStand& stand,
                 const QDateTime& now = QDateTime::currentDateTime());

    const TSeenPunches& Punches() const { return punches_; }

    // Nothing is expected of vacant places where nobody is entered, nor of reserve teams.
    static bool IsExpected(const TZielStaffel& staffel);
    TZielMangel MangelOf(const TZielLaeufer& laeufer) const;
    std::map<int, TZielCount> CountMissing() const; // by KatNr, of each class but the reserve class
    // Cards of the reserve class that were read since the first start, and whose numbers nobody is
    // entered with. Their runners are back, whoever they are.
    const std::vector<const TZielLaeufer*>& UnknownCards() const { return unknownCards_; }

    // --- How that is known ---

    // His punch at the finish, for which no time was taken. It isn't sure that it is of this run
    // while nobody knows when he was sent off. His card tells; until then he may be out.
    std::optional<TSeenPunch> UntimedZiel(const TZielLaeufer& laeufer) const;
    // That, or the latest sign that he is on his way, a sure one first: a control, the start or the
    // check.
    std::optional<TSeenPunch> LastSeen(const TZielLaeufer& laeufer) const;
    // By the clock, or by a handover, he could have started. So he has, as long as nobody says no.
    bool CanHaveStarted(const TZielLaeufer& laeufer) const;
    // The race is on, and his start is still ahead: by the clock, or because somebody of his team
    // who was seen is still out.
    bool IsStillToCome(const TZielLaeufer& laeufer) const;
    // His start as it is known, in a restart the calculated one, else that of the mass start or
    // restart of his leg.
    int StartOf(const TZielLaeufer& laeufer) const;
    int RunningTime(int start) const; // until now; Zeit::Keine when it can't be told

    bool IsRead(const TZielLaeufer& laeufer) const;     // his card, after this run
    bool IsFinished(const TZielLaeufer& laeufer) const; // there is a time that is surely his

private:
    TChipSatz* CardOf(const TZielLaeufer& laeufer) const;
    bool ShowsRun(const TZielLaeufer& laeufer) const; // his card
    void FindUnknownCards();
    void FindHolders(TChipSatz& card); // of such a card

    bool IsPast(int start) const;
    int HandoverOf(const TZielLaeufer& laeufer) const;
    int SureStartOf(const TZielLaeufer& laeufer) const;
    int SentOffBy(const TZielLaeufer& laeufer) const;
    int CalcSentOffBy(const TZielLaeufer& laeufer) const;
    const TZielLaeufer* UnseenMateOf(const TZielLaeufer& laeufer) const;
    int BackAt(const TZielLaeufer& laeufer) const;
    bool CanHaveTakenOver(const TZielLaeufer& laeufer) const;
    bool MayBeSentOff(const TZielLaeufer& laeufer) const;
    bool CanBeBack(const TZielLaeufer& laeufer) const;
    bool IsZielOfRace(const TZielLaeufer& laeufer) const;
    // Those of his class and leg from then to then, his own among them.
    auto FinishesBeside(const TZielLaeufer& laeufer, int from, int to) const;
    bool IsPlaceGuessed(const TZielLaeufer& laeufer) const;
    bool IsFinishClose(const TZielLaeufer& laeufer) const;
    bool WasSeenAtFinish(const TZielLaeufer& laeufer) const;

    const TQVWKDaten& wk_;
    const TZielStand& stand_;
    const TSeenPunches punches_;
    const TRaceDay race_;
    const QDateTime now_;
    const bool isRaceTime_;
    std::set<std::array<int, 4>> finishes_; // KatNr, leg, time and team
    std::vector<const TZielLaeufer*> unknownCards_;
    QSet<int> holders_; // IdNrs of those who may have had one of them
    mutable std::optional<std::map<int, TChipSatz>> cards_;
    mutable QHash<int, bool> runs_; // by IdNr: his card shows his run
    mutable QHash<const TZielLaeufer*, int> sentOffBy_;
};

// In the order of their precedence.
enum class TXtraVerdict { NichtImZiel, NichtInWertung, NichtSchnellste, OK };

std::vector<const TZielLaeufer*> LaeuferOfLeg(const TZielStaffel& staffel, int leg);
// Whether a leg with extra runners has the right result for the team.
TXtraVerdict GetXtraVerdict(const TZielStaffel& staffel, int leg);
