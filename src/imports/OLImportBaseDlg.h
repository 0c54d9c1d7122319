// The base of the dialogs in front of every import. It asks for file and format, refuses a CSV file
// of another layout, and stores the choices where the run (OLRptImportBase.h) reads them. It needs
// no open competition.
//
// A dialog puts its own options into OptionItems (see ImportChoice.h) and fills in the two hooks;
// QVImportKategorien.h is the shortest example.
#pragma once

#include "framework/config/ImportHandler.h"
#include "framework/dialogs/BaseDlg.h"
#include "framework/dialogs/CSVDelimiterFields.h"
#include "framework/dialogs/ZNDateiEdit.h"
#include "imports/ImportChoice.h"

class TOLImportBaseForm : public TBaseDlgForm {
public:
    TZNGroupbox* gb_Dateiformat;
    TZNRadioButton* rb_XML; // an import without XML disables it in its constructor
    TZNRadioButton* rb_CSV;
    TCSVDelimiterFields Delimiters;
    TZNGroupbox* gb_Datei;
    TZNDateiEdit* fld_Dateiname;

    // How the first line of the chosen CSV file has to begin, without the delimiter; empty: anyhow.
    QString CSVLabel() const;

protected:
    TOLImportBaseForm(QWidget* owner, const char* name, const QString& iniDateiName);

    QVBoxLayout* OptionItems;                                            // above format and file
    TZNRadioButton* AddFormatButton(const char* name, const QString& caption); // a further one

    // --- The hooks, in the order in which they run ---

    // The handler into the dialog's own controls. CSVId is set here: InitData resets it before.
    virtual void ReadImportOptions() = 0;
    // Delimiters and file name follow the format; also whenever another one is chosen.
    virtual void ReadSettings();
    // The controls into the handler, with ImportOptions for the protocol. What the dialog writes to
    // the handler's file by itself is kept.
    virtual void WriteImportOptions() = 0;

    void InitData() override;
    void ValidateData() override;
    void SaveData() override;

    QString FormatText() const; // the first of the ImportOptions

    TImportHandler ImportHandler;
    // The first line of a CSV file begins with a program's code and the layout: "QV" "0001_V12".
    QString CSVId;
    QString CSVApp;         // where it is neither the competitions' nor the archives'
    bool IsArchive = false; // the import goes into the archive

    void Construct() override;

private:
    TZNRadioButton* FormatOfFile() const;
    void SelectFormatOfFile(); // that was chosen or typed
    void LoadFormatSettings(); // with its last file, unless the present one may have it
    void CheckImportFormat();

    bool isFileNamed_ = false; // somebody has named the file
};
