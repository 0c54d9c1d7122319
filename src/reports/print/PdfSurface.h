// The PDF file of an output, or its numbered files one after the other. Units are 1/96 inch.
//
// A file is replaced only when it is complete, and then joins the list of written files. What goes
// wrong raises EFileError.
#pragma once

#include "reports/output/ZNFilePrintBox.h"
#include "reports/print/OutputSurface.h"

class TPdfSurface : public TOutputSurface {
public:
    // Sheet and file name are those of the layout. Empties the list, which must outlive it.
    TPdfSurface(const TReportLayouts& layout, TUploadFiles& written, const QString& title,
                const QString& author);
    ~TPdfSurface() override;

    // As chosen, with the time in front where the user wants it.
    const QString PdfMainDateiname;

    // Shows the box for so many steps, and deletes the numbered files of an earlier output.
    void Open(int steps);
    void Step(); // lets events through
    // The next page begins the next numbered file. Without it all go into the main file.
    void BeginNextFile(int headerIndex);
    void NewPage() override;
    void Draw(TDrawing drawing) override;
    void Close(); // saves the last file, with an empty page if it has none

private:
    struct TDocument;
    void Save();

    const QPointer<QWidget> owner_;
    const QPageLayout sheet_;
    const QString title_, author_;
    TUploadFiles& written_;
    TUploadFile file_; // being written
    int fileCount_ = 0;
    std::unique_ptr<TDocument> document_; // from its first page on
    TFormPtr<TZNFilePrintBox> box_;
};
