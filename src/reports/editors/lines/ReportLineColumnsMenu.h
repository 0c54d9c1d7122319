// The menu with all columns of a line, to show, hide and move them.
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
    void Popup(const QString& caption, const TReportLineColumns& columns, QPoint place,
               int maxHeight);

    TEvent<int, bool> OnShowColumn;
    TEvent<int, int> OnMoveColumn; // from, to

protected:
    bool EventFilter(QObject* watched, QEvent* e) override;
    void HideEvent(QHideEvent* e) override;

private:
    void MoveDragHint(const QMouseEvent& e);
    bool DropEntry(const QMouseEvent& e);

    QLabel* ColDragHint; // visible while an entry is dragged
    QPoint ColDragStart;
    int ColDragStartIndex = -1;
};
