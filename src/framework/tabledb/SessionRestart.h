// Opens tables again after a lock conflict or an outage has closed them or made them useless.
//
// If a network share was unreachable for some time, the system has closed the files that were open
// there. Every access to them fails from then on. A table that is opened again gets the same files
// as long as another table of this program uses them. So the default session is restarted. This
// closes all tables, and the windows open theirs again.
#pragma once

#include <QString>

#include <functional>

class QObject;

void RestartSession();

// Returns whether open files fail for good although new files can be opened. Then only a restart
// helps.
bool HasDeadFiles();

// Call this after an error because data can't be reached. From then on, the files are checked every
// second, and the session is restarted if they fail for good, but not while a record is being
// edited.
void WatchOutage();
// Returns the title of the window whose unsaved record delays the restart, or an empty text.
QString WindowDelayingRestart();

// Calls `reopen` each time after all tables have been closed, so that a window can open its tables
// again. The call is unattended, and is repeated every few seconds until it succeeds. It ends with
// `context`.
void OnTablesClosed(QObject* context, std::function<void()> reopen);
