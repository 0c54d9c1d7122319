// The window "Notstart": classes get the mass starts of their later legs. Two further tabs list the
// runners of the mass start that has the focus, of one class or of all; on the first of them they
// can be fixed into it (NotstartLaeufer.cpp).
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
    void BuildViews() override;
    void AfterRebuild() override;
    void LoadKatPanel(TBoardKey key) override;
    void ClearKatPanel() override;
    int StoredZeit(TBoardKey key) override;
    TZNCustomEdit* TimeEdit() override;
    int CountTyped() override;
    int CountDropped(const TBoardCell& cell, int zeit) override;
    int CountRemoved(TBoardKey key) override;
    void EnableOwnControls() override;
    void EnableViewTabs() override;
    void SearchGrid(const QString& text, bool fromStart) override;

    void ValidateRecord() override;
    void WriteKatPanel() override;
    void RemoveTime(TBoardKey key) override;
    QString TextOfRemoval(TBoardKey key) override;
    QString TextOfMove(TBoardKey key, int from, int to) override;
    void DropCell(const TBoardCell& cell, int zeit) override;
    void AfterDrop() override;
    void BeginMove() override;

private:
    enum TTab { tabOrg, tabKat, tabZeit };

    void BuildPanel();
    void PruefeNotstart();
    TRaceKat WithTyped(TRaceKat kat) const; // the class, with the times that were typed

    // NotstartLaeufer.cpp
    void BuildTeilnView();
    void DrawTeilnCell(TGridCell& cell) const;
    TTab Tab() const { return static_cast<TTab>(WorkGrid->ActiveLevel()); }
    int FocusedZeit() const; // of the board's column
    void TabChanged();
    void SetPanelMode();
    void RefreshTeiln();
    void SetNotstart(const std::vector<TGridRecord>& rows, bool isFixed);
    void FocusTeilnRow(int row); // or the nearest one; it alone is selected

    TKarteiTable TeilnDB, TeilnstDB, ClubDB;
    TRaceKat shownKat_; // in the panel
};
