// What mouse and keys do in the rows of a grid.
#include "framework/config/FormPlacement.h"
#include "framework/controls/EnterKey.h"
#include "framework/controls/edits/InputControl.h"
#include "framework/grid/GridEditing.h"
#include "framework/grid/GridFilterPopup.h"
#include "framework/grid/GridRecords.h"
#include "framework/grid/GridRows.h"
#include "framework/grid/GridTable.h"
#include "framework/tabledb/DBErrors.h"
#include "platform/system/System.h"

namespace {

constexpr int SearchPause = 1500; // milliseconds after which typing begins a new search

bool IsModifier(const QKeyEvent& e) {
    return (e.key() >= Qt::Key_Shift && e.key() <= Qt::Key_ScrollLock) || e.key() == Qt::Key_AltGr;
}

} // namespace

// --- The focus ---

// False when the dataset has refused; everything is as it was then.
bool TGridTable::Focus(int row, TZNGridColumn* column) {
    moved_ = false;
    if (!column) column = view_.FocusedColumn(); // beside the last one
    selection_->setCurrentIndex(model_.index(row, column ? column->Index() : 0), {});
    return moved_;
}

// The same with the mouse. People are told when the row isn't what they have clicked on, and choose
// again: until then typing does nothing.
bool TGridTable::ClickRow(int row, TZNGridColumn* column) {
    Hold.End();
    view_.Enter();
    if (!Focus(row, column)) return false;
    if (view_.IsReplaced()) TellChanged(&view_, view_.RecordText(view_.FocusedRecord()));
    return true;
}

void TGridTable::TakeFocusBack() {
    const QScopedValueRollback closing(closingEditor_, true);
    setFocus();
}

void TGridTable::FocusInEvent(QFocusEvent* e) {
    TGuardedArea::FocusInEvent(e);
    Redraw();
    const bool isTab = e->reason() == Qt::TabFocusReason || e->reason() == Qt::BacktabFocusReason;
    if (isTab) view_.Enter();
    // A click opens the editor where it has gone.
    const bool isClick = e->reason() == Qt::MouseFocusReason;
    if (view_.Options.AlwaysShowEditor && !closingEditor_ && !isClick) view_.ShowEditor();
}

void TGridTable::FocusOutEvent(QFocusEvent* e) {
    TGuardedArea::FocusOutEvent(e);
    searched_.clear();
    Redraw();
}

void TGridTable::SetAnchor(TGridRecord record) {
    anchor_ = record;
    anchorBookmark_ = view_.records_->Bookmark(static_cast<int>(record));
}

int TGridTable::AnchorRow() const {
    return view_.rows_->RowOf(anchorBookmark_.isEmpty() ? static_cast<int>(anchor_)
                                                        : view_.records_->Find(anchorBookmark_));
}

// Rows are selected by the modifiers of the key or click: none selects this row alone, Shift all
// rows from the last one on, Ctrl takes the row into the selection or out of it.
void TGridTable::Select(int row, Qt::KeyboardModifiers pressed, TSelectBy by) {
    const TGridRecord record = view_.RecordAt(row);
    if (!view_.Options.MultiSelect || record == TGridRecord::None) return;
    const Qt::KeyboardModifiers modifiers = view_.SelectionModifiers(pressed);
    const int anchor = AnchorRow();
    if ((modifiers & Qt::ShiftModifier) && anchor >= 0) {
        if (!(modifiers & Qt::ControlModifier)) view_.records_->ClearSelection();
        for (int i = std::min(anchor, row); i <= std::max(anchor, row); ++i) {
            const auto number = static_cast<int>(view_.RecordAt(i));
            if (number >= 0) view_.records_->SetSelected(number, true);
        }
    } else {
        const auto number = static_cast<int>(record);
        const bool isToggled = modifiers & Qt::ControlModifier;
        if (isToggled && by == sbMove) return;
        const bool select = !isToggled || !view_.IsSelected(record);
        if (!isToggled) view_.records_->ClearSelection();
        view_.records_->SetSelected(number, select);
        SetAnchor(record);
    }
    Redraw();
    view_.OnSelectionChanged();
}

// --- Mouse ---

void TGridTable::MousePressEvent(QMouseEvent* e) {
    const QPoint place = viewport()->mapTo(this, e->position().toPoint());
    pressed_ = HitTest(place);
    const TGridHit hit = pressed_;
    bool handled = false;
    view_.OnMouse(e, hit, handled);
    if (handled) return;
    if (hit.Part == TGridHit::GroupRow) {
        const bool onArrow =
            e->position().x() < GridLook::GroupIndent * (view_.rows_->GroupLevel(hit.Row) + 1);
        if (onArrow) {
            view_.SetExpanded(hit.Row, !view_.IsExpanded(hit.Row));
        } else {
            Focus(hit.Row, view_.FocusedColumn());
        }
    } else if (hit.Part == TGridHit::Cell) {
        PressCell(hit, e);
    } else if (view_.Options.AlwaysShowEditor) {
        view_.ShowEditor();
    }
}

void TGridTable::PressCell(const TGridHit& hit, QMouseEvent* e) {
    if (!ClickRow(hit.Row, hit.Column) || e->button() != Qt::LeftButton) return;
    // After a post the rows may have changed places.
    if (view_.SelectsAt(hit)) Select(view_.FocusedRow(), e->modifiers(), sbToggle);
    if (!hit.Column || view_.FocusedColumn() != hit.Column) return;
    const QPoint place = e->position().toPoint();
    if (!view_.editing_->Toggle(&place)) view_.ShowEditor();
}

void TGridTable::MouseReleaseEvent(QMouseEvent* e) {
    const TGridHit hit = HitTest(viewport()->mapTo(this, e->position().toPoint()));
    bool handled = false;
    view_.OnMouse(e, hit, handled);
    const bool isClick = hit.Part == TGridHit::Cell && e->button() == Qt::LeftButton &&
                         hit.Row == pressed_.Row && hit.Column == pressed_.Column;
    if (!handled && isClick) view_.OnCellClick(hit);
}

void TGridTable::MouseDoubleClickEvent(QMouseEvent* e) {
    const TGridHit hit = HitTest(viewport()->mapTo(this, e->position().toPoint()));
    bool handled = false;
    view_.OnMouse(e, hit, handled);
    if (handled) return;
    if (hit.Part == TGridHit::GroupRow) {
        view_.SetExpanded(hit.Row, !view_.IsExpanded(hit.Row));
    } else if (hit.Part == TGridHit::Cell && e->button() == Qt::LeftButton) {
        view_.OnCellDblClick(hit);
    }
}

void TGridTable::MouseMoveEvent(QMouseEvent* e) {
    const TGridHit hit = HitTest(viewport()->mapTo(this, e->position().toPoint()));
    SetHot(hit);
    bool handled = false;
    view_.OnMouse(e, hit, handled);
}

void TGridTable::SetHot(const TGridHit& hit) {
    if (hit.Row == hot_.Row && hit.Column == hot_.Column) return;
    const TGridHit before = std::exchange(hot_, hit);
    for (const TGridHit& cell : {before, hit}) {
        if (cell.Column && cell.Row >= 0) viewport()->update(CellRect(cell.Row, *cell.Column));
    }
}

bool TGridTable::ViewportEvent(QEvent* e) {
    if (e->type() == QEvent::Leave) {
        SetHot({});
        view_.OnMouseLeave();
    }
    if (e->type() != QEvent::Resize) return TGuardedArea::ViewportEvent(e);

    // The focused row stays in sight when the room for the rows shrinks, as when a panel opens
    // below.
    const int former = static_cast<QResizeEvent*>(e)->oldSize().height() / RowHeight();
    const int above = view_.FocusedRow() - TopRow();
    const bool wasSeen = above >= 0 && above < std::max(1, former);
    const bool handled = TGuardedArea::ViewportEvent(e);
    if (wasSeen) ShowRow(view_.FocusedRow());
    return handled;
}

// --- Headers ---

// A click sorts by this column alone; with Shift the others stay, with Ctrl it sorts no more.
void TGridTable::HeaderClicked(TZNGridColumn& column) {
    const Qt::KeyboardModifiers modifiers = QGuiApplication::keyboardModifiers();
    bool handled = false;
    view_.LeaveRecord();
    view_.OnHeaderClick(column, modifiers, handled);
    if (handled || !view_.Options.ColumnSorting || !column.Sorting) return;
    const TGridSortOrder order = modifiers & Qt::ControlModifier     ? soNone
                                 : column.SortOrder() == soAscending ? soDescending
                                                                     : soAscending;
    const TGridUpdate update(view_);
    if (!(modifiers & (Qt::ShiftModifier | Qt::ControlModifier))) view_.ClearSorting();
    column.SetSortOrder(order);
}

void TGridTable::OpenFilter(TZNGridColumn& column) {
    view_.LeaveRecord();
    filterPopup_ = new TGridFilterPopup(view_, column, view_.rows_->Texts(column));
    const QRect head = header_->HeadRect(column);
    filterPopup_->move(header_->mapToGlobal(head.bottomLeft()));
    filterPopup_->show();
    FitOntoScreen(filterPopup_);
    view_.OnFilterPopup(column);
}

bool TGridTable::SelectFilterEntry(const QString& text) {
    return filterPopup_ && filterPopup_->isVisible() && filterPopup_->ChooseOnly(text);
}

// --- Keys ---

bool TGridTable::Event(QEvent* e) {
    if (e->type() == QEvent::KeyPress) {
        // Qt would leave the grid with Tab before anybody sees the key.
        auto* key = static_cast<QKeyEvent*>(e);
        const bool isTab = key->key() == Qt::Key_Tab || key->key() == Qt::Key_Backtab;
        if (isTab && Key(key, false)) return true;
    }
    return TGuardedArea::Event(e);
}

bool TGridTable::EventFilter(QObject* watched, QEvent* e) {
    const bool isEditor = view_.Editor() && watched != viewport();
    if (isEditor && e->type() == QEvent::MouseButtonPress) Hold.End();
    if (isEditor && e->type() == QEvent::InputMethod &&
        Hold.Refuses(*static_cast<QInputMethodEvent*>(e))) {
        return true;
    }
    if (isEditor && e->type() == QEvent::KeyPress) {
        return !passingKey_ && Key(static_cast<QKeyEvent*>(e), true);
    }
    if (isEditor && e->type() == QEvent::KeyRelease) {
        bool handled = false;
        view_.OnKeyUp(static_cast<QKeyEvent*>(e), handled);
        return handled;
    }
    return TGuardedArea::EventFilter(watched, e);
}

// While an editor is open, keys only come here that it didn't want.
void TGridTable::KeyPressEvent(QKeyEvent* e) {
    if (view_.Editor() || !Key(e, false)) e->ignore();
}

void TGridTable::KeyReleaseEvent(QKeyEvent* e) {
    bool handled = false;
    if (!view_.Editor()) view_.OnKeyUp(e, handled);
    if (!handled) e->ignore();
}

// False: the key is none of the grid's.
bool TGridTable::Key(QKeyEvent* e, bool inEditor) {
    if (GoesOn(*e) && Hold.Refuses(*e)) return true; // before the window saves
    bool handled = false;
    view_.OnKeyDown(e, handled);
    const bool searches = !view_.editing_->IsEditable() && !view_.IsEditing();
    if (handled || (!searches && Hold.Refuses(*e))) return true;
    if (inEditor) {
        ShowRow(view_.FocusedRow()); // the wheel may have scrolled the editor out of sight
        if (!view_.Editor() || view_.Editor()->WantsKey(*e)) return false;
    }
    moved_ = false;
    if (!IsTyping(*e) && !IsModifier(*e)) searched_.clear();
    if (GroupKey(*e) || MoveKey(*e)) {
        if (!moved_) view_.Enter(); // another row tells by itself whether it is what it was
        return true;
    }
    return EditKey(*e, inEditor) || RecordKey(*e) || (!inEditor && TypeKey(e));
}

bool TGridTable::GroupKey(const QKeyEvent& e) {
    const int row = view_.FocusedRow();
    if (!view_.IsGroupRow(row)) return false;
    switch (e.key()) {
    case Qt::Key_Plus:
    case Qt::Key_Right:
        view_.SetExpanded(row, true);
        return true;
    case Qt::Key_Minus:
    case Qt::Key_Left:
        view_.SetExpanded(row, false);
        return true;
    default:
        return false;
    }
}

bool TGridTable::MoveKey(const QKeyEvent& e) {
    const int count = view_.RowCount();
    const int row = view_.FocusedRow();
    const bool isCtrl = e.modifiers() & Qt::ControlModifier;
    const bool byCell = view_.Options.CellSelect;
    int wanted = row;
    switch (e.key()) {
    case Qt::Key_Up:
        wanted = row - 1;
        break;
    case Qt::Key_Down:
        GoDown(e.modifiers());
        return true;
    case Qt::Key_PageUp:
        wanted = row - FullRows();
        break;
    case Qt::Key_PageDown:
        wanted = row + FullRows();
        break;
    case Qt::Key_Home:
        if (byCell && !isCtrl) return MoveColumn(-view_.ColumnCount());
        wanted = 0;
        break;
    case Qt::Key_End:
        if (byCell && !isCtrl) return MoveColumn(view_.ColumnCount());
        wanted = count - 1;
        break;
    case Qt::Key_Left:
        return MoveColumn(-1);
    case Qt::Key_Right:
        return MoveColumn(1);
    case Qt::Key_Tab:
    case Qt::Key_Backtab:
        Tab(e.key() == Qt::Key_Tab && !(e.modifiers() & Qt::ShiftModifier));
        return true;
    default:
        return false;
    }
    GoToRow(std::clamp(wanted, 0, std::max(0, count - 1)), e.modifiers());
    return true;
}

void TGridTable::GoToRow(int row, Qt::KeyboardModifiers pressed) {
    if (row != view_.FocusedRow() && Focus(row, view_.FocusedColumn())) {
        Select(view_.FocusedRow(), pressed, sbMove);
    }
}

void TGridTable::GoDown(Qt::KeyboardModifiers pressed) {
    const int below = view_.FocusedRow() + 1;
    if (below < view_.RowCount()) return GoToRow(below, pressed);
    Hold.StayedAtEnd();
    if (!view_.Options.Appending || !view_.DataSet()) return;
    view_.LeaveRecord();
    view_.DataSet()->Append();
}

// From the end of the row to the next control of the window. A record that isn't saved yet keeps
// the keyboard: there it goes round.
void TGridTable::Tab(bool forward) {
    if (view_.Options.CellSelect) {
        if (MoveColumn(forward ? 1 : -1)) return;
        if (view_.IsEditing()) {
            MoveColumn(forward ? -view_.ColumnCount() : view_.ColumnCount());
            return;
        }
    }
    QWidget* const next = NextTabStop(forward);
    if (next && view_.CloseEditor()) {
        next->setFocus(forward ? Qt::TabFocusReason : Qt::BacktabFocusReason);
    }
}

// Qt's own search ends at the view and the grid, which hand the focus back to the rows.
QWidget* TGridTable::NextTabStop(bool forward) const {
    const auto step = forward ? &QWidget::nextInFocusChain : &QWidget::previousInFocusChain;
    for (QWidget* next = (this->*step)(); next != this; next = (next->*step)()) {
        const QWidget* taker = next;
        while (taker->focusProxy()) taker = taker->focusProxy();
        const bool isStop = next->isVisible() && next->isEnabled() &&
                            (next->focusPolicy() & Qt::TabFocus) && next->window() == window();
        if (isStop && !IsInside(taker)) return next;
    }
    return nullptr;
}

// To a cell so many places further that can have the focus. False at the end of the row.
bool TGridTable::MoveColumn(int distance) {
    if (!view_.Options.CellSelect) {
        QScrollBar* bar = horizontalScrollBar();
        const int before = bar->value();
        bar->setValue(before + distance * bar->singleStep());
        return bar->value() != before;
    }
    std::vector<TZNGridColumn*> columns = view_.VisibleColumns();
    const auto record = static_cast<int>(view_.FocusedRecord());
    std::erase_if(columns,
                  [&](const TZNGridColumn* column) { return !view_.CanFocus(record, column); });
    const auto here = std::find(columns.begin(), columns.end(), view_.FocusedColumn());
    if (here == columns.end()) return false;
    const auto from = static_cast<int>(here - columns.begin());
    const int to = std::clamp(from + distance, 0, static_cast<int>(columns.size()) - 1);
    if (to == from) return false;
    view_.FocusColumn(columns[static_cast<std::size_t>(to)]);
    return true;
}

bool TGridTable::EditKey(const QKeyEvent& e, bool inEditor) {
    switch (e.key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (!inEditor) return view_.ShowEditor();
        view_.CloseEditor();
        return true;
    case Qt::Key_F2:
        Hold.End();
        view_.Enter();
        return view_.ShowEditor();
    case Qt::Key_Escape: {
        const bool isTyped = inEditor && view_.editing_->IsTyped();
        const bool isEditing = view_.IsEditing() && !isTyped;
        if (isEditing) view_.DataSet()->Cancel();
        if (inEditor) view_.CancelEditor(); // what is typed next replaces it all
        return isEditing || inEditor;
    }
    default:
        return false;
    }
}

bool TGridTable::RecordKey(const QKeyEvent& e) {
    const bool isCtrl = e.modifiers() == Qt::ControlModifier;
    if (e.key() == Qt::Key_Insert && !e.modifiers() && view_.Options.Inserting && view_.DataSet()) {
        view_.LeaveRecord();
        view_.DataSet()->Insert();
        return true;
    }
    if (e.key() == Qt::Key_Delete && isCtrl && view_.Options.Deleting) {
        view_.DeleteFocusedRecord();
        return true;
    }
    if (view_.Editor()) return false;
    if (e.key() == Qt::Key_A && isCtrl && view_.Options.MultiSelect) {
        view_.SelectAll();
        return true;
    }
    if (e.key() == Qt::Key_C && isCtrl) {
        CopyRows();
        return true;
    }
    return false;
}

// A character opens the editor and is the first one in it; where nothing can be typed it searches.
// Keys that clear a cell or paste into it open the editor too.
bool TGridTable::TypeKey(QKeyEvent* e) {
    if (!IsTyping(*e)) return false;
    const auto typed = TypedChar(*e);
    // A search would go from the heading into a cell, and take the next letters as its new text.
    if (typed && view_.IsGroupRow(view_.FocusedRow()) && CanType()) {
        SystemBeep();
        return true;
    }
    if (typed == ' ') {
        if (view_.editing_->Toggle(nullptr)) return true;
        if (view_.Options.MultiSelect) {
            Select(view_.FocusedRow(), e->modifiers(), sbToggle);
            return true;
        }
    }
    bool isOpen = view_.ShowEditor();
    // A new record begins in its first cell, which may be a number that isn't typed.
    const bool isNew =
        view_.focusedRecord_ >= 0 && view_.focusedRecord_ == view_.records_->NewRecord();
    while (typed && isNew && !isOpen && MoveColumn(1)) isOpen = view_.ShowEditor();
    if (isOpen) {
        const QScopedValueRollback passing(passingKey_, true);
        // None while another window is active.
        if (QWidget* const editor = QApplication::focusWidget()) {
            QCoreApplication::sendEvent(editor, e);
        }
        return true;
    }
    return typed && view_.Options.IncSearch && SearchTyped(*typed);
}

// In some cell.
bool TGridTable::CanType() const {
    return view_.Options.Editing &&
           std::ranges::any_of(view_.VisibleColumns(), &TZNGridColumn::Editing);
}

bool TGridTable::SearchTyped(const QString& text) {
    const std::vector<TZNGridColumn*> sorted = view_.SortedColumns();
    const TZNGridColumn* column = sorted.empty() ? view_.FocusedColumn() : sorted.front();
    if (!column) return false;
    if (!searchTime_.isValid() || searchTime_.hasExpired(SearchPause)) searched_.clear();
    if (searched_.isEmpty() && text == " ") return false; // no text begins so
    searched_ += text;
    const bool isFound = view_.LocateText(*column, searched_, true);
    searchTime_.start(); // however long it has taken to show that row
    if (!isFound) SystemBeep();
    view_.OnSearched(isFound);
    return true;
}

// The selected rows, one a line, without the captions.
void TGridTable::CopyRows() const {
    QStringList lines;
    for (const TGridRecord record : view_.SelectedRecords()) {
        QStringList texts;
        for (const TZNGridColumn* column : view_.VisibleColumns()) {
            texts += view_.DisplayText(record, *column);
        }
        lines += texts.join('\t');
    }
    if (!lines.isEmpty()) QGuiApplication::clipboard()->setText(lines.join('\n'));
}
