// "Posten werten": asks for the code of a control that is to count for everybody.
#pragma once

#include "framework/controls/edits/ZNCombobox.h"
#include "framework/dialogs/BaseDlg.h"

QStringList CreditedCodes(); // of this competition, the latest first

class TOLChipInsCodeForm : public TBaseDlgForm {
public:
    explicit TOLChipInsCodeForm(QWidget* owner);

    TZNCombobox* fld_CodeNr;

    // Returns the entered code, or -1 if the user cancels.
    int GetInsCodeNr();

protected:
    void InitForm() override;
    void ValidateData() override;
    void SaveData() override;

private:
    int CodeNr() const;
};
