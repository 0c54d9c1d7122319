// The dialog "Verfuegbare Updates", which lists and installs updates.
#pragma once

#include "framework/dialogs/BaseDlg.h"
#include "framework/dialogs/ZNVerzEdit.h"
#include "framework/grid/ZNGrid.h"
#include "shell/update/UpdateList.h"

// Dialog for choosing and installing updates. AfterShow fills the grid and rows_, ValidateData
// checks the choice, the folder and the updater, and SaveData downloads and installs.
class TZNWebUpdateForm : public TBaseDlgForm {
public:
    explicit TZNWebUpdateForm(QWidget* owner);

    TZNGrid* fld_WU;
    TZNGridView* tvWU;
    TZNVerzEdit* fld_SetupVerz;
    TZNMenuItem* miRestoreGrid;

protected:
    void InitForm() override;
    void InitData() override;
    void AfterShow() override;
    void ValidateData() override;
    void SaveData() override;
    void FreeObjects() override;
    void FormCloseQuery(bool& canClose) override;

private:
    void BuildGrid();
    void LoadAndDeleteUpdateList();
    void DrawCell(QPainter& canvas, TGridCell& cell) const;
    std::vector<TUpdateItem> SelectedItems() const;

    // Pairs each grid record with its update; filled by LoadAndDeleteUpdateList and read by
    // SelectedItems.
    std::vector<std::pair<TGridRecord, TUpdateItem>> rows_;
    TGridRecord HelpRow = TGridRecord::None; // its tick can't be removed
    // True while SaveData installs; FormCloseQuery then refuses to close.
    bool isInstalling_ = false;
};
