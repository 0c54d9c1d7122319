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

// Returns false and changes nothing if the dataset refuses to leave its record.
bool TGridTable::TryFocusCell(int row, TZNGridColumn* column) {
    hasFocusMoved_ = false;
    if (!column) column = view_.FocusedColumn(); // the click was beside the last column
    selection_->setCurrentIndex(model_.index(row, column ? column->Index() : 0), {});
    return hasFocusMoved_;
}

bool TGridTable::TryFocusClickedCell(int row, TZNGridColumn* column) {
    TypingHold.End();
    view_.MarkFocusedRecordAsSeen();
    return TryFocusCell(row, column);
}

// If another PC has changed or deleted the clicked record, shows a message, and ignores typing
// until the user chooses a row again.
void TGridTable::AbortIfClickedRecordChanged() {
    if (view_.IsFocusedRecordUnseen())
        ShowRecordChangedAbort(&view_, view_.ShortRecordText(view_.FocusedRecord()));
}

void TGridTable::ReclaimFocusFromEditor() {
    const QScopedValueRollback closing(closingEditor_, true);
    setFocus();
}

void TGridTable::FocusInEvent(QFocusEvent* e) {
    TGuardedArea::FocusInEvent(e);
    Redraw();
    const bool isTab = e->reason() == Qt::TabFocusReason || e->reason() == Qt::BacktabFocusReason;
    if (isTab) view_.MarkFocusedRecordAsSeen();
    // After a click, MousePressEvent() opens the editor.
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

// Without a modifier, selects only this row. Shift selects all rows from the anchor to this one.
// Ctrl selects or unselects this row, but only after a click or the space bar.
void TGridTable::SelectByModifiers(int row, Qt::KeyboardModifiers pressed, TSelectBy by) {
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
            e->position().x() < GridLook::GroupIndent * (view_.rows_->GroupRowLevel(hit.Row) + 1);
        if (onArrow) {
            view_.SetExpanded(hit.Row, !view_.IsExpanded(hit.Row));
        } else {
            TryFocusCell(hit.Row, view_.FocusedColumn());
        }
    } else if (hit.Part == TGridHit::Cell) {
        HandleCellPress(hit, e);
    } else if (view_.Options.AlwaysShowEditor) {
        view_.ShowEditor();
    }
}

void TGridTable::HandleCellPress(const TGridHit& hit, QMouseEvent* e) {
    const QPoint placeInRow = e->position().toPoint() - RowRect(hit.Row).topLeft();
    if (!TryFocusClickedCell(hit.Row, hit.Column)) return;
    AbortIfClickedRecordChanged();
    if (e->button() != Qt::LeftButton) return;
    // Uses the focused row, because the click may have saved a record and moved the rows.
    if (view_.SelectsAt(hit)) SelectByModifiers(view_.FocusedRow(), e->modifiers(), sbToggle);
    if (!hit.Column || view_.FocusedColumn() != hit.Column) return;
    const QPoint place = placeInRow + RowRect(view_.FocusedRow()).topLeft();
    if (!view_.editing_->HandleClickOrSpace(&place)) view_.ShowEditor();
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
    SetHoveredCell(hit);
    bool handled = false;
    view_.OnMouse(e, hit, handled);
}

void TGridTable::SetHoveredCell(const TGridHit& hit) {
    if (hit.Row == hoveredCell_.Row && hit.Column == hoveredCell_.Column) return;
    const TGridHit before = std::exchange(hoveredCell_, hit);
    for (const TGridHit& cell : {before, hit}) {
        if (cell.Column && cell.Row >= 0) viewport()->update(CellRect(cell.Row, *cell.Column));
    }
}

bool TGridTable::ViewportEvent(QEvent* e) {
    if (e->type() == QEvent::Leave) {
        SetHoveredCell({});
        view_.OnMouseLeave();
    }
    if (e->type() != QEvent::Resize) return TGuardedArea::ViewportEvent(e);

    // Keeps the focused row visible if the rows get less room, as when a panel opens below.
    const int former = static_cast<QResizeEvent*>(e)->oldSize().height() / RowHeight();
    const int above = view_.FocusedRow() - TopRow();
    const bool wasSeen = above >= 0 && above < std::max(1, former);
    const bool handled = TGuardedArea::ViewportEvent(e);
    if (wasSeen) ScrollToRow(view_.FocusedRow());
    return handled;
}

// --- Headers ---

// A click sorts by this column alone. With Shift, the other sorted columns stay sorted. With Ctrl,
// this column is no longer sorted.
void TGridTable::HandleHeaderClick(TZNGridColumn& column) {
    const Qt::KeyboardModifiers modifiers = QGuiApplication::keyboardModifiers();
    bool handled = false;
    view_.CommitRecordOrAbort();
    view_.OnHeaderClick(column, modifiers, handled);
    if (handled || !view_.Options.ColumnSorting || !column.Sorting) return;
    const TGridSortOrder order = modifiers & Qt::ControlModifier     ? soNone
                                 : column.SortOrder() == soAscending ? soDescending
                                                                     : soAscending;
    const TGridUpdate update(view_);
    if (!(modifiers & (Qt::ShiftModifier | Qt::ControlModifier))) view_.ClearSorting();
    column.SetSortOrder(order);
}

void TGridTable::CommitAndOpenFilterPopup(TZNGridColumn& column) {
    view_.CommitRecordOrAbort();
    filterPopup_ = new TGridFilterPopup(view_, column, view_.rows_->DistinctTexts(column));
    const QRect head = header_->HeadRect(column);
    filterPopup_->move(header_->mapToGlobal(head.bottomLeft()));
    filterPopup_->show();
    FitOntoScreen(filterPopup_);
    view_.OnFilterPopup(column);
}

bool TGridTable::SelectOnlyInOpenFilter(const QString& text) {
    return filterPopup_ && filterPopup_->isVisible() && filterPopup_->ChooseOnly(text);
}

// --- Keys ---

bool TGridTable::Event(QEvent* e) {
    if (e->type() == QEvent::KeyPress) {
        // Handles Tab here, because Qt would move the focus out of the grid before KeyPressEvent().
        auto* key = static_cast<QKeyEvent*>(e);
        const bool isTab = key->key() == Qt::Key_Tab || key->key() == Qt::Key_Backtab;
        if (isTab && HandleKey(key, false)) return true;
    }
    return TGuardedArea::Event(e);
}

bool TGridTable::EventFilter(QObject* watched, QEvent* e) {
    const bool isEditor = view_.Editor() && watched != viewport();
    if (isEditor && e->type() == QEvent::MouseButtonPress) TypingHold.End();
    if (isEditor && e->type() == QEvent::InputMethod &&
        TypingHold.TrackAndRejectIfBlocked(*static_cast<QInputMethodEvent*>(e))) {
        return true;
    }
    if (isEditor && e->type() == QEvent::KeyPress) {
        return !passingKey_ && HandleKey(static_cast<QKeyEvent*>(e), true);
    }
    if (isEditor && e->type() == QEvent::KeyRelease) {
        bool handled = false;
        view_.OnKeyUp(static_cast<QKeyEvent*>(e), handled);
        return handled;
    }
    return TGuardedArea::EventFilter(watched, e);
}

// While an editor is open, only keys that the editor has ignored arrive here.
void TGridTable::KeyPressEvent(QKeyEvent* e) {
    if (view_.Editor() || !HandleKey(e, false)) e->ignore();
}

void TGridTable::KeyReleaseEvent(QKeyEvent* e) {
    bool handled = false;
    if (!view_.Editor()) view_.OnKeyUp(e, handled);
    if (!handled) e->ignore();
}

bool TGridTable::HandleKey(QKeyEvent* e, bool inEditor) {
    // While typing is held back (TypingHold), rejects the key before OnKeyDown is called, since the
    // handler may save the record.
    if (IsAdvanceKey(*e) && TypingHold.TrackAndRejectIfBlocked(*e)) return true;
    bool handled = false;
    view_.OnKeyDown(e, handled);
    const bool searches = !view_.editing_->IsEditable() && !view_.IsEditingRecord();
    if (handled || (!searches && TypingHold.TrackAndRejectIfBlocked(*e))) return true;
    if (inEditor) {
        ScrollToRow(view_.FocusedRow()); // the wheel may have scrolled the editor out of sight
        if (!view_.Editor() || view_.Editor()->WantsKey(*e)) return false;
    }
    hasFocusMoved_ = false;
    if (!IsCellInputKey(*e) && !IsModifier(*e)) searched_.clear();
    if (HandleGroupKey(*e) || HandleMoveKey(*e)) {
        // MoveFocusTo() has already marked a newly focused record as seen or unseen.
        if (!hasFocusMoved_) view_.MarkFocusedRecordAsSeen();
        return true;
    }
    return HandleEditKey(*e, inEditor) || HandleRecordKey(*e) || (!inEditor && HandleTypingKey(e));
}

bool TGridTable::HandleGroupKey(const QKeyEvent& e) {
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

bool TGridTable::HandleMoveKey(const QKeyEvent& e) {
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
        MoveDownOrAppend(e.modifiers());
        return true;
    case Qt::Key_PageUp:
        wanted = row - FittingRowCount();
        break;
    case Qt::Key_PageDown:
        wanted = row + FittingRowCount();
        break;
    case Qt::Key_Home:
        if (byCell && !isCtrl) return MoveOrScrollByColumns(-view_.ColumnCount());
        wanted = 0;
        break;
    case Qt::Key_End:
        if (byCell && !isCtrl) return MoveOrScrollByColumns(view_.ColumnCount());
        wanted = count - 1;
        break;
    case Qt::Key_Left:
        return MoveOrScrollByColumns(-1);
    case Qt::Key_Right:
        return MoveOrScrollByColumns(1);
    case Qt::Key_Tab:
    case Qt::Key_Backtab:
        MoveByTab(e.key() == Qt::Key_Tab && !(e.modifiers() & Qt::ShiftModifier));
        return true;
    default:
        return false;
    }
    FocusAndSelectRow(std::clamp(wanted, 0, std::max(0, count - 1)), e.modifiers());
    return true;
}

void TGridTable::FocusAndSelectRow(int row, Qt::KeyboardModifiers pressed) {
    if (row != view_.FocusedRow() && TryFocusCell(row, view_.FocusedColumn())) {
        SelectByModifiers(view_.FocusedRow(), pressed, sbMove);
    }
}

void TGridTable::MoveDownOrAppend(Qt::KeyboardModifiers pressed) {
    const int below = view_.FocusedRow() + 1;
    if (below < view_.RowCount()) return FocusAndSelectRow(below, pressed);
    TypingHold.BeginIfTypedInRow();
    if (!view_.Options.Appending || !view_.DataSet()) return;
    view_.CommitRecordOrAbort();
    view_.DataSet()->Append();
}

// Moves the focus to the next cell, and from the end of the row to the next control of the window.
// While the record has unsaved changes, stays in the row.
void TGridTable::MoveByTab(bool forward) {
    if (view_.Options.CellSelect) {
        if (MoveOrScrollByColumns(forward ? 1 : -1)) return;
        if (view_.IsEditingRecord()) {
            MoveOrScrollByColumns(forward ? -view_.ColumnCount() : view_.ColumnCount());
            return;
        }
    }
    QWidget* const next = NextTabStop(forward);
    if (next && view_.CommitAndCloseEditor()) {
        next->setFocus(forward ? Qt::TabFocusReason : Qt::BacktabFocusReason);
    }
}

// Finds the next control outside the grid. QWidget::focusNextPrevChild() would find the view and
// the grid, which pass the focus back to the rows.
QWidget* TGridTable::NextTabStop(bool forward) const {
    const auto step = forward ? &QWidget::nextInFocusChain : &QWidget::previousInFocusChain;
    for (QWidget* next = (this->*step)(); next != this; next = (next->*step)()) {
        const QWidget* taker = next;
        while (taker->focusProxy()) taker = taker->focusProxy();
        const bool isStop = next->isVisible() && next->isEnabled() &&
                            (next->focusPolicy() & Qt::TabFocus) && next->window() == window();
        if (isStop && !ContainsControl(taker)) return next;
    }
    return nullptr;
}

// Moves the focus by `distance` cells. If the grid focuses whole rows, scrolls instead. Returns
// false at the end of the row.
bool TGridTable::MoveOrScrollByColumns(int distance) {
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
    const auto focused = std::find(columns.begin(), columns.end(), view_.FocusedColumn());
    if (focused == columns.end()) return false;
    const auto from = static_cast<int>(focused - columns.begin());
    const int to = std::clamp(from + distance, 0, static_cast<int>(columns.size()) - 1);
    if (to == from) return false;
    view_.FocusColumn(columns[static_cast<std::size_t>(to)]);
    return true;
}

bool TGridTable::HandleEditKey(const QKeyEvent& e, bool inEditor) {
    switch (e.key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (!inEditor) return view_.ShowEditor();
        view_.CommitAndCloseEditor();
        return true;
    case Qt::Key_F2:
        TypingHold.End();
        view_.MarkFocusedRecordAsSeen();
        return view_.ShowEditor();
    case Qt::Key_Escape: {
        const bool isTyped = inEditor && view_.editing_->HasUncommittedInput();
        const bool isEditing = view_.IsEditingRecord() && !isTyped;
        if (isEditing) view_.DataSet()->Cancel();
        if (inEditor) view_.DiscardEditorInput(); // the next key replaces the whole text
        return isEditing || inEditor;
    }
    default:
        return false;
    }
}

bool TGridTable::HandleRecordKey(const QKeyEvent& e) {
    const bool isCtrl = e.modifiers() == Qt::ControlModifier;
    if (e.key() == Qt::Key_Insert && !e.modifiers() && view_.Options.Inserting && view_.DataSet()) {
        view_.CommitRecordOrAbort();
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
        CopyRowsToClipboard();
        return true;
    }
    return false;
}

// Characters, and keys that clear a cell or paste into it, open the editor, which then handles
// them. If the cell can't be edited, a character searches for a row.
bool TGridTable::HandleTypingKey(QKeyEvent* e) {
    if (!IsCellInputKey(*e)) return false;
    const auto typed = TypedChar(*e);
    // If a group's heading has the focus, a letter only causes a beep. Searching for it would move
    // the focus to a cell, whose text the next letters would replace.
    if (typed && view_.IsGroupRow(view_.FocusedRow()) && HasEditableColumn()) {
        SystemBeep();
        return true;
    }
    if (typed == ' ') {
        if (view_.editing_->HandleClickOrSpace(nullptr)) return true;
        if (view_.Options.MultiSelect) {
            SelectByModifiers(view_.FocusedRow(), e->modifiers(), sbToggle);
            return true;
        }
    }
    bool isOpen = view_.ShowEditor();
    // If the first cell of a new record can't be edited, typing begins in the next one that can.
    const bool isNew =
        view_.focusedRecord_ >= 0 && view_.focusedRecord_ == view_.records_->NewRecord();
    while (typed && isNew && !isOpen && MoveOrScrollByColumns(1)) isOpen = view_.ShowEditor();
    if (isOpen) {
        const QScopedValueRollback passing(passingKey_, true);
        // There is no focus widget while another program is active.
        if (QWidget* const editor = QApplication::focusWidget()) {
            QCoreApplication::sendEvent(editor, e);
        }
        return true;
    }
    return typed && view_.Options.IncSearch && HandleSearchText(*typed);
}

bool TGridTable::HasEditableColumn() const {
    return view_.Options.Editing &&
           std::ranges::any_of(view_.VisibleColumns(), &TZNGridColumn::Editing);
}

bool TGridTable::HandleSearchText(const QString& text) {
    const std::vector<TZNGridColumn*> sorted = view_.SortingColumns();
    const TZNGridColumn* column = sorted.empty() ? view_.FocusedColumn() : sorted.front();
    if (!column) return false;
    if (!searchTime_.isValid() || searchTime_.hasExpired(SearchPause)) searched_.clear();
    if (searched_.isEmpty() && text == " ") return false; // no text begins with a blank
    searched_ += text;
    const bool isFound = view_.FocusRowByText(*column, searched_, true);
    searchTime_.start(); // not before, since showing the row may take long
    if (!isFound) SystemBeep();
    view_.OnSearched(isFound);
    return true;
}

// Copies the selected rows, one per line, without the captions.
void TGridTable::CopyRowsToClipboard() const {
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
