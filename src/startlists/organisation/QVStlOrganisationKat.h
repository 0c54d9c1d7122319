// The window "Startlisten-Organisation": classes get the start time of their first leg and their
// planned vacant places.
#pragma once

#include "startlists/board/TimeBoardForm.h"
#include "startlists/rules/StartField.h"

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

    void BuildViews() override;
    void GetColumnCaption(TBoardColumn& column) override;
    void LoadKatPanel(TBoardKey key) override;
    void ClearKatPanel() override;
    TZNCustomEdit* TimeEdit() override { return fld_StartZ1; }

    void ValidateRecord() override;
    void WriteKatPanel() override;
    void RemoveTime(TBoardKey key) override;
    void DropCell(const TBoardCell& cell, int zeit) override;
    void BeginDrag() override;
    void EndDrag() override;

private:
    // Nobody else writes to the classes as long as it lives. Tells and aborts when somebody does.
    class TKatLock {
    public:
        explicit TKatLock(TQVStlOrganisationKatForm& form);
        ~TKatLock();
        TKatLock(const TKatLock&) = delete;

    private:
        TKarteiTable& table_;
    };

    int PlannedVakant() const; // of the class that KatDB stands on; the default without a plan

    TKarteiTable TeilnDB;
    TKarteiTable BahnenDB;
    QHash<int, int> KatAnzListe; // entered teams by class
    std::optional<TKatLock> dragLock_;
};
