// The style of the whole program: Qt's own controls, such as scroll bars, frames and check marks of
// lists, drawn in the framework's look, and their texts in the user's language.
#pragma once

// Before the first window is made.
void InstallZNStyle();
