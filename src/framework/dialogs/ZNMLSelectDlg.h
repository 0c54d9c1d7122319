// The choice of the language.
#pragma once

#include "framework/controls/ZNListbox.h"
#include "framework/dialogs/BaseDlg.h"

class TMLSelectForm : public TBaseDlgForm {
public:
    explicit TMLSelectForm(QWidget* owner);

    int Sprache() const; // as TMLTranslator numbers them

protected:
    void InitForm() override;
    void InitData() override;
    void ValidateData() override {}
    void SaveData() override {}

private:
    TZNListbox* fld_Sprache;
};

// Returns the chosen language, 0 when the user cancelled; nothing is changed by it. The dialog
// shows the button's icon.
int AskSprache(const TZNGraphicButton* button);
