// The dialog for two-sided and colour printing on the current printer. OK changes `duplex` and
// `color`, except for properties that the printer doesn't have.
#pragma once

#include "framework/controls/edits/ZNCombobox.h"
#include "framework/dialogs/BaseDlg.h"

class TPrinterPropertiesForm : public TBaseDlgForm {
public:
    TPrinterPropertiesForm(QWidget* owner, int& duplex, int& color);

    TZNCombobox* fld_DmDuplex;
    TZNCombobox* fld_DmColor;

protected:
    void InitForm() override { HelpContext = 10120; }
    void InitData() override;
    void ValidateData() override {}
    void SaveData() override;

private:
    int& duplex_;
    int& color_;
};
