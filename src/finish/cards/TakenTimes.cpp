#include "finish/cards/TakenTimes.h"

#include "data/rules/LegResult.h"
#include "data/rules/RaceDay.h"
#include "data/rules/Strecken.h"
#include "data/schema/FieldNames.h"
#include "finish/timing/log/LogRow.h"

// By start number and the LNr of either record that he has.
std::vector<int> TakenTimes(const TCardTables& db) {
    const TKarteiTable& source = db.TeilnSt;
    TOwnTable runners(source), log(db.WK.CreateWKTable(FinishLog::Table));
    const int startNr = db.Teiln.FieldByName(Teiln::StartNr).AsInteger();
    if (startNr <= 0 || !runners.Locate(TeilnSt::IdNr, db.IdNr())) return {};
    std::set<int> lNrs{runners.FieldByName(TeilnSt::LNr).AsInteger()};
    if (LocateOtherRecord(runners)) lNrs.insert(runners.FieldByName(TeilnSt::LNr).AsInteger());

    const TRaceDay race(db.WK);
    std::vector<int> times;
    for (const TLogRow& row : TLogRow::AllOf(log)) {
        const bool isHis = row.StartNr == startNr && lNrs.contains(row.LNr);
        if (isHis && row.HasZeit() && row.FCode == LogFehler::None && race.IsOfRace(row.Lesezeit)) {
            times.push_back(CutZeit(row.Zeit, db.WK.ChipOptions.WKCalcZeitFormat));
        }
    }
    return times;
}

std::optional<int> LastTakenTime(const TCardTables& db) {
    const std::vector<int> times = TakenTimes(db);
    return times.empty() ? std::nullopt : std::optional(times.back());
}
