// How tables come back that a conflict of locks or an outage has closed or made useless.
//
// A share that was away for some time has closed the files that were open there. They fail for
// good, and whoever opens a table that somebody still has open here gets the same ones. So the
// default session starts anew, which closes all tables, and the windows open theirs again.
#pragma once

#include <QString>

#include <functional>

class QObject;

void RestartSession();

// So it is, and new files open: only a restart helps.
bool HasDeadFiles();

// Somebody has met data that is out of reach. From now on the event loop looks once a second, and
// starts the session anew if its files have died; but not while a record is being edited.
void WatchOutage();
// The window whose unsaved record holds that up, as people call it; empty when none does.
QString WindowDelayingRestart();

// Runs the code each time after all tables have been closed: windows open theirs again. It runs
// unattended, and anew every few seconds until it works. It ends with its context.
void OnTablesClosed(QObject* context, std::function<void()> reopen);
