// The style of the whole program. It draws Qt's own controls, such as scroll bars, frames and the
// check marks of lists, in the look of the framework, and shows their texts in the user's language.
#pragma once

// Call it before the first window is created.
void InstallZNStyle();
