// The dialog in front of the import of the runners' combinations.
#pragma once

#include "imports/OLImportBaseDlg.h"

// What it tells the run besides the handler's settings, in the same file.
struct TVerteilungImportOptions {
    void Read(const QString& iniFilename);
    void Write(const QString& iniFilename) const;

    bool IsKurzFormat = false;  // of CSV: a line for each team
    bool UseImportiert = false; // in that format variants in simple mode come by their names
};

class TQVBahnVerteilungImportForm : public TOLImportBaseForm {
public:
    TQVBahnVerteilungImportForm(QWidget* owner, const QString& iniDateiName);

    TZNCheckbox* fld_KurzFormat;
    TZNCheckbox* fld_UseImportiert;

protected:
    void InitForm() override { HelpContext = 3110; }
    void ReadImportOptions() override;
    void ReadSettings() override;
    void ValidateData() override;
    void WriteImportOptions() override;

private:
    void EnableFormatFields();
    QString CSVLayoutText() const;

    TImportChoice action_;
    TImportChoice ident_;
};
