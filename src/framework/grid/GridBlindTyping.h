// Typing without a look, as people do who type down a list from a sheet of paper.
//
// What they type reaches the row where they take themselves to be, or none: where the focus
// couldn't go there, it only beeps until they have looked (TTypingHold).
#pragma once

#include "framework/grid/GridSeenRows.h"
#include "framework/grid/GridView.h"

bool IsTyping(const QKeyEvent& e); // a character, or a key that clears a cell or pastes into it
bool IsModifier(const QKeyEvent& e);

class TBlindTyping {
public:
    static constexpr int LookPause = 2000; // milliseconds; who types on sooner hasn't looked

    explicit TBlindTyping(TZNGridView& view) : view_(view), seen_(view) {}

    void Hold(TTypingHold hold); // thNone: it goes on
    void Look();                 // people see what there is now
    bool CanType() const;        // in some cell of the view

    // --- What people do, before the view acts on it ---
    void Pressed(const QKeyEvent& e);
    void Handled(); // nobody could see before what came of the key, however long that has taken
    void Clicked(int row, const TZNGridColumn* column);
    // True: it is held, and has beeped.
    bool Refuses(const QKeyEvent& e);
    bool Refuses(const QInputMethodEvent& e);
    void TellRefused() const; // by a beep, and by a mark for who can't hear it

    // --- Where the focus goes ---
    int Below();         // the row that Down means; -1: it has gone, and that has beeped
    void StayedAbove();  // it couldn't go there
    void StayedAtEnd();  // there is no row below
    void WentToRecord(); // another one, by whatever

    // --- Rows that others have changed. Who types on means what had stood there ---
    void ShownAnew();
    bool RefusesAnew(); // a key, unless they have looked since, or since the last one
    void SeenAnew();
    bool Enter(); // as that of the view, with keys; false when nobody has looked yet

private:
    bool HasLooked(const QKeyEvent& e) const;
    bool HasPaused() const;

    TZNGridView& view_;
    TSeenRows seen_;
    TTypingHold hold_ = thNone;
    bool isClickRefused_ = false; // the hold began with one
    bool isTypedIn_ = false;      // the focused row, since people came to it
    bool isTypedBehind_ = false;  // a refusal, and nobody has looked since
    QElapsedTimer lastKey_;       // since a key, or what began the hold
    QElapsedTimer shownAnew_;
};
