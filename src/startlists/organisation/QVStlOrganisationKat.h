// The window "Startlisten-Organisation" for the start times of first legs and the planned vacant
// places.
#pragma once

#include "startlists/board/TimeBoardForm.h"
#include "startlists/rules/StartData.h"

class TQVStlOrganisationKatForm : public TTimeBoardForm {
public:
    explicit TQVStlOrganisationKatForm(QWidget* owner);

    TZNSpinEdit* fld_StlDefVakant;
    TZNCombobox* fld_StlDefVakantUnit;
    TZNIntegerEdit* fld_Anz;
    TZNWKZeitEdit* fld_StartZ1;
    TZNIntegerEdit* fld_Vakant;
    TZNMenuItem* miRptUebersicht;
    TZNMenuItem* miStlPruefen;

protected:
    void AfterCreate() override;
    void StoreWKSettings() override;
    void ApplyZeitFormat() override;

    void RefreshViews() override;
    void UpdateColumnHeader(TBoardColumn& column) override;
    void LoadKatPanel(TBoardKey key) override;
    void ClearKatPanel() override;
    int StoredZeitOfCurrentKat(TBoardKey key) override;
    TZNCustomEdit* TimeEdit() override { return fld_StartZ1; }

    void ValidateRecord() override;
    void WriteKatPanel() override;
    QString WarningBeforeSave(int formerZeit, int newZeit) override;
    QStringList FollowingStartTexts(TBoardKey key, int formerZeit, int newZeit) override;
    void RemoveStoredTimes(TBoardKey key) override;
    void StoreDroppedCell(const TBoardCell& cell, int zeit) override;
    void LockKatsForDrag() override;
    void UnlockKatsAfterDrag() override;

private:
    // Returns the vacant places planned for KatDB's current class, or else the default number.
    int PlannedVakant() const;

    TKarteiTable TeilnDB;
    TKarteiTable BahnenDB;
    QHash<int, int> KatAnzListe;      // entered teams by class
    std::pair<int, int> shownVakant_; // the default and its unit, as last stored
    std::optional<TKatLock> dragLock_;
};
