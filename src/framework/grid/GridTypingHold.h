// Keeps what people type out of a row that they don't mean.
//
// When something has kept them from getting where they wanted, they mostly type on before they see
// it. So typing only beeps then, and so do Enter and Tab behind it, until a click, F2 or another
// row says which cell is meant.
#pragma once

#include "framework/grid/GridView.h"

bool IsTypingKey(const QKeyEvent& e);  // a character, or a key that clears a cell or pastes into it
bool IsAdvanceKey(const QKeyEvent& e); // to the next cell or record, as people do without looking

class TTypingHold {
public:
    explicit TTypingHold(TZNGridView& view) : view_(view) {}

    void Begin() {
        isHeld_ = true;
        isTypedWhileHeld_ = false;
    }
    void End();
    bool IsHeld() const;

    void HandleRecordFocused(); // the focus has, by whatever
    void HandleDownAtLastRow(); // Down leads to no other row
    bool HasTypedInRow() const { return hasTypedInRow_; }

    // True: it has beeped, and nothing else comes of it.
    bool RejectIfHeld(const QKeyEvent& e);
    bool RejectIfHeld(const QInputMethodEvent& e); // a letter with an accent

private:
    void EndWithoutMaster();
    void ReportRejected() const; // by a beep, and by a mark for who can't hear it

    TZNGridView& view_;
    bool isHeld_ = false;
    bool isTypedWhileHeld_ = false; // nothing has come of it, so nothing is saved either
    bool hasTypedInRow_ = false;    // the focused row, since people came to it; also in vain
};
