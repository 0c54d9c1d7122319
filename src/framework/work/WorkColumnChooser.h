// The sub-menu in which the user shows, hides and moves the columns of a view.
#pragma once

#include "framework/controls/ZNListbox.h"
#include "framework/controls/ZNMenus.h"
#include "framework/grid/GridView.h"

class QLabel;
class TZNGroupbox;

class TWorkColumnChooser : public TZNSubMenu {
public:
    explicit TWorkColumnChooser(QWidget* window);

    TZNAdvancedListbox* fld_WorkGridColumns;

    // Lists the columns of a view, or of one band. Columns of a banded view can't be moved here.
    void FillWorkGridColumns(TZNGridView& view, int band = -1);

protected:
    bool EventFilter(QObject* watched, QEvent* e) override; // handles the mouse on the list
    void HideEvent(QHideEvent* e) override;

private:
    void FitSize();
    TZNGridColumn& ColumnOf(int entry) const;
    void ItemCheckClick(int entry);

    int EntryAt(const QMouseEvent& e) const;
    bool CanDrag(int entry) const;
    void DragTo(const QMouseEvent& e);
    int EndDragAndGetStart(); // returns the dragged entry
    void MoveColumn(int from, int to);

    TZNGroupbox* group_;
    QPointer<TZNGridView> ColView;
    int ColDragStartIndex = -1; // the entry that the mouse was pressed on
    bool IsColDragging = false;
    QLabel* ColDragHint;
};
