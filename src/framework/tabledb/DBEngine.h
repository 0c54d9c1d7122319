// Starts and stops the program's table engine.
//
//     TKarteiEngine engine; // in main, before the first window
//     InitDBEngine();       // when the main window is made
//
// main() owns the engine, and these functions give it the program's settings. The passwords of its
// files are in "defaults.ini" (FixedKey).
#pragma once

// Starts the engine and the default session, or restarts them. If the session can't start, shows a
// message and throws EAbort.
void InitDBEngine();
void DoneDBEngine();       // closes all tables and sessions
void OpenDefaultSession(); // with the passwords of the program's tables

// The sort order of texts in new tables, as the number of a locale that the engine knows, such as
// 1031 for German. At first it is the system's. Set it before you create tables with another order.
extern int DBLocaleId;
