// The tables behind a window that follows the race.
//
// Each call opens what it needs and sees what other PCs have written. Failures are raised and no
// box is shown; after one, Close lets the next call begin with new files.
#pragma once

#include "data/race/RaceReader.h"
#include "data/rules/Strecken.h"
#include "finish/cards/CardTables.h"
#include "tables/engine/ChangeMark.h"
#include "tables/engine/KarteiTable.h"

class TQVWKDaten;

class TRaceTables {
public:
    explicit TRaceTables(const TQVWKDaten& wk); // which outlives it

    void Open();
    void Close() noexcept;

    TRace Read(const TRaceScope& scope);
    // For ticks: the race that was read last stays as it is, unless its tables, the zero time or
    // the scope have changed since. Asking costs one short file call for each table.
    void Update(TRace& race, const TRaceScope& scope);
    TRaceKats ReadKats();
    std::vector<TRaceControl> ReadControls(); // of all classes, by class, leg and position
    std::vector<TRaceControl> ReadControls(int katNr, int lNr); // without the finish
    TTeilnStListe ReadRunnerOrder(int stIdNr);
    bool HasTeamInCompetition();

    void StoreShownControls(const std::map<int, bool>& showByIdNr); // of radio controls
    // False when it is gone, or no longer the same.
    bool DeletePunch(const TRacePunch& punch);

private:
    struct TSource { // all that a race is made of
        TRaceScope Scope;
        int NullZeit = 0;
        std::vector<TChangeMark> Marks; // of its tables, from before they were read

        bool operator==(const TSource&) const = default;
    };

    std::array<TKarteiTable*, 8> AllTables();
    std::vector<TKarteiTable*> TablesOf(const TRaceScope& scope);
    void Refresh(TKarteiTable& table);
    void RefreshWholeTable(TKarteiTable& table);
    TSource RefreshTables(const TRaceScope& scope);
    TRace ReadFrom(const TSource& source);
    void ClearTrialReadings(TRace& race);

    const TQVWKDaten& wk_;
    TKarteiTable teilnDB_, teilnStDB_, katDB_, clubDB_, chipDB_, spKatDB_, spPunchDB_, posReservDB_;
    std::optional<TCardTables> cards_; // open since they were needed: that takes long on a share
    std::optional<TSource> source_;    // of the race that was read last
};
