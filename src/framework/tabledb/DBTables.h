// What the program does with whole tables.
//
// A failure is told in one message and ends the user's action with the silent abort, unless it says
// otherwise here. Without a person at the screen call them through RunUnattended.
#pragma once

#include "tables/engine/KarteiTable.h"

// --- Opening and closing ---

void OpenTable(TKarteiTable& table); // an open one is only refreshed
// Tells what goes wrong, but never raises; false then.
bool CloseTable(TKarteiTable& table);

// The target is closed and then means the same table, in the same order and as exclusively.
void AssignTableLink(const TKarteiTable& source, TKarteiTable& target);
// Closes the table and looks for it in that folder from now on, in its own order and shared.
void LinkTableToFolder(TKarteiTable& table, const QString& folder);

// Nobody else has the table open. If somebody has, the user is told.
bool CanOpenExclusive(const QString& tableName, const QString& folder);

// --- Emptying. Nobody else may have the table open; it is open afterwards in any case ---

// With relock the table is locked, and is so again afterwards.
void EmptyTableExclusive(TKarteiTable& table, bool relock);
void EmptyAndReopenTable(TKarteiTable& table); // raises instead of telling

// --- Copying ---

// With its records; false when anything fails, of which nobody is told.
bool CopyDBTable(const QString& sourceName, const QString& sourceFolder, const QString& targetName,
                 const QString& targetFolder);
// Table b has every field of a, with the same type. Raises instead of telling.
bool SameFieldStructure(TKarteiTable& a, TKarteiTable& b);
// Copies the active record's values into the record that the target edits, as far as both have a
// field of that name.
void CopyRecordFields(TDataSet& source, TDataSet& target);
