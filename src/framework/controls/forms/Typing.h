#pragma once

// Returns whether the current Enter or Space key ends a typed text, and so isn't meant for a box
// that has just opened.
bool IsUserStillTyping();

// Call this when a box opens, because the user may still be typing.
void IgnoreTypingBriefly();
