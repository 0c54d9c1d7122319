// The window "Archiv bearbeiten": the runners, clubs and classes of the current archive, each in a
// view of the work grid. Needs no open competition.
//
// Panels open on the right: the focused runner's club and address, the focused club's addresses, or
// the focused class's type. The entry window uses the same panels and checks. A record and its
// panels are checked first, then stored in one transaction.
#pragma once

#include "data/competition/ArchivDaten.h"
#include "data/schema/FieldNames.h"
#include "entries/panels/AdressPanel.h"
#include "entries/panels/ClubPanel.h"
#include "entries/panels/KatTypPanel.h"
#include "framework/controls/edits/ZNEditControls.h"
#include "framework/work/BaseWork.h"
#include "framework/work/MenuToggle.h"

class TOLArchivBearbeitenForm : public TBaseWorkForm {
public:
    explicit TOLArchivBearbeitenForm(QWidget* owner);

    // The levels of WorkGrid.
    enum TView { vwTeiln, vwClub, vwKat };
    TView View() const { return static_cast<TView>(WorkGrid->ActiveLevel()); }

    // --- Tables. WorkDB has the runners. Rules and panels write through datasets of their own ---
    TKarteiTable ClClubDB{{}, ArClub::Table}; // the view of clubs
    TKarteiTable KlKatDB{{}, ArKat::Table};   // the view of classes
    TKarteiTable ClubDB{{}, ArClub::Table};   // lookup list, as the next two
    TKarteiTable KatDB{{}, ArKat::Table};
    TKarteiTable KatTypListeDB{{}, ArKatTyp::Table};
    TKarteiTable AdressDB{{}, ArAdress::Table};

    TZNGridView* tvClubDB;
    TZNGridView* tvKatDB;

    // --- Work menu ---
    TZNMenuItem* miJumpDoublette;
    TMenuToggle* miClubEdit;
    TMenuToggle* miAdresse; // address of the runner, or addresses of the club

    // --- Settings panel ---
    TZNCheckbox* fld_ArchivQuickLoad;
    TZNTextEdit* fld_WKBez;
    TZNDateEdit* fld_nzDatum;
    TZNTextEdit* fld_LastArchivVerz;
    TZNSortModeCombo* fld_SortModeTeiln;

    // --- Beside the grid ---
    TClubPanel* spClub;
    TAdressPanel* spAdresse;
    TKatTypPanel* spKatTyp;

protected:
    void InitForm() override;
    void ReadSettings() override;
    void TranslateForm() override;
    void LinkTables() override;
    void OpenTables() override;
    void AfterCreate() override;
    void AfterShow() override;
    void AfterVisible() override;
    void CloseQuery(bool& canClose) override;
    void WriteSettings() override;
    void CloseTables() override;

    void WorkGridFocusedViewChanged() override;
    void EnableOwnControls() override;
    void ShowDefaultHint() override { WriteHint("<F8>: Tabelle<->Details"); }
    void tvWorkGridDBEditKeyDown(QKeyEvent* e, bool& handled) override;

    void RefreshData() override;
    void BeforeInsert() override;
    void InitNewRecord() override;
    void ValidateRecord() override;
    void WorkDBAfterPost(TDataSet& table) override;
    void CancelRecord() override;
    void BeforeDelete() override;
    QString VerlusteIfDeleted() const override;
    void DeleteFocusedRecord() override;

    void GroupByChanged() override;
    void SearchGrid(const QString& text, bool fromStart) override;

    void ReadGridLayout() override;
    void SaveGridLayout() override;
    void RestoreOrgGridLayout() override;
    void CheckSlidePanels() override;
    void FocusAfterCheck() override;

private:
    using TStore = std::function<void()>; // see TDataSet::OnStore

    // OLArchivBearbeiten.cpp
    void BuildWorkMenue();
    void BuildSettings();
    std::vector<TKarteiTable*> Tables();
    TKarteiTable& ActiveTable();
    void HandleViewChange();
    void RefreshOtherTables();

    std::unique_ptr<TArchivDaten> ArchivDaten;
    TView formerView_ = vwTeiln;
    QVariant nextNr_;            // number of the next new club or class
    QVariantList carriedValues_; // from the focused record, for a new one

    // ArchivTeiln.cpp
    void BuildTeilnView();
    bool IsQuickMode() const { return fld_ArchivQuickLoad->isChecked(); }
    void ShowRunners(); // in quick mode if the checkbox is ticked
    void SetGridOrderForMode();
    void ReloadRunnersInChosenMode();
    void miJumpDoubletteClick();
    void CheckTeilnAndLinkNewClub();
    void StoreTeilnAndPanels(const TStore& store);

    // ArchivClubs.cpp
    void BuildClubView();
    void CheckClub();
    void StoreClubAndAdresse(const TStore& store);

    // ArchivKat.cpp
    void BuildKatView();
    void CheckAndConfirmKat();
    void StoreKatAndKatTyp(const TStore& store);

    // ArchivPanels.cpp
    void BuildPanels();
    std::array<TDetailPanel*, 3> Panels() const { return {spAdresse, spClub, spKatTyp}; }
    TDetailPanel& AdresseOrClubPanel() const; // the panel that miAdresse opens
    void OpenPanel(TDetailPanel& panel);
    void ClosePanelIfSaved(TDetailPanel& panel); // does nothing if there are unsaved changes
    void TogglePanel(TDetailPanel& panel);
    void UpdatePanels(); // shows the data of the view's focused record
    void EnablePanels();
    void FocusNextPanel();
};
