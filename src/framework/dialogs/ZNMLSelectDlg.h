// The dialog in which the user chooses the language.
#pragma once

#include "framework/controls/ZNListbox.h"
#include "framework/dialogs/BaseDlg.h"

class TMLSelectForm : public TBaseDlgForm {
public:
    explicit TMLSelectForm(QWidget* owner);

    int Sprache() const; // the chosen language, by its number in TMLTranslator

protected:
    void InitForm() override;
    void InitData() override;
    void ValidateData() override {}
    void SaveData() override {}

private:
    TZNListbox* fld_Sprache;
};

// Returns the chosen language, or 0 if the user cancelled. Doesn't switch to the language. The
// dialog shows the button's icon.
int AskSprache(const TZNGraphicButton* button);
