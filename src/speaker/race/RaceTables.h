// Reads and writes the database tables for windows that follow the race.
//
// Each call sees the changes of other PCs. After an exception, call Close(), since open files stay
// unusable after a network failure.
#pragma once

#include "data/race/RaceReader.h"
#include "data/rules/Strecken.h"
#include "finish/cards/CardTables.h"
#include "tables/engine/ChangeMark.h"
#include "tables/engine/KarteiTable.h"

class TQVWKDaten;

class TRaceTables {
public:
    explicit TRaceTables(const TQVWKDaten& wk); // `wk` must outlive this object

    void Open();
    void Close() noexcept;

    TRace Read(const TRaceScope& scope);
    // Reads the race again only if its tables, the zero time or the scope have changed.
    void Update(TRace& race, const TRaceScope& scope);
    TRaceKats ReadKats();
    std::vector<TRaceControl> ReadControls(); // of all classes, by class, leg and position
    std::vector<TRaceControl> ReadControlsWithoutZiel(int katNr, int lNr);
    TTeilnStListe ReadRunnerOrder(int stIdNr);
    bool HasTeamWithoutAK();

    void StoreShownControls(const std::map<int, bool>& showByIdNr); // by IdNr of the radio control
    // Returns false if the punch has already been deleted or changed.
    bool DeletePunchIfUnchanged(const TRacePunch& punch);

private:
    struct TSource { // everything from which a race is read
        TRaceScope Scope;
        int NullZeit = 0;
        std::vector<TChangeMark> Marks; // of its tables, before they were read

        bool operator==(const TSource&) const = default;
    };

    std::array<TKarteiTable*, 8> AllTables();
    std::vector<TKarteiTable*> TablesOf(const TRaceScope& scope);
    void Refresh(TKarteiTable& table);
    void RefreshAndPrefetch(TKarteiTable& table);
    TSource RefreshSource(const TRaceScope& scope);
    TRace ReadFrom(const TSource& source);
    void IgnoreTrialReadings(TRace& race);

    const TQVWKDaten& wk_;
    TKarteiTable teilnDB_, teilnStDB_, katDB_, clubDB_, chipDB_, spKatDB_, spPunchDB_, posReservDB_;
    std::optional<TCardTables> cards_; // stay open, because opening takes long on a network share
    std::optional<TSource> source_;    // of the race that was read last
};
