// Start and end of the program's table engine.
//
//     TKarteiEngine engine; // in main, before the first window
//     InitDBEngine();       // when the main window is made
//
// main owns the engine; here it gets the program's settings. Passwords of its files come from
// "defaults.ini" (FixedKey).
#pragma once

// Starts the engine and the default session, also a second time. When the session can't start, the
// user is told and the action aborts.
void InitDBEngine();
void DoneDBEngine();       // closes all tables and sessions
void OpenDefaultSession(); // with the passwords of the program's tables

// The order of texts that new tables get: the number of a locale that the engine knows, 1031 is
// German. At first that of the system; who creates tables of another one sets it.
extern int DBLocaleId;
