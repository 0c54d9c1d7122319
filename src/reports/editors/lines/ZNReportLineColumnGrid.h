// The columns of a line in three rows: name, caption and sample text. The mouse selects them; once
// the grid has the focus it also sizes them at their edges and moves them by their names.
#pragma once

#include "framework/controls/forms/Event.h"
#include "framework/controls/forms/GuardedWidget.h"
#include "reports/editors/lines/ReportLineColumns.h"

inline const QColor LineHeaderColor{0xD4, 0xE6, 0xF3};

class TZNReportLineColumnGrid : public TGuarded<QWidget> {
public:
    enum TRow { rwName, rwCaption, rwDemo };
    static constexpr int NameHeight = 21;

    // The columns must outlive it.
    TZNReportLineColumnGrid(TReportLineColumns& columns, bool editErlaubt);

    void UpdateRowHeights(); // after a change of the columns or their fonts
    QRect CellRect(int column, TRow row) const;

    TEvent<> OnChange; // the mouse has sized or moved a column
    TEvent<> OnShowLayoutMenu;
    TEvent<> OnFocusChange;
    TEvent<int> OnHoverTruncatedName; // the mouse is on a column whose name doesn't fit, or -1

protected:
    void PaintEvent(QPaintEvent* e) override;
    void MousePressEvent(QMouseEvent* e) override;
    void MouseMoveEvent(QMouseEvent* e) override;
    void MouseReleaseEvent(QMouseEvent* e) override;
    void LeaveEvent(QEvent* e) override;
    void FocusInEvent(QFocusEvent* e) override;
    void FocusOutEvent(QFocusEvent* e) override;

private:
    struct TDrag {
        enum { Sizing, Moving } Kind;
        int Column;
        int Start; // of the mouse
        int Width; // of the column at first
        int Mouse;
    };

    int RowTop(int row) const;
    int ResizableColumnAt(QPoint place) const;
    int DropTargetColumn() const;
    void UpdateHover(QPoint place);

    void DrawColumn(QPainter& canvas, int column) const;
    void DrawCellBackground(QPainter& canvas, const QRect& cell, const QColor& ground) const;
    void DrawName(QPainter& canvas, const QRect& cell, int column) const;
    void DrawDraggedColumn(QPainter& canvas) const;

    TReportLineColumns& columns_;
    const bool EditErlaubt;
    std::array<int, 3> heights_{NameHeight, 0, 0};
    int DefaultDist = 0, LineDist = 0; // from the baselines of the lower two rows to their bottoms
    bool LayoutMenuShowing = false;
    bool focusedByPress_ = false; // the one that is being handled
    std::optional<TDrag> drag_;
};
