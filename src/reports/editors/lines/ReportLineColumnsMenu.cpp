/*
 * Fills a list with one checkable entry per column and reports ticks and moves through
 * OnShowColumn and OnMoveColumn, without changing the columns itself. Entries are in the order of
 * the columns, so an entry's row is also the column's index, and a move must change both in the
 * same way. A drag runs from the press, which notes the entry, through mouse moves, which show the
 * hint, to DropEntry(); the visible hint is the sign that a drag is under way.
 */
#include "reports/editors/lines/ReportLineColumnsMenu.h"

#include "framework/controls/AddControls.h"
#include "reports/editors/lines/ReportLineColumns.h"

namespace {
constexpr QPoint HintDistance{20, -5}; // from the mouse
constexpr int AroundList = 50;         // height of the group's header and all margins
constexpr int BesideTexts = 30;        // includes space for a scroll bar
} // namespace

TReportLineColumnsMenu::TReportLineColumnsMenu(QWidget* window) : TZNSubMenu(window) {
    gb_ReportLineColumns = AddGroup(AddColumn(), "gb_ReportLineColumns", "Spalten");
    gb_ReportLineColumns->SetUserCanFold(false);
    fld_ReportLineColumns =
        AddControl<TZNAdvancedListbox>(gb_ReportLineColumns, "fld_ReportLineColumns");
    fld_ReportLineColumns->OnItemCheckClick = [this](int index) {
        OnShowColumn(index, fld_ReportLineColumns->IsChecked(index));
    };
    // The viewport receives the list's mouse events, and their positions are the ones indexAt()
    // expects.
    fld_ReportLineColumns->viewport()->installEventFilter(this);

    ColDragHint = Named("ColDragHint", new TZNLabel(window));
    ColDragHint->setBackgroundRole(QPalette::ToolTipBase);
    ColDragHint->setMargin(2);
    ColDragHint->setAutoFillBackground(true);
    ColDragHint->setAttribute(Qt::WA_TransparentForMouseEvents);
    ColDragHint->hide();
}

void TReportLineColumnsMenu::Popup(const QString& caption, const TReportLineColumns& columns,
                                   QPoint place, int maxHeight) {
    gb_ReportLineColumns->SetCaption(caption);
    TZNAdvancedListbox& list = *fld_ReportLineColumns;
    list.clear();
    int width = QFontMetrics(gb_ReportLineColumns->HeaderFont()).horizontalAdvance(caption);
    for (int i = 0; i < columns.Count(); ++i) {
        list.AddCheckItem(columns[i].Feldname, columns[i].Label.ShowField);
        width = std::max(width, list.fontMetrics().horizontalAdvance(columns[i].Feldname));
    }
    const int line = list.sizeHintForRow(0);
    // Needs at least one column, since the lower limit of 1 must not exceed the upper one. With a
    // maxHeight of 450 and rows of 20 pixels, 20 rows fit, but 12 columns get only 12.
    const int lines = std::clamp((maxHeight - AroundList) / line, 1, columns.Count());
    list.setFixedSize(line + width + BesideTexts, lines * line + 2 * list.frameWidth());
    list.setCurrentRow(0);
    PopupFromPos(place);
    list.setFocus();
}

// --- Dragging. The list itself marks the entry under the mouse, and scrolls at its ends ---

bool TReportLineColumnsMenu::EventFilter(QObject*, QEvent* e) {
    const auto* mouse = dynamic_cast<const QMouseEvent*>(e);
    if (!mouse || !AllowMoving) return false;
    // Must come before the test of button(), which is Qt::NoButton for moves; the pressed buttons
    // are in buttons().
    if (e->type() == QEvent::MouseMove) {
        if (mouse->buttons() & Qt::LeftButton) MoveDragHint(*mouse);
    } else if (mouse->button() != Qt::LeftButton) {
        return false;
    } else if (e->type() == QEvent::MouseButtonRelease) {
        return DropEntry(*mouse);
    } else {
        ColDragStart = mouse->pos();
        ColDragStartIndex = fld_ReportLineColumns->indexAt(ColDragStart).row();
    }
    return false;
}

void TReportLineColumnsMenu::MoveDragHint(const QMouseEvent& e) {
    if (ColDragStartIndex < 0) return;
    const int distance = (e.pos() - ColDragStart).manhattanLength();
    // The distance only matters for starting. Once visible, the hint follows the mouse even back
    // to the start.
    if (ColDragHint->isHidden() && distance < QApplication::startDragDistance()) return;
    ColDragHint->setText(fld_ReportLineColumns->item(ColDragStartIndex)->text());
    ColDragHint->adjustSize();
    ColDragHint->move(fld_ReportLineColumns->viewport()->mapTo(window(), e.pos()) + HintDistance);
    ColDragHint->show();
    ColDragHint->raise();
}

// Returns false if the entry wasn't dragged to another position.
bool TReportLineColumnsMenu::DropEntry(const QMouseEvent& e) {
    const int from = std::exchange(ColDragStartIndex, -1);
    if (ColDragHint->isHidden()) return false;
    ColDragHint->hide();
    TZNAdvancedListbox& list = *fld_ReportLineColumns;
    // Releasing the mouse outside the list or below its last entry cancels the move.
    const int to = list.viewport()->rect().contains(e.pos()) ? list.indexAt(e.pos()).row() : -1;
    if (to < 0 || to == from) return false;
    // The entry is taken out before it is inserted, so `to` is the final index, just as in
    // TReportLineColumns::MoveColumn().
    list.insertItem(to, list.takeItem(from));
    list.setCurrentRow(to);
    OnMoveColumn(from, to);
    return true;
}

void TReportLineColumnsMenu::HideEvent(QHideEvent* e) {
    TZNSubMenu::HideEvent(e);
    // If the menu closes during a drag, the drag ends without a move.
    ColDragStartIndex = -1;
    ColDragHint->hide();
}
