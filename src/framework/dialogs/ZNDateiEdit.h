// An edit for the name of a file: its button opens the chooser, and it knows what a dialog has to
// check.
//
//     fld_Dateiname->Extensions = {".pdf"};            // in the constructor
//     fld_Dateiname->SetDateiname(report.PdfFileName); // InitData
//     fld_Dateiname->CheckTargetFile(*this);               // ValidateData
//     report.PdfFileName = fld_Dateiname->Dateiname(); // SaveData
#pragma once

#include "framework/controls/edits/ZNCustomEdit.h"

class TBaseDlgForm;

class TZNDateiEdit : public TZNTextEdit {
public:
    explicit TZNDateiEdit(QWidget* parent = nullptr);

    // Both as of TZNFileForm::SelectFile.
    QStringList Extensions{".*"};
    bool ShowAll = true;

    // With "/", and without blanks and quotes around it. A name alone is one in the folder that the
    // edit showed before: people type over the whole path.
    QString Dateiname() const;
    // Shows the end of the name; for an empty one the user's documents.
    void SetDateiname(const QString& dateiname);

    // For ValidateData. They mark what is wrong and abort: no name, a folder instead of a file, a
    // folder that isn't there.
    void CheckTargetFile(TBaseDlgForm& dialog); // a file to write; completes the extension
    void CheckSourceFile(TBaseDlgForm& dialog); // a file to read, which must exist

    // Appends the first of the extensions unless the name has one of them.
    void CompleteExtension();

    TEvent<> OnSelect; // the user has chosen a file in the chooser

protected:
    bool Event(QEvent* e) override;

private:
    void CheckName(TBaseDlgForm& dialog);
    void SelectDatei();
    void UpdateLastVerz();

    QString verz_; // with "/" at its end; the last one shown that is there
};
