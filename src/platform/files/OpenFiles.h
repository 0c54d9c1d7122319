// The number of files that a process may have open is limited. Connections count as files.
#pragma once

// If true, accept no connections. The program needs the last file handles itself: painting a window
// starts a thread, and without a file handle for it, the process ends.
bool AreFileHandlesScarce();
