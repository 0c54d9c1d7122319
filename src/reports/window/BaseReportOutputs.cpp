// The commands of a report window that print, export, publish or e-mail the report.
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/dialogs/ZNWarteDlg.h"
#include "reports/window/BaseReport.h"

#include <array>

// --- Modules ---

static TReportOutputHandler& OutputHandler(TReportOutput output) {
    static std::array<TReportOutputHandler, roEditLabelLayout + 1> outputs;
    return outputs.at(output);
}

void SetReportOutput(TReportOutput output, TReportOutputHandler run) {
    OutputHandler(output) = std::move(run);
}

const TReportOutputHandler& GetReportOutput(TReportOutput output) {
    return OutputHandler(output);
}

bool TBaseReportForm::RunOutputOrShowUnimplemented(TReportOutput output, const TZNMenuItem& item) {
    const TReportOutputHandler& run = GetReportOutput(output);
    if (run) {
        run(*this);
    } else {
        ShowFehlerCaption(this, item.toolTip(), "Interner Fehler: Abstrakte Methode");
    }
    return run != nullptr;
}

// --- Commands ---

void TBaseReportForm::RebuildAndRun(const std::function<void(TBaseReportForm& report)>& command) {
    const TDisabledScope disabled(*this);
    if (RebuildForOutput()) Guarded([&] { command(*this); });
}

void TBaseReportForm::miLabelClick() {
    RebuildAndRun(IsKombiLabel ? &TBaseReportForm::DoKombiLabels : &TBaseReportForm::DoLabels);
}

void TBaseReportForm::miLabelPdfClick() {
    RebuildAndRun(IsKombiLabel ? &TBaseReportForm::DoKombiLabelsPdf
                               : &TBaseReportForm::DoLabelsPdf);
}

void TBaseReportForm::miExportClick() {
    RebuildAndRun(&TBaseReportForm::DoExport);
}

void TBaseReportForm::DoPrint() {
    RunOutputOrShowUnimplemented(roPrint, *miDrucker);
}

void TBaseReportForm::DoPdf() {
    RunOutputOrShowUnimplemented(roPdf, *miPdf);
}

void TBaseReportForm::DoPublish() {
    RunOutputOrShowUnimplemented(roPublish, *miPublish);
}

void TBaseReportForm::DoExport() {
    RunOutputOrShowUnimplemented(roExport, *miExport);
}

void TBaseReportForm::WriteExportFile() {
    RunOutputOrShowUnimplemented(roExportFile, *miExport);
}

void TBaseReportForm::DoLabels() {
    RunOutputOrShowUnimplemented(roLabels, *miLabel);
}

void TBaseReportForm::DoKombiLabels() {
    RunOutputOrShowUnimplemented(roKombiLabels, *miLabel);
}

void TBaseReportForm::DoLabelsPdf() {
    RunOutputOrShowUnimplemented(roLabelsPdf, *miLabelPdf);
}

void TBaseReportForm::DoKombiLabelsPdf() {
    RunOutputOrShowUnimplemented(roKombiLabelsPdf, *miLabelPdf);
}

void TBaseReportForm::SendEMails() {
    ReportWriter.UploadFiles.clear();
    LabelLayout.UploadFiles.clear();
    RunOutputOrShowUnimplemented(roSendEMails, *miSendEMails);
}

// --- Labels ---

void TBaseReportForm::WriteLabels() {
    const TFormPtr box(CreateForm<TWartebox>(this, FormCaption, "Etiketten werden erstellt"));
    box->InitBar(1, static_cast<int>(ReportWriter.ZeilenListe.size()));
    box->Show();
    // Uses indexes: a log window may append lines while the box processes events.
    for (std::size_t i = 0; i < ReportWriter.ZeilenListe.size(); ++i) {
        const TReportZeile zeile = ReportWriter.ZeilenListe[i];
        box->StepStatus(false);
        if (zeile.zTyp == ztHeader) LabelPrintout->WriteNewHeader(static_cast<int>(i));
        if (zeile.zTyp != rpt_ztLabel || zeile.IdNr < 0) continue;
        LabelPrintout->WriteNewLabel();
        WriteLabelFields(zeile.IdNr);
    }
}

void TBaseReportForm::WriteKombiLabel(int idNr, TZNReportWriter& report) {
    WriteLabelFields(idNr);
    WriteKombiReport(idNr, report);
}

// --- Overridden by windows that offer these outputs ---

void TBaseReportForm::WriteLabelFields(int) {
    throw EAbstractError("WriteLabelFields");
}

void TBaseReportForm::WriteKombiReport(int, TZNReportWriter&) {
    throw EAbstractError("WriteKombiReport");
}
