// The one list of all windows of the program.
#pragma once

void RegisterWindows();
