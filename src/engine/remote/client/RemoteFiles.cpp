/*
 * Has the server import, export, back up and restore: the client packs file name, field
 * definitions and options into one request and takes the result from the reply. Import and export
 * go through the table's cursor, whose position is sent and whose state is updated from the reply.
 * Backup requests go through the session and name the database by its RemoteID.
 */
#include "engine/remote/client/RemoteFiles.h"

#include "base/Text.h"
#include "engine/remote/client/RemoteCursor.h"
#include "engine/remote/protocol/FileItems.h"

namespace kartei {

namespace {

// Shared by backup and restore, which differ in the request code and in `values`. The last two
// flags tell the server which callbacks are set: with only OnLog they are false and true.
template <class... T>
bool RequestBackupWork(TKarteiDatabaseManager& database, TKarteiRequestCode code,
                       const std::string& backupName, const TKarteiBackupEvents& events,
                       const T&... values) {
    database.CheckTransaction();
    TKarteiUnpacker reply = database.Session().Remote()->Call(
        {code, {.OnSteppedProgress = events.OnSteppedProgress, .OnLog = events.OnLog}},
        database.RemoteID, Utf8ToAnsi(backupName), values..., bool(events.OnSteppedProgress),
        bool(events.OnLog));
    return reply.Get<bool>();
}

} // namespace

void ImportOrExportOnServer(TKarteiCursor& cursor, TKarteiRequestCode code,
                            const std::string& fileName, const std::vector<int>& fields,
                            const TKarteiTextFormat& format) {
    std::vector<TKarteiFieldDefinition> definitions;
    for (const int position : fields) {
        // Position 0 becomes a blank definition, so the list keeps its length and order: {2, 0, 3}
        // sends three definitions, the second one blank.
        definitions.push_back(position == 0 ? TKarteiFieldDefinition()
                                            : cursor.GetFieldDefinitionByPos(position));
    }
    TKarteiRemoteCursor& remote = *cursor.Remote();
    // An export leaves the table as it is, so only an import advances the change counter.
    if (code == REQUEST_IMPORTTABLE) remote.TableChanged();
    remote.UnpackState(remote.CallWithPosition(
        {code}, Utf8ToAnsi(fileName), format.Delimiter,
        [&](TKarteiPacker& out) { PackFields(out, definitions); }, TKarteiTextFormatItems{format},
        bool(cursor.OnProgress)));
}

bool RemoteBackup(TKarteiDatabaseManager& database, const std::string& backupName,
                  const std::string& description, int compression,
                  const std::vector<std::string>& tableNames, const TKarteiBackupEvents& events) {
    return RequestBackupWork(database, REQUEST_BACKUP, backupName, events, description,
                             static_cast<std::uint8_t>(compression), tableNames);
}

std::optional<TKarteiBackupInfo> RemoteBackupInfo(const TKarteiDatabaseManager& database,
                                                  const std::string& backupName) {
    const auto [isBackup, info] = database.Session().Remote()->Ask<bool, TKarteiBackupInfoItems>(
        REQUEST_BACKUPINFO, database.RemoteID, Utf8ToAnsi(backupName));
    // The info is unpacked in either case, but counts only if the server found a backup.
    return isBackup ? std::optional<TKarteiBackupInfo>(info) : std::nullopt;
}

bool RemoteRestore(TKarteiDatabaseManager& database, const std::string& backupName,
                   const std::vector<std::string>& tableNames, const TKarteiBackupEvents& events) {
    return RequestBackupWork(database, REQUEST_RESTORE, backupName, events, tableNames);
}

} // namespace kartei
