#include "framework/grid/GridTypingHold.h"

#include "framework/controls/EnterKey.h"
#include "framework/controls/edits/InputControl.h"
#include "framework/grid/EditRefused.h"
#include "platform/system/System.h"

bool IsCellInputKey(const QKeyEvent& e) {
    const bool clears = (e.key() == Qt::Key_Delete || e.key() == Qt::Key_Backspace) &&
                        !(e.modifiers() & ~Qt::KeypadModifier);
    return TypedChar(e) || clears || e.matches(QKeySequence::Paste);
}

bool IsAdvanceKey(const QKeyEvent& e) {
    return IsEnter(e) || e.key() == Qt::Key_Tab;
}

void TTypingHold::End() {
    UnblockTypingInThisView();
    if (view_.MasterView) view_.MasterView->SetTypingBlocked(false);
}

void TTypingHold::UnblockTypingInThisView() {
    isTypedWhileHeld_ = false;
    if (std::exchange(isHeld_, false)) SendMsg(view_.window(), TEditRefusedMsg(nullptr));
}

bool TTypingHold::IsBlocked() const {
    return isHeld_ || (view_.MasterView && view_.MasterView->IsTypingBlocked());
}

// Allows typing again. If the master view blocks typing, typing stays blocked: the user may think
// that the rows belong to another master record.
void TTypingHold::HandleRecordFocused() {
    UnblockTypingInThisView();
    hasTypedInRow_ = false;
}

// Blocks typing if the user has typed in the last row and then pressed Down: he expects a new row,
// and would overwrite what he has typed.
void TTypingHold::BeginIfTypedInRow() {
    if (hasTypedInRow_) Begin();
}

bool TTypingHold::TrackAndRejectIfBlocked(const QKeyEvent& e) {
    const bool isTyping = IsCellInputKey(e);
    hasTypedInRow_ |= isTyping;
    isTypedWhileHeld_ =
        (isTypedWhileHeld_ || isTyping) && (IsBlocked() || view_.IsFocusedRecordUnseen());
    if (!isTypedWhileHeld_ || (!isTyping && !IsAdvanceKey(e))) return false;
    ReportRejected();
    return true;
}

bool TTypingHold::TrackAndRejectIfBlocked(const QInputMethodEvent& e) {
    if (!IsBlocked()) return false;
    isTypedWhileHeld_ |= !e.commitString().isEmpty();
    if (!e.commitString().isEmpty()) ReportRejected();
    return true;
}

void TTypingHold::ReportRejected() const {
    SystemBeep();
    TZNGridColumn* const column = view_.FocusedColumn();
    if (column) SendMsg(view_.window(), TEditRefusedMsg(column));
}
