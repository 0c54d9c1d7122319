// Shows the archive's runners. In quick mode, reads only the visible rows, and uses an index to
// sort, search and find duplicates.
#include "archive/window/Doubletten.h"
#include "archive/window/OLArchivBearbeiten.h"
#include "data/competition/ArchivSchnellOeffnen.h"
#include "data/dialogs/GridSearch.h"
#include "entries/panels/SharedViews.h"
#include "entries/rules/LaeuferCheck.h"
#include "entries/rules/MldChecks.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/grid/GridCells.h"
#include "framework/grid/GridEditors.h"
#include "framework/grid/GridRoutines.h"
#include "platform/system/System.h"

namespace {

TGridCells PunkteCells() {
    return {ftFloat, [](TZNGridColumn& column) {
                auto& punkte = column.SetProperties<TGridCurrencyProperties>();
                punkte.Decimals = 3;
                punkte.MaxLength = 9;
            }};
}

} // namespace

// --- The view ---

void TOLArchivBearbeitenForm::BuildTeilnView() {
    TZNGridView* clubs = AddLookupView("tvClubListe", ClubDB);
    SetUpClubListe(*clubs);
    TZNGridView* classes = AddLookupView("tvKatListe", KatDB);
    classes->AddColumns({{ArKat::KatNr, "Nr", 60}, {ArKat::KatKurz, "Kategorie", 120}});
    classes->Column(ArKat::KatKurz).SetSortOrder(soAscending);

    TZNGridView& view = *tvWorkGridDB;
    WorkGrid->Levels(0).Caption = "Teilnehmers";
    view.SetDataSet(nullptr); // until mode and layout are known: see ShowRunners
    view.AddColumns({
        {ArTeiln::IdNr, "Eingabereihenfolge", 130},
        {ArTeiln::ChipNr, "Chipnr SI", 80, cvShown, IntegerCells(9)},
        {ArTeiln::Name, "Nachname", 140},
        {ArTeiln::Vorname, "", 110},
        {ArTeiln::Jgg, "", 50, cvShown, IntegerCells(4)},
        {ArTeiln::Maennlich, "Geschlecht", 80, cvShown,
         ChoiceCells({{true, "M_Male"}, {false, "W_Female"}})},
        {ArTeiln::KatNr, "Kategorie", 90, cvShown,
         LookupCells(*classes, ArKat::KatNr, ArKat::KatKurz)},
        {ArTeiln::ClubNr, "Verein", 190, cvShown, LookupCells(*clubs, Club::ClubNr, Club::Ort)},
        {ArTeiln::DBIdNr, "Db Id", 80},
        {ArTeiln::IOFIdNr, "IOF Id", 80},
        {ArTeiln::AdressIdNr, "Adresse", 200},
        {ArTeiln::Rang, "", 60},
        {ArTeiln::RangPunkte, "Ranglistenpunkte", 120, cvShown, PunkteCells()},
        {ArTeiln::ChipNrDaze, "Chipnr Daze", 95, cvShown, IntegerCells(9)},
        {ArTeiln::Num1, "", 70},
        {ArTeiln::Num2, "", 70},
        {ArTeiln::Num3, "", 70},
        {ArTeiln::Text1, "", 100},
        {ArTeiln::Text2, "", 100},
        {ArTeiln::Text3, "", 100},
        {ArTeiln::MietChip, "Gemietet", 70},
    });
    view.Column(ArTeiln::IdNr).Editing = false;
    view.Column(ArTeiln::ClubNr).Properties().ImmediatePost = true;
    ShowAsAdresse(view.Column(ArTeiln::AdressIdNr), AdressDB, false);
    NameCol = &view.Column(ArTeiln::Name);
    VornameCol = &view.Column(ArTeiln::Vorname);
    for (TZNGridColumn* column : {NameCol, VornameCol}) column->SetSortOrder(soAscending);

    view.OnHeaderClick = [this](TZNGridColumn& column, Qt::KeyboardModifiers modifiers,
                                bool& handled) {
        handled = IsQuickMode() || &column == NameCol;
        if (IsQuickMode()) {
            if (CheckGeaendert()) SortGridByColumn(column, WorkDB);
        } else if (handled) {
            ToggleSortByBoth(*NameCol, *VornameCol, modifiers);
        }
    };
    WorkDB.OnStore = [this](const TStore& store) { StoreTeilnAndPanels(store); };
}

void TOLArchivBearbeitenForm::GroupByChanged() {
    GroupByChoice(*tvWorkGridDB, *fld_GroupBy);
}

// --- The quick mode ---

// Doesn't show a large archive yet: the user is first advised to use the quick mode.
void TOLArchivBearbeitenForm::AfterShow() {
    fld_LastArchivVerz->ShowTextRight();
    if (IsQuickMode() || WorkDB.RecordCount() < LargeArchivSize) ShowRunners();
}

void TOLArchivBearbeitenForm::AfterVisible() {
    if (!CheckArchivSchnellOeffnen(this, WorkDB.RecordCount(), IsQuickMode())) {
        fld_ArchivQuickLoad->click();
    } else if (!tvWorkGridDB->DataSet()) {
        ShowRunners();
    }
    FocusWorkGrid();
}

void TOLArchivBearbeitenForm::ShowRunners() {
    const TWaitCursor wait;
    TZNGridView& view = *tvWorkGridDB;
    view.SetDataSet(nullptr);
    view.NoDataText = "Keine Teilnehmer gefunden";
    view.Options.GridMode = IsQuickMode();
    view.Options.IncSearch = !IsQuickMode(); // this search would read one record after the other
    view.ApplyOptions();
    SetGridOrderForMode();
    view.SetDataSet(&WorkDB);
    view.FocusRow(0);
}

void TOLArchivBearbeitenForm::SetGridOrderForMode() {
    if (IsQuickMode()) {
        fld_GroupBy->setCurrentIndex(0);
        tvWorkGridDB->ClearGrouping();
        SortGridByIndexOrName(*tvWorkGridDB, WorkDB);
    } else {
        WorkDB.SetIndexName({});
    }
}

void TOLArchivBearbeitenForm::ReloadRunnersInChosenMode() {
    if (Creating) return;
    WriteHint("Schalte Archiv-Modus um...");
    const auto done = qScopeGuard([this] {
        ShowDefaultHint();
        Guarded([this] { EnableControls(); });
    });
    ShowRunners();
}

// --- Searching ---

void TOLArchivBearbeitenForm::SearchGrid(const QString& text, bool fromStart) {
    if (View() != vwTeiln || !IsQuickMode()) return TBaseWorkForm::SearchGrid(text, fromStart);
    // Sorting KatDB or ClubDB themselves would make the lookup lists read their records again.
    TTableCursor classes(KatDB), clubs(ClubDB);
    LocateByIndexText(text, WorkDB, classes, clubs);
    tvWorkGridDB->SetTopRow(tvWorkGridDB->FocusedRow() - tvWorkGridDB->FittingRowCount() / 2);
}

void TOLArchivBearbeitenForm::miJumpDoubletteClick() {
    TZNGridView& view = *tvWorkGridDB;
    const QStringList fields = SortingFields(view);
    if (fields.isEmpty()) return SystemBeep();
    view.ReapplyOrder(); // duplicates are next to each other then
    bool isFound = false;
    {
        const TWaitCursor wait;
        isFound =
            IsQuickMode() ? LocateNextDoublette(WorkDB, fields) : FocusNextDoublette(view, fields);
    }
    if (isFound) {
        view.SetTopRow(view.FocusedRow() - view.FittingRowCount() / 2); // also shows the row above
    } else {
        ShowMeldung(this, FormCaption, "Keine weiteren Doubletten gefunden");
    }
    FocusWorkGrid();
}

// --- Saving ---

void TOLArchivBearbeitenForm::CheckTeilnAndLinkNewClub() {
    TSpaltenCheck check(*this, *tvWorkGridDB);
    CheckPerson(check, WorkDB);
    spClub->CheckClubAndLinkIfNew();
    if (!spClub->IsNewRecord()) CheckClubExists(check, WorkDB, ClubDB);
}

void TOLArchivBearbeitenForm::StoreTeilnAndPanels(const TStore& store) {
    TTableCursor runners(WorkDB), clubs(ClubDB), addresses(AdressDB);
    TTableTransaction transaction({&runners, &clubs, &addresses});
    spClub->SaveInOpenTransaction(clubs, addresses, [&] {
        spAdresse->SaveInOpenTransaction(addresses, [&] {
            store();
            transaction.Commit();
        });
    });
}
