// The style of the whole program. It draws Qt's own controls, such as scroll bars and frames, in
// the look of the framework, and translates their texts.
#pragma once

// Call it before the first window is created.
void InstallZNStyle();
