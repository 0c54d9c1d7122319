// What the program is, and where people find news and help.
#pragma once

#include "framework/controls/ZNSimpleControls.h"
#include "framework/dialogs/BaseDlg.h"

// From the section "Maker" of "defaults.ini". What is empty there is shown nowhere.
QString MakersWebAddress();
QString MakersMailAddress();

class TOLInfoForm : public TBaseDlgForm {
public:
    explicit TOLInfoForm(QWidget* owner);

    TZNImage* AppIcon;
    TZNLabel* fld_AppTitel;
    TZNLabel* fld_CopyRight;
    TZNButton* URLWeb = nullptr; // these two only with their addresses
    TZNButton* URLEMail = nullptr;
    TZNButton* URLLicenses = nullptr; // where the setup has brought them

protected:
    void InitData() override;
    void ValidateData() override {}
    void SaveData() override {}

private:
    void AddProgramInfo();
    void AddSupportLinks();
    void AddLicenses();
};
