#include "reports/editors/fields/ZNReportGrafikEditor.h"

#include "reports/editors/LayoutZoom.h"
#include "reports/editors/PageMeasures.h"
#include "reports/model/ZNReportWriter.h"

TZNReportGrafikEditorForm::TZNReportGrafikEditorForm(QWidget* owner, TZNReportWriter& report)
    : TFieldsEditorForm(owner, "ZNReportGrafikEditorForm", 10180, report), OrgReportWriter(report) {
    setWindowTitle("Berichts-Layout Editor - Grafik");
    ShowsOwnerCaption = false;
    mpLayoutname->setEnabled(false);
    for (TZNMenuItem* item : {miPost, miInsert, miInsertDazeLabel, miRecall}) item->hide();
    miDuplicate->setToolTip("Grafik duplizieren");
    miDelete->setToolTip("Grafik loeschen");
    miAdjustFields->setToolTip("Grafiken ausrichten");
}

void TZNReportGrafikEditorForm::LoadLayout() {
    const TPageMeasures page = ActivatePrinterAndMeasurePage(OrgReportWriter);
    LabelFieldsEditor->MMMargins = page.Margins;
    Fields().MMSize = page.Paper;
    Fields().Load({}, OrgReportWriter.GrafikListe);
}

bool TZNReportGrafikEditorForm::SaveLayout() {
    OrgReportWriter.GrafikListe = Fields().GrafikListe();
    for (TGrafikFeld& feld : OrgReportWriter.GrafikListe) feld.IsDazeLabel = false;
    return true;
}

void TZNReportGrafikEditorForm::FormCloseQuery(bool&) {
    if (Geaendert()) SaveLayout();
    ResetZoom(logicalDpiX()); // the editor of the lines continues without a zoom
}
