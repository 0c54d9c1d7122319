// Which class goes into which other one.
#pragma once

#include "framework/controls/edits/ZNCombobox.h"
#include "framework/dialogs/BaseDlg.h"
#include "tables/engine/KarteiTable.h"

class TOLMoveKatForm : public TBaseDlgForm {
public:
    // katDB tells where the classes are.
    TOLMoveKatForm(QWidget* owner, const TKarteiTable& katDB);

    TZNCombobox* fld_KatVon;
    TZNCombobox* fld_KatNach;

    // After OK.
    int KatNrVon = -1;
    int KatNrNach = -1;

protected:
    void InitData() override;
    void ValidateData() override;
    void SaveData() override;
    void FreeObjects() override;

private:
    void FillKatListe(TZNCombobox* list);
    int KatNrOf(const TZNCombobox* list);

    TKarteiTable KatDB;
};
