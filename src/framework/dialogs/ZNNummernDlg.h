// A dialog that asks for a whole number.
#pragma once

#include "framework/controls/edits/ZNNumberEdit.h"
#include "framework/dialogs/BaseDlg.h"

class TZNNummernForm : public TBaseDlgForm {
public:
    // Pass untranslated texts. The edit starts with `wert`, or empty if `wert` is negative. The
    // user may enter 0 only if `wert` is 0.
    TZNNummernForm(QWidget* owner, const QString& title, const QString& label, int wert);

    int minWert = 1;
    int maxWert = 0; // 0: no limit

    TZNLabel* fld_Label;
    TZNIntegerEdit* fld_Nummer;

protected:
    void ValidateData() override;
    void SaveData() override {} // the caller reads the edit
};

// Asks for the first bib number. Returns -1 if the user cancelled. The dialog has the button's
// icon.
int ShowNummernDlg(QWidget* owner, const TZNGraphicButton* button, int wert);
