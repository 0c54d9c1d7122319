#include "framework/grid/GridBlindTyping.h"

#include "framework/controls/EnterKey.h"
#include "framework/controls/edits/InputControl.h"
#include "framework/grid/EditRefused.h"
#include "platform/system/System.h"

static constexpr int EnterPause = 1000; // as LookPause, between what was typed and its Enter

bool IsModifier(const QKeyEvent& e) {
    return (e.key() >= Qt::Key_Shift && e.key() <= Qt::Key_ScrollLock) || e.key() == Qt::Key_AltGr;
}

bool IsTyping(const QKeyEvent& e) {
    const bool clears = (e.key() == Qt::Key_Delete || e.key() == Qt::Key_Backspace) &&
                        !(e.modifiers() & ~Qt::KeypadModifier);
    return TypedChar(e) || clears || e.matches(QKeySequence::Paste);
}

void TBlindTyping::Hold(TTypingHold hold) {
    hold_ = hold;
    // Nothing is left of what was refused, as when another team's runners are shown.
    const bool isOver = view_.DataSet() && view_.DataSet()->State() == dsBrowse;
    if (hold == thNone && isOver) isTypedBehind_ = false;
    // As after a search that has found nothing: who clicks there has nothing to correct.
    const bool isUnchanged = hold == thDetails && isOver;
    isClickRefused_ =
        hold != thNone && (isUnchanged || QGuiApplication::mouseButtons() != Qt::NoButton);
    lastKey_.start();
}

void TBlindTyping::Look() {
    hold_ = thNone;
    isClickRefused_ = isTypedBehind_ = false;
    seen_.Forget();
}

bool TBlindTyping::CanType() const {
    return view_.Options.Editing &&
           std::ranges::any_of(view_.VisibleColumns(), &TZNGridColumn::Editing);
}

// --- What people do ---

// Who stops for a moment has looked, and so has who goes back, or who saves what was refused before
// he types on.
bool TBlindTyping::HasLooked(const QKeyEvent& e) const {
    const bool isRefused = hold_ == thRow || hold_ == thDetails;
    if (e.key() == Qt::Key_Up || e.key() == Qt::Key_Escape) return true;
    if (isRefused && IsEnter(e)) return !isTypedBehind_ || lastKey_.hasExpired(EnterPause);
    return HasPaused();
}

bool TBlindTyping::HasPaused() const {
    return lastKey_.isValid() && lastKey_.hasExpired(LookPause);
}

void TBlindTyping::Pressed(const QKeyEvent& e) {
    if (IsModifier(e)) return;
    if (e.key() == Qt::Key_Up) SeenAnew(); // who goes back has looked
    const bool isSaved = hold_ == thSaved;
    if (HasLooked(e)) Look();
    if (isSaved) hold_ = TypedChar(e) ? thSaved : thNone;
    lastKey_.start();
    if (!IsTyping(e) || !CanType()) return;
    seen_.Keep();
    isTypedIn_ = true;
}

void TBlindTyping::Handled() {
    if (lastKey_.isValid()) lastKey_.start();
}

// Behind a refused click on another row, one on the cell that waits is mostly meant for that row
// too, and so is one on another of its details, unless people have paused before.
void TBlindTyping::Clicked(int row, const TZNGridColumn* column) {
    const bool isHere = row == view_.FocusedRow();
    const bool isSameCell = isHere && column == view_.FocusedColumn();
    const bool isForOther = isSameCell ? isClickRefused_ : !isHere && hold_ == thDetails;
    if (isForOther && !HasPaused()) {
        lastKey_.start();
    } else {
        Look();
    }
}

bool TBlindTyping::Refuses(const QKeyEvent& e) {
    if (hold_ == thNone || !IsTyping(e)) return false;
    isTypedBehind_ |= hold_ != thSaved;
    TellRefused();
    return true;
}

// A letter with an accent.
bool TBlindTyping::Refuses(const QInputMethodEvent& e) {
    if (hold_ == thNone) return false;
    if (!e.commitString().isEmpty()) TellRefused();
    return true;
}

void TBlindTyping::TellRefused() const {
    SystemBeep();
    TZNGridColumn* const column = view_.FocusedColumn();
    if (column && hold_ != thSaved) SendMsg(view_.window(), TEditRefusedMsg(*column, true));
}

// --- Where the focus goes ---

int TBlindTyping::Below() {
    if (seen_.IsFocusBehind()) isTypedBehind_ = false; // it catches up
    const int below = seen_.Below();
    if (below < 0) {
        seen_.Refused();
        SystemBeep();
        Hold(thRow);
    }
    return below;
}

void TBlindTyping::StayedAbove() {
    seen_.Refused();
}

// Who goes on typing would replace what he has just typed in the last row.
void TBlindTyping::StayedAtEnd() {
    if (isTypedIn_) Hold(thRow);
}

// A save leads to the next record, but people take themselves to be behind that one. A new one is
// as good as the next.
void TBlindTyping::WentToRecord() {
    isTypedIn_ = false;
    seen_.Moved();
    if (view_.DataSet() && view_.DataSet()->State() == dsInsert) isTypedBehind_ = false;
    if (hold_ != thDetails) hold_ = isTypedBehind_ ? thRow : thNone;
}

// --- Rows that others have changed ---

void TBlindTyping::ShownAnew() {
    shownAnew_.start();
}

bool TBlindTyping::RefusesAnew() {
    if (shownAnew_.isValid() && Enter()) return false;
    ShownAnew();
    return true;
}

void TBlindTyping::SeenAnew() {
    shownAnew_.invalidate();
}

bool TBlindTyping::Enter() {
    if (shownAnew_.isValid() && !shownAnew_.hasExpired(LookPause)) return false;
    view_.Enter();
    return true;
}
