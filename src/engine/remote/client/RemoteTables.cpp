/*
 * Runs the operations of a remote cursor that concern a whole table. The work happens on the
 * server: a method checks its preconditions, packs a request and takes the result from the reply.
 * Requests in the section for closed tables carry TableName(), while those that change, copy or
 * stream the open table hand the rest of their reply to UnpackState(). Index changes go through
 * ChangeIndexes(), which repeats them on the client's own definitions.
 */
#include "base/Abort.h"
#include "base/Text.h"
#include "engine/fulltext/TextSettings.h"
#include "engine/remote/client/RemoteCursor.h"
#include "engine/support/text/TextRoutines.h"

namespace kartei {

// Properties of a table

std::string TKarteiRemoteCursor::GetDataHeader(TKarteiDataHeader& header) const {
    // An open table is answered from the client's own data without a request, for which
    // FTable->Image must be set. A closed one is looked up on the server by name.
    if (IsOpen()) {
        Data().GetHeader(header);
        return FTable->Image->Password;
    }
    std::string password;
    Ask({REQUEST_GETDATAHEADER}, TableName()).Unpack(header, password);
    return password;
}

std::int64_t TKarteiRemoteCursor::TableSize() const {
    // A closed table gives 0 without a request. The size of an open one is asked anew with each
    // call.
    return IsOpen() ? Ask({REQUEST_TABLESIZE}).Get<std::int64_t>() : 0;
}

TKarteiTextSettings TKarteiRemoteCursor::ReadTextIndexSettings() {
    auto [stopWords, spaceChars, includeChars] =
        Call({REQUEST_TEXTINDEXPARAMS}).Get<std::vector<std::string>, std::string, std::string>();
    return {std::move(stopWords), TextToCharSet(spaceChars), TextToCharSet(includeChars)};
}

// Closed tables

void TKarteiRemoteCursor::CreateTable(const TKarteiTableDefinition& definition,
                                      bool overwriteExisting) {
    Call({REQUEST_CREATETABLE}, TableName(), Temporary, [&](TKarteiPacker& out) {
        // The order of the items is the message format: settings, overwriteExisting, structure.
        // AlterTable() puts its three flags in the same place.
        PackTableSettings(out, definition);
        PackTableStructure(out.Pack(overwriteExisting), definition);
    });
}

void TKarteiRemoteCursor::AlterTable(const TKarteiTableDefinition& definition,
                                     bool suppressBackups) {
    Call({REQUEST_ALTERTABLE}, TableName(), [&](TKarteiPacker& out) {
        PackTableSettings(out, definition);
        // The handlers stay on the client; the server only learns whether they are set.
        out.Pack(suppressBackups, bool(OnProgress), bool(OnDataLost));
        PackTableStructure(out, definition);
    });
}

bool TKarteiRemoteCursor::RepairTable(bool verifyOnly, bool fixBlobSignatures,
                                      bool forceIndexRebuild) {
    return Call({REQUEST_REPAIRTABLE}, TableName(), verifyOnly, fixBlobSignatures,
                bool(OnSteppedProgress), bool(OnLog), forceIndexRebuild)
        .Get<bool>();
}

void TKarteiRemoteCursor::UpgradeTable() {
    // The handlers serve a single upgrade. The guard clears them even if the request throws, so
    // they must be set again before the next call.
    const TKarteiScopeGuard forget([&] {
        OnSteppedProgress = nullptr;
        OnLog = nullptr;
    });
    Call({REQUEST_UPGRADETABLE}, TableName(), bool(OnSteppedProgress), bool(OnLog));
}

void TKarteiRemoteCursor::OptimizeTable(std::string_view indexName, bool suppressBackups) {
    Call({REQUEST_OPTIMIZETABLE}, TableName(), indexName, suppressBackups, bool(OnProgress));
}

void TKarteiRemoteCursor::DeleteTable() {
    CheckTransaction();
    CheckNotOpen();
    Call({REQUEST_DELETETABLE}, TableName());
}

void TKarteiRemoteCursor::RenameTable(std::string_view newTableName) {
    CheckTransaction();
    CheckNotOpen();
    Call({REQUEST_RENAMETABLE}, TableName(), newTableName);
}

// Open tables

void TKarteiRemoteCursor::EmptyTable() {
    CheckTransaction();
    CheckExclusive();
    // Comes before the request, so it takes effect even if the request then fails.
    TableChanged();
    UnpackState(Call({REQUEST_EMPTYTABLE}));
}

void TKarteiRemoteCursor::CopyTable(std::string_view databaseName, std::string_view tableName,
                                    bool copyIndexes, bool copyData) {
    SyncServerPosition();
    UnpackState(Call({REQUEST_COPYTABLE}, Utf8ToAnsi(databaseName), tableName, copyIndexes,
                     bool(OnProgress), Since(CopyDataVersion, copyData)));
}

TKarteiBytes TKarteiRemoteCursor::SaveToStream(TKarteiStreamMode mode) {
    TKarteiUnpacker reply =
        CallWithPosition({REQUEST_SAVETOSTREAM}, Since(StreamModeVersion, mode), bool(OnProgress));
    TKarteiBytes stream;
    // The stream comes first in the reply and the state follows, so the block must be unpacked
    // before UnpackState() reads on.
    UnpackState(reply.Unpack(SizedBlock(stream)));
    return stream;
}

// OnCacheError can't read or change BLOBs: the server rejects such requests during this callback.
void TKarteiRemoteCursor::LoadFromStream(std::span<const std::uint8_t> source,
                                         TKarteiStreamMode mode) {
    // Keeps the handler's answer for the catch block, where crAbort turns the engine error into
    // Abort(). After another answer the error itself goes on to the caller.
    TKarteiCacheResponse response = crFail;
    const auto onCacheError = [&](TKarteiCacheConflict& conflict) {
        // The handler gets bare pointers, so both records must have exactly the table's record
        // size. Otherwise it isn't called and the answer is crFail.
        if (!OnCacheError || std::ssize(conflict.Record) != RecordSize() ||
            conflict.OldRecord.size() != conflict.Record.size())
            return crFail;
        conflict.Error.Names.RemoteName = FSession.GetRemoteLocation();
        const EKarteiEngineError error(conflict.ErrorCode, conflict.Error.Names);
        return response = OnCacheError(conflict.RecordNumber, conflict.Record.data(),
                                       conflict.OldRecord.data(), error, conflict.Operation,
                                       conflict.Retrying);
    };
    TableChanged();
    const TKarteiScopeGuard refresh([&] { // even if loading fails
        if (FSession.Connected()) SyncServerPosition();
    });
    try {
        UnpackState(CallWithPosition({REQUEST_LOADFROMSTREAM, {.OnCacheError = onCacheError}},
                                     SizedBlock(source), Since(StreamModeVersion, mode),
                                     bool(OnProgress),
                                     Since(StreamModeVersion, bool(OnCacheError))));
    } catch (const EKarteiEngineError&) {
        if (response == crAbort) Abort();
        throw;
    }
}

// Indexes. The server doesn't send the new definitions, so the client changes its own in the same
// way.

void TKarteiRemoteCursor::ChangeIndexes(const std::function<TKarteiUnpacker()>& request,
                                        const std::function<void()>& changeDefinitions) {
    CheckTransaction();
    CheckExclusive();
    PrivateCopy = {}; // it has the old indexes
    TKarteiUnpacker reply = CallChangingFilters(request);
    // Follows the request, so that a refusal by the server leaves the client's definitions as they
    // were.
    changeDefinitions();
    ResetIndexKeys();
    FRangeInEffect = false;
    // Comes last, when the client's indexes match the server's again.
    UnpackState(reply);
}

void TKarteiRemoteCursor::AddIndex(const TKarteiIndexDefinition& definition, bool isPrimary,
                                   bool suppressKeyViolation) {
    TKarteiCall call = {isPrimary ? REQUEST_ADDPRIMARYINDEX : REQUEST_ADDSECONDARYINDEX};
    if (suppressKeyViolation) {
        // Accepts the loss at the first question and stops further ones.
        call.Callbacks.OnDataLost = [](auto, auto&, bool& proceed, bool& stopAsking) {
            proceed = stopAsking = true;
        };
    }
    const auto request = [&] {
        return CallWithPosition(call, definition, bool(OnProgress),
                                Since(IndexDataLostVersion, suppressKeyViolation || OnDataLost));
    };
    ChangeIndexes(request, [&] {
        // The server gets the definition as the caller gave it; the client completes its own copy.
        const TKarteiIndexDefinition verified = VerifyAndCompleteIndex(definition, isPrimary);
        TKarteiIndexFile& file = Index();
        isPrimary ? file.AddPrimaryIndex(verified) : file.AddSecondaryIndex(verified);
    });
}

void TKarteiRemoteCursor::DeleteIndex(std::string_view indexName) {
    const auto deleteIt = [&] {
        // The selected index may be the one to be deleted, so the selection moves away first.
        SelectIndexPos(PrimaryIndexPos);
        for (int pos = PrimaryIndexPos; pos <= IndexCount(); pos++) {
            if (SameName(GetIndexDefinition(pos).IndexName, indexName))
                return Index().DeleteIndex(pos, true);
        }
    };
    ChangeIndexes([&] { return CallWithPosition({REQUEST_DELETEINDEX}, indexName); }, deleteIt);
}

void TKarteiRemoteCursor::DeleteAllIndexes() {
    const auto deleteAll = [&] {
        SelectIndexPos(PrimaryIndexPos);
        // Goes downwards, so that a deletion can't shift the positions still to come. With an
        // IndexCount() of 2, it deletes 2, 1 and 0.
        for (int pos = IndexCount(); pos >= 0; pos--) Index().DeleteIndex(pos, true);
    };
    ChangeIndexes([&] { return CallWithPosition({REQUEST_DELETEALLINDEXES}); }, deleteAll);
}

} // namespace kartei
