#include "online/controls/QVRptSpFunkposten.h"

#include "chips/punches/OnlineStempel.h"
#include "data/export/QVLabels.h"
#include "data/schema/QVTables.h"
#include "framework/formats/ReportValues.h"
#include "reports/window/WithoutLabels.h"

TQVRptSpFunkpostenForm::TQVRptSpFunkpostenForm(QWidget* owner, const char* name)
    : TListForm(owner, name, {.Title = "Funkpostens", .ReportId = 6030001, .Help = 6030}) {
    DefineTableAuswahl(SpKat::Table,
                       {.Key = SpKat::IdNr, .Name = SpKat::KatNr, .Vorname = SpKat::LNr},
                       TFunkpostenColumns::Definitions());
    columns_.Attach(*tvReportAuswahl);
    HideLabels(*this);
    miFormate->hide();
    miExport->hide(); // only the derived TUploadFpForm exports the list
    xmlListenTyp = "RadioControlList";
    ReportWriter.AllowXML3 = true;
}

void TQVRptSpFunkpostenForm::SetListTitel() {
    TListForm::SetListTitel();
    ReportWriter.HTMLColorZeile[1] = true;
}

void TQVRptSpFunkpostenForm::FillAuswahl() {
    columns_.ReadKatAndBahnNames(*AktWK());
    TListForm::FillAuswahl();
}

void TQVRptSpFunkpostenForm::WriteRecord(int idNr, TGridRecord) {
    if (!SpKatDB.Locate(SpKat::IdNr, idNr)) return;
    TReportFelder zeile(ReportWriter, 1);
    WriteLine(zeile);
    zeile.WriteList(idNr);
}

void TQVRptSpFunkpostenForm::WriteLine(TReportFelder& zeile) {
    const auto value = [this](const char* field) { return SpKatDB.FieldByName(field).Value(); };
    zeile.WriteFeld(IntFeldToRptStr(value(SpKat::KatNr)), Feld::KatNr);
    zeile.WriteFeld(IntFeldToRptStr(value(SpKat::LNr)), Feld::LNr);
    zeile.WriteFeld(IntFeldToRptStr(value(SpKat::PNr)), Feld::PNr);
    zeile.WriteFeld(IntFeldToRptStr(value(SpKat::CodeNr)), Feld::Posten);
    zeile.WriteFeld(value(SpKat::Text).toString(), Feld::Text);

    if (value(SpKat::KatNr).toInt() <= 0) {
        if (value(SpKat::PNr).isNull()) return;
        for (const int feld : {Feld::KatKurz, Feld::KatLang}) {
            zeile.WriteFeld(GetOpTypName(value(SpKat::PNr).toInt()), feld);
        }
    } else if (KatDB.Locate(Kat::KatNr, value(SpKat::KatNr))) {
        zeile.WriteFeld(KatDB.FieldByName(Kat::KatKurz).AsString(), Feld::KatKurz);
        zeile.WriteFeld(KatDB.FieldByName(Kat::KatLang).AsString(), Feld::KatLang);
        if (const int lNr = value(SpKat::LNr).toInt(); lNr >= 1 && lNr <= MaxLegs) {
            LoadLabelBahn(zeile, KatDB.FieldByName(Kat::BahnNr(lNr)).AsInteger(), BahnenDB, 0);
        }
    }
}
