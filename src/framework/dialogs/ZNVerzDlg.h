// A dialog in which the user chooses a folder, and can create and rename folders.
//
//     const TFormPtr dialog(CreateForm<TZNVerzForm>(this));
//     QString verz = fld_Ordner->text();
//     if (dialog->SelectVerz(verz)) fld_Ordner->setText(ToSystemPath(verz));
#pragma once

#include "framework/dialogs/BaseDlg.h"
#include "framework/dialogs/ZNPathBar.h"

class TZNFolderShortcuts;
class TZNVerzTree;

class TZNVerzForm : public TBaseDlgForm {
public:
    explicit TZNVerzForm(QWidget* owner) : TZNVerzForm(owner, "ZNVerzForm") {}

    // First shows `verz` or its nearest existing parent. If the user cancels, returns false and
    // keeps `verz`. The chosen folder has "/" at its end.
    bool SelectVerz(QString& verz);

    TZNMenuPanel* TopPanel;
    TZNPathBar* fld_AktVerz;
    TZNButton* btn_NeuVerz;
    TZNMenuPanel* WorkPanel;
    TZNFolderShortcuts* fld_Places;
    TZNVerzTree* fld_Verz;
    TZNSubMenu* smContext; // the context menu of the tree
    TZNMenuItem* miRenameVerz;
    TZNMenuItem* miNeuVerz;

    bool FormKeyDown(QKeyEvent* e) override;

protected:
    TZNVerzForm(QWidget* owner, const char* name);

    void InitForm() override;
    void InitData() override {}
    void AfterShow() override;
    void ValidateData() override;
    void SaveData() override {}

    // If this folder doesn't exist, shows a message and its nearest existing parent.
    void Open(const QString& verz);
    const QString& Verz() const { return fld_AktVerz->Path(); }
    void SetVerz(const QString& verz);
    virtual void VerzChanged() {} // called when another folder is shown

private:
    void CreateContextMenu();
    void PopupContextMenu(QPoint place);
    void CreateVerz();
    void StartRenamingVerz();
};
