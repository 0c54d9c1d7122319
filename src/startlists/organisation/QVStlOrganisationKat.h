// The window "Startlisten-Organisation": classes get the start time of their first leg and their
// planned vacant places.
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

    void FillViews() override;
    void SetColumnCaption(TBoardColumn& column) override;
    void LoadKatPanel(TBoardKey key) override;
    void ClearKatPanel() override;
    int StoredZeit(TBoardKey key) override;
    TZNCustomEdit* TimeEdit() override { return fld_StartZ1; }

    void ValidateRecord() override;
    void WriteKatPanel() override;
    QString SaveWarning(int from, int to) override;
    QStringList FollowingStartTexts(TBoardKey key, int from, int to) override;
    void RemoveTime(TBoardKey key) override;
    void StoreDroppedCell(const TBoardCell& cell, int zeit) override;
    void LockForDrag() override;
    void UnlockAfterDrag() override;

private:
    int PlannedVakant() const; // of the class that KatDB stands on; the default without a plan

    TKarteiTable TeilnDB;
    TKarteiTable BahnenDB;
    QHash<int, int> KatAnzListe;      // entered teams by class
    std::pair<int, int> shownVakant_; // the default and its unit, as they were stored last
    std::optional<TKatLock> dragLock_;
};
