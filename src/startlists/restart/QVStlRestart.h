// The window "Neustart": sets each leg's chasing start and the largest gap to the leader. Teams
// with a larger gap start in the mass restart.
#pragma once

#include "data/race/RaceKat.h"
#include "framework/controls/edits/ZNCheckCombobox.h"
#include "startlists/board/TimeBoardForm.h"

class TQVStlRestartForm : public TTimeBoardForm {
public:
    explicit TQVStlRestartForm(QWidget* owner);

    TZNCheckCombobox* fld_SelectLNr;
    TZNWKZeitEdit* fld_StartZ1;
    TZNIntegerEdit* fld_LNr;
    TZNWKZeitEdit* fld_RestartZ;
    TZNWKZeitEdit* fld_RestartL;
    TZNWKZeitEdit* fld_NotstartZ1;
    TZNMenuItem* miRptUebersicht;
    TZNMenuItem* miStlRsBerechnen;

protected:
    void AfterCreate() override;
    void ApplyZeitFormat() override;

    void RefreshViews() override;
    void AfterRebuild() override;
    void LoadKatPanel(TBoardKey key) override;
    void ClearKatPanel() override;
    int StoredZeitOfCurrentKat(TBoardKey key) override;
    TZNCustomEdit* TimeEdit() override { return fld_RestartZ; }

    QStringList FollowingStartTexts(TBoardKey key, int formerZeit, int newZeit) override;
    void ValidateRecord() override;
    void WriteKatPanel() override;
    void RemoveStoredTimes(TBoardKey key) override;
    void StoreDroppedCell(const TBoardCell& cell, int zeit) override;
    void CheckPanelAfterDrop() override;
    QString DragText() override;
    void EnableOnlyTimeEdit() override;

private:
    TBoardCell CellOf(const TRaceKat& kat, int lNr) const;
    TRaceKat WithTypedValues(TRaceKat kat) const;
    void PruefeNeustart(); // checks the panel; aborts if it has an error

    int LastRestartL = Zeit::Keine;  // default for legs without a largest gap
    bool areRestartsInOrder_ = true; // in all classes
};
