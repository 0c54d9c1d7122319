// Writes the pages of an output into a PDF file, or into several numbered files. Units are 1/96
// inch.
//
// An existing file is replaced only when the new one is complete. The new file is then added to the
// list of written files. Errors throw EFileError.
#pragma once

#include "reports/output/ZNFilePrintBox.h"
#include "reports/print/OutputSurface.h"

class TPdfSurface : public TOutputSurface {
public:
    // Uses the sheet and file name of the layout. Clears the list `written`, which must outlive
    // this object.
    TPdfSurface(const TReportLayouts& layout, TUploadFiles& written, const QString& title,
                const QString& author);
    ~TPdfSurface() override;

    // The file name that the user has chosen, with the time in front if the layout says so.
    const QString PdfMainDateiname;

    // Shows the progress box with this number of steps. Deletes the numbered files of an earlier
    // output.
    void Open(int steps);
    void Step(); // processes events
    // Starts the next numbered file with the next page. If it is never called, all pages go into
    // the main file.
    void BeginNextFile(int headerIndex);
    void NewPage() override;
    void Draw(TDrawing drawing) override;
    void Close(); // saves the last file, or an empty page if nothing was drawn

private:
    struct TDocument;
    void Save();

    const QPointer<QWidget> owner_;
    const QPageLayout sheet_;
    const QString title_, author_;
    TUploadFiles& written_;
    TUploadFile file_; // the file that is being written
    int fileCount_ = 0;
    std::unique_ptr<TDocument> document_; // null until the file has a page
    TFormPtr<TZNFilePrintBox> box_;
};
