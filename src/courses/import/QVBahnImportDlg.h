// The dialog in front of the import of courses.
#pragma once

#include "imports/OLImportBaseDlg.h"

// What it tells the run besides the handler's settings, in the same file.
struct TBahnImportOptions {
    enum TFormat { CSV = 0, OCADTxt = 2, XML = 3 }; // as they are stored

    void Read(const QString& iniFilename);
    void Write(const QString& iniFilename) const;

    TFormat BahnImportFormat = XML;
    QString OCADTxtFilename;
    // Only together with the courses. Controls that don't come again take their replacement
    // controls along.
    bool ImportPostenNeu = false;
    bool DeleteBahnVerteilung = false;
};

class TQVBahnImportForm : public TOLImportBaseForm {
public:
    TQVBahnImportForm(QWidget* owner, const QString& iniDateiName);

    TZNRadioButton* rb_OCADTxt;
    TZNGroupbox* gb_Staffeln;
    TZNCheckbox* fld_DeleteBahnverteilung;

protected:
    void InitForm() override { HelpContext = 3100; }
    void ReadImportOptions() override;
    void ReadSettings() override;
    void WriteImportOptions() override;

private:
    TImportChoice action_;
    TImportChoice ident_;
    TImportChoice posten_;
    TBahnImportOptions options_;
    QString csvFilename_; // the last one
};
