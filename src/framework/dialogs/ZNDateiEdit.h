// An edit for the name of a file, with a button that opens the file dialog, and with checks of the
// name.
//
//     fld_Dateiname->Extensions = {".pdf"};            // in the constructor
//     fld_Dateiname->SetDateinameOrDocuments(report.PdfFileName); // InitData
//     fld_Dateiname->CheckAndCompleteTargetFile(*this);               // ValidateData
//     report.PdfFileName = fld_Dateiname->Dateiname(); // SaveData
#pragma once

#include "framework/controls/edits/ZNCustomEdit.h"

class TBaseDlgForm;

class TZNDateiEdit : public TZNTextEdit {
public:
    explicit TZNDateiEdit(QWidget* parent = nullptr);

    // Both are passed to TZNFileForm::SelectFile().
    QStringList Extensions{".*"};
    bool ShowAll = true;

    // Returns the path with "/" as separator, without surrounding blanks and quotes. A name without
    // a folder gets the folder that the edit showed before.
    QString Dateiname() const;
    // Shows the end of the path. An empty path shows the user's documents folder.
    void SetDateinameOrDocuments(const QString& dateiname);

    // Call these in ValidateData(). If the text doesn't name a file in an existing folder, they
    // mark the edit and throw EAbort.
    void CheckAndCompleteTargetFile(TBaseDlgForm& dialog); // a file to write; adds the extension
    void CheckSourceFile(TBaseDlgForm& dialog);            // a file to read, which must exist

    // Appends the first extension of Extensions, unless the name already has one of them.
    void CompleteExtension();

    TEvent<> OnSelect; // the user has chosen a file in the file dialog

protected:
    bool Event(QEvent* e) override;

private:
    void CheckName(TBaseDlgForm& dialog);
    void SelectDatei();
    void UpdateLastVerz();

    QString verz_; // the last shown folder that exists, with "/" at its end
};
