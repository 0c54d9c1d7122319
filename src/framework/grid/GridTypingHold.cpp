#include "framework/grid/GridTypingHold.h"

#include "framework/controls/EnterKey.h"
#include "framework/controls/edits/InputControl.h"
#include "framework/grid/EditRefused.h"
#include "platform/system/System.h"

bool IsTyping(const QKeyEvent& e) {
    const bool clears = (e.key() == Qt::Key_Delete || e.key() == Qt::Key_Backspace) &&
                        !(e.modifiers() & ~Qt::KeypadModifier);
    return TypedChar(e) || clears || e.matches(QKeySequence::Paste);
}

bool GoesOn(const QKeyEvent& e) {
    return IsEnter(e) || e.key() == Qt::Key_Tab;
}

void TTypingHold::End() {
    EndHere();
    if (view_.Master) view_.Master->HoldTyping(false);
}

void TTypingHold::EndHere() {
    isTypedBehind_ = false;
    if (std::exchange(isHeld_, false)) SendMsg(view_.window(), TEditRefusedMsg(nullptr));
}

bool TTypingHold::IsHeld() const {
    return isHeld_ || (view_.Master && view_.Master->IsTypingHeld());
}

// The master's hold goes on: people take themselves to be in another one's details.
void TTypingHold::WentToRecord() {
    EndHere();
    isTypedIn_ = false;
}

// Who goes on typing would replace what he has just typed in the last row.
void TTypingHold::StayedAtEnd() {
    if (isTypedIn_) Begin();
}

bool TTypingHold::Refuses(const QKeyEvent& e) {
    const bool isTyping = IsTyping(e);
    isTypedIn_ |= isTyping;
    isTypedBehind_ = (isTypedBehind_ || isTyping) && (IsHeld() || view_.IsReplaced());
    if (!isTypedBehind_ || (!isTyping && !GoesOn(e))) return false;
    TellRefused();
    return true;
}

bool TTypingHold::Refuses(const QInputMethodEvent& e) {
    if (!IsHeld()) return false;
    isTypedBehind_ |= !e.commitString().isEmpty();
    if (!e.commitString().isEmpty()) TellRefused();
    return true;
}

void TTypingHold::TellRefused() const {
    SystemBeep();
    TZNGridColumn* const column = view_.FocusedColumn();
    if (column) SendMsg(view_.window(), TEditRefusedMsg(column));
}
