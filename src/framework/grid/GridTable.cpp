#include "framework/grid/GridTable.h"

#include "framework/grid/GridEditing.h"
#include "framework/grid/GridFilterPopup.h"
#include "framework/grid/GridRows.h"

#include <span>

namespace {
constexpr int RoomAboveText = 5; // height above and below the text together
constexpr int MinRowHeight = 19;
constexpr int FilterBarHeight = 22;
} // namespace

// --- The strips ---

void TGridStrip::PaintEvent(QPaintEvent*) {
    QPainter canvas(this);
    OnDraw(canvas);
}

void TGridStrip::MousePressEvent(QMouseEvent* e) {
    OnPress(e);
}

// --- The table ---

TGridTable::TGridTable(TZNGridView& view)
    : TGuardedArea(&view),
      TypingHold(view),
      view_(view),
      model_(view),
      header_(new TGridHeader(view, this)),
      indicator_(new TGridStrip(this)),
      footer_(new TGridStrip(this)),
      filterBar_(new TGridStrip(this)) {
    selection_ = new TGridSelection(&model_, [this](const QModelIndex& index) {
        view_.FocusCell(index.row(), &view_.Columns(index.column()));
        hasFocusMoved_ = true;
    });
    selection_->setParent(this);
    setModel(&model_);
    setSelectionModel(selection_);
    setItemDelegate(new TGridDelegate(view, this));
    setEditTriggers(NoEditTriggers);
    setAutoScroll(false);
    viewport()->setMouseTracking(true);

    header_->OnClick = [this](TZNGridColumn& column) { HandleHeaderClick(column); };
    header_->OnFilterClick = [this](TZNGridColumn& column) { CommitAndOpenFilterPopup(column); };
    indicator_->OnDraw = [this](QPainter& canvas) { DrawIndicator(canvas); };
    indicator_->OnPress = [this](QMouseEvent* e) {
        const TGridHit hit = HitTest(indicator_->mapTo(this, e->position().toPoint()));
        if (hit.Row < 0 || !TryFocusClickedCell(hit.Row, view_.FocusedColumn())) return;
        AbortIfClickedRecordChanged();
        SelectByModifiers(view_.FocusedRow(), e->modifiers(), sbToggle);
    };
    footer_->OnDraw = [this](QPainter& canvas) { DrawFooter(canvas); };
    filterBar_->OnDraw = [this](QPainter& canvas) { DrawFilterBar(canvas); };
    filterBar_->OnPress = [this](QMouseEvent* e) {
        if (e->position().x() < FilterBarHeight) view_.CommitAndClearFilter();
    };
    Connect(qApp, &QApplication::focusChanged, this, [this](QWidget* before, QWidget* newWidget) {
        // The editor stays open if the focus moves to its drop-down list or to a dialog.
        if (!newWidget || newWidget->window() != window() || !ContainsControl(before) ||
            ContainsControl(newWidget))
            return;
        view_.CommitAndCloseEditor();
    });
}

TGridTable::~TGridTable() = default;

bool TGridTable::ContainsControl(const QWidget* control) const {
    while (control && control != this) control = control->parentWidget();
    return control != nullptr;
}

// --- Places ---

int TGridTable::LineHeight() const {
    if (lineHeight_ > 0) return lineHeight_;
    return std::max(fontMetrics().height() + RoomAboveText, MinRowHeight);
}

void TGridTable::SetLineHeight(int height) {
    lineHeight_ = height;
    LayoutChanged();
}

int TGridTable::RowHeight() const {
    return LineHeight() * header_->LinesPerRecord();
}

int TGridTable::TopRow() const {
    return verticalScrollBar()->value();
}

void TGridTable::SetTopRow(int row) {
    verticalScrollBar()->setValue(row);
}

int TGridTable::FittingRowCount() const {
    return std::max(1, viewport()->height() / RowHeight());
}

int TGridTable::RowOrEndAt(int y) const {
    const int row = TopRow() + (y < 0 ? -1 : y / RowHeight());
    return std::clamp(row, 0, view_.RowCount());
}

QRect TGridTable::RowRect(int row) const {
    const int height = RowHeight();
    return {0, (row - TopRow()) * height, viewport()->width(), height};
}

QRect TGridTable::CellRect(int row, const TZNGridColumn& column) const {
    for (const auto& place : columnRects_) {
        if (place.Column != &column) continue;
        return place.Rect.translated(-horizontalOffset(), RowRect(row).top());
    }
    return {};
}

TZNGridColumn* TGridTable::ColumnAt(QPoint place) const {
    const int row = RowOrEndAt(place.y());
    for (const auto& cell : columnRects_) {
        if (CellRect(row, *cell.Column).contains(place)) return cell.Column;
    }
    return nullptr;
}

TGridHit TGridTable::HitTest(QPoint place) const {
    TGridHit hit;
    const auto isOn = [&](const QWidget* part) {
        return part->isVisible() && part->geometry().contains(place);
    };
    if (isOn(header_)) {
        hit.Part = TGridHit::Header;
        hit.Column = header_->ColumnAt(header_->mapFrom(this, place));
    } else if (isOn(footer_)) {
        hit.Part = TGridHit::Footer;
    } else if (isOn(filterBar_)) {
        hit.Part = TGridHit::FilterBar;
    } else if (isOn(viewport()) || isOn(indicator_)) {
        const QPoint inRows = viewport()->mapFrom(this, place);
        hit.Row = RowOrEndAt(inRows.y());
        if (inRows.y() < 0 || hit.Row == view_.RowCount()) {
            hit.Row = -1;
            hit.Part = inRows.y() < 0 ? TGridHit::None : TGridHit::BelowRows;
            return hit;
        }
        hit.Record = view_.RecordAt(hit.Row);
        hit.Column = isOn(viewport()) ? ColumnAt(inRows) : nullptr;
        hit.Part = view_.IsGroupRow(hit.Row) ? TGridHit::GroupRow
                   : isOn(indicator_)        ? TGridHit::Indicator
                                             : TGridHit::Cell;
    }
    return hit;
}

void TGridTable::ScrollToRow(int row) {
    if (row < 0) return;
    if (row < TopRow()) {
        SetTopRow(row);
    } else if (row >= TopRow() + FittingRowCount()) {
        SetTopRow(row - FittingRowCount() + 1);
    }
}

void TGridTable::ScrollToColumn(const TZNGridColumn& column) {
    if (!isVisible()) return; // the table doesn't know its width yet
    const QRect cell = CellRect(TopRow(), column);
    QScrollBar* bar = horizontalScrollBar();
    if (cell.left() < 0 || cell.width() > viewport()->width()) {
        bar->setValue(bar->value() + cell.left());
    } else if (cell.right() >= viewport()->width()) {
        bar->setValue(bar->value() + cell.right() + 1 - viewport()->width());
    }
}

int TGridTable::BestWidth(const TZNGridColumn& column) const {
    constexpr int sortArrow = SmallArrowSize + 2;
    QFont headFont = font();
    headFont.setBold(column.HeaderBold);
    const int head =
        QFontMetrics(headFont).horizontalAdvance(column.TranslatedCaption()) + sortArrow;

    // Measuring thousands of texts takes long, so the widths of letters are added up to find the
    // widest text.
    const QFontMetrics metrics = fontMetrics();
    QHash<QChar, int> letters;
    QString widest;
    int widestSum = 0;
    std::span<const int> records = view_.rows_->Order();
    if (view_.Options.GridMode) {
        records = records.subspan(std::min<std::size_t>(std::max(TopRow(), 0), records.size()));
        records = records.first(std::min<std::size_t>(FittingRowCount() + 1, records.size()));
    }
    for (const int record : records) {
        const QString text = view_.DisplayText(static_cast<TGridRecord>(record), column);
        int sum = 0;
        for (const QChar letter : text) {
            auto width = letters.constFind(letter);
            if (width == letters.cend()) {
                width = letters.insert(letter, metrics.horizontalAdvance(letter));
            }
            sum += *width;
        }
        if (sum > widestSum) {
            widestSum = sum;
            widest = text;
        }
    }
    const int texts = std::max(widestSum, metrics.horizontalAdvance(widest));
    return std::max(head, texts + column.Properties().ExtraWidth()) + 2 * GridLook::TextMargin + 2;
}

// --- Changes ---

void TGridTable::LayoutChanged() {
    hoveredCell_ = {}; // the column may be gone
    if (view_.updateDepth_ > 0) return;
    header_->UpdateSections();
    updateGeometries();
    view_.editing_->MoveEditorToCell();
    Redraw();
    view_.OnScroll();
}

// Keeps the focused row at its place on the screen.
void TGridTable::RowsChanged() {
    const int above = shownFocus_ - TopRow();
    const bool wasSeen = shownFocus_ >= 0 && above >= 0 && above < FittingRowCount();
    model_.ResetModel();
    updateGeometries();
    const int focused = view_.FocusedRow();
    if (wasSeen && focused >= 0) SetTopRow(focused - above);
    shownFocus_ = focused;
    view_.editing_->MoveEditorToCell();
    Redraw();
}

void TGridTable::FocusChanged(bool isOtherRecord) {
    const int row = view_.FocusedRow();
    TZNGridColumn* column = view_.FocusedColumn();
    shownFocus_ = row;
    if (isOtherRecord) TypingHold.HandleRecordFocused();
    selection_->Show(row < 0 ? QModelIndex() : model_.index(row, column ? column->Index() : 0));
    ScrollToRow(row);
    if (column) ScrollToColumn(*column);
    Redraw();
    if (view_.Options.AlwaysShowEditor && hasFocus()) view_.ShowEditor();
}

void TGridTable::Redraw() {
    for (QWidget* part : {viewport(), static_cast<QWidget*>(indicator_),
                          static_cast<QWidget*>(footer_), static_cast<QWidget*>(filterBar_)}) {
        part->update();
    }
}

void TGridTable::ShowInsertMarker(int row) {
    if (std::exchange(marker_, row) != row) viewport()->update();
}

int TGridTable::BottomHeight() const {
    return (view_.Options.Footer ? LineHeight() : 0) +
           (view_.FilterBarText().isEmpty() ? 0 : FilterBarHeight);
}

void TGridTable::updateGeometries() {
    if (arranging_) return;
    {
        const QScopedValueRollback arranging(arranging_, true);
        Guarded([this] { ArrangeStripsAndScrollBars(); });
    }
    QAbstractItemView::updateGeometries();
}

void TGridTable::ArrangeStripsAndScrollBars() {
    const int top = view_.Options.Header ? header_->Height() : 0;
    const int left = view_.Options.Indicator ? view_.IndicatorWidth() : 0;
    setViewportMargins(left, top, 0, BottomHeight());
    ArrangeStrips();
    columnRects_ = header_->ColumnRects(LineHeight());

    // If everything fits without scroll bars, shows none, because each would make the other one
    // necessary.
    const int height = view_.RowCount() * RowHeight();
    const QSize whole = maximumViewportSize();
    const bool fits = whole.width() >= header_->length() && whole.height() >= height;
    QScrollBar* vertical = verticalScrollBar();
    vertical->setRange(0, fits ? 0 : std::max(0, view_.RowCount() - FittingRowCount()));
    vertical->setPageStep(FittingRowCount());
    vertical->setSingleStep(1);
    QScrollBar* horizontal = horizontalScrollBar();
    horizontal->setRange(0, fits ? 0 : std::max(0, header_->length() - viewport()->width()));
    horizontal->setPageStep(viewport()->width());
    horizontal->setSingleStep(20);
    header_->setOffset(horizontal->value());
}

void TGridTable::ArrangeStrips() {
    const QRect rows = viewport()->geometry();
    const int top = view_.Options.Header ? header_->Height() : 0;
    const int left = view_.Options.Indicator ? view_.IndicatorWidth() : 0;
    const int footer = view_.Options.Footer ? LineHeight() : 0;
    header_->setVisible(top > 0);
    header_->setGeometry(rows.left(), rows.top() - top, rows.width(), top);
    if (view_.Options.ColumnAutoWidth) header_->UpdateSections();
    indicator_->setVisible(left > 0);
    indicator_->setGeometry(rows.left() - left, rows.top() - top, left, rows.height() + top);
    footer_->setVisible(footer > 0);
    footer_->setGeometry(rows.left() - left, rows.bottom() + 1, rows.width() + left, footer);
    filterBar_->setVisible(!view_.FilterBarText().isEmpty());
    filterBar_->setGeometry(rows.left() - left, rows.bottom() + 1 + footer, rows.width() + left,
                            FilterBarHeight);
}

void TGridTable::scrollContentsBy(int dx, int) {
    Guarded([&] {
        if (dx != 0) header_->setOffset(horizontalScrollBar()->value());
        view_.editing_->MoveEditorToCell();
        Redraw();
        view_.OnScroll();
    });
}

int TGridTable::horizontalOffset() const {
    return horizontalScrollBar()->value();
}

int TGridTable::verticalOffset() const {
    return TopRow() * RowHeight();
}

QRect TGridTable::visualRect(const QModelIndex& index) const {
    return index.isValid() ? CellRect(index.row(), view_.Columns(index.column())) : QRect();
}

void TGridTable::scrollTo(const QModelIndex& index, ScrollHint) {
    ScrollToRow(index.row());
}

QModelIndex TGridTable::indexAt(const QPoint& place) const {
    const TZNGridColumn* column = ColumnAt(place);
    return column ? model_.index(RowOrEndAt(place.y()), column->Index()) : QModelIndex();
}
