/*
 * Imports and exports tables as text files, and makes, inspects and restores backups, with files
 * on the server's side. File names arrive as ANSI text and are converted to UTF-8 before use. The
 * backup handlers pass the name through a check that returns the path for the database. If the
 * client wants progress reports, they also serve to stop the work once it has disconnected.
 */
#include "base/Text.h"
#include "engine/remote/protocol/FileItems.h"
#include "engine/remote/server/ServerFiles.h"
#include "engine/remote/server/requests/CursorReplies.h"
#include "engine/transfer/TextFiles.h"

namespace kartei {

namespace {

std::string UnpackFileName(TKarteiRequest& request) {
    return AnsiToUtf8(request.Get<std::string>());
}

// `Transfer` itself checks whether the user may use the file, by asking the session.
template <auto Transfer>
void ImportOrExportTable(TKarteiRequest& request, TKarteiCursor& cursor) {
    GotoClientPosition(request, cursor);
    const std::string fileName = UnpackFileName(request);
    TKarteiTextFormatItems format;
    // The delimiter comes before the field list in the request and the format items after it, so
    // `format` is filled in two steps.
    request.In.Unpack(format.Delimiter);
    std::vector<int> fields;
    for (const TKarteiFieldDefinition& field : UnpackFields(request.In)) {
        const std::string name = field.FieldName.Str();
        // An unnamed field gets position 0, which can't be mistaken for a real field, because
        // positions start at 1.
        fields.push_back(name.empty() ? 0 : cursor.GetFieldPos(name));
    }
    request.In.Unpack(format);
    // Must be a named object that lives until Transfer() returns. A temporary would remove its
    // handlers again before the transfer starts.
    const TKarteiCursorEventForwarder reports(request, cursor, {.Progress = request.Get<bool>()});
    Transfer(cursor, fileName, fields, format);
    request.Reply(StateOf(cursor));
}

TKarteiBackupEvents UnpackEvents(TKarteiRequest& request) {
    const auto [progress, log] = request.Get<bool, bool>();
    const TKarteiCallbacks& client = request.Session().Callbacks();
    TKarteiBackupEvents events;
    if (progress)
        events.OnSteppedProgress = UntilClientIsGone(request.Session(), client.OnSteppedProgress);
    if (log) events.OnLog = client.OnLog;
    return events;
}

void Backup(TKarteiRequest& request, TKarteiDatabaseManager& database) {
    const std::string file =
        CheckedBackupTarget(request.Session(), database, UnpackFileName(request));
    const auto [description, compression] = request.Get<std::string, std::uint8_t>();
    const std::vector<std::string> tables = UnpackTableNames(request, request.Get<int>());
    // The event flags are the last items of the request, and UnpackEvents() is the single read in
    // this call, so the order of the arguments doesn't matter.
    request.Reply(database.Backup(file, description, compression, tables, UnpackEvents(request)));
}

void BackupInfo(TKarteiRequest& request, TKarteiDatabaseManager& database) {
    const auto info = database.BackupInfo(
        CheckedBackupFile(request.Session(), database, UnpackFileName(request)));
    // If there is no info, false is followed by default values, so the reply has the same layout
    // in both cases.
    request.Reply(info.has_value(), TKarteiBackupInfoItems{info.value_or(TKarteiBackupInfo())});
}

void Restore(TKarteiRequest& request, TKarteiDatabaseManager& database) {
    const std::string file =
        CheckedBackupFile(request.Session(), database, UnpackFileName(request));
    const std::vector<std::string> tables = UnpackTableNames(request, request.Get<int>());
    request.Reply(database.Restore(file, tables, UnpackEvents(request)));
}

const TKarteiRequestRule Rules[] = {
    {REQUEST_IMPORTTABLE, drInsert, RunOnOpenTable<ImportOrExportTable<ImportTable>>},
    {REQUEST_EXPORTTABLE, NoRight, RunOnOpenTable<ImportOrExportTable<ExportTable>>},
    {REQUEST_BACKUP, drBackup, Backup},
    {REQUEST_BACKUPINFO, drRestore, BackupInfo},
    {REQUEST_RESTORE, drRestore, Restore},
};

} // namespace

TKarteiRequestRules FileRequests() {
    return Rules;
}

} // namespace kartei
