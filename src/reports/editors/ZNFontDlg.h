// The dialog for choosing the font of a layout, with an example text.
#pragma once

#include "framework/basics/FontText.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/ZNColorButton.h"
#include "framework/dialogs/BaseDlg.h"

class TZNFontForm : public TBaseDlgForm {
public:
    TZNFontForm(QWidget* owner, const TZNFont& font);

    TZNFont Font;

    TZNFontCombobox* fld_Name;
    TZNFontSizeCombobox* fld_Size;
    TZNCheckbox* fld_Bold;
    TZNCheckbox* fld_Italic;
    TZNCheckbox* fld_Underline;
    TZNCheckbox* fld_StrikeOut;
    TZNColorButton* fld_Color;
    TZNLabel* fld_Example;

protected:
    void InitData() override;
    void ValidateData() override {}
    void SaveData() override { ApplyChoices(); }

private:
    TZNCheckbox* AddStyleCheckbox(QBoxLayout* to, const char* name, const QString& caption,
                                  bool on);
    void ApplyChoices();
};
