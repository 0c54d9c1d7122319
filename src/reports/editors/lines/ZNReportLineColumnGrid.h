// Shows the columns of a line in three rows: name, caption and sample text. The user selects
// columns with the mouse. If the grid has the focus, he can also resize and move them.
#pragma once

#include "framework/controls/forms/Event.h"
#include "framework/controls/forms/GuardedWidget.h"
#include "reports/editors/lines/ReportLineColumns.h"

inline const QColor LineHeaderColor{0xD4, 0xE6, 0xF3};

class TZNReportLineColumnGrid : public TGuarded<QWidget> {
public:
    enum TRow { rwName, rwCaption, rwDemo };
    static constexpr int NameHeight = 21;

    // The columns must outlive this object.
    TZNReportLineColumnGrid(TReportLineColumns& columns, bool editErlaubt);

    void UpdateRowHeights(); // call it after a change of the columns or their fonts
    QRect CellRect(int column, TRow row) const;

    TEvent<> OnChange; // the user has resized or moved a column with the mouse
    TEvent<> OnShowLayoutMenu;
    TEvent<> OnFocusChange;
    // Index of the column under the mouse if its name doesn't fit, or -1.
    TEvent<int> OnHoverTruncatedName;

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
        int Start; // x position of the mouse when the drag began
        int Width; // width of the column when the drag began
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
    // Distances from the baseline to the row's lower edge: DefaultDist for captions, LineDist for
    // sample texts.
    int DefaultDist = 0, LineDist = 0;
    bool LayoutMenuShowing = false;
    bool focusedByPress_ = false; // the current click has given the grid the focus
    std::optional<TDrag> drag_;
};
