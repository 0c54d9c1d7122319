// The base of all import dialogs. Asks for file and format, rejects CSV files with a wrong layout,
// and stores the choices for the import run (OLRptImportBase.h).
//
// A derived dialog adds its own options to OptionItems (see ImportChoice.h) and overrides
// ReadImportOptions() and WriteImportOptions(). QVImportKategorien.h is the shortest example.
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

    // Returns how the CSV file must begin, without the delimiter. Empty if any beginning is
    // allowed.
    QString CSVLabel() const;

protected:
    TOLImportBaseForm(QWidget* owner, const char* name, const QString& iniDateiName);

    QVBoxLayout* OptionItems; // above format and file
    TZNRadioButton* AddFormatButton(const char* name, const QString& caption);

    // --- The hooks, in the order in which they run ---

    // Shows the settings of ImportHandler in the derived dialog's controls. Must also set CSVId.
    virtual void ReadImportOptions() = 0;
    // Called whenever the format changes. Shows its delimiters and last file.
    virtual void ReadSettings();
    // Writes the user's choices to ImportHandler, and describes them in ImportHandler.ImportOptions
    // for the protocol.
    virtual void WriteImportOptions() = 0;

    void InitData() override;
    void ValidateData() override;
    void SaveData() override;

    QString ChosenFormatText() const; // format and delimiters, for ImportOptions

    TImportHandler ImportHandler;
    // A CSV file begins with a program code and this id of its layout, such as "QV" and "0001_V12".
    QString CSVId;
    QString CSVApp;         // program code, if it isn't "QV" or "AM"
    bool IsArchive = false; // the import goes into the archive

    void AfterConstruction() override;

private:
    TZNRadioButton* FormatOfFile() const;
    void SelectFormatOfFile();    // called when the user has chosen or typed a file
    void PresetForChosenFormat(); // keeps a file that the user has named if it has this format
    void CheckImportFormat();

    bool isFileNamed_ = false; // by the user
};
