#include "courses/lists/QVRptBahnVerteilungPruefen.h"

#include "courses/rules/Kombis.h"
#include "reports/window/WithoutLabels.h"

TQVRptBahnVerteilungPruefenForm::TQVRptBahnVerteilungPruefenForm(QWidget* owner)
    : TVerteilungListForm(owner, "QVRptBahnVerteilungPruefenForm", "Bahnverteilung pruefen",
                          3080002) {
    HideLabels(*this);
    miExport->hide();
    gb_NameLayout->hide();
}

void TQVRptBahnVerteilungPruefenForm::BeforeWrite() {
    TVerteilungListForm::BeforeWrite();
    laeufer_ = ReadLaeuferKombis(TeilnStDB);
    teilNamen_.Read(BahnTeilDB);
}

void TQVRptBahnVerteilungPruefenForm::WriteRecord(int idNr, TGridRecord) {
    if (!FindRecord(idNr)) return;
    const TLaeuferKombis laeufer = laeufer_.value(idNr);
    ReportWriter.WriteCondFF(2);
    TReportFelder zeile = MakeLine(1);
    zeile.WriteFeld(GetUrteilText(PruefeTeam(laeufer, AktKat(), bahnen_)), Feld::Text);
    zeile.WriteList(idNr);
    WriteLegLine(laeufer);
    ReportWriter.WriteLeer();
}

void TQVRptBahnVerteilungPruefenForm::WriteLegLine(const TLaeuferKombis& laeufer) {
    TReportFelder zeile(ReportWriter, LegLine);
    for (const TLaeuferKombi& runner : laeufer) {
        if (runner.IsXtra()) continue;
        const TBahnDef bahn = bahnen_.value(AktBahnNr(runner.LNr));
        QString text = KombiToText(runner.Kombi, bahn);
        if (bahn.SimpleModus) text += teilNamen_.Of(bahn.BahnNr, runner.Kombi.TbNr);
        zeile.WriteFeld(text.isEmpty() ? KeineKombi : text, Feld::Kombi, runner.LNr);
    }
    zeile.WriteList(TReportZeile::KeinSatz);
}
