// Prevents typing into a wrong row.
//
// If the focus can't move where the user wants, he mostly types on before he notices. So typed
// characters only beep, and so do Enter and Tab after them, until he clicks, presses F2 or goes to
// another row.
#pragma once

#include "framework/grid/GridView.h"

bool IsCellInputKey(
    const QKeyEvent& e);               // a character, or a key that clears a cell or pastes into it
bool IsAdvanceKey(const QKeyEvent& e); // Enter or Tab, which users press without looking

class TTypingHold {
public:
    explicit TTypingHold(TZNGridView& view) : view_(view) {}

    void Begin() {
        isHeld_ = true;
        isTypedWhileHeld_ = false;
    }
    void End();
    bool IsBlocked() const;

    void HandleRecordFocused(); // call it when another record gets the focus
    void BeginIfTypedInRow();   // call it when Down is pressed in the last row
    bool HasTypedInRow() const { return hasTypedInRow_; }

    // If the key must be ignored, beeps and returns true.
    bool TrackAndRejectIfBlocked(const QKeyEvent& e);
    bool TrackAndRejectIfBlocked(const QInputMethodEvent& e); // for letters with an accent

private:
    void UnblockTypingInThisView();
    void ReportRejected() const; // beeps, and makes the window mark the cell

    TZNGridView& view_;
    bool isHeld_ = false;
    bool isTypedWhileHeld_ = false; // so that a following Enter or Tab is ignored too
    bool hasTypedInRow_ = false;    // since the row got the focus, ignored keys included
};
