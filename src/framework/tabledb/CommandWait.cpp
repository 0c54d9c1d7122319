#include "framework/tabledb/CommandWait.h"

#include "engine/support/threads/LockWaitLimit.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/tabledb/EditNote.h"
#include "tables/dataset/AnsiText.h"

#include <QDeadlineTimer>
#include <QThread>

static bool CanLockRecord(TKarteiTable& table) {
    try {
        table.Edit();
        table.Cancel();
        return true;
    } catch (const EKarteiEngineError&) {
        return false;
    }
}

// Waits while the whole table is locked. If another record can be locked, somebody is only editing
// the wanted record, so gives up at once.
bool WaitUntilRecordLockable(TKarteiTable& table, const EKarteiEngineError& error) {
    constexpr int longestCommand = 5000, pause = 100;
    if (error.ErrorCode != kartei::KARTEI_RECLOCKFAILED || IsUnattended()) return false;
    if (table.Database()->InTransaction()) return false;
    if (table.Active() && !EditingPC(table).isEmpty()) return false;

    const QString locked = FromAnsi(error.Names.TableName);
    TKarteiTable wanted(table.DatabaseName(), locked);
    TKarteiTable other(table.DatabaseName(), locked);
    wanted.Open();
    other.Open();
    if (wanted.IsEmpty()) return false;
    // If `table` is inserting a record, or if the lock failed in another table, we don't know which
    // record is locked. Then waits until the first or second record of the locked table can be
    // locked: this shows that the table as a whole isn't locked any more.
    const bool isRecordUnknown = table.State() == dsInsert || locked != table.TableName();
    const TField& key = table.Fields(0);
    if (!isRecordUnknown && !wanted.Locate(key.FieldName(), key.Value())) return false;
    if (other.RecordID() == wanted.RecordID()) other.Next();
    const kartei::TKarteiLockWaitLimit once(std::chrono::milliseconds(0));
    for (const QDeadlineTimer end(longestCommand); !end.hasExpired(); QThread::msleep(pause)) {
        if (CanLockRecord(wanted)) return true;
        // If the other record can be locked, the table as a whole isn't locked now. It may have
        // been unlocked after the attempt above, so tries the wanted record again.
        if (CanLockRecord(other)) return isRecordUnknown || CanLockRecord(wanted);
    }
    return false;
}

void RunWithLockRetry(TKarteiTable& table, const std::function<void()>& work) {
    try {
        return work();
    } catch (const EKarteiEngineError& error) {
        if (!WaitUntilRecordLockable(table, error)) throw;
    }
    work();
}
