// Opens, closes, empties and copies whole tables.
//
// Unless stated otherwise, these functions show a message if they fail, and throw EAbort. In
// unattended work, call them through RunUnattended().
#pragma once

#include "tables/engine/KarteiTable.h"

// --- Opening and closing ---

void OpenTable(TKarteiTable& table); // only refreshes an open table
// Never throws. Returns false after an error message.
bool CloseTable(TKarteiTable& table);

// Closes `target` and links it to the table of `source`, with the same index and exclusive mode.
void AssignTableLink(const TKarteiTable& source, TKarteiTable& target);
// Closes the table and links it to this folder, with the primary index and without exclusive mode.
void LinkTableToFolder(TKarteiTable& table, const QString& folder);

// Returns whether nobody else has the table open. Otherwise shows a message.
bool CanOpenExclusive(const QString& tableName, const QString& folder);

// --- Emptying. Nobody else may have the table open; it is open afterwards in any case ---

// Set `isLocked` if LockTable() has locked the table. The emptied table is then locked again.
void EmptyTableExclusive(TKarteiTable& table, bool isLocked);
void EmptyAndReopenTable(TKarteiTable& table); // throws errors without a message

// --- Copying ---

// Copies a table with its records. Returns false without a message if that fails.
bool CopyDBTable(const QString& sourceName, const QString& sourceFolder, const QString& targetName,
                 const QString& targetFolder);
// Returns whether table b has every field of a, with the same type. Errors are thrown, and not
// shown.
bool SameFieldStructure(TKarteiTable& a, TKarteiTable& b);
// Copies the values of the current record into the record that `target` is editing, where both have
// the field.
void CopyRecordFields(TDataSet& source, TDataSet& target);
