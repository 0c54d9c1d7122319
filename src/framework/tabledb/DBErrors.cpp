#include "framework/tabledb/DBErrors.h"

#include "base/Abort.h"
#include "engine/files/SysFiles.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/CommandWait.h"
#include "framework/tabledb/EditNote.h"
#include "framework/tabledb/EditNotes.h"
#include "framework/tabledb/SessionRestart.h"
#include "tables/dataset/AnsiText.h"
#include "tables/engine/KarteiTable.h"

#include <system_error>

using enum kartei::TKarteiErrorCode;

namespace {

// An error code of the table engine, and its untranslated message.
struct TErrorMessage {
    std::uint16_t Code;
    const char* Text;
};
constexpr char Exclusive[] = "Fuer diese Aufgabe wird exclusiver Zugriff auf die Daten "
                             "benoetigt.\\\\nBeenden Sie alle anderen Programme, die auf diesen "
                             "Wettkampf zugreifen.";
constexpr char Corrupt[] = "Datei korrupt, bitte reparieren";
constexpr char Deleted[] = "Dieser Datensatz wurde inzwischen geloescht.";
constexpr char Conflict[] = "Zugriffskonflikt";
constexpr char InUse[] = "Datei von anderem Benutzer gesperrt";
constexpr char Unreachable[] =
    "Die Daten sind im Moment nicht erreichbar.\\\\nBitte pruefen Sie das "
    "Netzwerk und das Laufwerk.";
constexpr char Reconnected[] =
    "Die Verbindung zu den Daten war unterbrochen und ist jetzt wieder da."
    "\\\\nBitte geben Sie ein, was noch nicht gespeichert war.";
constexpr char HeldUp[] = "In '%1' ist etwas nicht gespeichert. Die Verbindung zu den Daten wird "
                          "erneuert, sobald es gespeichert oder zurueckgesetzt ist.";
constexpr TErrorMessage Messages[] = {
    {KARTEI_KEYORRECDELETED, "Daten wurden im Netzwerk geaendert.\\\\nBitte Aktualisieren "
                             "druecken und nochmal versuchen."},
    {KARTEI_WRITEERR, "Platten-Speicher zu klein"},
    {KARTEI_KEYVIOL, "Indexfehler"},
    {KARTEI_TABLEOPEN, Exclusive},
    {KARTEI_NEEDEXCLACCESS, Exclusive},
    {KARTEI_LOCKREADLOCK, Conflict},
    {KARTEI_LOCKWRITELOCK, Conflict},
    {KARTEI_READLOCK, Conflict},
    {KARTEI_WRITELOCK, Conflict},
    {KARTEI_TRANSLOCK, Conflict},
    {KARTEI_LOCKED, InUse},
    {KARTEI_OSEACCES, InUse},
    {KARTEI_RECLOCKFAILED,
     "Zugriffskonflikt\\\\nDie Daten werden gerade an anderer Stelle bearbeitet."},
    {KARTEI_OSENOENT, "Datei nicht gefunden"},
    {KARTEI_OSENOMEM, "Zuwenig RAM-Speicher"},
    {KARTEI_OSENODEV, "Laufwerk nicht bereit"},
    {KARTEI_OLDVERSION, "Alte Kartei-Version.\\\\nVersuchen Sie die Reparatur-Funktion."},
    {KARTEI_CANNOTLOADLDDRV,
     "Diese Datenbank-Sortierordnung ist auf diesem Rechner nicht verfuegbar."},
};

bool IsFileLockError(std::uint16_t code) {
    return code == KARTEI_LOCKREADLOCK || code == KARTEI_LOCKWRITELOCK || code == KARTEI_READLOCK ||
           code == KARTEI_WRITELOCK;
}

bool IsLockError(std::uint16_t code) {
    return IsFileLockError(code) || code == KARTEI_TRANSLOCK || code == KARTEI_RECLOCKFAILED ||
           code == KARTEI_LOCKED;
}

// Returns whether reading, writing or locking failed because the folder can't be reached. Checks
// the system's error code, because the engine's codes also stand for truncated files, full disks
// and other users' locks.
bool IsTransferOutage(const EKarteiEngineError& error) {
    const std::uint16_t code = error.ErrorCode;
    const bool isTransfer = code == KARTEI_READERR || code == KARTEI_WRITEERR || IsLockError(code);
    if (!isTransfer || error.OSErrorCode == 0 || kartei::SysIsInUse(error.OSErrorCode))
        return false;
    const std::error_code system(error.OSErrorCode, std::system_category());
    const bool isFull =
        system == std::errc::no_space_on_device || system == std::errc::file_too_large;
    const int cause = kartei::SysErrorToEngineError(error.OSErrorCode);
    return !isFull && (cause == KARTEI_OSUNKNOWN || cause == KARTEI_OSEBADF);
}

// KARTEI_OSEBADF: the system has closed the files, because the connection to a share was lost.
bool IsOutage(const EKarteiEngineError& error) {
    return error.ErrorCode == KARTEI_OSEBADF || error.ErrorCode == KARTEI_OSUNKNOWN ||
           IsTransferOutage(error);
}

bool IsCorrupt(std::uint16_t code) {
    return code == KARTEI_HEADERCORRUPT || code == KARTEI_FILECORRUPT ||
           code == KARTEI_MEMOCORRUPT || code == KARTEI_INDEXCORRUPT || code == KARTEI_BADSIGNATURE;
}

QString MessageOf(const EKarteiEngineError& error) {
    if (IsOutage(error)) return Unreachable;
    if (IsCorrupt(error.ErrorCode)) return Corrupt;
    for (const TErrorMessage& message : Messages) {
        if (message.Code == error.ErrorCode) return message.Text;
    }
    const QString details = error.Names.Message.empty() ? QString::fromUtf8(error.what())
                                                        : FromAnsi(error.Names.Message);
    return QString("%1 %2\n%3").arg(MLText("Fehlercode")).arg(error.ErrorCode).arg(details);
}

bool IsLockConflict(const EKarteiEngineError& error) {
    return IsLockError(error.ErrorCode) && !IsTransferOutage(error);
}

} // namespace

QString KarteiErrorText(const EKarteiEngineError& error) {
    return MLText(MessageOf(error));
}

// A read error that isn't an outage means that a file ends too early.
bool NeedsRepair(const EKarteiEngineError& error) {
    return IsCorrupt(error.ErrorCode) || error.ErrorCode == KARTEI_OLDVERSION ||
           (error.ErrorCode == KARTEI_READERR && !IsTransferOutage(error));
}

// Returns which PCs are editing records ("PC: Anmeldung 2, Sprecher"), for commands that don't know
// which record was locked.
static QString EditingPCsText(const EKarteiEngineError& error) {
    if (error.ErrorCode != KARTEI_RECLOCKFAILED) return {};
    const QString folder = FromAnsi(error.Names.DatabaseName);
    QStringList pcs = EditingPCs(folder, FromAnsi(error.Names.TableName));
    if (pcs.isEmpty())
        // Looks in all tables: a runner's record is edited with its team, and only the team has an
        // edit note.
        pcs = EditingPCs(folder);
    return pcs.isEmpty() ? QString() : "PC: " + pcs.join(", ");
}

static QString AppendRecordText(const QString& message, const QString& record) {
    return record.isEmpty() ? message : MLText(message) + "\n" + record.trimmed();
}

// If the outage is over, but the open files can't be used any more, restarts the session at once:
// unsaved input is lost anyway. Otherwise waits for the end of the outage.
static void ShowOutageAndRestartSession(QWidget* owner, const QString& record,
                                        const QString& tableName) {
    const bool isOwnWork = !IsUnattended(), isBack = isOwnWork && NeedsSessionRestart();
    const QString heldUpBy = isOwnWork ? QString() : WindowDelayingRestart();
    if (heldUpBy.isEmpty()) {
        ShowDBFehler(owner, AppendRecordText(isBack ? Reconnected : Unreachable, record),
                     tableName);
    } else {
        ShowDBFehler(owner, MLText(HeldUp).arg(heldUpBy), {});
    }
    isBack ? RestartSession() : RestartSessionWhenOutageEnds();
}

void ShowKarteiError(QWidget* owner, const EKarteiEngineError& error, const QString& tableName,
                     const QString& record) {
    const bool isCallersTable =
        error.ErrorCode == KARTEI_OSENOMEM || error.ErrorCode == KARTEI_OSENODEV;
    const QString engineTable = FromAnsi(error.Names.TableName);
    const QString& name = isCallersTable || engineTable.isEmpty() ? tableName : engineTable;
    if (IsOutage(error)) return ShowOutageAndRestartSession(owner, record, name);
    FailOutcome({}, IsLockConflict(error));
    ShowDBFehler(
        owner,
        AppendRecordText(MessageOf(error), record.isEmpty() ? EditingPCsText(error) : record),
        name);
    if (IsFileLockError(error.ErrorCode) && !IsUnattended()) RestartSession();
}

void ShowDatabaseError(QWidget* owner, const EDatabaseError& error, const QString& tableName) {
    if (const auto* engineError = dynamic_cast<const EKarteiEngineError*>(&error)) {
        ShowKarteiError(owner, *engineError, tableName);
    } else {
        ShowDBFehler(owner, QString::fromUtf8(error.what()), tableName);
    }
}

static int RecordIDOf(TDataSet& dataSet) {
    auto* table = dynamic_cast<TKarteiTable*>(&dataSet);
    return table ? table->RecordID() : 0;
}

// Returns the PC that is editing the current record: "\nPC: Anmeldung 2".
static QString EditingPCText(TDataSet& dataSet) {
    auto* table = dynamic_cast<TKarteiTable*>(&dataSet);
    const QString pc = table && table->Active() ? EditingPC(*table) : QString();
    return pc.isEmpty() ? pc : "\nPC: " + pc;
}

// Returns false if the current record was deleted.
static bool RefreshOrReportDeleted(TDataSet& dataSet, const QString& record) {
    const int recordID = RecordIDOf(dataSet);
    dataSet.Refresh();
    if (recordID != 0 && recordID == RecordIDOf(dataSet)) return true;
    ShowFehlerCaption(nullptr, "Hinweis", AppendRecordText(Deleted, record));
    return false;
}

// Returns daRetry after reading a changed record again, and daAbort after showing an error.
static TDataAction RefreshOrShowRecordError(TDataSet& dataSet, const EKarteiEngineError& error,
                                            const QString& record) {
    if (error.ErrorCode != KARTEI_KEYORRECDELETED) {
        // Names the editing PC only if the locked record is in this table, not in another table
        // that is changed by the same save.
        const bool isOfThisTable = FromAnsi(error.Names.TableName) == dataSet.TableName();
        const QString place =
            isOfThisTable && IsLockConflict(error) ? EditingPCText(dataSet) : QString();
        ShowKarteiError(nullptr, error, dataSet.TableName(), record + place);
        return daAbort;
    }
    try {
        return RefreshOrReportDeleted(dataSet, record) ? daRetry : daAbort;
    } catch (const EKarteiEngineError& refreshError) {
        ShowKarteiError(nullptr, refreshError, dataSet.TableName());
        return daAbort;
    }
}

void HandlePostError(TDataSet& dataSet, const EDatabaseError& error, TDataAction& action) {
    HandleRecordError(dataSet, error, action, {});
}

void HandleRecordError(TDataSet& dataSet, const EDatabaseError& error, TDataAction& action,
                       const QString& record) {
    const auto* engineError = dynamic_cast<const EKarteiEngineError*>(&error);
    if (!engineError) return;
    auto* const table = dynamic_cast<TKarteiTable*>(&dataSet);
    action = table && WaitUntilRecordLockable(*table, *engineError)
                 ? daRetry
                 : RefreshOrShowRecordError(dataSet, *engineError, record);
}

void HandleDeleteError(TDataSet& dataSet, const EDatabaseError& error, TDataAction& action,
                       const QString& record) {
    const auto* engineError = dynamic_cast<const EKarteiEngineError*>(&error);
    if (!engineError) return;
    action = daAbort;
    if (RefreshOrShowRecordError(dataSet, *engineError, record) != daRetry) return;
    ShowFehlerCaption(
        nullptr, "Hinweis",
        AppendRecordText("Dieser Datensatz wurde inzwischen geaendert.\\\\nBitte pruefen "
                         "Sie den neuen Inhalt, bevor Sie ihn loeschen.",
                         record));
}

void AbortIfRecordLocked(QWidget* owner, TDataSet& dataSet, const EKarteiEngineError& error,
                         const QString& record) {
    if (error.ErrorCode != KARTEI_RECLOCKFAILED) return;
    ShowKarteiError(owner, error, dataSet.TableName(), record + EditingPCText(dataSet));
    Abort();
}

bool IsLockConflictOrOutage(const EKarteiEngineError& error) {
    return IsLockConflict(error) || IsOutage(error);
}

void ShowRecordDeletedAbort(QWidget* owner, const QString& record) {
    ShowFehlerCaptionAbort(owner, "Hinweis", AppendRecordText(Deleted, record));
}

void ShowRecordChangedAbort(QWidget* owner, const QString& record) {
    ShowFehlerCaptionAbort(
        owner, "Hinweis",
        AppendRecordText("Dieser Datensatz wurde inzwischen geaendert.\\\\nBitte "
                         "pruefen Sie den neuen Inhalt und wiederholen Sie dann Ihre "
                         "Eingabe.",
                         record));
}
