// Writes the open competition, or the archive, into a backup file.
#pragma once

#include "framework/controls/ZNButtons.h"
#include "framework/controls/ZNSimpleControls.h"
#include "framework/dialogs/BaseDlg.h"
#include "framework/dialogs/ZNDateiEdit.h"

class TOLWKSichernForm : public TBaseDlgForm {
public:
    explicit TOLWKSichernForm(QWidget* owner, const char* name = "OLWKSichernForm");

    TZNDateiEdit* fld_Dateiname;
    TZNButton* btn_AutoName;
    TZNLabel* lbl_Schluessel;

protected:
    bool IsArchiv = false; // set by the constructor of the archive's dialog

    void InitForm() override;
    void InitData() override;
    void ValidateData() override;
    void SaveData() override;

private:
    QString SourceVerz() const;
    QString& LastFile() const;
    void btn_AutoNameClick();
    void ConfirmOverwrite(const QString& fileName);
    void ConfirmDamagedTables(const QStringList& damaged);
};

// --- Also for the dialog that restores ---

[[noreturn]] void ShowNoRightsAbort(QWidget* owner, const QString& fileName);
void ConfirmIfInUse(QWidget* owner, const QString& verz); // throws EAbort if the user answers "No"
