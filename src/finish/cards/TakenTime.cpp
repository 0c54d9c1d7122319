#include "finish/cards/TakenTime.h"

#include "data/rules/Strecken.h"
#include "data/rules/times/LegResult.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"

#include <set>

// By his start number and the LNr of either record that he has.
std::optional<TLogRow> TakenTime(const TCardTables& db, int ziel) {
    const TKarteiTable& source = db.TeilnSt;
    TOwnTable runners(source), log(db.WK.CreateWKTable(FinishLog::Table));
    const int startNr = db.Teiln.FieldByName(Teiln::StartNr).AsInteger();
    if (startNr <= 0 || !runners.Locate(TeilnSt::IdNr, db.IdNr())) return {};
    std::set<int> lNrs{runners.FieldByName(TeilnSt::LNr).AsInteger()};
    if (LocateOtherRecord(runners)) lNrs.insert(runners.FieldByName(TeilnSt::LNr).AsInteger());
    const TRaceDay race(db.WK);
    log.SetIndexName(FinishLog::ByZeit);
    log.SetRange({ziel}, {ziel + Zeit::Sekunde});
    for (const TLogRow& row : TLogRow::AllOf(log)) {
        if (row.StartNr == startNr && lNrs.contains(row.LNr) && row.HasZeit() &&
            row.FCode == LogFehler::None && race.IsOfRace(row.Lesezeit) &&
            CutZeit(row.Zeit, db.WK.ChipOptions.WKCalcZeitFormat) == ziel) {
            return row;
        }
    }
    return {};
}
