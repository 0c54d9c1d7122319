/*
 * Sets up a list window whose lines are appended while it is open. A refresh updates the title,
 * zoom and time format but doesn't build the list again.
 */
#include "reports/window/LogForm.h"

#include "framework/controls/edits/ZNWKZeitEdit.h"

static constexpr int MostLines = 50000;

TLogForm::TLogForm(QWidget* owner, const char* name, const TListInfo& info)
    : TListForm(owner, name, info) {
    IsWorkReport = IsAppendingReport = true;
    ReportWriter.IsLogWindow = true;
    ReportWriter.LogLinesLimit = MostLines;

    miDrucker->setToolTip("Das Log-Fenster ausdrucken");
    miPdf->setToolTip("Das Log-Fenster als PDF ausgeben");
    miPublish->setToolTip("Das Log-Fenster publizieren (html, txt)");
    miExport->hide();
    miLabelPdf->hide();
    gb_ZeitFormat->show();
    ReportStatusLine->show();
    fld_ShowStatusbar->show();
}

void TLogForm::RefreshReport() {
    SetListTitel();
    ZoomChanged();
    ApplyZeitFormat();
    // The exchange returns true only on the first call, which goes on to BeginUpdate. Later calls
    // refresh the writer and return here.
    if (!std::exchange(IsInit, false)) return ReportWriter.RefreshReport();
    ReportWriter.BeginUpdate();
}

void TLogForm::BeforeClose() {
    CloseTables();
    TListForm::BeforeClose();
}

void TLogForm::WriteMessage(const QString& text) {
    ReportWriter.WriteLog(text);
    // Estimates the width from the number of characters: 40 characters with a ColW of 8 give 320.
    ReportWriter.UpdateMaxLineWidth(static_cast<int>(text.size()) * ReportWriter.ColW);
    ScrollToNewestLine();
}

void TLogForm::ScrollToNewestLine() {
    ReportGrid->ScrollToEnd();
}

void TLogForm::SetZeitEditFormat(TZNWKZeitEdit* edit) const {
    // Formats() is read at each call, so an edit set earlier keeps its old format until this is
    // called again.
    const TWKZeit anzeige = Formats().Anzeige;
    edit->SetWKZeitFormat(anzeige.WKZeitFormat);
    edit->SetWKZeitAbs(anzeige.WKZeitAbs);
    edit->SetWKNullzeit(anzeige.Nullzeit);
}
