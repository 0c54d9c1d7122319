// Imports an emergency log into the competition's finish log, and writes its times to the teams.
//
//     TFinishLogImport import(*AktWK());
//     for (const auto& [row, state] : import.ImportRecords(notfallLogDB, someIdNrs)) …
//
// A time is recognised by the moment at which it was taken. Times that the finish log already has
// stay unchanged, so a log can be imported any number of times. A finish that people have typed or
// corrected stays, too. A time of another race (RaceDay.h) isn't assigned to the card's owner, and
// replaces no finish.
#pragma once

#include "data/rules/times/RaceDay.h"
#include "finish/timing/log/LogTeams.h"
#include "tables/engine/ChangeMark.h"

#include <map>
#include <span>

class TFinishLogImport {
public:
    explicit TFinishLogImport(const TQVWKDaten& wk);

    enum TState {
        stInserted,
        stKeepsFinish, // inserted, but its runner keeps another finish
        stFound,
        stChanged, // found, but with another runner or finish by now
        stOtherDay // not inserted, since it would replace its runner's finish
    };
    struct TImported {
        TLogRow Row; // as the competition has it
        TState State;
    };
    // Imports the records with these numbers in one transaction, except deleted ones. Pass only a
    // few, since other PCs wait meanwhile. If this throws, don't use the object any more.
    std::vector<TImported> ImportRecords(TDataSet& notfallLogDB, std::span<const int> idNrs);

private:
    using TKey = std::array<qint64, 4>;
    static TKey TimeKey(const TLogRow& row);
    static TKey PunchKey(const TLogRow& row, int chipNr);

    void ReadRows();
    void IndexRow(const TLogRow& row);
    const TLogRow* FindStored(const TLogRow& logRow) const;
    void CompleteRow(TLogRow& row, bool isOfRace);
    bool KeepsStoredFinish(const TLogRow& row) const;
    bool WasRunnerOrLegFinishChanged(const TLogRow& stored, const TLogRow& logRow);
    TImported ImportLogZeit(TDataSet& notfallLogDB);

    const TRaceDay race_;
    TLogTeams teams_;
    TKarteiTable logDB_, teilnDB_, teilnStDB_;
    std::map<TKey, TLogRow> stored_;  // the finish log
    std::optional<TChangeMark> mark_; // of the finish log when it was read
};
