// The results in lines of the layout "QV0001_V12". Their times count from the zero time.
#pragma once

#include "data/race/RaceReader.h"
#include "data/schema/QVTables.h"
#include "entries/import/TeamImport.h"
#include "framework/basics/WKZeit.h"

#include <array>
#include <optional>

// Zeit::Keine for an empty text; none for what is no time in that format.
std::optional<int> ParseZeit(const QString& text, TWKZeitFormat format);

// That the text says nothing else than that time, as the format shows it.
bool IsSameZeit(const QString& text, TWKZeitFormat format, int wert);

// The layout doesn't name a class's mass starts and its legs with extra runners. Without them a
// class that is made from it would refuse runners and add times up wrongly, so they are read off
// its teams.
class TKatLegs {
public:
    void AddTeam(const TImportLine& line, TWKZeitFormat format);
    void WriteTo(TDataSet& katDB) const; // into the record being edited

private:
    struct TLeg {
        bool HasXtras = false;
        std::optional<int> LastStart;
        std::optional<int> BeforeHandover; // the last start of those who didn't wait for theirs
    };
    std::array<TLeg, MaxLegs> legs_;
};

// Stores what the fields have of the result of the runner whom teilnStDB stands on. The other
// tables stand on his team and its class. On a leg with extra runners the best one counts, whom the
// file has for that or not; teilnStDB stands on the same runner afterwards.
// Where it says the same as is stored, that stays to the hundredth.
void WriteImportedResult(const TRunnerFields& runner, TWKZeitFormat format, TDataSet& katDB,
                         TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TKarteiTable& chipDB);
