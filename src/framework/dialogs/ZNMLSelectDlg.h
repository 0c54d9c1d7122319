// The language selection dialog.
#pragma once

#include "framework/controls/ZNListbox.h"
#include "framework/dialogs/BaseDlg.h"

class TMLSelectForm : public TBaseDlgForm {
public:
    explicit TMLSelectForm(QWidget* owner);

    int Sprache() const; // the language's number in TMLTranslator

protected:
    void InitForm() override;
    void InitData() override;
    void ValidateData() override {}
    void SaveData() override {}

private:
    TZNListbox* fld_Sprache;
};

// Returns the chosen language without switching to it, or 0 if the user cancelled. The dialog shows
// the button's icon.
int AskSprache(const TZNGraphicButton* button);
