// Registers all windows of the program.
#pragma once

void RegisterWindows();
