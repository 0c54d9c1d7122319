// The window "Neustart": legs of classes get the time of their restart, and the largest gap that
// still takes part in it.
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

    void FillViews() override;
    void AfterRebuild() override;
    void LoadKatPanel(TBoardKey key) override;
    void ClearKatPanel() override;
    int StoredZeit(TBoardKey key) override;
    TZNCustomEdit* TimeEdit() override { return fld_RestartZ; }

    QStringList FollowingStartTexts(TBoardKey key, int from, int to) override;
    void ValidateRecord() override;
    void WriteKatPanel() override;
    void RemoveTime(TBoardKey key) override;
    void StoreDroppedCell(const TBoardCell& cell, int zeit) override;
    void CheckDroppedCell() override;
    QString DragText() override;
    void EnableOnlyMovedEdit() override;

private:
    TBoardCell CellOf(const TRaceKat& kat, int lNr) const;
    TRaceKat WithTypedValues(TRaceKat kat) const; // the class, with what was typed for the leg
    void PruefeNeustart();                  // of what the panel shows; aborts at a fault

    int LastRestartL = Zeit::Keine; // for dragged legs that have no gap yet
    bool areRestartsInOrder_ = true; // all classes
};
