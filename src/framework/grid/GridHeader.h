// The column headers, with which the user sorts, moves, resizes and filters columns.
//
// In a banded view, the headers of a band's columns are below the band's header. If the user widens
// a column, its right neighbour gets narrower. If the column has no right neighbour, the band gets
// wider.
#pragma once

#include "framework/grid/GridView.h"

class TGridHeader : public TGuardedArea<QHeaderView> {
public:
    TGridHeader(TZNGridView& view, QWidget* parent);

    void UpdateSections(); // takes positions and widths from the columns
    int Height() const;

    // The area of a column within the row of a record. x is relative to the first column.
    struct TColumnRect {
        TZNGridColumn* Column;
        QRect Rect;
    };
    std::vector<TColumnRect> ColumnRects(int lineHeight) const;
    int LinesPerRecord() const; // lines of each record

    TZNGridColumn* ColumnAt(QPoint place) const;
    QRect HeadRect(const TZNGridColumn& column) const;

    TEvent<TZNGridColumn&> OnClick;
    TEvent<TZNGridColumn&> OnFilterClick;

protected:
    void PaintEvent(QPaintEvent* e) override;
    void paintSection(QPainter* canvas, const QRect& rect, int section) const override;
    void MousePressEvent(QMouseEvent* e) override;
    void MouseMoveEvent(QMouseEvent* e) override;
    void MouseReleaseEvent(QMouseEvent* e) override;
    void LeaveEvent(QEvent* e) override;

private:
    bool IsBanded() const { return view_.BandCount() > 0; }
    void UpdateColumnSections();
    void UpdateBandSections();
    void SetSectionCount(int count);
    void UpdateSection(int section, int width);
    void HandleSectionResized(int section, int width);
    void HandleSectionMoved(int section, int place);

    TZNGridColumn*
    FindColumnAtInnerEdge(QPoint place) const; // the column left of an edge within a band
    void MoveInnerEdge(TZNGridColumn& column, int x);

    void DrawHead(QPainter& canvas, const QRect& rect, const TZNGridColumn& column) const;
    QRect FilterButtonRect(const QRect& head) const;

    TZNGridView& view_;
    QStandardItemModel sections_;
    bool isUpdating_ = false;
    QPoint pressed_;
    const TZNGridColumn* hoveredColumn_ = nullptr;
    TZNGridColumn* resizedColumn_ = nullptr; // being resized with the mouse, within its band
};
