// Writes pages into one PDF file or several numbered files. Units are 1/96 inch. Replaces an
// existing file only when the new file is complete. Throws EFileError.
#pragma once

#include "reports/output/ZNFilePrintBox.h"
#include "reports/print/OutputSurface.h"

class TPdfSurface : public TOutputSurface {
public:
    // Clears `written`, which must outlive this object, and adds each complete file to it.
    TPdfSurface(const TReportLayouts& layout, TUploadFiles& written, const QString& title,
                const QString& author);
    ~TPdfSurface() override;

    // The chosen file name, with the time in front if the layout says so.
    const QString PdfMainDateiname;

    // Shows the progress box.
    void Open(int steps);
    void Step(); // processes events
    // The next page starts a new numbered file. Without this call, all pages go into the main file.
    void BeginNextFile(int headerIndex);
    void NewPage() override;
    void Draw(TDrawing drawing) override;
    // Saves the last file, or an empty page if nothing was drawn. Deletes numbered files that are
    // left over from an earlier output.
    void Close();

private:
    struct TDocument;
    void FinishFile();

    const QPointer<QWidget> owner_;
    const QPageLayout sheet_;
    const QString title_, author_;
    TUploadFiles& written_;
    TUploadFile file_; // being written
    int fileCount_ = 0;
    std::unique_ptr<TDocument> document_; // null until the file has a page
    TFormPtr<TZNFilePrintBox> box_;
};
