// What must hold between classes, courses, combinations, starts and start numbers. Each window
// looks after its own data; what goes wrong lies between them. The checks show these lines, and an
// import's protocol those that are new because of it.
//
// A rule is a function over plain values, and one line of the list in the source.
#pragma once

#include "data/race/Race.h"

#include <set>

class TQVWKDaten;

struct TInconsistency {
    // Tells it from others, whatever the record is called by now.
    using TKey = std::tuple<int, int, int, int>;

    TKey Key;
    QString Subject; // translated, as all texts: "H21", "203  OLG Altdorf 1, Strecke 2"
    QString Problem; // "Die Bahn Lang hat keine Kombination ABC"
    QString Remedy;  // the windows that help: "Bahnen, Bahnverteilung"

    QString Text() const; // all of it in one line
};

// What the rules look at.
struct TWKSnapshot {
    struct TBahn {
        QString Bez;
        bool SimpleModus = false;
        int AnzTb = 0, AnzVar = 0;
        std::set<int> Posten = {}; // of all its parts

        bool HasKombi(const TRaceRunner& runner) const; // the one that he has
        bool HasSingleKombi() const; // it needs no distribution: everybody runs the same
    };
    TRace Race; // without the reserve class
    std::map<int, TBahn> Bahnen;
    std::vector<TRaceControl> Funkposten; // of classes
    bool IsLong = false;                  // the race lasts more than 24 hours

    const TBahn* BahnOf(const TRaceKat& kat, int leg) const; // null without one, or when it is gone
};
// The tables as they are stored. With katNr only the teams of that class. Failures are raised.
TWKSnapshot ReadWKSnapshot(const TQVWKDaten& wk, std::optional<int> katNr = {});

std::vector<TInconsistency> FindInconsistencies(const TWKSnapshot& stand);

// Typed as 9:30 with a zero time of 10:00, a class's start is that of the next day.
inline constexpr char StartAfterRaceDayText[] =
    "Die Startzeit ist mehr als 12 Stunden nach der Nullzeit";
bool IsOnRaceDay(int startZ1, bool isLong);
