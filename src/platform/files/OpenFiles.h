// The number of files that a process may have open is limited. Connections count as files.
#pragma once

// If true, accept no connections. The program needs the last file handles itself: without one,
// painting a window ends the process.
bool AreFileHandlesScarce();
