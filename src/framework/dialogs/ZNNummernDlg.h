// Asks for one whole number.
#pragma once

#include "framework/controls/edits/ZNNumberEdit.h"
#include "framework/dialogs/BaseDlg.h"

class TZNNummernForm : public TBaseDlgForm {
public:
    // Native texts. The edit starts with the value, or empty when that is below 0; with 0 the
    // dialog takes 0 too.
    TZNNummernForm(QWidget* owner, const QString& title, const QString& label, int wert);

    int minWert = 1;
    int maxWert = 0; // 0 is no limit

    TZNLabel* fld_Label;
    TZNIntegerEdit* fld_Nummer;

protected:
    void ValidateData() override;
    void SaveData() override {} // the caller reads the edit
};

// The first start number; -1 when the user cancelled. The dialog shows the button's icon.
int ShowNummernDlg(QWidget* owner, const TZNGraphicButton* button, int wert);
