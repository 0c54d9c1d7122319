#include "entries/lists/QVRptMldMeldungenKategorien.h"

#include "data/rules/names/LookupTexts.h"
#include "data/schema/OLTables.h"

static constexpr auto KatTypName = "KatTypName";

TQVRptMldMeldungenKategorienForm::TQVRptMldMeldungenKategorienForm(QWidget* owner)
    : TQVRptMldMeldungenBaseForm(
          owner, "QVRptMldMeldungenKategorienForm",
          {.Title = "Meldungen nach Kategorien", .ReportId = 2010004, .RentedId = 2010016}) {
    DefineMemAuswahl({{Kat::KatNr, ftInteger},
                      {Kat::KatKurz, ftString},
                      {Kat::KatLang, ftString},
                      {Kat::KatTyp1, ftInteger},
                      {KatTypName, ftString}},
                     {.Key = Kat::KatNr, .SortBy = {Kat::KatNr}},
                     {{Kat::KatNr, "Nr", 60},
                      {Kat::KatKurz, "Kurz", 120},
                      {Kat::KatLang, "Lang", 220},
                      {KatTypName, "Cat_type", 140},
                      {Kat::KatTyp1, "", 60, cvInternal}});
    mp_KatTyp->show();
    InitSubIndexes(
        {{"Eingabereihenfolge", {}}, {"Startnr", Teiln::ByStartNr}, {"Verein", Teiln::ByClubNr}});
    ReportWriter.TeilnReportTyp = trtKategorie;
}

void TQVRptMldMeldungenKategorienForm::FillMemAuswahl() {
    for (KatDB.First(); !KatDB.Eof(); KatDB.Next()) {
        if (KatDB.FieldByName(Kat::KatNr).AsInteger() == ReserveKatNr) continue;
        const QVariant typ = KatDB.FieldByName(Kat::KatTyp1).Value();
        AppendAuswahlRow({&KatDB}, {{KatTypName, GetKatTypName(typ, KatTypDB)}});
    }
}

void TQVRptMldMeldungenKategorienForm::WriteRecord(int katNr, TGridRecord) {
    const TMldKat* const kat = Meldungen().FindKat(katNr);
    if (!kat) return;
    TReportFelder header(ReportWriter, TReportFelder::Header);
    header.WriteFeld(QString::number(katNr), Feld::KatNr);
    header.WriteFeld(WithCount(kat->KatLang, kat->Staffeln), Feld::KatLang);
    header.WriteFeld(WithCount(kat->KatKurz, kat->Staffeln), Feld::KatKurz);
    WriteGroup(header, katNr, kat->Staffeln);
}
