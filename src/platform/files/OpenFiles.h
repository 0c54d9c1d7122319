// How many files a process may have open is limited, and connections are files too.
#pragma once

// What others make the program open has to wait then. It needs the rest itself: to paint a window
// takes a thread, and without a file for that the process ends.
bool AreFilesScarce();
