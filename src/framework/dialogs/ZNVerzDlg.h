// Choosing a folder in the program's own dialog, where folders can be made and renamed too.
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

    // Starts in that folder, or in the nearest above it that exists. False when the user cancelled;
    // the folder is the same then. The chosen one has "/" at its end.
    bool SelectVerz(QString& verz);

    TZNMenuPanel* TopPanel;
    TZNPathBar* fld_AktVerz;
    TZNButton* btn_NeuVerz;
    TZNMenuPanel* WorkPanel;
    TZNFolderShortcuts* fld_Places;
    TZNVerzTree* fld_Verz;
    TZNSubMenu* smContext; // of the tree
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

    // Begins there; tells when the folder is missing.
    void Open(const QString& verz);
    const QString& Verz() const { return fld_AktVerz->Path(); }
    void SetVerz(const QString& verz);
    virtual void VerzChanged() {} // another folder is shown

private:
    void CreateContextMenu();
    void PopupContextMenu(QPoint place);
    void CreateVerz();
    void RenameVerz();
};
