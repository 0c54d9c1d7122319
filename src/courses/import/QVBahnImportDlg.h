// The dialog before the import of courses.
#pragma once

#include "imports/OLImportBaseDlg.h"

// The options that only this import has.
struct TBahnImportOptions {
    enum TFormat { CSV = 0, OCADTxt = 2, XML = 3 }; // stored values

    void Read(const QString& iniFilename);
    void Write(const QString& iniFilename) const;

    TFormat BahnImportFormat = XML;
    QString OCADTxtFilename;
    // Whether to delete the old controls together with the courses. A deleted control that the file
    // lacks also loses its spare controls.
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
    QString csvFilename_;
};
