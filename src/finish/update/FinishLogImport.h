// Brings the times of an emergency log into the finish log of the competition, and to their teams.
//
//     TFinishLogImport import(*AktWK());
//     for (const auto& [row, state] : import.ImportRecords(notfallLogDB, someIdNrs)) …
//
// A time that the finish log has already is left alone, whoever has it by now: it is known by the
// moment at which it was taken. So a log can be read any number of times. What people have typed
// since stays the finish. A time of another race (RaceDay.h) is nobody's by its chip, and replaces
// no finish.
// Failures are raised; nothing is shown, and no events are let through.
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
        stKeepsFinish, // inserted, but its runner has a finish from elsewhere
        stFound,
        stChanged, // found, with another runner or finish by now
        stOtherDay // left out: it would have replaced the finish of its runner
    };
    struct TImported {
        TLogRow Row; // as the competition has it
        TState State;
    };
    // The records with these numbers in one transaction: keep them few, as other PCs wait. Those
    // that are gone are left out. After a failure none is stored, and the object is of no more use.
    std::vector<TImported> ImportRecords(TDataSet& notfallLogDB, std::span<const int> idNrs);

private:
    using TKey = std::array<qint64, 4>;
    static TKey TimeKey(const TLogRow& row);
    static TKey PunchKey(const TLogRow& row, int chipNr);

    void ReadRows();
    void IndexRow(const TLogRow& row);
    const TLogRow* FindStored(const TLogRow& taken) const;
    void CompleteRunner(TLogRow& row, bool isOfRace);
    bool HasPreferredFinish(const TLogRow& row) const;
    bool IsChanged(const TLogRow& stored, const TLogRow& taken);
    TImported ImportLogZeit(TDataSet& notfallLogDB);

    const TRaceDay race_;
    TLogTeams teams_;
    TKarteiTable logDB_, teilnDB_, teilnStDB_;
    std::map<TKey, TLogRow> stored_;  // the finish log
    std::optional<TChangeMark> mark_; // of it when it was read
};
