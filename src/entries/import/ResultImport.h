// Imports results from lines of the layout "QV0001_V12". Their times count from the zero time.
#pragma once

#include "data/race/RaceReader.h"
#include "data/schema/QVTables.h"
#include "entries/import/TeamImport.h"
#include "framework/basics/WKZeit.h"

#include <array>
#include <optional>

// Returns Zeit::Keine for an empty text, and std::nullopt for a text that isn't a time in this
// format.
std::optional<int> ParseZeit(const QString& text, TWKZeitFormat format);

// Returns whether the text is the time `wert`, rounded as the format shows it.
bool IsSameZeit(const QString& text, TWKZeitFormat format, int wert);

// Finds out from the teams in the file which legs of their class have a mass restart or extra
// runners, since the layout doesn't contain this. Without it a new class would reject runners and
// have wrong total times.
class TKatLegs {
public:
    void AddTeam(const TImportLine& line, TWKZeitFormat format);
    void WriteTo(TDataSet& katDB) const; // into the record being edited

private:
    struct TLeg {
        bool HasXtras = false;
        std::optional<int> LastStart;
        std::optional<int> BeforeHandover; // last start before the handover, as in a mass restart
    };
    std::array<TLeg, MaxLegs> legs_;
};

// Writes the imported result of teilnStDB's current runner. The other tables' current records must
// be his team and its class. On a leg with extra runners the best result counts, whichever runner
// counts in the file. teilnStDB's current record stays the same runner.
//
// A stored time stays exact to 1/100 s if it equals the file's time after rounding.
void WriteImportedResult(const TRunnerFields& runner, TWKZeitFormat format, TDataSet& katDB,
                         TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TKarteiTable& chipDB);
