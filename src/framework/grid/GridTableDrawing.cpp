// Draws the rows of a grid and the strips around them.
#include "framework/basics/ZNML.h"
#include "framework/controls/edits/ZNNumberEdit.h"
#include "framework/grid/GridRows.h"
#include "framework/grid/GridTable.h"

void TGridTable::PaintEvent(QPaintEvent* e) {
    QPainter canvas(viewport());
    canvas.fillRect(e->rect(), Qt::white);
    if (view_.RowCount() == 0) DrawNoData(canvas);

    QStyleOptionViewItem option;
    initViewItemOption(&option);
    const bool isActive = ContainsControl(QApplication::focusWidget());
    const int end = std::min(RowOrEndAt(e->rect().bottom()) + 1, view_.RowCount());
    for (int row = RowOrEndAt(e->rect().top()); row < end; ++row) {
        if (view_.IsGroupRow(row)) {
            DrawGroupRow(canvas, row);
            continue;
        }
        const bool isFocused = row == view_.FocusedRow();
        const bool isSelected = view_.IsSelected(view_.RecordAt(row));
        for (const auto& place : columnRects_) {
            option.rect = CellRect(row, *place.Column);
            if (!option.rect.intersects(e->rect())) continue;
            option.state = QStyle::State_Enabled;
            option.state.setFlag(QStyle::State_Selected, isSelected);
            option.state.setFlag(QStyle::State_Active, isActive);
            option.state.setFlag(QStyle::State_MouseOver,
                                 row == hoveredCell_.Row && place.Column == hoveredCell_.Column);
            option.state.setFlag(QStyle::State_HasFocus,
                                 isFocused && place.Column == view_.FocusedColumn());
            itemDelegate()->paint(&canvas, option, model_.index(row, place.Column->Index()));
        }
        if (isFocused && !view_.Options.CellSelect && view_.Options.MultiSelect) {
            const QRect cells(-horizontalOffset(), RowRect(row).top(), header_->length(),
                              RowHeight());
            DrawStateFrame(canvas, cells, csFocused);
        }
    }
    if (marker_ >= 0) {
        const QRect row = RowRect(marker_);
        canvas.fillRect(QRect(0, std::max(0, row.top() - 1), row.width(), 2), Qt::darkGreen);
    }
}

void TGridTable::DrawNoData(QPainter& canvas) const {
    canvas.setPen(Look::DisabledText);
    canvas.drawText(viewport()->rect().adjusted(8, 12, -8, -8),
                    Qt::AlignHCenter | Qt::AlignTop | Qt::TextWordWrap, MLText(view_.NoDataText));
}

void TGridTable::DrawGroupRow(QPainter& canvas, int row) const {
    const bool isFocused = row == view_.FocusedRow();
    TGridCell cell{.Row = row,
                   .Rect = RowRect(row),
                   .Text = view_.GroupText(row),
                   .Background = isFocused ? GetButtonStateColor(csHot) : Look::BottomPanel,
                   .TextColor = palette().color(QPalette::Text),
                   .Font = font(),
                   .Alignment = Qt::AlignLeft,
                   .Focused = isFocused};
    view_.OnDrawGroupRow(canvas, cell);
    if (cell.Done) return;
    canvas.fillRect(cell.Rect, cell.Background);
    DrawFrame(canvas, cell.Rect, GridLook::Lines, 1, Qt::BottomEdge);
    const int indent = view_.rows_->GroupRowLevel(row) * GridLook::GroupIndent;
    const QRect button(indent, cell.Rect.top(), GridLook::GroupIndent, cell.Rect.height());
    DrawArrow(canvas, button, true, SmallArrowSize, view_.IsExpanded(row) ? adDown : adRight);
    canvas.setFont(cell.Font);
    canvas.setPen(cell.TextColor);
    canvas.drawText(cell.Rect.adjusted(indent + GridLook::GroupIndent + 2, 0, -4, 0),
                    cell.Alignment | Qt::AlignVCenter, cell.Text);
}

// Marks the focused row with an arrow, with a caret while the record is being edited, or with a
// star if it is new.
void TGridTable::DrawIndicator(QPainter& canvas) const {
    const int top = view_.Options.Header ? header_->Height() : 0;
    const QRect strip = indicator_->rect();
    FillHeader(canvas, strip, true, false, csNormal);
    DrawFrame(canvas, strip, Look::Frame, 1, Qt::RightEdge);
    DrawFrame(canvas, {0, 0, strip.width(), top}, Look::Frame, 1, Qt::BottomEdge);
    canvas.setPen(palette().color(QPalette::Text));
    canvas.drawText(
        QRect(0, 0, strip.width(), top), Qt::AlignCenter,
        fontMetrics().elidedText(view_.IndicatorCaption(), Qt::ElideRight, strip.width()));
    canvas.setClipRect(strip.adjusted(0, top, 0, 0));
    const int end = std::min(TopRow() + FittingRowCount() + 1, view_.RowCount());
    for (int row = TopRow(); row < end; ++row) {
        const int height = RowHeight();
        TGridCell cell{.Record = view_.RecordAt(row),
                       .Row = row,
                       .Rect = {0, top + (row - TopRow()) * height, strip.width(), height},
                       .TextColor = palette().color(QPalette::Text),
                       .Font = font(),
                       .Alignment = Qt::AlignCenter,
                       .Focused = row == view_.FocusedRow()};
        view_.OnDrawIndicator(canvas, cell);
        if (cell.Done) continue;
        DrawFrame(canvas, cell.Rect, GridLook::Lines, 1, Qt::BottomEdge);
        const TDataSetState state = view_.DataSet() ? view_.DataSet()->State() : dsBrowse;
        canvas.setPen(cell.TextColor);
        if (!cell.Text.isEmpty()) {
            canvas.drawText(cell.Rect, cell.Alignment, cell.Text);
        } else if (cell.Focused && state == dsInsert) {
            canvas.drawText(cell.Rect, Qt::AlignCenter, "*");
        } else if (cell.Focused && state == dsEdit) {
            canvas.drawText(cell.Rect, Qt::AlignCenter, "I");
        } else if (cell.Focused) {
            DrawArrow(canvas, cell.Rect, true, SmallArrowSize, adRight);
        }
    }
}

QString TGridTable::FooterText(const TZNGridColumn& column) const {
    QString text;
    if (column.Footer() == gfCount) {
        text = FormatLocaleNumber(static_cast<double>(view_.rows_->Order().size()), 0, true);
    } else if (column.Footer() == gfSum) {
        double sum = 0;
        for (const int record : view_.rows_->Order()) {
            sum += view_.Value(static_cast<TGridRecord>(record), column).toDouble();
        }
        text = column.Properties().DisplayText(sum);
    }
    if (column.OnGetFooterText) column.OnGetFooterText(text);
    return text;
}

void TGridTable::DrawFooter(QPainter& canvas) const {
    canvas.fillRect(footer_->rect(), Look::BottomPanel);
    DrawFrame(canvas, footer_->rect(), Look::Frame, 1, Qt::TopEdge);
    canvas.setPen(palette().color(QPalette::Text));
    const int left = viewport()->x() - footer_->x() - horizontalOffset();
    for (const auto& place : columnRects_) {
        const QRect cell(left + place.Rect.left(), 0, place.Rect.width(), footer_->height());
        canvas.drawText(cell.adjusted(GridLook::TextMargin, 0, -GridLook::TextMargin, 0),
                        place.Column->Alignment.value_or(place.Column->Properties().Alignment()) |
                            Qt::AlignVCenter,
                        FooterText(*place.Column));
    }
}

void TGridTable::DrawFilterBar(QPainter& canvas) const {
    TGridCell cell{.Rect = filterBar_->rect(),
                   .Text = view_.FilterBarText(),
                   .Background = Look::BottomPanel,
                   .TextColor = palette().color(QPalette::Text),
                   .Font = font(),
                   .Alignment = Qt::AlignLeft};
    view_.OnDrawFilterBar(canvas, cell);
    if (cell.Done) return;
    canvas.fillRect(cell.Rect, cell.Background);
    DrawFrame(canvas, cell.Rect, Look::Frame, 1, Qt::TopEdge);
    // Draws the cross that removes the filter.
    const int height = cell.Rect.height();
    const QRect cross = QRect(0, 0, height, height).adjusted(7, 7, -7, -7);
    canvas.setRenderHint(QPainter::Antialiasing);
    canvas.setPen(QPen(Look::Glyph, 1.5));
    canvas.drawLine(cross.topLeft(), cross.bottomRight());
    canvas.drawLine(cross.topRight(), cross.bottomLeft());
    canvas.setFont(cell.Font);
    canvas.setPen(cell.TextColor);
    const QRect room = cell.Rect.adjusted(height, 0, -4, 0);
    canvas.drawText(room, cell.Alignment | Qt::AlignVCenter,
                    QFontMetrics(cell.Font).elidedText(cell.Text, Qt::ElideRight, room.width()));
}
