// The window "Notstart": sets the mass restarts of all legs but the first. Further tabs list
// runners, and let users assign them to a mass restart (NotstartLaeufer.cpp).
#pragma once

#include "data/race/RaceKat.h"
#include "startlists/board/TimeBoardForm.h"

class TQVStlNotstartForm : public TTimeBoardForm {
public:
    explicit TQVStlNotstartForm(QWidget* owner);

    TZNWKZeitEdit* fld_StartZ1;
    std::array<TZNWKZeitEdit*, MaxLegs + 1> fld_NotstartZ1{}; // by leg, from 2
    std::array<TZNLabel*, MaxLegs + 1> lbl_Ns{};
    TZNMenuItem* miRptUebersicht;

    TZNGridView* tvTeiln;
    TZNCheckbox* fld_ShowNsOnly;
    TZNButton* btn_SetNotStart;
    TZNButton* btn_resetNotstart;

protected:
    void ApplyZeitFormat() override;
    void RefreshData() override;
    void RefreshViews() override;
    void AfterRebuild() override;
    void LoadKatPanel(TBoardKey key) override;
    void ClearKatPanel() override;
    int StoredZeitOfCurrentKat(TBoardKey key) override;
    TZNCustomEdit* TimeEdit() override;
    int CountResultsChangedByInput() override;
    int CountResultsChangedByDrop(const TBoardCell& cell, int zeit) override;
    int CountResultsChangedByTimeRemoval(TBoardKey key) override;
    void EnableOwnControls() override;
    void EnableViewTabs() override;
    void SearchGrid(const QString& text, bool fromStart) override;

    void ValidateRecord() override;
    void WriteKatPanel() override;
    void RemoveStoredTimes(TBoardKey key) override;
    QString RemovalWarning(TBoardKey key) override;
    QString WarningBeforeMove(TBoardKey key, int formerZeit, int newZeit) override;
    void StoreDroppedCell(const TBoardCell& cell, int zeit) override;
    void CheckPanelAfterDrop() override;
    void EnableOnlyTimeEdit() override;

private:
    enum TTab { tabOrg, tabKat, tabZeit };

    void BuildKatPanel();
    void PruefeNotstart();
    TRaceKat WithTypedValues(TRaceKat kat) const;

    // Defined in NotstartLaeufer.cpp.
    void BuildTeilnView();
    void StyleTeilnCell(TGridCell& cell) const;
    TTab Tab() const { return static_cast<TTab>(WorkGrid->ActiveLevel()); }
    int FocusedNotstartZeit() const; // of the board's focused column
    void HandleTabChange();
    void SetPanelMode();
    void RefreshTeiln();
    void ConfirmAndStoreFixed(const std::vector<TGridRecord>& rows, bool isFixed);
    void FocusAndSelectTeilnRow(int row); // or the nearest row

    TKarteiTable TeilnDB, TeilnstDB, ClubDB;
    TRaceKat shownKat_; // the class in the panel
};
