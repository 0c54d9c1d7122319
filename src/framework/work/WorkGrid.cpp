// Manages the grid of a work window: layouts, order, filter, search and time columns.
#include "framework/work/BaseWork.h"

#include "framework/basics/FontText.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/grid/GridLayout.h"
#include "framework/grid/GridRoutines.h"
#include "framework/work/WorkColumnChooser.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"

// --- Views ---

void TBaseWorkForm::AttachView(TZNGridView& view) {
    if (&view == tvWorkGridDB) ConnectGrid();
    view.OnKeyDown = [this](QKeyEvent* e, bool& handled) { tvWorkGridDBEditKeyDown(e, handled); };
    Marks.AttachView(view);
    ConnectNameSorting(view);
    view.OnFilterPopup = [this](TZNGridColumn& column) {
        filterColumn_ = &column;
        PostMsg<TColumnFilterMsg>(this);
    };
    view.OnDrawFilterBar = [](QPainter&, TGridCell& bar) {
        bar.Text = MLText("Die Tabellenansicht ist gefiltert:") + "   " + bar.Text;
        bar.Background = BGRToColor(14548957);
    };
    // Shows the value without the caption of its column.
    view.OnDrawGroupRow = [](QPainter&, TGridCell& row) {
        row.Text = row.Text.mid(row.Text.indexOf(':') + 1).trimmed();
    };
}

TZNGridView* TBaseWorkForm::AddLookupView(const char* name, TDataSet& table) {
    auto* grid = new TZNGrid(this);
    TZNGridView* view = grid->AddView(name);
    grid->AddLevel(QByteArray(name) + "Level", {}, view);
    view->SetDataSet(&table);
    EnableLayoutStorage(*grid);
    return view;
}

void TBaseWorkForm::ConnectGrid() {
    // If a typed search text isn't found, blocks typing: it would change the record that still has
    // the focus.
    tvWorkGridDB->OnSearched = [this](bool isFound) { SetGridTypingBlocked(!isFound); };
    WorkGrid->OnActiveViewChanged = [this] { WorkGridFocusedViewChanged(); };
    Connect(WorkTabs, &QTabBar::currentChanged, this, [this](int tab) { WorkTabsChange(tab); });
    miWorkGridColumns->OnClick = [this] {
        smWorkGridColumns->FillWorkGridColumns(*WorkGrid->ActiveView());
    };
}

// The first tabs show the levels of the grid. All further tabs show the first level.
void TBaseWorkForm::WorkTabsChange(int tab) {
    if (tab < 0) return;
    const int level = tab < WorkGrid->LevelCount() ? tab : 0;
    if (!Guarded([&] { WorkGrid->CommitAndActivateLevel(level); })) {
        WorkTabs->setCurrentIndex(0);
    } else if (WorkGrid->ActiveLevel() != level) {
        WorkTabs->setCurrentIndex(WorkGrid->ActiveLevel()); // the focus couldn't leave a cell
    }
}

void TBaseWorkForm::WorkGridFocusedViewChanged() {
    if (Creating) return;
    RealignGrid();
    EnableControls();
}

// --- Layouts ---

// If the settings file is damaged, writes a new one.
void TBaseWorkForm::StoreOrgGridLayout() {
    try {
        TFensterForm::StoreOrgGridLayout();
    } catch (const std::exception&) {
        QFile::remove(FormIniDateiName);
        TFensterForm::StoreOrgGridLayout();
    }
}

void TBaseWorkForm::ReadGridLayout() {
    RestoreBottomHeight();
    TFensterForm::ReadGridLayout();
}

void TBaseWorkForm::SaveGridLayout() {
    if (!SaveLayout) return;
    TFensterForm::SaveGridLayout();
    WriteBottomHeight();
}

void TBaseWorkForm::RestoreOrgGridLayout() {
    TZNGridView& view = *WorkGrid->ActiveView();
    LoadViewLayout(view, IniFile(FormIniDateiName), view.Name() + OrgLayoutSuffix);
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

// Selects the focused record's value in the open filter list.
void TBaseWorkForm::FilterByFocusedRecord() {
    const TZNGridColumn* column = std::exchange(filterColumn_, nullptr);
    if (!column) return;
    TZNGridView& view = column->View();
    const TGridRecord focused = view.FocusedRecord();
    if (focused == TGridRecord::None || !view.ColumnFilter(*column).isEmpty()) return;
    view.SelectOnlyInOpenFilter(view.DisplayText(focused, *column));
}

void TBaseWorkForm::SearchGrid(const QString& text, bool fromStart) {
    TZNGridView& view = *WorkGrid->ActiveView();
    const bool found = GridIncrementalSearch(view, text, 0, fromStart);
    // If no column is sorted, GridIncrementalSearch() has already beeped.
    if (!found && !view.SortingColumns().empty()) SystemBeep();
}

// --- Times ---

void TBaseWorkForm::UpdateZeitColumn() {
    SetZeitColumnFormat(GetZeitColumn());
}
