// Cached updates of the dataset and its store. They change a private copy of the records, until the
// engine applies the changes to the table (engine/transfer/CachedUpdates.h).
#include "base/Abort.h"
#include "engine/transfer/CachedUpdates.h"
#include "tables/dataset/DataSource.h"
#include "tables/engine/KarteiRecord.h"
#include "tables/engine/KarteiStoreRecord.h"

#include <QScopeGuard>

using namespace kartei;

// --- The dataset ---

struct TKarteiDataSet::TParked {
    TSelection Selection;
    TDataSource Master; // a data source, since it notices if the master is deleted
    // The index can be changed while updates are cached. Comparing with these names shows at the
    // end whether it was.
    QString IndexName;
    QString IndexFieldNames;
};

bool TKarteiDataSet::CachedUpdatesModified() const {
    return CachingUpdates() && KarteiStore().IsCopyModified();
}

void TKarteiDataSet::CheckNotCaching() const {
    if (CachingUpdates()) Raise("Cannot perform this operation while updates are cached");
}

void TKarteiDataSet::BeginCachedUpdates() {
    CheckActive();
    if (CachingUpdates()) return;
    PostPendingEdit();
    // Comes before parked_ is set: if the copy can't be made, CachingUpdates() stays false and the
    // dataset still shows the table.
    KarteiStore().SwitchToCachedUpdates(*ActiveRecord().Stored);
    parked_ = std::make_shared<TParked>();
    parked_->Selection = ExchangeSelection({});
    parked_->IndexName = IndexName();
    parked_->IndexFieldNames = IndexFieldNames();
    // Must be noted before LinkMaster(nullptr) cuts the link.
    parked_->Master.SetDataSet(MasterSource());
    LinkMaster(nullptr);
    ParkOrRestoreKeys(true);
    RereadActiveAndNotify();
}

void TKarteiDataSet::ApplyCachedUpdates() {
    if (!CachingUpdates()) return;
    CheckNotApplying();
    PostPendingEdit();
    // Posting can run event handlers, and one of them may have ended the cached updates.
    if (!CachingUpdates()) return;
    // Runs after success and after an error, so the dataset shows the table again in both cases.
    // The flag is cleared first, or CancelCachedUpdates would refuse to run.
    TKarteiScopeGuard end([this] {
        isApplying_ = false;
        CancelCachedUpdates();
    });
    isApplying_ = true;
    TKarteiCursor& tableCursor = TableCursor();
    TUpdateAction action = uaFail;
    const auto handleError = [&](int number, std::uint8_t* image, std::uint8_t* oldImage,
                                 const std::exception& error, TKarteiCacheOperation operation,
                                 bool) {
        static const TUpdateType types[] = {utInsert, utUpdate, utDelete};
        // Indexed by TUpdateAction, so the order must match that enum. uaSkip (2) and uaApplied
        // (4) both give crContinue: the engine goes on with the next change. A value beyond the
        // array gives crFail.
        static const TKarteiCacheResponse responses[] = {crFail, crAbort, crContinue, crRetry,
                                                         crContinue};
        auto& record = ::TKarteiRecord::Of(tableCursor, fnCursor);
        const auto binding = record.Show(number, image, oldImage, true);
        // Reset for each error. Otherwise a handler that leaves `action` alone would repeat its
        // answer to the previous error.
        action = uaFail;
        // A copy, so the running handler survives if it assigns a new one to OnCachedUpdateError.
        const auto handler = OnCachedUpdateError;
        if (handler) handler(*this, record, error, types[operation], action);
        return action < std::size(responses) ? responses[action] : crFail;
    };
    try {
        // The callback refers to local variables of this method, so it must not stay in the
        // table's cursor after the method ends, not even after an exception.
        const auto forget = qScopeGuard([&] { tableCursor.OnCacheError = nullptr; });
        if (OnCachedUpdateError) tableCursor.OnCacheError = handleError;
        ApplyCachedUpdatesToCursor(*Cursor(), tableCursor);
    } catch (const EAbort&) {
        // Stays silent only if the handler's last answer was uaAbort. An EAbort with another
        // origin goes to the caller.
        if (action != uaAbort) throw;
    }
    end.Run();
}

// Keeps event handlers from closing or refreshing the dataset while the engine uses its cursors.
void TKarteiDataSet::CheckNotApplying() const {
    if (isApplying_) Raise("Cannot perform this operation while cached updates are applied");
}

void TKarteiDataSet::CancelCachedUpdates() {
    if (!CachingUpdates()) return;
    CheckNotApplying();
    CheckNotBusy();
    Cancel();
    // Cancelling can run event handlers too, so the state is tested again before parked_ is used.
    if (!CachingUpdates()) return;
    // Compared before RestoreParkedFilters, which empties parked_.
    const bool isOtherIndex =
        IndexName() != parked_->IndexName || IndexFieldNames() != parked_->IndexFieldNames;
    // From here on CachingUpdates() is false, so cached updates count as ended even if a later
    // step throws.
    RestoreParkedFilters();
    KarteiStore().SwitchBackToTable(*ActiveRecord().Stored);
    const bool isFields = !IndexFieldNames().isEmpty();
    // An index chosen during cached updates was set only in the copy, so the table's cursor gets
    // it now.
    if (isOtherIndex) ApplyIndex(isFields ? IndexFieldNames() : IndexName(), isFields);
    RereadActiveAndNotify();
    SetMasterSource(MasterSource()); // the master may have moved meanwhile
}

void TKarteiDataSet::RestoreParkedFilters() {
    // Moving leaves parked_ null, so a second call does nothing.
    const std::shared_ptr<TParked> parked = std::move(parked_);
    if (!parked) return;
    ExchangeSelection(parked->Selection);
    LinkMaster(parked->Master.DataSet());
    ParkOrRestoreKeys(false);
}

void TKarteiDataSet::SetUpdateObject(TKarteiDataSetUpdateObject* value) {
    if (value == updateObject_) return;
    // Tells the old object only if it still names this dataset, as it may have been attached
    // elsewhere meanwhile.
    if (updateObject_ && updateObject_->DataSet() == this) updateObject_->SetDataSet(nullptr);
    // Set before the new object is told, so a call back from its SetDataSet ends at the first
    // test.
    updateObject_ = value;
    if (!value) return;
    if (TKarteiDataSet* const other = value->DataSet(); other && other != this) {
        other->SetUpdateObject(nullptr);
    }
    value->SetDataSet(this);
}

// --- The store ---

void TKarteiStore::SwapWithParked() {
    // Columns, range and filters belong to one cursor and must change with it. A second call
    // restores the state before the first. During cached updates, parked_ holds the table's side.
    std::swap(cursor_, parked_.Cursor);
    std::swap(columns_, parked_.Columns);
    std::swap(rangeStart_, parked_.RangeStart);
    std::swap(rangeEnd_, parked_.RangeEnd);
    std::swap(filter_, parked_.Filter);
    std::swap(textFilter_, parked_.TextFilter);
    std::swap(eventFilter_, parked_.EventFilter);
    std::swap(filterTime_, parked_.FilterTime);
}

void TKarteiStore::SwitchToCachedUpdates(TStoreRecord& activeRecord) {
    // Read while cursor_ is still the table's. The ID finds the record again in the copy, where
    // its slot may differ.
    const int id = PlaceOf(activeRecord).ID;
    PopulateCachedUpdates(*cursor_);
    // The engine may return a copy that was used before, so its index and range are set anew.
    TKarteiCursor& copy = GetCachedUpdatesCursor(*cursor_);
    copy.SetIndexName(copy.IndexExists(cursor_->IndexName()) ? cursor_->IndexName() : "");
    if (copy.RangeInEffect()) copy.ResetRange();
    // If a later step fails, this shows the table again. Before the swap it has nothing to undo.
    TKarteiScopeGuard back([this] { ReturnToTableCursor(); });
    // Only cursor and columns are given, so after the swap the copy starts without range and
    // filters.
    parked_ = {.Cursor = &copy, .Columns = ColumnsOf(copy)};
    SwapWithParked();
    isCopyModified_ = false;

    TKarteiStoreRecord copied(*this);
    // If the copy doesn't contain the record, `copied` stays as constructed, and the active record
    // becomes that.
    if (const std::optional<int> slot = FindSlotInCopy(id)) ReadRecordAt(copied, *slot);
    activeRecord.Assign(copied);
    back.Dismiss();
}

// Finds a record by its ID in the copy that collects cached updates.
std::optional<int> TKarteiStore::FindSlotInCopy(int id) {
    TImage image(static_cast<std::size_t>(cursor_->RecordSize()));
    // Goes through the slots in physical order, whatever the index, so the time grows with the
    // size of the copy. An ID of 0 belongs to a new record and ends the search at once.
    for (int slot = 1; id != 0 && slot <= cursor_->PhysicalRecordsUsed(); ++slot) {
        cursor_->ReadRecordInto(slot, image.data(), dirForward);
        if (TKarteiCursor::RecordHeader(image.data()).ID == id) return slot;
    }
    return {};
}

// Shows the table again instead of its copy, which holds the cached updates. Then goes to
// `activeRecord` or, if the table doesn't show it, to the nearest key.
void TKarteiStore::SwitchBackToTable(TStoreRecord& activeRecord) {
    // A copy of the header, since activeRecord is overwritten below before number and ID are used.
    const TKarteiRecordHeader header =
        TKarteiCursor::RecordHeader(TKarteiStoreRecord::Of(activeRecord).Image.data());
    QVariantList key;
    // Key values fit the table only if both cursors use the same index. They are collected before
    // the switch, while IndexFields() still refers to the copy.
    if (cursor_->IndexName() == parked_.Cursor->IndexName()) {
        for (const int field : IndexFields()) key.append(activeRecord.Value(field));
    }
    ReturnToTableCursor();
    activeRecord.Assign(TKarteiStoreRecord(*this));
    Refresh();
    // Tries the same record first, then the nearest key. Without a key, a record with number 0
    // leads to the last record, and others to the first.
    if (Goto({header.Number, header.ID})) {
        ReadCurrentRecord(activeRecord);
    } else if (!key.isEmpty()) {
        FindNearest(activeRecord, key);
    } else {
        header.Number == 0 ? Last(activeRecord) : First(activeRecord);
    }
}

void TKarteiStore::ReturnToTableCursor() {
    // Without a parked cursor the table is already shown. The guard in SwitchToCachedUpdates
    // relies on this test.
    if (!parked_.Cursor) return;
    SwapWithParked();
    // Empties parked_ as well. The copy may be handed out again later, so its pending record and
    // filters are removed.
    TKarteiCursor& copy = *std::exchange(parked_, {}).Cursor;
    copy.CancelRecord();
    copy.DropFilter(0);
}

// Computes the expression fields with the table's own cursor. The copy that holds cached updates
// lacks the expressions and some fields that they use.
void TKarteiStore::ComputeExprFieldsIfCaching(TKarteiStoreRecord& record) {
    if (!parked_.Cursor || !parked_.Cursor->HasExpressionFields()) return;
    TKarteiCursor& tableCursor = *parked_.Cursor;
    // A scratch record in the table's layout. It starts as the stored record or a blank one, then
    // takes the shown record's values, so that the expressions see cached changes. Only their
    // results go back.
    TImage image(static_cast<std::size_t>(tableCursor.RecordSize()));
    const TKarteiRecordHeader header = TKarteiCursor::RecordHeader(record.Image.data());
    auto read = tableCursor.ReadAccess();
    const bool isStored = header.Number >= 1 && header.Number <= tableCursor.PhysicalRecordsUsed();
    if (isStored && !tableCursor.Remote()) {
        tableCursor.ReadRecordInto(header.Number, image.data());
    } else if (!isStored || !LocateID(tableCursor, header.ID, image.data())) {
        tableCursor.InitRecord(image.data());
    }
    // Writing BLOB values below opens handles in the scratch record. They are released even if an
    // expression fails.
    TKarteiScopeGuard release([&] { tableCursor.ReleaseBlobHandles(image.data(), fnCursor); });
    // Columns of table and copy are paired by their index. So `i` also advances for a skipped
    // column, or later values would land in the wrong fields.
    for (int i = 0; const TKarteiColumn& column : parked_.Columns) {
        if (!column.Def.IsComputed) column.SetValue(tableCursor, image.data(), record.Value(i));
        ++i;
    }
    tableCursor.CalcExpressionFields(image.data());
    for (int i = 0; const TKarteiColumn& column : parked_.Columns) {
        if (column.Def.IsComputed) {
            Column(i).SetValue(*cursor_, record.Image.data(),
                               column.Value(tableCursor, image.data()));
        }
        ++i;
    }
    release.Run();
    read.Run();
}
