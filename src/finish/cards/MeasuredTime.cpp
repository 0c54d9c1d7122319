#include "finish/cards/MeasuredTime.h"

#include "data/rules/Strecken.h"
#include "data/rules/times/LegResult.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/CardCorrections.h"
#include "finish/timing/log/FinishLog.h"
#include "framework/controls/forms/Unattended.h"

#include <set>

std::optional<TLogRow> FindMeasuredTime(const TCardTables& db, int ziel) {
    const TKarteiTable& source = db.TeilnSt;
    TTableCursor runners(source), log(db.WK.CreateWKTable(FinishLog::Table));
    const int startNr = db.Teiln.FieldByName(Teiln::StartNr).AsInteger();
    if (startNr <= 0 || !runners.Locate(TeilnSt::IdNr, db.IdNr())) return {};
    std::set<int> lNrs{runners.FieldByName(TeilnSt::LNr).AsInteger()};
    if (LocateDuplicateRecord(runners)) lNrs.insert(runners.FieldByName(TeilnSt::LNr).AsInteger());
    const TRaceDay race(db.WK);
    log.SetIndexName(FinishLog::ByZeit);
    log.SetRange({ziel}, {ziel + Zeit::Sekunde});
    for (const TLogRow& row : TLogRow::ReadAll(log)) {
        if (row.StartNr == startNr && lNrs.contains(row.LNr) && row.HasZeit() &&
            row.FCode == LogFehler::None && race.IsOfRace(row.Lesezeit) &&
            CutZeit(row.Zeit, db.WK.ChipOptions.WKCalcZeitFormat) == ziel) {
            return row;
        }
    }
    return {};
}

void AssignMeasuredTime(TCardTables& db, const TStoredCard& card) {
    const bool isRun = !card.IsReserve && !card.IsOutdated && !card.IsTrialReading;
    if (!isRun || card.ZielStempel >= Zeit::Keine || UsesZielStempel(db.WK.ChipOptions)) return;
    const std::optional<TChipSatz> read = db.LocateAndLoadCard(card.IdNr);
    if (!read || db.Ziel().Wert < Zeit::Keine) return;
    if (db.WK.ChipOptions.PunchZielzeit) { // uses the punch that the radio control has sent
        const std::vector<TListedCard> cards{{card.IdNr, card.ChipNr, card.Laeufer}};
        (void)RunUnattended(LockWait, [&] { RunAndReassignRadioPunches(cards, [] {}); });
        return db.Refresh();
    }
    TFinishPunch punch{.ChipNr = db.TeilnSt.FieldByName(TeilnSt::ChipNr).AsInteger()};
    read->GetAbsStempelZeitsc6(read->ZielStempel.CodeZeit, punch.CodeTag, punch.CodeZeit);
    (void)RunUnattended(LockWait, [&] { TFinishLog::AssignTimeByCardPunch(punch); });
    db.Refresh();
}
