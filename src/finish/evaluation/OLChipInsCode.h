// "Posten werten": asks for the code of a control that is to count for everybody.
#pragma once

#include "framework/controls/edits/ZNCombobox.h"
#include "framework/dialogs/BaseDlg.h"

QStringList CreditedCodes(); // in this competition; the last one comes first

class TOLChipInsCodeForm : public TBaseDlgForm {
public:
    explicit TOLChipInsCodeForm(QWidget* owner);

    TZNCombobox* fld_CodeNr; // offers those that were used last in this competition

    // Shows the dialog, as often as it is called. The code, or -1 when it was cancelled.
    int GetInsCodeNr();

protected:
    void InitForm() override;
    void ValidateData() override;
    void SaveData() override;

private:
    int CodeNr() const;
};
