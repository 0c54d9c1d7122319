// The hints of all controls: blue on light yellow.
#pragma once

// Once, before the first window is made. Hints are never taken for HTML.
void InstallHints();
