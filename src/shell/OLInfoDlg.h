#pragma once

#include "framework/controls/ZNSimpleControls.h"
#include "framework/dialogs/BaseDlg.h"

// The addresses are in the section "Maker" of "defaults.ini". An empty address isn't shown.
QString MakersWebAddress();
QString MakersMailAddress();

class TOLInfoForm : public TBaseDlgForm {
public:
    explicit TOLInfoForm(QWidget* owner);

    TZNImage* AppIcon;
    TZNLabel* fld_AppTitel;
    TZNLabel* fld_CopyRight;
    TZNButton* URLWeb = nullptr; // this and the next button are null if their address is empty
    TZNButton* URLEMail = nullptr;
    TZNButton* URLLicenses = nullptr; // opens the license files that the setup has installed

protected:
    void InitData() override;
    void ValidateData() override {}
    void SaveData() override {}

private:
    void AddProgramInfo();
    void AddSupportLinks();
    void AddLicensesLink();
};
