// Brings the times of an emergency log into the finish log of the competition, and to their teams.
//
//     TFinishLogImport import(*AktWK());
//     for (const auto& [row, lesezeit, isInserted] : import.Add(notfallLogDB, someIdNrs)) …
//
// A time that the finish log has already is left alone, so a log can be read any number of times.
// One of another race (RaceDay.h) is nobody's by its chip, and replaces no finish.
// Failures are raised; nothing is shown, and no events are let through.
#pragma once

#include "data/rules/RaceDay.h"
#include "finish/timing/log/LogTeams.h"

#include <map>
#include <span>

class TFinishLogImport {
public:
    explicit TFinishLogImport(const TQVWKDaten& wk);

    struct TImported {
        TLogRow Row; // as the competition has it
        QDateTime Lesezeit;
        bool IsInserted;
        bool IsRefused = false; // it would have replaced the finish of its runner
    };
    // The records with these numbers in one transaction: keep them few, as other PCs wait. Those
    // that are gone are left out. After a failure none is stored, and the object is of no more use.
    std::vector<TImported> Add(TDataSet& notfallLogDB, std::span<const int> idNrs);

private:
    using TKey = std::array<int, 7>;
    static TKey KeyOf(const TLogRow& row);

    void ReadNewRows();
    void CompleteRunner(TLogRow& row, bool isOfRace);
    bool HasFinish(const TLogRow& row);
    TImported ImportLogZeit(TDataSet& notfallLogDB);

    const TRaceDay race_;
    TLogTeams teams_;
    TKarteiTable logDB_, teilnDB_, teilnStDB_;
    std::map<TKey, TImported> stored_; // what the finish log has,
    int lastIdNr_ = 0;                 // up to this row
};
