// What people are told when the table engine refuses or fails.
#pragma once

#include "tables/dataset/Dataset.h"
#include "tables/engine/KarteiEngine.h"

class QObject;
class QWidget;

// The files of the table are damaged or too old, as against locked or out of reach.
bool NeedsRepair(const EKarteiEngineError& error);

// Shows the message for the error's code. The table's name is used where the engine knows none.
//
// After a conflict of locks the default session starts anew, which closes all tables; but not in
// unattended work.
void ShowKarteiError(QWidget* owner, const EKarteiEngineError& error, const QString& tableName);

// The same for any error of a dataset.
void ShowDatabaseError(QWidget* owner, const EDatabaseError& error, const QString& tableName);

// For OnEditError, OnPostError and OnDeleteError of a table.
//
// When another user has changed the record, it is read again and the action repeated, but only on
// the same record. Everything else is told and aborts. Errors that aren't the engine's go on.
void HandlePostError(TDataSet& dataSet, const EDatabaseError& error, TDataAction& action);

// Runs the code each time after a conflict of locks has closed all tables: windows open theirs
// again. It runs unattended, and anew every few seconds as long as it meets a lock. It ends with
// its context.
void OnTablesClosed(QObject* context, std::function<void()> reopen);
