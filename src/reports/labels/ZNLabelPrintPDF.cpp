#include "reports/labels/ZNLabelPrintPDF.h"

TZNLabelPrintPDF::TZNLabelPrintPDF(const QString& title, TZNLabelLayout& layout)
    : TZNLabelPrintBase(title, layout), Pdf(PrintLabelLayout, layout.UploadFiles, Titel, {}) {
    IsPDF = true;
    CalcLabelSize();
}

void TZNLabelPrintPDF::CalcLabelSize() {
    TZNLabelLayout& layout = PrintLabelLayout;
    layout.HorzFaktor = layout.VertFaktor = 10 * Pdf.PixelFaktor;
    layout.LRand = Pdf.ToUnits(layout.PdfLRand);
    layout.RRand = Pdf.ToUnits(layout.PdfRRand);
    layout.ORand = Pdf.ToUnits(layout.PdfORand);
    layout.URand = Pdf.ToUnits(layout.PdfURand);
    layout.DruckBreite = Pdf.ToUnits(Pdf.Paper.width()) - layout.LRand - layout.RRand;
    layout.Druckhoehe = Pdf.ToUnits(Pdf.Paper.height()) - layout.ORand - layout.URand;
    layout.LabelBreite = layout.DruckBreite / layout.AnzSpalten;
    layout.LabelHoehe = layout.Druckhoehe / layout.AnzReihen;
}

void TZNLabelPrintPDF::Print() {
    InitForKombiLabel(LabelCount());
    PrintLabels();
    CloseKombiLabel();
}

void TZNLabelPrintPDF::InitForKombiLabel(int labelCount) {
    BeginOutput(Pdf);
    Pdf.Open(labelCount);
}

void TZNLabelPrintPDF::CloseKombiLabel() {
    // If there are no labels, writes an empty page. KeinHeader keeps the file from being e-mailed.
    if (IsFirstPage && IsSplitIntoFiles()) Pdf.BeginNextFile(TUploadFile::KeinHeader);
    Pdf.Close();
}

bool TZNLabelPrintPDF::NeedsNewFile() const {
    return IsSendEMail ? IsNewHeader : PrintLabelLayout.PdfDateienTrennen;
}

void TZNLabelPrintPDF::NewPage() {
    if (IsFirstPage ? IsSplitIntoFiles() : NeedsNewFile()) Pdf.BeginNextFile(aktHeaderIndex);
    IsFirstPage = false;
    TZNLabelPrintBase::NewPage();
}
