// The dialog that asks which class is to be merged into which.
#pragma once

#include "framework/controls/edits/ZNCombobox.h"
#include "framework/dialogs/BaseDlg.h"
#include "tables/engine/KarteiTable.h"

class TOLMoveKatForm : public TBaseDlgForm {
public:
    // Reads the classes from the same table as katDB.
    TOLMoveKatForm(QWidget* owner, const TKarteiTable& katDB);

    TZNCombobox* fld_KatVon;
    TZNCombobox* fld_KatNach;

    // The chosen classes, valid after OK.
    int KatNrVon = -1;
    int KatNrNach = -1;

protected:
    void InitData() override;
    void ValidateData() override;
    void SaveData() override;
    void FreeObjects() override;

private:
    void FillKatListe(TZNCombobox* list);
    int ChosenKatNrOrAbort(const TZNCombobox* list);

    TKarteiTable KatDB;
};
