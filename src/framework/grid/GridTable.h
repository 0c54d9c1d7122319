// The scrolling part of a view, with header, indicator, footer and filter bar around it.
//
// All rows have the same height, and the table scrolls by whole rows. The focus moves only if the
// view can leave the current record.
#pragma once

#include "framework/grid/GridDelegate.h"
#include "framework/grid/GridHeader.h"
#include "framework/grid/GridModel.h"
#include "framework/grid/GridTypingHold.h"

class TGridFilterPopup;

// A strip beside the rows, such as the footer.
class TGridStrip : public TGuarded<QWidget> {
public:
    using TGuarded::TGuarded;
    TEvent<QPainter&> OnDraw;
    TEvent<QMouseEvent*> OnPress;

protected:
    void PaintEvent(QPaintEvent* e) override;
    void MousePressEvent(QMouseEvent* e) override;
};

class TGridTable : public TGuardedArea<QAbstractItemView> {
public:
    explicit TGridTable(TZNGridView& view);
    ~TGridTable() override;

    // --- The view tells what has changed ---
    void LayoutChanged(); // columns, fonts or options
    void RowsChanged();
    void FocusChanged(bool isOtherRecord); // false: another cell of the same record
    void Redraw();

    // --- Places, in the coordinates of the rows ---
    int RowHeight() const; // for all lines of a record
    void SetLineHeight(int height);
    int TopRow() const;
    void SetTopRow(int row);
    int FittingRowCount() const;
    int RowOrEndAt(int y) const; // RowCount() if y is below the last row
    // RowRect and CellRect accept rows that are scrolled out of sight.
    QRect RowRect(int row) const;
    QRect CellRect(int row, const TZNGridColumn& column) const;
    TGridHit HitTest(QPoint place) const; // `place` is in coordinates of the table
    void ScrollToRow(int row);
    void ScrollToColumn(const TZNGridColumn& column);
    int BestWidth(const TZNGridColumn& column) const;

    void ShowInsertMarker(int row); // -1: no marker

    void CommitAndOpenFilterPopup(TZNGridColumn& column);
    bool SelectOnlyInOpenFilter(const QString& text);

    void ReclaimFocusFromEditor();

    TTypingHold TypingHold;

    // --- What Qt asks of an item view ---
    QRect visualRect(const QModelIndex& index) const override;
    void scrollTo(const QModelIndex& index, ScrollHint hint) override;
    QModelIndex indexAt(const QPoint& place) const override;
    void SetAnchor(TGridRecord record); // the first row of a range that is selected with Shift

protected:
    QModelIndex moveCursor(CursorAction, Qt::KeyboardModifiers) override { return currentIndex(); }
    int horizontalOffset() const override;
    int verticalOffset() const override;
    bool isIndexHidden(const QModelIndex& index) const override { return false; }
    void setSelection(const QRect&, QItemSelectionModel::SelectionFlags) override {}
    QRegion visualRegionForSelection(const QItemSelection&) const override { return {}; }
    void updateGeometries() override;
    void scrollContentsBy(int dx, int dy) override;

    bool Event(QEvent* e) override;
    bool EventFilter(QObject* watched, QEvent* e) override;
    bool ViewportEvent(QEvent* e) override;
    void PaintEvent(QPaintEvent* e) override;
    void MousePressEvent(QMouseEvent* e) override;
    void MouseReleaseEvent(QMouseEvent* e) override;
    void MouseDoubleClickEvent(QMouseEvent* e) override;
    void MouseMoveEvent(QMouseEvent* e) override;
    void KeyPressEvent(QKeyEvent* e) override;
    void KeyReleaseEvent(QKeyEvent* e) override;
    void FocusInEvent(QFocusEvent* e) override;
    void FocusOutEvent(QFocusEvent* e) override;

private:
    // Layout
    int LineHeight() const;
    int BottomHeight() const;
    void ArrangeStripsAndScrollBars();
    void ArrangeStrips();
    TZNGridColumn* ColumnAt(QPoint place) const;
    bool ContainsControl(const QWidget* control) const;

    // Mouse and keys
    bool TryFocusCell(int row, TZNGridColumn* column);
    bool TryFocusClickedCell(int row, TZNGridColumn* column);
    void AbortIfClickedRecordChanged();
    void HandleCellPress(const TGridHit& hit, QMouseEvent* e);
    void SetHoveredCell(const TGridHit& hit);
    void HandleHeaderClick(TZNGridColumn& column);
    enum TSelectBy { sbMove, sbToggle };
    void SelectByModifiers(int row, Qt::KeyboardModifiers pressed, TSelectBy by);
    int AnchorRow() const;
    bool HandleKey(QKeyEvent* e, bool inEditor);
    bool HandleMoveKey(const QKeyEvent& e);
    void FocusAndSelectRow(int row, Qt::KeyboardModifiers pressed);
    void MoveDownOrAppend(Qt::KeyboardModifiers pressed);
    bool HandleGroupKey(const QKeyEvent& e);
    bool HandleEditKey(const QKeyEvent& e, bool inEditor);
    bool HandleRecordKey(const QKeyEvent& e);
    bool HandleTypingKey(QKeyEvent* e);
    bool HasEditableColumn() const;
    void MoveByTab(bool forward);
    QWidget* NextTabStop(bool forward) const;
    bool MoveOrScrollByColumns(int distance);
    bool HandleSearchText(const QString& text);
    void CopyRowsToClipboard() const;

    // Drawing
    void DrawGroupRow(QPainter& canvas, int row) const;
    void DrawNoData(QPainter& canvas) const;
    void DrawIndicator(QPainter& canvas) const;
    void DrawFooter(QPainter& canvas) const;
    void DrawFilterBar(QPainter& canvas) const;
    QString FooterText(const TZNGridColumn& column) const;

    TZNGridView& view_;
    TGridModel model_;
    TGridSelection* selection_;
    TGridHeader* header_;
    TGridStrip* indicator_;
    TGridStrip* footer_;
    TGridStrip* filterBar_;
    QPointer<TGridFilterPopup> filterPopup_;

    std::vector<TGridHeader::TColumnRect> columnRects_; // of the columns within a row
    int lineHeight_ = 0;                                // set by the window
    int shownFocus_ = -1;                               // the focused row when it was last shown
    int marker_ = -1;
    bool arranging_ = false;
    bool closingEditor_ = false;
    bool hasFocusMoved_ = false;             // set when the view has agreed to move the focus
    TGridRecord anchor_ = TGridRecord::None; // where a selected range begins
    TBookmark anchorBookmark_;               // finds the anchor after the records are read again
    TGridHit pressed_;
    TGridHit hoveredCell_;    // the cell below the mouse
    bool passingKey_ = false; // while a typed key is passed to the newly opened editor
    QString searched_;
    QElapsedTimer searchTime_;
};
