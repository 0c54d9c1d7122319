// Starts and stops the program's table engine.
//
//     TKarteiEngine engine; // in main, before the first window
//     InitDBEngine();       // when the main window is made
//
// The passwords of the engine's files are in "defaults.ini" (ReadShippedKey).
#pragma once

// Starts or restarts the engine and the default session. If the session can't start, shows a
// message and throws EAbort.
void InitDBEngine();
void DoneDBEngine();       // closes all tables and sessions
void OpenDefaultSession(); // with the passwords of the program's tables

// The sort order of texts in new tables, as the number of a locale, such as 1031 for German. The
// default is the system's.
extern int DBLocaleId;
