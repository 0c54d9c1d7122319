#include "startlists/restart/QVRptStlRestart.h"

#include "framework/formats/ReportValues.h"
#include "reports/window/LogForm.h"
#include "reports/window/WithoutLabels.h"
#include "startlists/rules/Neustart.h"

TQVRptStlRestartForm::TQVRptStlRestartForm(QWidget* owner)
    : TStartAuswahlForm(
          owner, "QVRptStlRestartForm",
          {.Title = "Startlisten-Organisation Neustart", .ReportId = 4210001, .Help = 4210}) {
    HideLabels(*this);
    miExport->hide();
    gb_NameLayout->hide();
    DefineZeitAuswahl(&TRaceKat::RestartZ);
}

void TQVRptStlRestartForm::BeforeWrite() {
    KatDB.SetIndexName(Kat::ByKatKurz);
    kats_ = ReadKats(KatDB);
}

void TQVRptStlRestartForm::WriteRecord(int zeit, TGridRecord) {
    bool hasLines = false;
    for (const TRaceKat& kat : kats_) {
        for (const int lNr : kat.LegsWithZeit(kat.RestartZ, zeit)) {
            WriteLeg(kat, lNr);
            hasLines = true;
        }
    }
    if (hasLines) ReportWriter.WriteLeer();
}

void TQVRptStlRestartForm::WriteLeg(const TRaceKat& kat, int lNr) {
    QStringList warnings;
    if (const QStringList hints = NeustartWarnings(kat, lNr); !hints.isEmpty()) {
        warnings += TLogForm::ErrorMark + hints.join(", ");
    }
    if (!PruefeNeustartFolge(kat)) warnings += TLogForm::ErrorMark + MLText(NeustartFolgeFehler);
    if (warnings.size() > 1) ReportWriter.WriteCondFF(2);

    const TListFormats formats = Formats();
    const auto orDashes = [](const QString& text) { return text.isEmpty() ? "---" : text; };
    const TWKZeit gap = TWKZeit().Init(kat.RestartL[lNr], formats.Anzeige.WKZeitFormat);
    TReportFelder zeile(ReportWriter, 1);
    zeile.WriteFeld(formats.ZeitText(kat.RestartZ[lNr]), Feld::RestartZ);
    zeile.WriteFeld(orDashes(gap.RptText()), Feld::RestartL);
    zeile.WriteFeld(orDashes(formats.ZeitText(kat.Notstart[lNr])), Feld::Notstart);
    zeile.WriteFeld(orDashes(formats.ZeitText(kat.StartZ1)), Feld::Startzeit);
    zeile.WriteFeld(IntFeldToRptStr(kat.KatNr), Feld::KatNr);
    zeile.WriteFeld(kat.KatKurz, Feld::KatKurz);
    zeile.WriteFeld(kat.KatLang, Feld::KatLang);
    zeile.WriteFeld(QString::number(lNr), Feld::LNr);
    zeile.WriteFeld(warnings.value(0), Feld::Text);
    zeile.WriteList(kat.KatNr);
    if (warnings.size() < 2) return;
    TReportFelder second(ReportWriter, 1);
    second.WriteFeld(warnings[1], Feld::Text);
    second.WriteList(TReportZeile::KeinSatz);
}
