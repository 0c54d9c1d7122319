// What a work window does with its grid: layouts, order, filter, search and time columns.
#include "framework/work/BaseWork.h"

#include "framework/basics/FontText.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/grid/GridLayout.h"
#include "framework/grid/GridRoutines.h"
#include "framework/grid/ZNDXWKZeitEdit.h"
#include "framework/work/WorkColumnChooser.h"
#include "platform/IniFile.h"
#include "platform/System.h"

// --- Views ---

void TBaseWorkForm::AttachView(TZNGridView& view) {
    if (&view == tvWorkGridDB) ConnectGrid();
    view.OnKeyDown = [this](QKeyEvent* e, bool& handled) { tvWorkGridDBEditKeyDown(e, handled); };
    view.OnScroll = [this] { marks_.MoveFehlerPanels(); };
    view.OnHeaderClick = [this](TZNGridColumn& column, Qt::KeyboardModifiers modifiers,
                                bool& handled) {
        handled = &column == NameCol && VornameCol;
        if (handled) SortByNames(modifiers);
    };
    view.OnFilterPopup = [this](TZNGridColumn& column) {
        filterColumn_ = &column;
        PostMsg<TColumnFilterMsg>(this);
    };
    view.OnDrawFilterBar = [](QPainter&, TGridCell& bar) {
        bar.Text = MLText("Die Tabellenansicht ist gefiltert:") + "   " + bar.Text;
        bar.Ground = BGRToColor(14548957);
    };
    // The value without the caption of its column.
    view.OnDrawGroupRow = [](QPainter&, TGridCell& row) {
        row.Text = row.Text.mid(row.Text.indexOf(':') + 1).trimmed();
    };
}

void TBaseWorkForm::AttachGrid(TZNGrid& grid) {
    furtherGrids_.push_back(&grid);
}

TZNGridView* TBaseWorkForm::AddListe(const char* name, TDataSet& table) {
    auto* grid = new TZNGrid(this);
    TZNGridView* view = grid->AddView(name);
    grid->AddLevel(QByteArray(name) + "Level", {}, view);
    view->SetDataSet(&table);
    AttachGrid(*grid);
    return view;
}

void TBaseWorkForm::ConnectGrid() {
    WorkGrid->OnActiveViewChanged = [this] { WorkGridFocusedViewChanged(); };
    Connect(WorkTabs, &QTabBar::currentChanged, this, [this](int tab) { WorkTabsChange(tab); });
    miWorkGridColumns->OnClick = [this] {
        smWorkGridColumns->FillWorkGridColumns(*WorkGrid->ActiveView());
    };
}

// Tabs behind those of the levels are the window's own; they all show the first level.
void TBaseWorkForm::WorkTabsChange(int tab) {
    if (tab < 0) return;
    const int level = tab < WorkGrid->LevelCount() ? tab : 0;
    if (!Guarded([&] { WorkGrid->SetActiveLevel(level); })) {
        WorkTabs->setCurrentIndex(0);
    } else if (WorkGrid->ActiveLevel() != level) {
        WorkTabs->setCurrentIndex(WorkGrid->ActiveLevel()); // a cell couldn't be left
    }
}

void TBaseWorkForm::WorkGridFocusedViewChanged() {
    if (Creating) return;
    RealignGrid();
    EnableControls();
}

// --- Layouts ---

void TBaseWorkForm::StoreOrgGridLayout() {
    ::StoreOrgGridLayout(*WorkGrid, FormIniDateiName);
    for (const TZNGrid* grid : furtherGrids_) ::StoreOrgGridLayout(*grid, FormIniDateiName);
}

void TBaseWorkForm::ReadGridLayout() {
    ::ReadGridLayout(*WorkGrid, FormIniDateiName, objectName(), NewGridRelDate, OldGridRelDate);
    for (TZNGrid* grid : furtherGrids_) {
        ::ReadGridLayout(*grid, FormIniDateiName, objectName(), NewGridRelDate, OldGridRelDate);
    }
    ReadBottomHeight();
    if (AuswahlVisible) spWorkBottom->ReadFromIni(FormIniDateiName);
    if (SettingsVisible) spWorkLeft->ReadFromIni(FormIniDateiName);
}

void TBaseWorkForm::SaveGridLayout() {
    if (!SAveLayout) return;
    WriteGridLayout(*WorkGrid, FormIniDateiName, objectName(), OldGridRelDate);
    for (const TZNGrid* grid : furtherGrids_) {
        WriteGridLayout(*grid, FormIniDateiName, objectName(), OldGridRelDate);
    }
    WriteBottomHeight();
    if (SettingsVisible) spWorkLeft->WriteToIni(FormIniDateiName);
    if (AuswahlVisible) spWorkBottom->WriteToIni(FormIniDateiName);
}

void TBaseWorkForm::RestoreOrgGridLayout() {
    TZNGridView& view = *WorkGrid->ActiveView();
    RestoreGridView(view, IniFile(FormIniDateiName), view.Name() + OrgLayoutSuffix);
}

void TBaseWorkForm::miRestoreWorkGridClick() {
    RestoreOrgGridLayout();
    for (TZNSlidePanel* panel : {spWorkBottom, spWorkLeft}) {
        if (!panel->isHidden()) panel->SetOpenedSize(panel->MinOpenedSize());
    }
    FocusWorkGrid();
}

void TBaseWorkForm::OptimizeWorkGrid() {
    const TWaitCursor wait;
    WorkGrid->ActiveView()->ApplyBestFit();
}

void TBaseWorkForm::SetColumnOrder(TZNGridColumn* column, bool visible, int& position) {
    if (!column) return;
    column->SetVisible(visible);
    column->SetPosition(position++);
}

// --- Order, filter and search ---

// By surname, and by first name where that is the same.
void TBaseWorkForm::SortByNames(Qt::KeyboardModifiers modifiers) {
    SortByBoth(*NameCol, *VornameCol, modifiers);
}

// Who opens the list of a column mostly wants to see records like the focused one. A choice that
// was made before stays.
void TBaseWorkForm::FilterByFocusedValue() {
    const TZNGridColumn* column = std::exchange(filterColumn_, nullptr);
    if (!column) return;
    TZNGridView& view = column->View();
    const TGridRecord focused = view.FocusedRecord();
    if (focused == TGridRecord::None || !view.ColumnFilter(*column).isEmpty()) return;
    view.SelectFilterEntry(view.DisplayText(focused, *column));
}

void TBaseWorkForm::SearchGrid(const QString& text, bool fromStart) {
    TZNGridView& view = *WorkGrid->ActiveView();
    const bool found = GridIncrementalSearch(view, text, 0, fromStart);
    if (!found && !view.SortedColumns().empty()) SystemBeep(); // without one it has beeped
}

// --- Times ---

void TBaseWorkForm::SetZeitColumnFormat(TZNGridColumn* column) {
    auto* zeit = column ? dynamic_cast<TZNDXWKZeitEditProperties*>(&column->Properties()) : nullptr;
    if (!zeit) return;
    const TGridUpdate update(column->View());
    zeit->NegativErlaubt = !fld_ZeitAbs->WKZeitAbs();
    zeit->SetWKZeitFormat(fld_ZeitFormat->WKZeitFormat());
    zeit->SetWKZeitAbs(fld_ZeitAbs->WKZeitAbs());
    zeit->SetWKNullzeit(AktWKDaten() ? AktWKDaten()->GetAktNullzeit(FormEtappe) : Zeit::Keine);
}

void TBaseWorkForm::UpdateZeitColumn() {
    SetZeitColumnFormat(GetZeitColumn());
}
