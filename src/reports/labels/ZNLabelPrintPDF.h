// Writes labels into a PDF file; with separate files each label into a numbered one, and for
// e-mails each group. The layout's UploadFiles names them afterwards.
#pragma once

#include "reports/labels/ZNLabelPrintBase.h"
#include "reports/print/PdfSurface.h"

class TZNLabelPrintPDF : public TZNLabelPrintBase {
public:
    // The layout must outlive it.
    TZNLabelPrintPDF(const QString& title, TZNLabelLayout& layout);

    bool IsSendEMail = false;

    void Print() override;

    // Labels with other pages between them: each PrintKombiLabel begins a page with what was
    // written since the last one, and the caller adds its own pages to Pdf.
    void InitForKombiLabel(int labelCount);
    void PrintKombiLabel() { PrintLabels(); }
    void CloseKombiLabel();

    TPdfSurface Pdf;

private:
    void CalcLabelSize();
    bool IsSplitIntoFiles() const { return IsSendEMail || PrintLabelLayout.PdfDateienTrennen; }
    bool NeedsOwnPage() const override;
    void NewPage() override;
    void AfterLabel() override { Pdf.Step(); }

    bool IsFirstPage = true;
};
