/*
 * Shows the archive's classes as a report and exports them as CSV. The constructor ties the
 * selection, the record table and the report fields to KatDB, while the export loads a class by
 * its number. KatTypDB serves both ways, to turn a class's type into text.
 */
#include "archive/lists/OLRptArchivKategorien.h"

#include "data/export/ArchivExport.h"
#include "data/export/CSVWriter.h"
#include "data/export/KatExport.h"
#include "data/rules/names/LookupTexts.h"
#include "framework/formats/ReportValues.h"
#include "reports/window/AuswahlColumns.h"

TOLRptArchivKategorienForm::TOLRptArchivKategorienForm(QWidget* owner)
    : TOLRptArchivKategorienForm(owner, "OLRptArchivKategorienForm",
                                 {.Title = "Archiv - Kategorien", .ReportId = 8010001}) {}

TOLRptArchivKategorienForm::TOLRptArchivKategorienForm(QWidget* owner, const char* name,
                                                       const TListInfo& info)
    : TArchivList(owner, name, info) {
    // KatNr is the key of the selection and of the record table, so a selected row leads to its
    // class.
    DefineTableAuswahl(ArKat::Table, {.Key = ArKat::KatNr, .SortBy = {ArKat::KatNr}}, KatColumns());
    SetRecordTable(KatDB, ArKat::KatNr);
    // The field functions run after the constructor has ended, so they reach the table through
    // this and not through a local variable.
    const auto typName = [this](const QVariant& typ) { return GetKatTypName(typ, KatTypDB); };
    const auto yesOrNo = [](const QVariant& value) { return BoolFeldToRptStr(value, true); };
    Fields({
        {Feld::Startgeld, MoneyText(KatDB, ArKat::Startgeld)},
        {Feld::KatTyp, FormattedField(KatDB, ArKat::KatTyp1, typName)},
        {Feld::Startgeld2, MoneyText(KatDB, ArKat::Startgeld2)},
        {Feld::Geschlecht, FormattedField(KatDB, ArKat::Maennlich, GeschlechtFeldToRptStr)},
        {Feld::KatDoResult, FormattedField(KatDB, ArKat::KatDoResult, yesOrNo)},
        {Feld::AlterVon, Number(KatDB, ArKat::AlterVon)},
        {Feld::AlterBis, Number(KatDB, ArKat::AlterBis)},
        KatFelder(KatDB, KeyReaderForField(KatDB, ArKat::KatNr), true),
    });
}

QString TOLRptArchivKategorienForm::GetCSVHeader() {
    return WKOrArchivDaten().InitCSVLabel("0011_V12") + LoadExportCSVLabelArKat();
}

QString TOLRptArchivKategorienForm::GetCSVRecord(int katNr) {
    const TOLKatExport kat = LoadKatExport(katNr, KatDB, &KatTypDB);
    // A class that can't be loaded gives this text in place of a whole line, without the usual
    // start of a line.
    if (!kat.KatOK) return "???";
    // The columns must keep the order of the header from LoadExportCSVLabelArKat. That is why
    // calls for values and for texts alternate instead of being grouped.
    return WKOrArchivDaten().InitCSVLine() + CSVValueColumns({kat.KatNr}) +
           CSVTextColumns({kat.KatKurz, kat.KatLang, kat.Startgeld, BoolFeldTo0X(kat.KatDoResult),
                           GeschlechtFeldToKuerzel(kat.Geschlecht)}) +
           CSVValueColumns({kat.AlterVon, kat.AlterBis}) +
           CSVTextColumns({kat.Startgeld2, kat.KatTyp});
}
