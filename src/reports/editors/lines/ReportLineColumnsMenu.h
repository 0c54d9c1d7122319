// The list of all columns of a line. A tick shows a column; dragging its entry moves it.
#pragma once

#include "framework/controls/ZNListbox.h"
#include "framework/controls/ZNMenus.h"
#include "framework/controls/ZNPanels.h"

class TReportLineColumns;

class TReportLineColumnsMenu : public TZNSubMenu {
public:
    explicit TReportLineColumnsMenu(QWidget* window);

    TZNGroupbox* gb_ReportLineColumns;
    TZNAdvancedListbox* fld_ReportLineColumns;

    bool AllowMoving = true;
    // At that place of the window, and no higher than the room.
    void Popup(const QString& caption, const TReportLineColumns& columns, QPoint place, int room);

    TEvent<int, bool> OnShowColumn;
    TEvent<int, int> OnMoveColumn; // from, to

protected:
    bool EventFilter(QObject* watched, QEvent* e) override;
    void HideEvent(QHideEvent* e) override;

private:
    void MoveDragHint(const QMouseEvent& e);
    bool DropEntry(const QMouseEvent& e);

    QLabel* ColDragHint; // can be seen while an entry is dragged
    QPoint ColDragStart;
    int ColDragStartIndex = -1;
};
