/*
 * Lists the classes with their legs, fees and class type, for the report and for CSV. The fields
 * and both text methods read KatDB's current record, so it must be on the wanted class before they
 * are used. GetCSVRecord calls LoadKatExport first, and then adds values straight from KatDB.
 */
#include "entries/reports/QVRptMldKategorien.h"

#include "data/competition/QVWKDaten.h"
#include "data/export/CSVWriter.h"
#include "data/export/KatExport.h"
#include "data/export/QVExportCSV.h"
#include "data/rules/names/LookupTexts.h"
#include "data/schema/QVTables.h"
#include "framework/formats/ReportValues.h"
#include "reports/window/AuswahlColumns.h"

TQVRptMldKategorienForm::TQVRptMldKategorienForm(QWidget* owner)
    : TQVRptMldKategorienForm(owner, "QVRptMldKategorienForm") {
    CopiesTables = true;
}

TQVRptMldKategorienForm::TQVRptMldKategorienForm(QWidget* owner, const char* name)
    : TListForm(owner, name, {.Title = "Kategorien", .ReportId = 2010001, .Help = 2200}) {
    DefineTableAuswahl(Kat::Table,
                       {.Key = Kat::KatNr, .Without = ReserveKatNr, .SortBy = {Kat::KatNr}},
                       KatColumns());
    SetRecordTable(KatDB, Kat::KatNr);
    Fields({
        {Feld::AnzL, Number(KatDB, Kat::AnzL)},
        {Feld::Xtra, [this] { return GetXtraLegsText(); }},
        {Feld::Startgeld, MoneyText(KatDB, Kat::Startgeld)},
        {Feld::KatTyp, [this] { return GetKatTypText(); }},
        {Feld::Startgeld2, MoneyText(KatDB, Kat::Startgeld2)},
        {Feld::StartgeldXtra, MoneyText(KatDB, Kat::StartgeldXtra)},
        KatFelder(KatDB, KeyReaderForField(KatDB, Kat::KatNr)),
    });
}

QString TQVRptMldKategorienForm::GetKatTypText() {
    // The class holds just the number of its type. The name comes from KatTypDB.
    return GetKatTypName(KatDB.FieldByName(Kat::KatTyp1).Value(), KatTypDB);
}

QString TQVRptMldKategorienForm::GetXtraLegsText() {
    // Collects the numbers of the marked legs: marks on legs 2 and 4 give "2,4", and no marks give
    // "-".
    QStringList legs;
    for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
        if (KatDB.FieldByName(Kat::Xtra(lNr)).AsBoolean()) legs << QString::number(lNr);
    }
    return legs.isEmpty() ? "-" : legs.join(',');
}

// --- CSV ---

QString TQVRptMldKategorienForm::GetCSVHeader() {
    // The columns of this header must match the order in which GetCSVRecord writes them.
    return AktWK()->InitCSVLabel("0003_V12") + LoadExportCSVLabelKat();
}

QString TQVRptMldKategorienForm::GetCSVRecord(int katNr) {
    const TOLKatExport kat = LoadKatExport(katNr, KatDB);
    // A class that can't be loaded gives a line with this text alone, without the usual columns.
    if (!kat.KatOK) return "???";
    const auto value = [&](const QString& field) { return KatDB.FieldByName(field).Value(); };
    QStringList legs{IntFeldToRptStrNull(value(Kat::AnzL))};
    // Adds a column for each leg up to MaxLegs, whatever AnzL says, so that every class has the
    // same number of columns and the later ones keep their place.
    for (int lNr = 1; lNr <= MaxLegs; ++lNr) legs << BoolFeldTo0X(value(Kat::Xtra(lNr)));
    return AktWK()->InitCSVLine() + CSVValueColumns({kat.KatNr}) +
           CSVTextColumns({kat.KatKurz, kat.KatLang}) + CSVValueColumns(legs) +
           CSVTextColumns({kat.Startgeld, ZahlFeldToRptStr(value(Kat::StartgeldXtra), true, false),
                           kat.Startgeld2, GetKatTypText(), kat.KatTx});
}
