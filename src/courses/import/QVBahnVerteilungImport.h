// The dialog before the import of the runners' forkings.
#pragma once

#include "imports/OLImportBaseDlg.h"

// The options that only this import has.
struct TVerteilungImportOptions {
    void Read(const QString& iniFilename);
    void Write(const QString& iniFilename) const;

    bool IsKurzFormat = false; // CSV with one line for each team
    // For IsKurzFormat: the file has the variants' names from the course import, not their numbers.
    bool UseImportiert = false;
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
    QString ChosenCSVLayoutText() const;

    TImportChoice action_;
    TImportChoice ident_;
};
