// What a remote cursor does with whole tables and their indexes.

#include "base/Abort.h"
#include "base/Text.h"
#include "engine/maintenance/TextSettings.h"
#include "engine/remote/client/RemoteCursor.h"
#include "engine/support/TextRoutines.h"

namespace kartei {

// What a table is like

std::string TKarteiRemoteCursor::GetDataHeader(TKarteiDataHeader& header) {
    if (FCursor.IsOpen()) {
        FCursor.Data().GetHeader(header);
        return FTable->Image->Password;
    }
    std::string password;
    Call({REQUEST_GETDATAHEADER}, FCursor.TableName()).Unpack(header, password);
    return password;
}

TKarteiTextSettings TKarteiRemoteCursor::TextSettings() {
    auto [stopWords, spaceChars, includeChars] =
        Call({REQUEST_TEXTINDEXPARAMS}).Get<std::vector<std::string>, std::string, std::string>();
    return {std::move(stopWords), TextToCharSet(spaceChars), TextToCharSet(includeChars)};
}

// Closed tables

void TKarteiRemoteCursor::CreateTable(const TKarteiTableDefinition& definition,
                                      bool overwriteExisting) {
    Call({REQUEST_CREATETABLE}, FCursor.TableName(), FCursor.Temporary, [&](TKarteiPacker& out) {
        PackTableSettings(out, definition);
        PackTableStructure(out.Pack(overwriteExisting), definition);
    });
}

void TKarteiRemoteCursor::AlterTable(const TKarteiTableDefinition& definition,
                                     bool suppressBackups) {
    Call({REQUEST_ALTERTABLE}, FCursor.TableName(), [&](TKarteiPacker& out) {
        PackTableSettings(out, definition);
        out.Pack(suppressBackups, bool(FCursor.OnProgress), bool(FCursor.OnDataLost));
        PackTableStructure(out, definition);
    });
}

bool TKarteiRemoteCursor::RepairTable(bool verifyOnly, bool fixBlobSignatures,
                                      bool forceIndexRebuild) {
    return Call({REQUEST_REPAIRTABLE}, FCursor.TableName(), verifyOnly, fixBlobSignatures,
                bool(FCursor.OnSteppedProgress), bool(FCursor.OnLog), forceIndexRebuild)
        .Get<bool>();
}

void TKarteiRemoteCursor::UpgradeTable() {
    const TKarteiScopeGuard forget([&] {
        FCursor.OnSteppedProgress = nullptr;
        FCursor.OnLog = nullptr;
    });
    Call({REQUEST_UPGRADETABLE}, FCursor.TableName(), bool(FCursor.OnSteppedProgress),
         bool(FCursor.OnLog));
}

void TKarteiRemoteCursor::OptimizeTable(std::string_view indexName, bool suppressBackups) {
    Call({REQUEST_OPTIMIZETABLE}, FCursor.TableName(), indexName, suppressBackups,
         bool(FCursor.OnProgress));
}

// Open tables

void TKarteiRemoteCursor::EmptyTable() {
    TableChanged();
    TakeState(Call({REQUEST_EMPTYTABLE}));
}

void TKarteiRemoteCursor::CopyTable(std::string_view databaseName, std::string_view tableName,
                                    bool copyIndexes, bool copyData) {
    BringServerHere();
    TakeState(Call({REQUEST_COPYTABLE}, Utf8ToAnsi(databaseName), tableName, copyIndexes,
                   bool(FCursor.OnProgress), Since(CopyDataVersion, copyData)));
}

TKarteiBytes TKarteiRemoteCursor::SaveToStream(TKarteiStreamMode mode) {
    TKarteiUnpacker reply =
        CallHere({REQUEST_SAVETOSTREAM}, Since(StreamModeVersion, mode), bool(FCursor.OnProgress));
    TKarteiBytes stream;
    TakeState(reply.Unpack(SizedBlock(stream)));
    return stream;
}

// The handler can't read or change BLOBs: the server serves no request for them meanwhile.
void TKarteiRemoteCursor::LoadFromStream(std::span<const std::uint8_t> source,
                                         TKarteiStreamMode mode) {
    TKarteiCacheResponse response = crFail;
    const auto onCacheError = [&](TKarteiCacheConflict& conflict) {
        if (!FCursor.OnCacheError || std::ssize(conflict.Record) != FCursor.RecordSize() ||
            conflict.OldRecord.size() != conflict.Record.size())
            return crFail;
        conflict.Error.Names.RemoteName = FSession.GetRemoteLocation();
        const EKarteiEngineError error(conflict.ErrorCode, conflict.Error.Names);
        return response = FCursor.OnCacheError(conflict.RecordNumber, conflict.Record.data(),
                                               conflict.OldRecord.data(), error, conflict.Operation,
                                               conflict.Retrying);
    };
    TableChanged();
    const TKarteiScopeGuard seeWhatWasStored([&] { // also before a failure
        if (FSession.Connected()) BringServerHere();
    });
    try {
        TakeState(CallHere({REQUEST_LOADFROMSTREAM, {.OnCacheError = onCacheError}},
                           SizedBlock(source), Since(StreamModeVersion, mode),
                           bool(FCursor.OnProgress),
                           Since(StreamModeVersion, bool(FCursor.OnCacheError))));
    } catch (const EKarteiEngineError&) {
        if (response == crAbort) Abort();
        throw;
    }
}

// Indexes. The server doesn't send the definitions again, so the same is done to those here

void TKarteiRemoteCursor::ChangeIndexes(const std::function<TKarteiUnpacker()>& request,
                                        const std::function<void()>& changeDefinitions) {
    FCursor.CheckTransaction();
    FCursor.CheckExclusive();
    FCursor.FreeCachedUpdatesCursor(); // it has the indexes of before
    TKarteiUnpacker reply = ChangeSets(request);
    changeDefinitions();
    FCursor.ReloadIndexes();
    FCursor.FRangeInEffect = false;
    TakeState(reply);
}

void TKarteiRemoteCursor::AddIndex(const TKarteiIndexDefinition& definition, bool isPrimary,
                                   bool suppressKeyViolation) {
    TKarteiCall call = {isPrimary ? REQUEST_ADDPRIMARYINDEX : REQUEST_ADDSECONDARYINDEX};
    if (suppressKeyViolation) {
        call.Callbacks.OnDataLost = [](auto, auto&, bool& proceed, bool& stopAsking) {
            proceed = stopAsking = true;
        };
    }
    const auto request = [&] {
        return CallHere(call, definition, bool(FCursor.OnProgress),
                        Since(IndexDataLostVersion, suppressKeyViolation || FCursor.OnDataLost));
    };
    ChangeIndexes(request, [&] {
        const TKarteiIndexDefinition verified = FCursor.VerifyNewIndex(definition, isPrimary);
        TKarteiIndexFile& file = FCursor.Index();
        isPrimary ? file.AddPrimaryIndex(verified) : file.AddSecondaryIndex(verified);
    });
}

void TKarteiRemoteCursor::DeleteIndex(std::string_view indexName) {
    const auto deleteIt = [&] {
        FCursor.SelectIndexPos(PrimaryIndexPos);
        for (int pos = PrimaryIndexPos; pos <= FCursor.IndexCount(); pos++) {
            if (SameName(FCursor.GetIndexDefinition(pos).IndexName, indexName))
                return FCursor.Index().DeleteIndex(pos, true);
        }
    };
    ChangeIndexes([&] { return CallHere({REQUEST_DELETEINDEX}, indexName); }, deleteIt);
}

void TKarteiRemoteCursor::DeleteAllIndexes() {
    const auto deleteAll = [&] {
        FCursor.SelectIndexPos(PrimaryIndexPos);
        for (int pos = FCursor.IndexCount(); pos >= 0; pos--)
            FCursor.Index().DeleteIndex(pos, true);
    };
    ChangeIndexes([&] { return CallHere({REQUEST_DELETEALLINDEXES}); }, deleteAll);
}

} // namespace kartei
