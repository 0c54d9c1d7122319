#include "framework/controls/look/ItemDelegate.h"

#include "framework/controls/ZNControlsBase.h"

namespace {

constexpr int Margin = 3;

bool HasCheckBox(const QModelIndex& index) {
    return index.data(Qt::CheckStateRole).isValid();
}

QRect CheckBoxRect(const QRect& item) {
    const int side = item.height();
    return QRect(item.left() + side / 5, item.top(), side, side).adjusted(1, 1, -1, -1);
}

int TextLeft(const QRect& item, const QModelIndex& index) {
    if (!HasCheckBox(index)) return item.left() + Margin;
    return CheckBoxRect(item).right() + 2 + item.height() / 3;
}

} // namespace

void DrawItemIcon(QPainter& canvas, QRect& room, const QIcon& icon, QSize size) {
    if (icon.isNull()) return;
    size = size.boundedTo(room.size());
    icon.paint(&canvas,
               QStyle::alignedRect(Qt::LeftToRight, Qt::AlignLeft | Qt::AlignVCenter, size, room));
    room.setLeft(room.left() + size.width() + Margin);
}

TZNItemDelegate::TZNItemDelegate(QAbstractItemView* view, int itemHeight)
    : QStyledItemDelegate(view), itemHeight_(itemHeight) {
    view->setItemDelegate(this);
    view->viewport()->setMouseTracking(true);
}

QString TZNItemDelegate::TextOf(const QModelIndex& index) const {
    const QString caption = index.data(Qt::DisplayRole).toString();
    const QString detail = index.data(DetailRole).toString();
    return ShowDetails && !detail.isEmpty() ? caption + "  " + detail : caption;
}

QSize TZNItemDelegate::sizeHint(const QStyleOptionViewItem& option,
                                const QModelIndex& index) const {
    const int height = std::max(itemHeight_, option.fontMetrics.height() + 1);
    const int left = TextLeft(QRect(0, 0, 0, height), index) + Indent;
    return {left + option.fontMetrics.horizontalAdvance(TextOf(index)) + Margin, height};
}

void TZNItemDelegate::paint(QPainter* canvas, const QStyleOptionViewItem& option,
                            const QModelIndex& index) const {
    canvas->save();
    Guarded([&] { Draw(*canvas, option, index); });
    canvas->restore();
}

void TZNItemDelegate::Draw(QPainter& canvas, const QStyleOptionViewItem& option,
                           const QModelIndex& index) const {
    const QRect& item = option.rect;
    const bool selected = option.state & QStyle::State_Selected;
    const bool enabled = option.state & QStyle::State_Enabled;
    if (const auto ground = index.data(Qt::BackgroundRole); ground.isValid()) {
        canvas.fillRect(item, ground.value<QBrush>());
    }
    if (!ShowDetails && index.data(DetailRole).toString() == "*") {
        canvas.fillRect(item, QColor(0xFF, 0xFF, 0xDD));
    }
    if (selected && ShowSelection) canvas.fillRect(item, GetButtonStateColor(csHot));
    if (HasCheckBox(index)) {
        const bool hot = (option.state & QStyle::State_MouseOver) || (selected && !ShowSelection);
        DrawCheckBox(canvas, CheckBoxRect(item),
                     index.data(Qt::CheckStateRole).toInt() == Qt::Checked, hot ? csHot : csNormal);
    }
    QRect room(QPoint(TextLeft(item, index) + Indent, item.top()),
               item.bottomRight() - QPoint(Margin, 0));
    DrawItemIcon(canvas, room, index.data(Qt::DecorationRole).value<QIcon>(),
                 option.decorationSize);
    canvas.setFont(option.font);
    canvas.setPen(
        option.palette.color(enabled ? QPalette::Active : QPalette::Disabled, QPalette::Text));
    canvas.drawText(room, Qt::AlignLeft | Qt::AlignVCenter | Qt::TextSingleLine,
                    option.fontMetrics.elidedText(TextOf(index), Qt::ElideRight, room.width()));
}

bool TZNItemDelegate::editorEvent(QEvent* e, QAbstractItemModel*,
                                  const QStyleOptionViewItem& option, const QModelIndex& index) {
    if (!OnCheck || !HasCheckBox(index) || !(index.flags() & Qt::ItemIsEnabled)) return false;
    const bool clicked = e->type() == QEvent::MouseButtonRelease &&
                         static_cast<QMouseEvent*>(e)->button() == Qt::LeftButton &&
                         (ChecksByText ? option.rect : CheckBoxRect(option.rect))
                             .contains(static_cast<QMouseEvent*>(e)->pos());
    const bool typed =
        e->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(e)->key() == Qt::Key_Space;
    if (!clicked && !typed) return false;
    Guarded([&] { OnCheck(index.row()); });
    return true;
}
