// Writes labels into a PDF file or, if separate files are chosen, into numbered files: one for each
// label or, for e-mails, one for each group. Afterwards the layout's UploadFiles contains their
// names.
#pragma once

#include "reports/labels/ZNLabelPrintBase.h"
#include "reports/print/PdfSurface.h"

class TZNLabelPrintPDF : public TZNLabelPrintBase {
public:
    // The layout must outlive this object.
    TZNLabelPrintPDF(const QString& title, TZNLabelLayout& layout);

    bool IsSendEMail = false;

    void Print() override;

    // Write labels with other pages between them. PrintKombiLabel prints the labels written since
    // its last call, on a new page. After that, the caller can add other pages to Pdf.
    void InitForKombiLabel(int labelCount);
    void PrintKombiLabel() { PrintLabels(); }
    void CloseKombiLabel();

    TPdfSurface Pdf;

private:
    void CalcLabelSize();
    bool IsSplitIntoFiles() const { return IsSendEMail || PrintLabelLayout.PdfDateienTrennen; }
    bool NeedsNewFile() const override;
    void NewPage() override;
    void AfterLabel() override { Pdf.Step(); }

    bool IsFirstPage = true;
};
