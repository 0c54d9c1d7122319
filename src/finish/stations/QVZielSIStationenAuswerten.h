// "SI-Stationen auswerten": shows the punches read from control stations, with their runners. The
// user can read further stations, and delete punches that must not count.
#pragma once

#include "finish/stations/OLChipSIStationenAuslesenDlg.h"
#include "framework/work/BaseWork.h"

class TQVZielSIStationenAuswertenForm : public TBaseWorkForm {
public:
    explicit TQVZielSIStationenAuswertenForm(QWidget* owner);

    TZNMenuItem *miStempelLoeschen, *miStempelLesen, *miRptZielSIStationen,
        *miRptZielSIStationenStempel;
    TZNGroupbox* gb_Loeschen; // visible only in the delete mode
    TZNButton *btn_AuswStation, *btn_AuswUnbekannt, *btn_AuswReset, *btn_StempelLoeschen,
        *btn_Cancel;
    TOLChipSIStationenAuslesenForm* SIStationenLeseForm = nullptr;

    void miInsertClick() override {}
    void miDeleteClick() override {}

protected:
    void InitForm() override;
    void LinkTables() override;
    void OpenTables() override {} // the grid has a copy of the punches
    void AfterCreate() override;
    void AfterVisible() override;
    void CloseQuery(bool& canClose) override;

    void RefreshData() override;
    void EnableOwnControls() override;
    void UpdateZeitColumn() override;
    void HandleMessage(TZNMessage& message) override;

private:
    void BuildMenu();
    void BuildDeleteStempelPanel();
    void LoadPunches();

    void SetDeleteMode(bool deleting);
    void ShowAuswahlAnz();
    void SelectPunches(const std::function<bool(TGridRecord row)>& isWanted);
    void SelectPunchesOfSameStation();
    void SelectPunchesOfUnknownChips();
    void DeleteSelectedStempel();

    TKarteiTable SIStationDB; // the reading dialog writes to this table and to WorkDB
    bool StempelDeleting = false;
    bool isSelecting_ = false; // many rows are being selected at once
};
