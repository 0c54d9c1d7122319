// What people are told when the table engine refuses or fails.
#pragma once

#include "tables/dataset/Dataset.h"
#include "tables/engine/KarteiEngine.h"

class QObject;
class QWidget;

// The files of the table are damaged or too old, as against locked or out of reach.
bool NeedsRepair(const EKarteiEngineError& error);

QString KarteiErrorText(const EKarteiEngineError& error); // translated

// Shows the message for the error's code. The table's name is used where the engine knows none.
//
// After a conflict of locks the default session starts anew, which closes all tables; but not in
// unattended work. Of an outage see SessionRestart.h. Where the error is about one record, the
// message names it.
void ShowKarteiError(QWidget* owner, const EKarteiEngineError& error, const QString& tableName,
                     const QString& record = {});

// The same for any error of a dataset.
void ShowDatabaseError(QWidget* owner, const EDatabaseError& error, const QString& tableName);

// For OnEditError, OnPostError and OnDeleteError of a table.
//
// When another user has changed the record, it is read again and the action repeated, but only on
// the same record. Everything else is told and aborts. Errors that aren't the engine's go on.
void HandlePostError(TDataSet& dataSet, const EDatabaseError& error, TDataAction& action);
// The same where people know the record by a name, which the message tells.
void HandleRecordError(TDataSet& dataSet, const EDatabaseError& error, TDataAction& action,
                       const QString& record);
// The same for OnDeleteError: what was changed isn't deleted before people have seen it.
void HandleDeleteError(TDataSet& dataSet, const EDatabaseError& error, TDataAction& action,
                       const QString& record);

// For code that stores without these handlers, after its transaction has ended: tells people that
// the active record is being edited elsewhere, and aborts. With any other error it returns.
void ShowLockConflictAbort(QWidget* owner, TDataSet& dataSet, const EKarteiEngineError& error,
                           const QString& record);
// Another PC's lock, or a folder that is away: no fault of the program.
bool IsExternalError(const EKarteiEngineError& error);

// What people hear when another PC was quicker; then it aborts. The record's name may be empty.
[[noreturn]] void ShowRecordDeletedAbort(QWidget* owner, const QString& record);
[[noreturn]] void ShowRecordChangedAbort(QWidget* owner,
                                         const QString& record); // they look and type it again
