// What the program is, and where people find news and help.
#pragma once

#include "framework/controls/ZNSimpleControls.h"
#include "framework/dialogs/BaseDlg.h"

inline constexpr char WebAddress[] = "https://www.quarvelle.example/";
inline constexpr char MailAddress[] = "mailto:hotline@quarvelle.example";

class TOLInfoForm : public TBaseDlgForm {
public:
    explicit TOLInfoForm(QWidget* owner);

    TZNImage* AppIcon;
    TZNLabel* fld_AppTitel;
    TZNLabel* fld_CopyRight;
    TZNButton* URLWeb;
    TZNButton* URLEMail;

protected:
    void InitData() override;
    void ValidateData() override {}
    void SaveData() override {}

private:
    void AddProgram();
    void AddSupport();
};
