// Shows messages for errors of the table engine.
#pragma once

#include "tables/dataset/Dataset.h"
#include "tables/engine/KarteiEngine.h"

class QObject;
class QWidget;

// Returns whether the table's files are damaged or too old. False if they are locked or can't be
// reached.
bool NeedsRepair(const EKarteiEngineError& error);

QString KarteiErrorText(const EKarteiEngineError& error); // translated

// Shows the message for the error's code. tableName is used if the error doesn't name a table.
//
// After a lock conflict, restarts the default session, which closes all tables, except in
// unattended work. For outages see SessionRestart.h. If the error concerns a single record,
// `record` is its name for the message.
void ShowKarteiError(QWidget* owner, const EKarteiEngineError& error, const QString& tableName,
                     const QString& record = {});

// Does the same for any error of a dataset.
void ShowDatabaseError(QWidget* owner, const EDatabaseError& error, const QString& tableName);

// Handles OnEditError, OnPostError and OnDeleteError of a table.
//
// If another user has changed the record, reads it again and repeats the action, but only on the
// same record. All other errors of the engine are shown in a message, and the action is aborted.
// Errors that aren't the engine's are left to the dataset, which throws them.
void HandlePostError(TDataSet& dataSet, const EDatabaseError& error, TDataAction& action);
// Does the same, and names the record in the message.
void HandleRecordError(TDataSet& dataSet, const EDatabaseError& error, TDataAction& action,
                       const QString& record);
// Handles OnDeleteError. If another user has changed the record, it isn't deleted, so that the user
// can check the new values first.
void HandleDeleteError(TDataSet& dataSet, const EDatabaseError& error, TDataAction& action,
                       const QString& record);

// For code that stores records without these handlers. Call it after the transaction has ended. If
// the current record is being edited elsewhere, shows a message and throws EAbort. Does nothing for
// other errors.
void ShowLockConflictAbort(QWidget* owner, TDataSet& dataSet, const EKarteiEngineError& error,
                           const QString& record);
// Returns whether the error comes from another PC's lock or an unreachable folder, and not from a
// fault of the program.
bool IsExternalError(const EKarteiEngineError& error);

// These functions tell the user that another PC has deleted or changed the record, and throw
// EAbort. `record` is the record's name for the message and may be empty.
[[noreturn]] void ShowRecordDeletedAbort(QWidget* owner, const QString& record);
[[noreturn]] void ShowRecordChangedAbort(QWidget* owner, const QString& record);
