#include "framework/grid/GridRoutines.h"

#include "framework/controls/forms/AllgemeinForms.h"
#include "platform/system/System.h"

void ScaleGridScrollbars(TZNGridView& view) {
    constexpr int size = 17;
    view.SetScrollBarSize(size);
}

void ScaleGridColumns(TZNGridView& view, int oldPPI, int newPPI) {
    if (oldPPI == newPPI || oldPPI <= 0) return;
    const TGridUpdate update(view);
    for (int i = 0; i < view.ColumnCount(); ++i) {
        TZNGridColumn& column = view.Columns(i);
        column.SetWidth(column.Width() * newPPI / oldPPI);
    }
}

void RefreshGridAlign(TZNGrid& grid) {
    if (TZNGridView* view = grid.ActiveView()) view->ApplyOptions();
}

void ToggleSortByBoth(TZNGridColumn& first, TZNGridColumn& second,
                      Qt::KeyboardModifiers modifiers) {
    TZNGridView& view = first.View();
    const TGridUpdate update(view);
    const auto order = first.SortOrder() == soAscending ? soDescending : soAscending;
    if (modifiers == Qt::NoModifier) view.ClearSorting();
    second.SetSortOrder(soNone);
    first.SetSortOrder(order);
    second.SetSortOrder(order);
}

bool GridIncrementalSearch(TZNGridView& view, const QString& text, int sortedColumn,
                           bool fromStart) {
    if (view.RecordCount() == 0) return false;
    const std::vector<TZNGridColumn*> sorted = view.SortingColumns();
    if (sortedColumn < 0 || sortedColumn >= static_cast<int>(sorted.size())) {
        SystemBeep();
        return false;
    }
    const TWaitCursor wait;
    const TZNGridColumn& column = *sorted[static_cast<std::size_t>(sortedColumn)];
    if (text.isEmpty()) {
        view.FocusRow(0);
    } else if (!view.FocusRowByText(column, text, fromStart)) {
        return false;
    }
    view.SetTopRow(view.FocusedRow() - view.FittingRowCount() / 2);
    return true;
}
