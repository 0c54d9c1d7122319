// Requests about whole tables and their indexes.

#include "engine/fulltext/TextIndex.h"
#include "engine/remote/requests/CursorReplies.h"
#include "engine/transfer/TableStream.h"

namespace kartei {

namespace {

using TReports = TKarteiCursorReports;

// What a table is like

void GetDataHeader(TKarteiRequest& request, TKarteiCursor& cursor) {
    TakeTableName(request, cursor);
    TKarteiDataHeader header;
    const std::string password = cursor.GetDataHeader(header);
    request.Reply(header, password);
}

void TableSize(TKarteiRequest& request, TKarteiCursor& cursor) {
    request.Reply(cursor.TableSize());
}

void TextIndexParams(TKarteiRequest& request, TKarteiCursor& cursor) {
    const TKarteiTextSettings& settings = cursor.TextIndex().Settings();
    request.Reply(settings.StopWords, CharSetToText(settings.SpaceChars),
                  CharSetToText(settings.IncludeChars));
}

// Closed tables

// For the table of rules: the request names the table, and the work has it for itself.
template <void (*Handler)(TKarteiRequest&, TKarteiCursor&)>
void WhenClosed(TKarteiRequest& request, TKarteiCursor& cursor) {
    cursor.CheckNotOpen();
    TakeTableName(request, cursor);
    cursor.Exclusive = true;
    cursor.ReadOnly = false;
    Handler(request, cursor);
}

void CreateTable(TKarteiRequest& request, TKarteiCursor& cursor) {
    TKarteiTableDefinition definition;
    const bool temporary = request.Get<bool>();
    UnpackTableSettings(request.In, definition);
    const bool overwriteExisting = request.Get<bool>();
    UnpackTableStructure(request.In, definition);
    cursor.Temporary = temporary;
    cursor.CreateTable(std::move(definition), overwriteExisting, false);
}

void AlterTable(TKarteiRequest& request, TKarteiCursor& cursor) {
    TKarteiTableDefinition definition;
    UnpackTableSettings(request.In, definition);
    const auto [suppressBackups, progress, dataLost] = request.Get<bool, bool, bool>();
    UnpackTableStructure(request.In, definition);
    const TReports reports(request, cursor, {.Progress = progress, .DataLost = dataLost});
    cursor.AlterTable(std::move(definition), suppressBackups);
}

void RepairTable(TKarteiRequest& request, TKarteiCursor& cursor) {
    const auto [verifyOnly, fixBlobSignatures, progress, log, forceIndexRebuild] =
        request.Get<bool, bool, bool, bool, bool>();
    const TReports reports(request, cursor, {.SteppedProgress = progress, .Log = log});
    request.Reply(cursor.RepairTable(verifyOnly, fixBlobSignatures, forceIndexRebuild));
}

void UpgradeTable(TKarteiRequest& request, TKarteiCursor& cursor) {
    const auto [progress, log] = request.Get<bool, bool>();
    const TReports reports(request, cursor, {.SteppedProgress = progress, .Log = log});
    cursor.UpgradeTable();
}

void OptimizeTable(TKarteiRequest& request, TKarteiCursor& cursor) {
    const auto [indexName, suppressBackups, progress] = request.Get<std::string, bool, bool>();
    const TReports reports(request, cursor, {.Progress = progress});
    cursor.OptimizeTable(indexName, suppressBackups);
}

void DeleteTable(TKarteiRequest&, TKarteiCursor& cursor) {
    cursor.DeleteTable();
}

void RenameTable(TKarteiRequest& request, TKarteiCursor& cursor) {
    cursor.RenameTable(GetTableName(request));
}

// Open tables

// The result of a statement keeps the structure that the statement gave it.
void EmptyTable(TKarteiRequest& request, TKarteiCursor& cursor) {
    CheckRequest(!cursor.ResultSet);
    cursor.EmptyTable();
    request.Reply(StateOf(cursor));
}

void CopyTable(TKarteiRequest& request, TKarteiCursor& cursor) {
    const auto databaseName = request.Get<std::string>();
    const std::string tableName = GetTableName(request);
    bool copyIndexes = false, progress = false, copyData = true;
    request.In.Unpack(copyIndexes, progress, Since(CopyDataVersion, copyData));
    CheckRequest(!cursor.ResultSet || !databaseName.empty());
    const TReports reports(request, cursor, {.Progress = progress});
    cursor.CopyTable(databaseName, tableName, copyIndexes, copyData);
    request.Reply(StateOf(cursor));
}

TKarteiStreamMode GetStreamMode(TKarteiRequest& request) {
    TKarteiStreamMode mode = smPlain;
    request.In.Unpack(Since(StreamModeVersion, mode));
    CheckRequest(mode <= smChanges);
    return mode;
}

// A stream of changes can do more than insert. All of it is looked at before any is stored.
void CheckRightsForChanges(TKarteiRequest& request, TKarteiCursor& cursor,
                           const TKarteiBytes& stream) {
    if (stream.empty()) return;
    TKarteiBytes record(cursor.RecordSize());
    for (TKarteiStreamReader reader(cursor, stream, smChanges); !reader.AtEnd();) {
        const TKarteiScopeGuard release(
            [&] { cursor.ReleaseBlobHandles(record.data(), fnCursor); });
        reader.ReadRecord(record.data());
        const TKarteiRecordHeader header = cursor.RecordHeader(record.data());
        if (header.Number == 0) continue;
        request.Session().CheckRight(cursor.DatabaseManager(),
                                     header.Status == rsDeleted ? drDelete : drUpdate);
    }
}

void LoadFromStream(TKarteiRequest& request, TKarteiCursor& cursor) {
    TakePosition(request, cursor);
    TKarteiBytes stream;
    request.In.Unpack(SizedBlock(stream));
    const TKarteiStreamMode mode = GetStreamMode(request);
    bool progress = false, errors = false;
    request.In.Unpack(progress, Since(StreamModeVersion, errors));
    CheckRequest(mode != smPopulate); // that is for private copies, and those stay on the client
    if (mode == smChanges) CheckRightsForChanges(request, cursor, stream);
    const TReports reports(request, cursor, {.Progress = progress, .CacheErrors = errors});
    cursor.LoadFromStream(stream, mode);
    request.Reply(StateOf(cursor));
}

void SaveToStream(TKarteiRequest& request, TKarteiCursor& cursor) {
    TakePosition(request, cursor);
    const TKarteiStreamMode mode = GetStreamMode(request);
    const TReports reports(request, cursor, {.Progress = request.Get<bool>()});
    request.Reply(SizedBlock(cursor.SaveToStream(mode)));
    request.Reply(StateOf(cursor));
}

// Indexes

template <auto Add>
void AddIndex(TKarteiRequest& request, TKarteiCursor& cursor) {
    CheckRequest(!cursor.ResultSet);
    TakePosition(request, cursor);
    TKarteiIndexDefinition definition;
    bool progress = false, dataLost = false;
    request.In.Unpack(definition, progress, Since(IndexDataLostVersion, dataLost));
    const TReports reports(request, cursor, {.Progress = progress, .DataLost = dataLost});
    (cursor.*Add)(definition, false);
    request.Reply(StateOf(cursor));
}

void DeleteIndex(TKarteiRequest& request, TKarteiCursor& cursor) {
    CheckRequest(!cursor.ResultSet);
    TakePosition(request, cursor);
    cursor.DeleteIndex(request.Get<std::string>());
    request.Reply(StateOf(cursor));
}

void DeleteAllIndexes(TKarteiRequest& request, TKarteiCursor& cursor) {
    CheckRequest(!cursor.ResultSet);
    TakePosition(request, cursor);
    cursor.DeleteAllIndexes();
    request.Reply(StateOf(cursor));
}

using C = TKarteiCursor;

const TKarteiRequestRule Rules[] = {
    {REQUEST_GETDATAHEADER, NoRight, Repeatable, GetDataHeader},
    {REQUEST_TABLESIZE, NoRight, Repeatable, TableSize},
    {REQUEST_TEXTINDEXPARAMS, NoRight, Repeatable, WhenOpen<TextIndexParams>},
    {REQUEST_CREATETABLE, drCreate, Once, WhenClosed<CreateTable>},
    {REQUEST_ALTERTABLE, drAlter, Once, WhenClosed<AlterTable>},
    {REQUEST_REPAIRTABLE, drMaintain, Once, WhenClosed<RepairTable>},
    {REQUEST_UPGRADETABLE, drMaintain, Once, WhenClosed<UpgradeTable>},
    {REQUEST_OPTIMIZETABLE, drMaintain, Once, WhenClosed<OptimizeTable>},
    {REQUEST_DELETETABLE, drDrop, Once, WhenClosed<DeleteTable>},
    {REQUEST_RENAMETABLE, drRename, Once, WhenClosed<RenameTable>},
    {REQUEST_EMPTYTABLE, drDelete, Once, WhenOpen<EmptyTable>},
    {REQUEST_COPYTABLE, drCreate, Once, WhenOpen<CopyTable>},
    {REQUEST_LOADFROMSTREAM, drInsert, Once, WhenOpen<LoadFromStream>},
    {REQUEST_SAVETOSTREAM, NoRight, Repeatable, WhenOpen<SaveToStream>},
    {REQUEST_ADDPRIMARYINDEX, drCreate, Once, WhenOpen<AddIndex<&C::AddPrimaryIndex>>},
    {REQUEST_ADDSECONDARYINDEX, drCreate, Once, WhenOpen<AddIndex<&C::AddSecondaryIndex>>},
    {REQUEST_DELETEINDEX, drDrop, Once, WhenOpen<DeleteIndex>},
    {REQUEST_DELETEALLINDEXES, drDrop, Once, WhenOpen<DeleteAllIndexes>},
};

} // namespace

TKarteiRequestRules TableRequests() {
    return Rules;
}

} // namespace kartei
