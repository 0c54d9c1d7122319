#include "framework/grid/GridDropDown.h"

#include "framework/controls/edits/InputControl.h"

namespace {
constexpr int FrameWidth = 1; // of the grid
constexpr int MaxRows = 12;
constexpr int EmptyHeight = 60; // for the text that is shown if there are no rows
constexpr int HeaderHeight = 22;
} // namespace

TGridDropDown* TGridDropDown::EnsureFor(TZNGridView& list) {
    auto* dropDown = dynamic_cast<TGridDropDown*>(list.Grid().parentWidget());
    return dropDown ? dropDown : new TGridDropDown(list);
}

TGridDropDown::TGridDropDown(TZNGridView& list)
    : TGuarded(list.Grid().parentWidget(), Qt::Popup), list_(list) {
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    // Allows the popup to be lower than the grid's minimum height.
    layout->setSizeConstraint(QLayout::SetNoConstraint);
    layout->addWidget(&list.Grid());
    list.Options.Editing = list.Options.MultiSelect = list.Options.CellSelect = false;
    list.Options.Indicator = list.Options.ColumnFiltering = false;
    list.ApplyOptions();
    list.OnKeyDown = [this](QKeyEvent* e, bool& handled) { KeyDown(e, handled); };
    list.OnCellClick = [this](const TGridHit& hit) { Choose(hit.Record); };
}

QSize TGridDropDown::BestSize(const QWidget* cell) const {
    const int rows = std::min(list_.RowCount(), MaxRows);
    int width = list_.RowCount() > rows ? style()->pixelMetric(QStyle::PM_ScrollBarExtent) : 0;
    for (const TZNGridColumn* column : list_.VisibleColumns()) width += column->Width();
    const int header = list_.Options.Header ? HeaderHeight : 0;
    const int height = rows > 0 ? rows * list_.RowHeight() : EmptyHeight;
    return QSize(std::max(width, cell->width()), header + height) +
           QSize(2 * FrameWidth, 2 * FrameWidth);
}

void TGridDropDown::Open(QWidget* cell, TGridRecord focused) {
    cell_ = cell;
    if (!parentWidget()) setParent(cell->window(), Qt::Popup);
    resize(BestSize(cell));
    const QRect screen = cell->screen()->availableGeometry();
    QPoint place = cell->mapToGlobal(QPoint(0, cell->height()));
    if (place.y() + height() > screen.bottom()) place.ry() -= cell->height() + height();
    place.rx() = std::max(screen.left(), std::min(place.x(), screen.right() - width()));
    move(place);
    show();
    if (focused != TGridRecord::None) list_.FocusRecord(focused);
    list_.setFocus();
}

void TGridDropDown::KeyDown(QKeyEvent* e, bool& handled) {
    handled = true;
    switch (e->key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
        return Choose(list_.FocusedRecord());
    case Qt::Key_Tab: {
        // Chooses the focused record and moves on to the next cell.
        const QPointer<QWidget> cell = cell_;
        Choose(list_.FocusedRecord());
        if (!cell) return;
        QKeyEvent tab(QEvent::KeyPress, Qt::Key_Tab, e->modifiers());
        QApplication::sendEvent(cell, &tab);
        return;
    }
    case Qt::Key_Escape:
    case Qt::Key_F4:
        close();
        return;
    default:
        // Passes characters on to the cell's editor, which then focuses the matching record.
        handled = cell_ && TypedChar(*e);
        if (handled) QApplication::sendEvent(cell_, e);
    }
}

void TGridDropDown::Choose(TGridRecord record) {
    close();
    if (cell_ && record != TGridRecord::None) OnChoose(record);
}

// Qt repeats a click outside the popup on the control below. Prevents this for the cell, whose
// button would open the popup again.
void TGridDropDown::MousePressEvent(QMouseEvent* e) {
    const QPoint place = e->globalPosition().toPoint();
    const bool isCell = cell_ && cell_->rect().contains(cell_->mapFromGlobal(place));
    setAttribute(Qt::WA_NoMouseReplay, isCell);
    TGuarded::MousePressEvent(e);
}
