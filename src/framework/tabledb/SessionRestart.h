// Opens tables again after a lock conflict or an outage.
//
// If a network share was unreachable for some time, every access to files that were open there
// fails from then on. Opening a single table again doesn't help, since it shares the open files
// with other tables. So the default session is restarted, which closes all tables, and the windows
// open theirs again.
#pragma once

#include <QString>

#include <functional>

class QObject;

void RestartSession();

// Returns whether the files opened before an outage can't be used any more, although the folder can
// be reached again.
bool NeedsSessionRestart();

// Call this if data can't be reached. Restarts the session as soon as NeedsSessionRestart() returns
// true and no record is being edited.
void RestartSessionWhenOutageEnds();
// Returns the title of the window whose unsaved record delays the restart, or an empty text.
QString WindowDelayingRestart();

// Calls `reopen` after each restart of the session, until `context` is deleted. The call shows no
// messages, and is repeated every few seconds until it succeeds.
void AddReopenHandler(QObject* context, std::function<void()> reopen);
