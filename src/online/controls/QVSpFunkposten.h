// The window "Funkposten": the controls that send their punches to the finish, and the codes of the
// start, clear, check and finish stations.
#pragma once

#include "framework/controls/edits/ZNNumberEdit.h"
#include "framework/work/BaseWork.h"
#include "online/controls/FunkpostenColumns.h"

class TFunkposten;

class TQVSpFunkpostenForm : public TBaseWorkForm {
public:
    explicit TQVSpFunkpostenForm(QWidget* owner);

    TZNIntegerEdit* fld_CodeNr;
    TZNMenuItem *btn_CreateFunkposten, *btn_DeleteFunkposten;
    TZNCombobox* fld_OpTyp;
    TZNMenuItem* btn_CreateopTyp;
    TZNMenuItem* miRptSpFunkposten;

protected:
    void InitForm() override;
    void OpenTables() override;
    void AfterVisible() override;
    void BeforeClose() override;
    void RefreshData() override;
    void ValidateRecord() override;
    void EnableOwnControls() override;

private:
    void BuildTopPanel();
    int TypedCodeNrOrAbort(bool allowFinish);
    void RunWithFunkpostenAndRefresh(const std::function<void(TFunkposten&)>& change);
    void btn_CreateFunkpostenClick();
    void btn_DeleteFunkpostenClick();
    void btn_CreateopTypClick();
    void CheckPNrFilled();
    void StoreDazeZielCodes();

    TFunkpostenColumns columns_;
};
