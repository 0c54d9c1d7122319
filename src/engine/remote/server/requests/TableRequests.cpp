/*
 * Answers requests about whole tables: their properties, structure, contents and indexes. Handlers
 * unpack their arguments in the order in which they were packed, let the cursor or an engine
 * function do the work, and pack the reply. The Rules table wraps handlers by the state they need,
 * with RunWithUnopenedCursor for closed tables and RunOnOpenTable for open ones. Handlers that
 * change an open table finish by replying StateOf(cursor), which describes the cursor after the
 * work.
 */
#include "engine/cursor/TextIndex.h"
#include "engine/maintenance/TableWork.h"
#include "engine/remote/server/requests/CursorReplies.h"
#include "engine/transfer/Streams.h"
#include "engine/transfer/TableStream.h"

namespace kartei {

namespace {

using TReports = TKarteiCursorEventForwarder;

// Properties of a table

void GetDataHeader(TKarteiRequest& request, TKarteiCursor& cursor) {
    ReceiveTableName(request, cursor);
    TKarteiDataHeader header;
    const std::string password = cursor.GetDataHeader(header);
    request.Reply(header, password);
}

void TableSize(TKarteiRequest& request, TKarteiCursor& cursor) {
    request.Reply(cursor.TableSize());
}

void ReplyTextIndexParams(TKarteiRequest& request, TKarteiCursor& cursor) {
    const TKarteiTextSettings& settings = cursor.TextIndex().Settings();
    request.Reply(settings.StopWords, CharSetToText(settings.SpaceChars),
                  CharSetToText(settings.IncludeChars));
}

// Closed tables

// Wraps a request handler for closed tables: sets the table's name and exclusive use, then runs
// Handler. The request fails if the cursor is open.
template <void (*Handler)(TKarteiRequest&, TKarteiCursor&)>
void RunWithUnopenedCursor(TKarteiRequest& request, TKarteiCursor& cursor) {
    // Must come first, because the lines below would otherwise change the name and mode of a
    // cursor that is in use.
    cursor.CheckNotOpen();
    ReceiveTableName(request, cursor);
    cursor.Exclusive = true;
    cursor.ReadOnly = false;
    Handler(request, cursor);
}

void CreateTable(TKarteiRequest& request, TKarteiCursor& cursor) {
    TKarteiTableDefinition definition;
    // The two flags lie between the larger blocks of the request, so these four reads can't be
    // regrouped. The cursor is changed only after all of them have succeeded.
    const bool temporary = request.Get<bool>();
    UnpackTableSettings(request.In, definition);
    const bool overwriteExisting = request.Get<bool>();
    UnpackTableStructure(request.In, definition);
    cursor.Temporary = temporary;
    // This is no recursion: the arguments select the engine's function of the same name. The other
    // handlers here that share a name with an engine function work alike.
    CreateTable(cursor, std::move(definition), overwriteExisting, false);
}

void AlterTable(TKarteiRequest& request, TKarteiCursor& cursor) {
    TKarteiTableDefinition definition;
    UnpackTableSettings(request.In, definition);
    const auto [suppressBackups, progress, dataLost] = request.Get<bool, bool, bool>();
    UnpackTableStructure(request.In, definition);
    // Needs a name, because an unnamed forwarder would be destroyed at the end of this line,
    // before the work that it reports on begins.
    const TReports reports(request, cursor, {.Progress = progress, .DataLost = dataLost});
    AlterTable(cursor, std::move(definition), suppressBackups);
}

void RepairTable(TKarteiRequest& request, TKarteiCursor& cursor) {
    // The names are bound by position and all have the same type, so the compiler wouldn't notice
    // if two of them were swapped.
    const auto [verifyOnly, fixBlobSignatures, progress, log, forceIndexRebuild] =
        request.Get<bool, bool, bool, bool, bool>();
    const TReports reports(request, cursor, {.SteppedProgress = progress, .Log = log});
    request.Reply(RepairTable(cursor, verifyOnly, fixBlobSignatures, forceIndexRebuild));
}

void UpgradeTable(TKarteiRequest& request, TKarteiCursor& cursor) {
    const auto [progress, log] = request.Get<bool, bool>();
    const TReports reports(request, cursor, {.SteppedProgress = progress, .Log = log});
    UpgradeTable(cursor);
}

void OptimizeTable(TKarteiRequest& request, TKarteiCursor& cursor) {
    const auto [indexName, suppressBackups, progress] = request.Get<std::string, bool, bool>();
    const TReports reports(request, cursor, {.Progress = progress});
    OptimizeTable(cursor, indexName, suppressBackups);
}

void DeleteTable(TKarteiRequest&, TKarteiCursor& cursor) {
    cursor.DeleteTable();
}

void RenameTable(TKarteiRequest& request, TKarteiCursor& cursor) {
    // The request holds two names. RunWithUnopenedCursor has already read the table's present
    // name, so this one is the new name.
    cursor.RenameTable(UnpackTableName(request));
}

// Open tables

void EmptyTable(TKarteiRequest& request, TKarteiCursor& cursor) {
    CheckRequest(!cursor.ResultSet);
    cursor.EmptyTable();
    request.Reply(StateOf(cursor));
}

void CopyTable(TKarteiRequest& request, TKarteiCursor& cursor) {
    const auto databaseName = request.Get<std::string>();
    const std::string tableName = UnpackTableName(request);
    // The initial values matter for clients older than CopyDataVersion: they send no copyData, so
    // it stays true and the records are copied too.
    bool copyIndexes = false, progress = false, copyData = true;
    request.In.Unpack(copyIndexes, progress, Since(CopyDataVersion, copyData));
    // An empty database name is accepted for an ordinary table but not for a result set.
    CheckRequest(!cursor.ResultSet || !databaseName.empty());
    const TReports reports(request, cursor, {.Progress = progress});
    CopyTable(cursor, databaseName, tableName, copyIndexes, copyData);
    request.Reply(StateOf(cursor));
}

TKarteiStreamMode UnpackStreamMode(TKarteiRequest& request) {
    // Stays smPlain for clients that are older than StreamModeVersion and send no mode.
    TKarteiStreamMode mode = smPlain;
    request.In.Unpack(Since(StreamModeVersion, mode));
    // The number comes from the client, so anything above smChanges, the last mode accepted, is
    // refused before the callers compare it.
    CheckRequest(mode <= smChanges);
    return mode;
}

// Checks the rights to update and delete records before any change is stored.
void CheckRightsForChanges(TKarteiRequest& request, TKarteiCursor& cursor,
                           const TKarteiBytes& stream) {
    if (stream.empty()) return;
    TKarteiBytes record(cursor.RecordSize());
    for (TKarteiStreamReader reader(cursor, stream, smChanges); !reader.AtEnd();) {
        // Created before the record is read, so the blob handles in the buffer are released after
        // each pass, including one that ends with `continue` or an exception. The next pass reuses
        // the buffer.
        const TKarteiScopeGuard release(
            [&] { cursor.ReleaseBlobHandles(record.data(), fnCursor); });
        reader.ReadRecord(record.data());
        const TKarteiRecordHeader header = cursor.RecordHeader(record.data());
        // Records with the number 0 need neither right. For them, the drInsert of the request's
        // rule is the only check.
        if (header.Number == 0) continue;
        // For example, a stream with the numbers 0, 7 (rsDeleted) and 9 (another status) needs
        // drDelete for the second record and drUpdate for the third. If either right is missing,
        // CheckRight ends the request.
        request.Session().CheckRight(cursor.DatabaseManager(),
                                     header.Status == rsDeleted ? drDelete : drUpdate);
    }
}

void LoadFromStream(TKarteiRequest& request, TKarteiCursor& cursor) {
    GotoClientPosition(request, cursor);
    TKarteiBytes stream;
    request.In.Unpack(SizedBlock(stream));
    const TKarteiStreamMode mode = UnpackStreamMode(request);
    bool progress = false, errors = false;
    request.In.Unpack(progress, Since(StreamModeVersion, errors));
    CheckRequest(mode != smPopulate); // only for private copies, which stay on the client
    // Goes through the whole stream once before LoadFromStream reads it again from the start. With
    // a check during loading, a missing right at the third record would come after two records had
    // been processed.
    if (mode == smChanges) CheckRightsForChanges(request, cursor, stream);
    const TReports reports(request, cursor, {.Progress = progress, .CacheErrors = errors});
    LoadFromStream(cursor, stream, mode);
    request.Reply(StateOf(cursor));
}

void SaveToStream(TKarteiRequest& request, TKarteiCursor& cursor) {
    GotoClientPosition(request, cursor);
    const TKarteiStreamMode mode = UnpackStreamMode(request);
    // The flag is read while the forwarder is built, so this line must stay after
    // UnpackStreamMode, which reads the value before it.
    const TReports reports(request, cursor, {.Progress = request.Get<bool>()});
    // The stream must be complete before the state is taken in the next line, so that the state
    // includes any move of the cursor made by saving.
    request.Reply(SizedBlock(SaveToStream(cursor, mode)));
    request.Reply(StateOf(cursor));
}

// Indexes

template <auto Add>
void AddIndex(TKarteiRequest& request, TKarteiCursor& cursor) {
    // Add is the cursor's method for a primary or a secondary index, fixed at compile time by the
    // Rules table. Both requests therefore share one layout and differ only in that call.
    CheckRequest(!cursor.ResultSet);
    GotoClientPosition(request, cursor);
    TKarteiIndexDefinition definition;
    bool progress = false, dataLost = false;
    // Clients older than IndexDataLostVersion send no dataLost. It then stays false, and no such
    // events are requested from the forwarder.
    request.In.Unpack(definition, progress, Since(IndexDataLostVersion, dataLost));
    const TReports reports(request, cursor, {.Progress = progress, .DataLost = dataLost});
    (cursor.*Add)(definition, false);
    request.Reply(StateOf(cursor));
}

void DeleteIndex(TKarteiRequest& request, TKarteiCursor& cursor) {
    CheckRequest(!cursor.ResultSet);
    GotoClientPosition(request, cursor);
    cursor.DeleteIndex(request.Get<std::string>());
    request.Reply(StateOf(cursor));
}

void DeleteAllIndexes(TKarteiRequest& request, TKarteiCursor& cursor) {
    CheckRequest(!cursor.ResultSet);
    GotoClientPosition(request, cursor);
    cursor.DeleteAllIndexes();
    request.Reply(StateOf(cursor));
}

using C = TKarteiCursor;

// The request table keeps pointers to these entries, so the array must have static storage. The
// right in a rule is checked before the wrapper runs, thus before the cursor is touched.
// LoadFromStream demands further rights itself, because they depend on the records in the stream.
const TKarteiRequestRule Rules[] = {
    {REQUEST_GETDATAHEADER, NoRight, GetDataHeader},
    {REQUEST_TABLESIZE, NoRight, TableSize},
    {REQUEST_TEXTINDEXPARAMS, NoRight, RunOnOpenTable<ReplyTextIndexParams>},
    {REQUEST_CREATETABLE, drCreate, RunWithUnopenedCursor<CreateTable>},
    {REQUEST_ALTERTABLE, drAlter, RunWithUnopenedCursor<AlterTable>},
    {REQUEST_REPAIRTABLE, drMaintain, RunWithUnopenedCursor<RepairTable>},
    {REQUEST_UPGRADETABLE, drMaintain, RunWithUnopenedCursor<UpgradeTable>},
    {REQUEST_OPTIMIZETABLE, drMaintain, RunWithUnopenedCursor<OptimizeTable>},
    {REQUEST_DELETETABLE, drDrop, RunWithUnopenedCursor<DeleteTable>},
    {REQUEST_RENAMETABLE, drRename, RunWithUnopenedCursor<RenameTable>},
    {REQUEST_EMPTYTABLE, drDelete, RunOnOpenTable<EmptyTable>},
    {REQUEST_COPYTABLE, drCreate, RunOnOpenTable<CopyTable>},
    {REQUEST_LOADFROMSTREAM, drInsert, RunOnOpenTable<LoadFromStream>},
    {REQUEST_SAVETOSTREAM, NoRight, RunOnOpenTable<SaveToStream>},
    {REQUEST_ADDPRIMARYINDEX, drCreate, RunOnOpenTable<AddIndex<&C::AddPrimaryIndex>>},
    {REQUEST_ADDSECONDARYINDEX, drCreate, RunOnOpenTable<AddIndex<&C::AddSecondaryIndex>>},
    {REQUEST_DELETEINDEX, drDrop, RunOnOpenTable<DeleteIndex>},
    {REQUEST_DELETEALLINDEXES, drDrop, RunOnOpenTable<DeleteAllIndexes>},
};

} // namespace

TKarteiRequestRules TableRequests() {
    return Rules;
}

} // namespace kartei
