// Shows messages for errors of the table engine.
#pragma once

#include "tables/dataset/Dataset.h"
#include "tables/engine/KarteiEngine.h"

class QObject;
class QWidget;

// Returns whether the table's files are damaged or too old.
bool NeedsRepair(const EKarteiEngineError& error);

QString KarteiErrorText(const EKarteiEngineError& error); // translated

// `tableName` is used if the error doesn't name a table. `record` names the record, if any.
//
// Except in unattended work, a lock conflict restarts the default session, which closes all tables.
// For outages see SessionRestart.h.
void ShowKarteiError(QWidget* owner, const EKarteiEngineError& error, const QString& tableName,
                     const QString& record = {});

// Like ShowKarteiError(), for any error of a dataset.
void ShowDatabaseError(QWidget* owner, const EDatabaseError& error, const QString& tableName);

// Handles OnEditError, OnPostError and OnDeleteError of a table.
//
// If another user has changed the record, reads it again and repeats the action. After any other
// error of the engine, shows a message and aborts the action. The dataset throws errors that don't
// come from the engine.
void HandlePostError(TDataSet& dataSet, const EDatabaseError& error, TDataAction& action);
// Like HandlePostError(), but names the record in the message.
void HandleRecordError(TDataSet& dataSet, const EDatabaseError& error, TDataAction& action,
                       const QString& record);
// Handles OnDeleteError. If another user has changed the record, doesn't delete it, so that the
// user can check the new values.
void HandleDeleteError(TDataSet& dataSet, const EDatabaseError& error, TDataAction& action,
                       const QString& record);

// If another user is editing the current record, shows a message and throws EAbort. Use it where a
// record is stored without HandlePostError() or HandleRecordError(). Call it after the transaction
// has ended.
void AbortIfRecordLocked(QWidget* owner, TDataSet& dataSet, const EKarteiEngineError& error,
                         const QString& record);
// Returns whether another PC's lock or an unreachable folder has caused the error.
bool IsLockConflictOrOutage(const EKarteiEngineError& error);

[[noreturn]] void ShowRecordDeletedAbort(QWidget* owner, const QString& record);
[[noreturn]] void ShowRecordChangedAbort(QWidget* owner, const QString& record);
