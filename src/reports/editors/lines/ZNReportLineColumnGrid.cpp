#include "reports/editors/lines/ZNReportLineColumnGrid.h"

#include "reports/window/ReportCanvas.h"

namespace {

const QColor GridLine{0xE3, 0xEF, 0xFF};
const QColor SelectedCaption{0xDD, 0xFF, 0xDD};
const QColor PrintedCaption{0xFF, 0xFF, 0xC0};
constexpr int TextInset = 2;

} // namespace

TZNReportLineColumnGrid::TZNReportLineColumnGrid(TReportLineColumns& columns, bool editErlaubt)
    : columns_(columns), EditErlaubt(editErlaubt) {
    setFocusPolicy(Qt::StrongFocus);
    setMouseTracking(true);
    setFont(GetStdFont());
}

// --- Places ---

void TZNReportLineColumnGrid::UpdateRowHeights() {
    const QFontMetrics standard(columns_.DefaultFont.ToQFont());
    heights_ = {NameHeight, standard.height(), 0};
    DefaultDist = standard.descent();
    LineDist = 0;
    for (int i = 0; i < columns_.Count(); ++i) {
        if (!columns_[i].Label.ShowField) continue;
        const QFontMetrics metrics(columns_.FontOf(i).ToQFont());
        heights_[rwDemo] = std::max(heights_[rwDemo], metrics.height());
        LineDist = std::max(LineDist, metrics.descent());
    }
    setFixedHeight(RowTop(rwDemo + 1));
    update();
}

int TZNReportLineColumnGrid::RowTop(int row) const {
    return std::accumulate(heights_.begin(), heights_.begin() + row, row * GridLineWidth);
}

QRect TZNReportLineColumnGrid::CellRect(int column, TRow row) const {
    return {columns_.Left(column), RowTop(row), columns_[column].Width, heights_[row]};
}

int TZNReportLineColumnGrid::ResizableColumnAt(QPoint place) const {
    return EditErlaubt && hasFocus() ? columns_.ColumnWithEdgeAt(place.x()) : -1;
}

int TZNReportLineColumnGrid::DropTargetColumn() const {
    const int x = std::clamp(drag_->Mouse, columns_.Left(0), columns_.GetLineWidth() - 1);
    return columns_.ColumnAt(x);
}

// --- Mouse and focus ---

void TZNReportLineColumnGrid::MousePressEvent(QMouseEvent* e) {
    const bool mayDrag = !std::exchange(focusedByPress_, false) && EditErlaubt && hasFocus();
    if (drag_) return;
    const int x = e->pos().x();
    const int column = columns_.ColumnAt(x);
    const int edge = mayDrag ? ResizableColumnAt(e->pos()) : -1;
    OnHoverTruncatedName(-1);
    update();
    if (e->button() == Qt::RightButton && column >= 0) {
        columns_.SelectByClick(column, TReportLineColumns::clMenu);
        LayoutMenuShowing = true;
        OnShowLayoutMenu();
    }
    if (e->button() != Qt::LeftButton) return;
    if (edge >= 0) {
        drag_ = {TDrag::Sizing, edge, x, columns_[edge].Width, x};
    } else if (column >= 0) {
        const bool toggles = e->modifiers() & (Qt::ControlModifier | Qt::ShiftModifier);
        columns_.SelectByClick(column, toggles ? TReportLineColumns::clToggle
                                               : TReportLineColumns::clAlone);
        if (mayDrag && e->pos().y() < NameHeight) {
            drag_ = {TDrag::Moving, column, x, columns_[column].Width, x};
        }
    }
}

void TZNReportLineColumnGrid::MouseMoveEvent(QMouseEvent* e) {
    if (!drag_) return UpdateHover(e->pos());
    drag_->Mouse = e->pos().x();
    update();
    if (drag_->Kind == TDrag::Moving) return;
    const int formerWidth = columns_[drag_->Column].Width;
    columns_.SetWidth(drag_->Column, drag_->Width + drag_->Mouse - drag_->Start);
    if (columns_[drag_->Column].Width != formerWidth) OnChange();
}

void TZNReportLineColumnGrid::MouseReleaseEvent(QMouseEvent* e) {
    if (!drag_ || e->button() != Qt::LeftButton) return;
    const int from = drag_->Column;
    const int to = drag_->Kind == TDrag::Moving ? DropTargetColumn() : from;
    drag_.reset();
    update();
    if (to == from) return;
    columns_.MoveColumn(from, to);
    OnChange();
}

void TZNReportLineColumnGrid::UpdateHover(QPoint place) {
    setCursor(ResizableColumnAt(place) >= 0 ? Qt::SplitHCursor : Qt::ArrowCursor);
    const int column = columns_.ColumnAt(place.x());
    const bool isCut = column >= 0 && fontMetrics().horizontalAdvance(columns_[column].Feldname) >
                                          columns_[column].Width - 2 * TextInset;
    OnHoverTruncatedName(isCut ? column : -1);
}

void TZNReportLineColumnGrid::LeaveEvent(QEvent*) {
    OnHoverTruncatedName(-1);
}

void TZNReportLineColumnGrid::FocusInEvent(QFocusEvent* e) {
    focusedByPress_ = e->reason() == Qt::MouseFocusReason;
    LayoutMenuShowing = false;
    update();
    OnFocusChange();
}

void TZNReportLineColumnGrid::FocusOutEvent(QFocusEvent*) {
    drag_.reset();
    update();
    OnFocusChange();
}

// --- Drawing ---

void TZNReportLineColumnGrid::PaintEvent(QPaintEvent*) {
    QPainter canvas(this);
    for (const TRow row : {rwName, rwCaption, rwDemo}) {
        DrawCellBackground(canvas, {0, RowTop(row), RowHeaderWidth, heights_[row]},
                           LineHeaderColor);
    }
    for (int i = 0; i < columns_.Count(); ++i) {
        if (columns_[i].Label.ShowField) DrawColumn(canvas, i);
    }
    if (drag_ && drag_->Kind == TDrag::Moving && drag_->Mouse != drag_->Start)
        DrawDraggedColumn(canvas);
}

void TZNReportLineColumnGrid::DrawCellBackground(QPainter& canvas, const QRect& cell,
                                                 const QColor& ground) const {
    canvas.fillRect(cell.adjusted(0, 0, GridLineWidth, GridLineWidth), DarkenColor(GridLine, 10));
    canvas.fillRect(cell, ground);
}

void TZNReportLineColumnGrid::DrawName(QPainter& canvas, const QRect& cell, int column) const {
    const int baseline =
        cell.top() + (cell.height() - fontMetrics().height()) / 2 + fontMetrics().ascent();
    TReportCanvas::DrawText(
        canvas, {double(cell.left() + TextInset), double(cell.width() - 2 * TextInset)}, baseline,
        columns_[column].Feldname, font(), Qt::black, columns_[column].Label.Format);
}

void TZNReportLineColumnGrid::DrawColumn(QPainter& canvas, int column) const {
    const TZNReportLineColumnDef& def = columns_[column];
    const auto drawText = [&](TRow row, int dist, const QString& text, const TZNFont& font,
                              const QColor& color) {
        const QRect cell = CellRect(column, row);
        const double width = QFontMetricsF(font.ToQFont()).horizontalAdvance(text);
        const int inset = width > cell.width() - 2 * TextInset ? 0 : TextInset;
        TReportCanvas::DrawText(
            canvas, {double(cell.left() + inset), double(cell.width() - 2 * inset)},
            cell.y() + cell.height() - dist, text, font.ToQFont(), color, def.Label.Format);
    };
    DrawCellBackground(canvas, CellRect(column, rwName), LightenColor(LineHeaderColor, 50));
    DrawName(canvas, CellRect(column, rwName), column);

    const bool isMarked = columns_.IsSelected(column) && (hasFocus() || LayoutMenuShowing);
    DrawCellBackground(canvas, CellRect(column, rwCaption),
                       isMarked                  ? SelectedCaption
                       : columns_.HeaderAusgeben ? PrintedCaption
                                                 : LightenColor(LineHeaderColor, 80));
    if (columns_.HeaderAusgeben) {
        drawText(rwCaption, DefaultDist, def.Label.GetDisplayText(), columns_.DefaultFont,
                 Qt::blue);
    }

    DrawCellBackground(canvas, CellRect(column, rwDemo), Qt::white);
    const TZNFont& font = columns_.FontOf(column);
    drawText(rwDemo, LineDist, def.DemoText, font, font.Color);
}

// Draws the dragged name at the mouse, and a marker at the column's new position.
void TZNReportLineColumnGrid::DrawDraggedColumn(QPainter& canvas) const {
    const int from = drag_->Column, to = DropTargetColumn();
    QRect name = CellRect(from, rwName);
    name.moveLeft(std::clamp(drag_->Mouse - name.width() / 2, columns_.Left(0),
                             columns_.GetLineWidth() - GridLineWidth - name.width()));
    canvas.setOpacity(0.5);
    canvas.fillRect(name, DarkenColor(LineHeaderColor, 10));
    DrawName(canvas, name, from);
    canvas.setOpacity(1);
    if (to == from) return;
    const int x = columns_.Left(from < to ? to + 1 : to) - GridLineWidth;
    DrawMarkerLine(canvas, {x - 10, NameHeight + 1, 21, 11}, {x - 3, 0, 7, NameHeight + 1});
}
