// The number of files that a process may have open is limited. Connections count as files.
#pragma once

// If this is true, don't accept connections. The program needs the last file handles itself:
// painting a window starts a thread, and if there is no file handle for it, the process ends.
bool AreFileHandlesScarce();
