// Finds contradictions between classes, courses, forkings, starts and bib numbers, since each
// window only checks its own data.
#pragma once

#include "data/race/Race.h"

#include <set>

class TQVWKDaten;

struct TInconsistency {
    // Identifies the finding, even if the record was renamed.
    using TKey = std::tuple<int, int, int, int>;

    TKey Key;
    QString Subject; // "H21", "203  OLG Altdorf 1, Strecke 2"; all texts are translated
    QString Problem; // "Die Bahn Lang hat keine Kombination ABC"
    QString Remedy;  // the windows in which to correct it: "Bahnen, Bahnverteilung"

    QString Text() const;
};

struct TWKSnapshot {
    struct TBahn {
        QString Bez;
        bool SimpleModus = false;
        int AnzTb = 0, AnzVar = 0;
        std::set<int> Posten = {}; // controls of all parts of the course

        bool HasKombi(const TRaceRunner& runner) const;
        bool HasSingleKombi() const; // all runners run the same, so none needs a forking
    };
    TRace Race; // without the reserve class
    std::map<int, TBahn> Bahnen;
    std::vector<TRaceControl> Funkposten;
    bool IsLong = false; // the race lasts more than 24 hours

    // Returns null if the leg has no course, or a deleted one.
    const TBahn* BahnOf(const TRaceKat& kat, int leg) const;
};
// With `katNr`, only reads the teams of that class. Throws if a table can't be read.
TWKSnapshot ReadWKSnapshot(const TQVWKDaten& wk, std::optional<int> katNr = {});

std::vector<TInconsistency> FindInconsistencies(const TWKSnapshot& stand);

// IsOnRaceDay() returns false if somebody has probably typed a start that is earlier than the zero
// time. With a zero time of 10:00, a start at 9:30 is stored as 9:30 of the next day.
inline constexpr char StartAfterRaceDayText[] =
    "Die Startzeit ist mehr als 12 Stunden nach der Nullzeit";
bool IsOnRaceDay(int startZ1, bool exceedsOneDay);
