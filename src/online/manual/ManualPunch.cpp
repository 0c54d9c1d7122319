#include "online/manual/ManualPunch.h"

#include "chips/punches/OnlineStempel.h"
#include "data/race/RaceReader.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraWertung.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/ManualDecision.h"
#include "framework/basics/AllgemeinText.h"
#include "online/controls/Funkposten.h"
#include "online/server/SpPunchRows.h"
#include "tables/dataset/DatasetGuards.h"
#include "tables/dataset/FilterText.h"

std::optional<int> FindFunkpostenOpTyp(TDataSet& spKatDB, int katNr, int codeNr) {
    for (const TOpTypRow& row : ReadOpTypRows(spKatDB)) {
        if (row.CodeNr == codeNr && row.opTyp != OpTyp::Control) return row.opTyp;
    }
    if (!spKatDB.Locate(Keys(SpKat::KatNr, SpKat::CodeNr), QVariantList{katNr, codeNr})) return {};
    return OpTyp::Control;
}

static int ZeitIn(const TDataSet& table, const QString& field) {
    const TField& zeit = table.FieldByName(field);
    return zeit.IsNull() ? Zeit::Keine : zeit.AsInteger();
}

// Filters the table by the runner's punches at the control of `punch`, or at all stations of its
// type if it is a start or finish. Includes punches of his card that have no runner yet.
static void FilterFormerPunches(TKarteiTable& spPunchDB, const TSpPunch& punch, bool sameChipOnly) {
    const bool isControl = punch.opTyp == OpTyp::Control;
    QStringList conditions{
        QString("(%1 and %2 or %3 and %4)")
            .arg(FilterText(SpPunch::StIdNr, punch.StIdNr), FilterText(SpPunch::LNr, punch.LNr),
                 FilterText(SpPunch::StIdNr, 0), FilterText(SpPunch::ChipNr, punch.ChipNr)),
        isControl ? FilterText(SpPunch::CodeNr, punch.CodeNr)
                  : FilterText(SpPunch::opTyp, punch.opTyp)};
    if (sameChipOnly) conditions += FilterText(SpPunch::ChipNr, punch.ChipNr);
    spPunchDB.SetFilter(conditions.join(" and "));
    spPunchDB.SetFiltered(true);
    spPunchDB.First();
}

// Replaces the runner's former punches at this control by `punch`. If `punch` has no time, only
// deletes them. Returns the former time, or Zeit::Keine if there was none. Returns std::nullopt if
// there was nothing to do.
static std::optional<int> StoreOrDeletePunch(TKarteiTable& spPunchDB, TSpPunch punch,
                                             bool sameChipOnly) {
    const TFilterGuard filter(spPunchDB);
    FilterFormerPunches(spPunchDB, punch, sameChipOnly);
    int altZeit = Zeit::Keine;
    if (!spPunchDB.IsEmpty()) {
        altZeit = ZeitIn(spPunchDB, SpPunch::WKZeit);
        punch.CodeNr = spPunchDB.FieldByName(SpPunch::CodeNr).AsInteger();
    } else if (punch.WKZeit == Zeit::Keine) {
        return {};
    }
    while (!spPunchDB.IsEmpty()) spPunchDB.Delete();
    // Appends a new row, since the server forwards only new rows.
    if (punch.WKZeit != Zeit::Keine) {
        AppendUnpostedSpPunch(spPunchDB, punch);
        PostWithNewIdNr(spPunchDB);
    }
    return altZeit;
}

std::optional<int> StoreManualPunch(const TQVWKDaten& wk, TKarteiTable& teilnDB,
                                    TKarteiTable& teilnStDB, TDataSet& katDB,
                                    const TManualPunch& typed) {
    const TSpPunch punch{.StIdNr = teilnDB.FieldByName(Teiln::IdNr).AsInteger(),
                         .LNr = GetTeilnStLNr(teilnStDB),
                         .opTyp = typed.opTyp,
                         .CodeNr = typed.CodeNr,
                         .ChipNr = VarToInt(teilnStDB.FieldByName(TeilnSt::ChipNr).Value()),
                         .WKZeit = typed.WKZeit};
    const bool sameChipOnly =
        katDB.FieldByName(Kat::Xtra(punch.LNr)).AsBoolean() && punch.ChipNr > 0;
    const bool isFinish = punch.opTyp == OpTyp::Finish && IsRadioFinishOfficial(wk.ChipOptions);

    TTableCursor punches(wk.CreateWKTable(SpPunch::Table)), teams(teilnDB), runners(teilnStDB);
    // A finish changes the next runner's start, so his card is checked again.
    TTableCursor chips(wk.CreateWKTable(Chip::Table));
    TTableTransaction transaction(isFinish ? std::vector{&punches, &teams, &runners, &chips}
                                           : std::vector{&punches});
    std::optional<int> altZeit = StoreOrDeletePunch(punches, punch, sameChipOnly);
    if (altZeit && isFinish) {
        altZeit = ReadLauf(teilnStDB, teilnDB, katDB).Ziel.Wert;
        StoreResultAndPromoteBest(
            teilnDB, teilnStDB, chips, katDB,
            StoreManualAndAddNCKen(teilnDB, teilnStDB, {.Ziel = punch.WKZeit}));
    }
    transaction.Commit();
    return altZeit;
}
