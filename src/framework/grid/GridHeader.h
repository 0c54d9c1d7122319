// The heads of the columns. People sort by a click on them, drag them to another place and size
// them at their edges; a button on them drops down the values to filter by.
//
// In a banded view the sections are the bands, with the heads of their columns below. A column
// there is sized at the cost of its right neighbour; the last one of a line sizes the band.
#pragma once

#include "framework/grid/GridView.h"

class TGridHeader : public TGuardedArea<QHeaderView> {
public:
    TGridHeader(TZNGridView& view, QWidget* parent);

    void UpdateSections(); // takes places and widths from the columns
    int Height() const;

    // Where the cells of a column lie within a record; x counts from the first column on.
    struct TColumnRect {
        TZNGridColumn* Column;
        QRect Rect;
    };
    std::vector<TColumnRect> ColumnRects(int lineHeight) const;
    int LineCount() const; // of a record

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
    FindColumnAtInnerEdge(QPoint place) const; // the column left of it, within a band
    void MoveInnerEdge(TZNGridColumn& column, int x);

    void DrawHead(QPainter& canvas, const QRect& rect, const TZNGridColumn& column) const;
    QRect FilterButtonRect(const QRect& head) const;

    TZNGridView& view_;
    QStandardItemModel sections_;
    bool isUpdating_ = false;
    QPoint pressed_;
    const TZNGridColumn* hoveredColumn_ = nullptr;
    TZNGridColumn* resizedColumn_ = nullptr; // within its band, by the mouse
};
