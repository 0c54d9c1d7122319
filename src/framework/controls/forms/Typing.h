// Tells keys that belong to typed text from keys that are meant for a box that has just opened.
#pragma once

// Returns whether the Enter or Space key that a form is just handling ends a typed text: letters or
// digits came shortly before. Such a key isn't meant for a box that has opened meanwhile.
bool IsKeyPartOfTyping();

// Treats the next keys as part of a typed text. Call it when a box opens, because the first keys
// that the box gets may be the end of what the user was typing.
void IgnoreTypingBriefly();
