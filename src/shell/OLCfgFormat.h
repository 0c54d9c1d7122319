// The dialog for the standard formats of times and names, for reports and for work windows. If
// standard formats are switched off, each window has its own.
#pragma once

#include "framework/controls/ZNCheckControls.h"
#include "framework/controls/edits/ZNSettingCombos.h"
#include "framework/dialogs/BaseDlg.h"

class TOLCfgFormatForm : public TBaseDlgForm {
public:
    explicit TOLCfgFormatForm(QWidget* owner);

    struct TFormat {
        TZNCheckbox* UseStdFormat;
        TZNWKZeitFormatCombo* ZeitFormat;
        TZNWKZeitAbsCombo* ZeitAbs;
        TZNNameLayoutCombo* NameLayout;
    };
    TFormat Report; // fld_UseReportStdFormat, fld_ReportStdZeitFormat, …
    TFormat Work;

protected:
    void InitForm() override;
    void InitData() override;
    void ValidateData() override {}
    void SaveData() override;

private:
    TFormat AddFormatGroup(const QString& name, const QString& caption, const QString& useCaption);
};
