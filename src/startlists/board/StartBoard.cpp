#include "startlists/board/StartBoard.h"

#include "framework/controls/ZNControlsBase.h"

#include <map>

namespace {

constexpr int Margin = 4;
constexpr int MaxFittedWidth = 260;

QFont FontWithBold(QFont font, bool bold) {
    font.setBold(bold);
    return font;
}

int WidthWithMargins(const QFont& font, const QString& text, bool bold) {
    return QFontMetrics(FontWithBold(font, bold)).horizontalAdvance(text) + 2 * Margin + 2;
}

void DrawHalf(QPainter& canvas, const QRect& rect, const TBoardText& half, const TGridCell& place) {
    if (half.Ground.isValid()) canvas.fillRect(rect, half.Ground);
    const QRect room = rect.adjusted(Margin, 0, -Margin, 0);
    canvas.setFont(FontWithBold(place.Font, half.Bold));
    canvas.setPen(half.Color.isValid() ? half.Color : place.TextColor);
    canvas.drawText(room, Qt::AlignLeft | Qt::AlignVCenter,
                    canvas.fontMetrics().elidedText(half.Text, Qt::ElideRight, room.width()));
}

} // namespace

TStartBoard::TStartBoard(TZNGridView& view, int defaultWidth)
    : Box1Width(defaultWidth), view_(view), defaultWidth_(defaultWidth) {
    view.Options = {.Editing = false,
                    .ColumnMoving = false,
                    .ColumnSorting = false,
                    .ColumnFiltering = false,
                    .Indicator = false};
    view.OnDrawCell = [this](QPainter& canvas, TGridCell& place) { DrawCell(canvas, place); };
    view.OnColumnsChanged = [this] {
        if (const int width = view_.Columns(0).Width(); width != shownWidth_) Box1Width = width;
    };
}

// --- Building ---

void TStartBoard::Show(std::vector<TBoardCell> cells, const std::vector<int>& furtherTimes) {
    const TBoardKey focused = FocusedCell() ? FocusedCell()->Key : TBoardKey();
    const int row = view_.FocusedRow();
    const int column = view_.FocusedColumn() ? view_.FocusedColumn()->Index() : 0;
    {
        const TGridUpdate update(view_);
        view_.ClearRecords();
        while (view_.ColumnCount() > 0) view_.RemoveColumn(view_.Columns(view_.ColumnCount() - 1));
        cells_ = std::move(cells);
        const std::vector<TBoardColumn> columns = BuildColumns(furtherTimes);
        shownWidth_ = ColumnWidth(columns);
        for (const TBoardColumn& head : columns) AddColumn(head, shownWidth_);
        AddRows(columns);
    }
    if (view_.RowCount() == 0 || FocusCell(focused)) return;
    view_.FocusRow(std::clamp(row, 0, view_.RowCount() - 1));
    view_.FocusColumn(&view_.Columns(std::min(column, view_.ColumnCount() - 1)));
}

std::vector<TBoardColumn> TStartBoard::BuildColumns(const std::vector<int>& furtherTimes) const {
    std::map<int, int> sums;
    for (const int zeit : furtherTimes) sums[zeit] = 0;
    for (const TBoardCell& cell : cells_) sums[cell.Zeit] += cell.Count;
    std::vector<TBoardColumn> columns;
    for (const auto& [zeit, sum] : sums) {
        TBoardColumn head{zeit, sum};
        OnGetCaption(head);
        columns.insert(NoTimeFirst && zeit == Zeit::Keine ? columns.begin() : columns.end(), head);
    }
    return columns;
}

int TStartBoard::ColumnWidth(const std::vector<TBoardColumn>& columns) const {
    if (Box1Width != defaultWidth_) return Box1Width;
    int width = defaultWidth_;
    for (const TBoardColumn& head : columns) {
        width = std::max(width, WidthWithMargins(view_.font(), head.Caption, true));
    }
    for (const TBoardCell& cell : cells_) {
        for (const TBoardText* half : {&cell.Left, &cell.Right}) {
            width = std::max(width, 2 * WidthWithMargins(view_.font(), half->Text, half->Bold));
        }
    }
    return std::min(width, MaxFittedWidth);
}

void TStartBoard::AddColumn(const TBoardColumn& head, int width) {
    // A blank, since a column without a caption would show its name.
    const QString caption = head.Caption.isEmpty() ? " " : head.Caption;
    TZNGridColumn& column =
        view_.AddColumn({"StartZ" + QString::number(head.Zeit), caption, width});
    column.Tag = head.Zeit;
    column.HeaderBold = true;
    column.HeaderColor = head.Color;
    column.OnGetDisplayText = [this, &column](TGridRecord record, QString& text) {
        const TBoardCell* cell = CellAt(record, &column);
        text = cell ? (cell->Left.Text + ' ' + cell->Right.Text).trimmed() : QString();
    };
}

void TStartBoard::AddRows(const std::vector<TBoardColumn>& columns) {
    std::vector<QVariantList> rows;
    std::vector<std::size_t> used(columns.size());
    for (int i = 0; i < std::ssize(cells_); ++i) {
        const auto column =
            std::ranges::find(columns, cells_[i].Zeit, &TBoardColumn::Zeit) - columns.begin();
        const std::size_t row = used[column]++;
        if (row == rows.size()) rows.emplace_back(std::ssize(columns));
        rows[row][column] = i;
    }
    for (const QVariantList& row : rows) view_.AddRecord(row);
}

// --- Cells ---

const TBoardCell* TStartBoard::CellAt(TGridRecord record, const TZNGridColumn* column) const {
    const QVariant index = column ? view_.Value(record, *column) : QVariant();
    return index.isNull() ? nullptr : &cells_.at(index.toInt());
}

const TBoardCell* TStartBoard::FocusedCell() const {
    return CellAt(view_.FocusedRecord(), view_.FocusedColumn());
}

bool TStartBoard::FocusCell(TBoardKey key) {
    const auto wanted = std::ranges::find_if(
        cells_, [&](const TBoardCell& cell) { return Matches(key, cell.Key); });
    if (wanted == cells_.end()) return false;
    for (TZNGridColumn* column : view_.VisibleColumns()) {
        if (ZeitOf(*column) != wanted->Zeit) continue;
        view_.FocusRecord(view_.FindRecord(column->Name(), int(wanted - cells_.begin())));
        view_.FocusColumn(column);
    }
    return true;
}

// Highlights only the focused cell, since the cells of a row aren't related.
void TStartBoard::DrawCell(QPainter& canvas, TGridCell& place) const {
    place.Done = true;
    canvas.fillRect(place.Rect, place.Focused ? place.Background : QColor(Qt::white));
    const TBoardCell* cell = CellAt(place.Record, place.Column);
    if (!cell) return;
    const int half = place.Rect.width() / 2;
    DrawHalf(canvas, place.Rect.adjusted(0, 0, half - place.Rect.width(), 0), cell->Left, place);
    DrawHalf(canvas, place.Rect.adjusted(half, 0, 0, 0), cell->Right, place);
}
