// Gives the application its name, its look and the handlers of errors.
#pragma once

void SetUpApplication(); // once, before settings are read or a window is made
