// Imports results from lines of the layout "QV0001_V12". Their times count from the zero time.
#pragma once

#include "data/race/RaceReader.h"
#include "data/schema/QVTables.h"
#include "entries/import/TeamImport.h"
#include "framework/basics/WKZeit.h"

#include <array>
#include <optional>

// Returns Zeit::Keine for an empty text, and std::nullopt for an invalid one.
std::optional<int> ParseZeit(const QString& text, TWKZeitFormat format);

// Returns whether the text is the time `wert` as rounded by the format.
bool IsSameZeit(const QString& text, TWKZeitFormat format, int wert);

// Infers from the teams of a class which legs have a mass restart or extra runners, since the file
// doesn't say so.
class TKatLegs {
public:
    void CollectFromTeam(const TImportLine& line, TWKZeitFormat format);
    void WriteTo(TDataSet& katDB) const; // into the record being edited

private:
    struct TLeg {
        bool HasXtras = false;
        std::optional<int> LastStart;
        std::optional<int> BeforeHandover; // latest start of a runner before the handover to him
    };
    std::array<TLeg, MaxLegs> legs_;
};

// Writes the imported result of teilnStDB's current runner, who stays the current record. teilnDB
// and katDB must be at his team and its class. If the leg has extra runners, the team gets the best
// result. Keeps a stored time if the file has the same time, but rounded.
void WriteImportedResult(const TRunnerFields& runner, TWKZeitFormat format, TDataSet& katDB,
                         TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TKarteiTable& chipDB);
