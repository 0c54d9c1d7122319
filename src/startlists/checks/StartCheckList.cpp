#include "startlists/checks/StartCheckList.h"

#include "reports/window/WithoutLabels.h"
#include "startlists/rules/StartData.h"

TStartCheckForm::TStartCheckForm(QWidget* owner, const char* name, const TListInfo& info)
    : TListForm(owner, name, info) {
    HideLabels(*this);
    miExport->hide();
    miFormate->hide();
}

void TStartCheckForm::WriteHeaderText(const QString& text) {
    TReportFelder zeile(ReportWriter, TReportFelder::Header);
    zeile.WriteFeld(text, Feld::Text);
    zeile.WriteList(TReportZeile::KeinSatz);
}

void TStartCheckForm::WriteTitle(const QString& title) {
    WriteHeaderText(title);
    ReportWriter.WriteLeer();
}

void TStartCheckForm::EndSection(bool hasFaults) {
    if (!hasFaults) WriteHeaderText(MLText("+++ keine Fehler"));
    ReportWriter.WriteLeer();
    ReportWriter.WriteLeer();
}

void TStartCheckForm::WriteKatsWithoutStart(const QString& title, int layout) {
    WriteTitle(MLText(title));
    bool hasFaults = false;
    for (const TStartKat& kat : ReadStartKatsButNoTeams(KatDB)) {
        if (kat.HasStart() || kat.IsReserve()) continue;
        TReportFelder zeile(ReportWriter, layout);
        zeile.WriteFeld(kat.KatLang, Feld::KatLang);
        zeile.WriteList(kat.KatNr);
        hasFaults = true;
    }
    EndSection(hasFaults);
}
