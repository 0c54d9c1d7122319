#include "framework/grid/GridDelegate.h"

#include "framework/basics/ZNML.h"
#include "framework/controls/look/ZNHint.h"
#include "framework/grid/GridEditor.h"

namespace {

TGridCell CellOf(const TZNGridView& view, const QStyleOptionViewItem& option,
                 const QModelIndex& index) {
    TGridCell cell;
    cell.Row = index.row();
    cell.Record = view.RecordAt(cell.Row);
    cell.Column = &view.Columns(index.column());
    cell.Rect = option.rect;
    cell.Text = view.DisplayText(cell.Record, *cell.Column);
    cell.Font = option.font;
    cell.Alignment = cell.Column->Alignment.value_or(cell.Column->Properties().Alignment());
    cell.Selected = option.state & QStyle::State_Selected;
    cell.Focused = (option.state & QStyle::State_HasFocus) && !view.IsFocusedRecordUnseen();
    cell.TextColor = option.palette.color(QPalette::Text);
    cell.Background = Qt::white;
    if (cell.Selected) {
        const bool isActive = option.state & QStyle::State_Active;
        const QColor resting =
            view.Options.MultiSelect ? GetButtonStateColor(csPressed) : GridLook::Inactive;
        cell.Background = isActive ? GetButtonStateColor(csHot) : resting;
    }
    return cell;
}

} // namespace

void TGridDelegate::paint(QPainter* canvas, const QStyleOptionViewItem& option,
                          const QModelIndex& index) const {
    canvas->save();
    Guarded([&] { Draw(*canvas, option, index); });
    canvas->restore();
}

void TGridDelegate::Draw(QPainter& canvas, const QStyleOptionViewItem& option,
                         const QModelIndex& index) const {
    TGridCell cell = CellOf(view_, option, index);
    view_.OnDrawCell(canvas, cell);
    if (!cell.Done) {
        canvas.fillRect(cell.Rect, cell.Background);
        TGridEditProperties& properties = view_.PropertiesOf(cell.Record, *cell.Column);
        const TGridCellState state{.TextColor = cell.TextColor,
                                   .Enabled = view_.Options.Editing && cell.Column->Editing,
                                   .Hot = bool(option.state & QStyle::State_MouseOver),
                                   .Focused = cell.Focused};
        if (!properties.DrawCell(canvas, cell.Rect, view_.Value(cell.Record, *cell.Column),
                                 state)) {
            const QRect room = properties.TextRect(cell.Rect).adjusted(GridLook::TextMargin, 0,
                                                                       -GridLook::TextMargin, 0);
            canvas.setFont(cell.Font);
            canvas.setPen(cell.TextColor);
            canvas.drawText(
                room, int(cell.Alignment | Qt::AlignVCenter) | Qt::TextSingleLine,
                QFontMetrics(cell.Font).elidedText(cell.Text, Qt::ElideRight, room.width()));
        }
    }
    if (view_.Options.GridLines) {
        DrawFrame(canvas, option.rect, GridLook::Lines, 1, Qt::RightEdge | Qt::BottomEdge);
    }
    if (cell.Focused) DrawStateFrame(canvas, option.rect, csFocused);
}

bool TGridDelegate::helpEvent(QHelpEvent* e, QAbstractItemView* table,
                              const QStyleOptionViewItem& option, const QModelIndex& index) {
    if (e->type() != QEvent::ToolTip || !index.isValid()) return false;
    const QString& hint =
        view_.PropertiesOf(view_.RecordAt(index.row()), view_.Columns(index.column())).Hint;
    const QString text = hint.isEmpty() ? index.data().toString() : MLText(hint);
    const int room = option.rect.width() - 2 * GridLook::TextMargin;
    if (hint.isEmpty() && option.fontMetrics.horizontalAdvance(text) <= room) return false;
    QToolTip::showText(e->globalPos(), EscapeHint(text), table->viewport(), option.rect);
    return true;
}
