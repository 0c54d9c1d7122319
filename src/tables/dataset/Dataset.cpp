/*
 * Takes a dataset through its states: opening, editing, inserting, posting, cancelling, deleting
 * and closing. Events, listeners and error handlers run in the middle of these steps and may
 * change the dataset themselves, so state_ or moves_ is tested again before a step that depends on
 * them. Field values are changed in active_, while old_ keeps what a cancel restores. After a
 * record is stored, deleted or discarded, the store is read again before the listeners hear of it.
 */
#include "tables/dataset/Dataset.h"

#include "base/Abort.h"
#include "tables/dataset/DataSource.h"

#include <QDebug>
#include <QScopeGuard>

std::function<void(std::exception_ptr)> TDataSet::OnHandleException;

TDataSet::TDataSet(std::unique_ptr<TRecordStore> store) : store_(std::move(store)) {}

// Unlinks sources, details and master first, so that none of them keeps a pointer to this dataset.
// An error while closing goes to HandleException(), since a destructor must not throw.
TDataSet::~TDataSet() {
    for (TDataSource* source : sources_) {
        if (source) source->dataSet_ = nullptr;
    }
    for (TDataSet* detail : details_) detail->master_ = nullptr;
    if (master_) std::erase(master_->details_, this);
    if (Active()) {
        try {
            CloseWithoutNotifying();
        } catch (...) {
            HandleException();
        }
    }
}

void TDataSet::HandleException() noexcept {
    try {
        if (OnHandleException) {
            OnHandleException(std::current_exception());
            return;
        }
        // Rethrows the current exception only to sort it by type below. Errors thrown by
        // OnHandleException itself land there too.
        throw;
    } catch (const std::exception& error) {
        qWarning("%s", error.what());
    } catch (...) { // EAbort, or an exception of the handler itself
    }
}

// --- Checks ---

void TDataSet::Raise(const QString& text) const {
    const QString name = TableName();
    throw EDatabaseError((name.isEmpty() ? text : name + ": " + text).toStdString());
}

void TDataSet::CheckActive() const {
    if (!Active()) Raise("Die Tabelle ist nicht geöffnet");
}

void TDataSet::CheckInactive() const {
    if (Active()) Raise("Die Tabelle ist geöffnet");
}

bool TDataSet::CanModify() const {
    return Active() && store_->CanModify();
}

// The message has no table name, since ZNMessageDlg.cpp compares it as a whole.
void TDataSet::CheckCanModify() const {
    if (!store_->CanModify()) {
        throw EDatabaseError("Eine Datenmenge, die nur zum Lesen ist, kann nicht geändert werden");
    }
}

// --- Events ---

// Calls a copy, since the handler may replace the event.
void TDataSet::Fire(const TEvent& event) {
    if (!event) return;
    const TEvent running = event;
    running(*this);
}

// Repeats the operation while the event answers daRetry. If the handler has made another record
// active, rethrows the error, so that the operation doesn't change that record.
void TDataSet::RunWithRetries(const TErrorEvent& event, const std::function<void()>& operation) {
    for (;;) {
        const TDataSetState state = state_;
        const int moves = moves_;
        try {
            operation();
            return;
        } catch (const EDatabaseError& error) {
            if (!event) throw;
            const TErrorEvent handler = event;
            TDataAction action = daFail;
            {
                const auto done = qScopeGuard([this] { postError_ = nullptr; });
                // Only a failing post finds the dataset editing here, since Edit() and Delete()
                // run their operations in dsBrowse. While postError_ is set, CheckNotPosting()
                // throws it again.
                if (IsEditing()) postError_ = std::current_exception();
                handler(*this, error, action);
            }
            if (action == daAbort) Abort();
            if (action == daFail || state != state_ || moves != moves_) throw;
        }
    }
}

// --- Open and close ---

void TDataSet::Open() {
    if (Active()) return;
    Fire(BeforeOpen);
    if (Active()) return;

    store_->Open();
    try {
        // Lets ForSources() notice a close and reopen, after which Active() is the same as before.
        ++openings_;
        BindFields(store_->FieldDefs());
        active_ = CreateRecordBuffer();
        old_ = CreateRecordBuffer();
        tested_ = CreateRecordBuffer();
        if (!index_.isEmpty()) store_->SetIndexAndResetRange(index_, isIndexFields_);
        if (filtered_) ApplyFilter(filter_, onFilterRecord_, true);
        masterValues_ = ToIndexValues(MasterValues());
        if (!masterValues_.isEmpty()) store_->SetRange(masterValues_, masterValues_);
        // Comes last, so that it finds the first record under the index, filter and range set
        // above.
        hasRecord_ = store_->First(*active_.Stored);
    } catch (...) {
        // state_ is still dsInactive and no listener has been told of the opening, so the cleanup
        // needs no notification.
        CloseWithoutNotifying();
        throw;
    }
    bof_ = true;
    eof_ = !hasRecord_;
    modified_ = false;
    SetState(dsBrowse);
    Notify(dcRecords);
    if (Active()) Fire(AfterOpen);
    if (state_ == dsBrowse && hasRecord_) Fire(AfterScroll);
}

void TDataSet::Close() {
    if (!Active()) return;
    CheckCanClose();
    Fire(BeforeClose);
    if (IsEditing() || state_ == dsSetKey) Cancel();
    if (!Active()) return;
    SwitchStateAndNotify(dsInactive, dcRecords, [this] { CloseWithoutNotifying(); });
    if (!Active()) Fire(AfterClose);
}

void TDataSet::CloseWithoutEvents() {
    if (Active()) SwitchStateAndNotify(dsInactive, dcRecords, [this] { CloseWithoutNotifying(); });
}

// Records may refer to the store's memory, so they are deleted before the store closes.
void TDataSet::CloseWithoutNotifying() {
    state_ = dsInactive;
    hasRecord_ = false;
    modified_ = false;
    bof_ = eof_ = true;
    // It may point to one of the records deleted next.
    shown_ = nullptr;
    for (TRecord* record : {&active_, &old_, &tested_}) *record = {};
    masterValues_.clear();
    store_->Close();
}

// --- States ---

void TDataSet::SetState(TDataSetState state) {
    if (state_ == state) return;
    state_ = state;
    NotifyState();
}

// Notifies the listeners even if `rest` throws.
void TDataSet::SwitchStateAndNotify(TDataSetState state, TDataChange change,
                                    const std::function<void()>& rest) {
    state_ = state;
    modified_ = false;
    std::exception_ptr failure;
    try {
        rest();
    } catch (...) {
        failure = std::current_exception();
    }
    NotifyState();
    Notify(change);
    if (failure) std::rethrow_exception(failure);
}

// Handlers of OnCalcFields and OnFilterRecord can't move or edit: their record is only partly read.
void TDataSet::CheckNotBusy() const {
    if (state_ == dsCalcFields || state_ == dsFilter) {
        Raise("Beim Berechnen und Filtern kann der Datensatz nicht gewechselt werden");
    }
}

void TDataSet::PostPendingEdit() {
    CheckActive();
    CheckNotBusy();
    // Details end their edits first. If one fails to post, the exception leaves this dataset's
    // edit as it is.
    for (TDataSet* detail : std::vector(details_)) {
        // Skips a detail that is posting: its event handler may be changing this dataset.
        if (detail->Active() && !detail->posting_) detail->PostPendingEdit();
    }
    if (state_ == dsSetKey) Post();
    if (!IsEditing()) return;
    CheckNotPosting();
    // Comes before the test of modified_, since a listener's input may be the record's first
    // change. Below, PostRecord() is used instead of Post(), which would ask the listeners again.
    UpdateRecord();
    if (!IsEditing()) return;
    if (modified_) {
        PostRecord();
    } else {
        Cancel();
    }
}

void TDataSet::CheckNotPosting() const {
    // If a handler of OnPostError tries to move or refresh, rethrows the error: the record would be
    // posted again and fail again.
    if (postError_) std::rethrow_exception(postError_);
    if (posting_) Raise("Der Datensatz wird gerade gespeichert");
}

void TDataSet::UpdateRecord() {
    if (!IsEditing()) Raise("Dataset is not in edit or insert mode");
    ForSources([](TDataSource& source) {
        if (const auto running = source.OnUpdateData) running();
    });
}

// --- Changing ---

void TDataSet::Edit() {
    if (IsEditing()) return;
    CheckActive();
    CheckNotBusy();
    if (state_ == dsSetKey) Post();
    if (!hasRecord_) {
        Insert();
        return;
    }
    CheckCanModify();
    Fire(BeforeEdit);
    if (state_ != dsBrowse) return;

    // Reads the record again, so that the edit starts from the stored values and not from those
    // shown earlier. old_ is copied only afterwards, so a cancel goes back to the same values.
    RunWithRetries(OnEditError, [this] { store_->ReadAndLockRecord(*active_.Stored); });
    active_.IsCalculated = false;
    old_.Assign(active_);
    modified_ = false;
    SetState(dsEdit);
    Notify(dcRecord);
    if (state_ == dsEdit) Fire(AfterEdit);
}

void TDataSet::Insert() {
    PostPendingEdit();
    CheckCanModify();
    Fire(BeforeInsert);
    if (state_ != dsBrowse) return;
    Fire(BeforeScroll);
    if (state_ != dsBrowse) return;

    TRecord newRecord = CreateRecordBuffer();
    store_->InitRecord(*newRecord.Stored);
    CopyMasterValuesTo(*newRecord.Stored);
    // The former record waits in old_, from where DiscardNewRecord() swaps it back. hasRecord_ is
    // saved too: after an insert into an empty dataset, a cancel starts again from false.
    old_ = std::exchange(active_, std::move(newRecord));
    hadRecordBeforeInsert_ = std::exchange(hasRecord_, true);
    ++moves_;
    try {
        SetState(dsInsert);
        Fire(OnNewRecord);
    } catch (...) {
        // The handler may have closed the dataset or cancelled the insert itself, and then there
        // is nothing to discard.
        if (state_ == dsInsert) DiscardNewRecord();
        throw;
    }
    if (state_ != dsInsert) return;
    // A new record with only initial values counts as unchanged, so PostPendingEdit() cancels it
    // instead of storing it.
    modified_ = false;
    bof_ = eof_ = false;
    Notify(dcPosition);
    if (state_ == dsInsert) Fire(AfterInsert);
    if (state_ == dsInsert) Fire(AfterScroll);
}

void TDataSet::DiscardNewRecord() {
    std::swap(active_, old_);
    hasRecord_ = hadRecordBeforeInsert_;
    SwitchStateAndNotify(dsBrowse, dcPosition, [this] { RereadActiveOrNeighbour(); });
}

void TDataSet::Post() {
    if (state_ == dsSetKey) return;
    CheckNotPosting();
    UpdateRecord();
    if (IsEditing()) PostRecord();
}

void TDataSet::PostRecord() {
    const bool isNew = state_ == dsInsert;
    int recNo = 0;
    {
        posting_ = true;
        const auto done = qScopeGuard([this] { posting_ = false; });
        Fire(BeforePost);
        if (!IsEditing()) return;
        // Taken before storing, since a changed value can move the record in the current order.
        recNo = store_->RecNo(*active_.Stored);
        const auto store = [this, isNew] {
            if (isNew) {
                store_->AppendRecord(*active_.Stored);
            } else {
                store_->ModifyRecord(*active_.Stored);
            }
        };
        // A retry calls OnStore again as a whole, including any other data it stores. If the error
        // gets through, the lines below are skipped and the record stays in its edit or insert
        // state.
        RunWithRetries(OnPostError, [&] { OnStore ? OnStore(store) : store(); });
    }
    modified_ = false;
    // Set directly, since SetState() would notify the listeners before the record is reread.
    state_ = dsBrowse;
    const bool isSamePosition = RereadStaysAtRecNo(recNo);
    NotifyState();
    // A record that was number 5 and still is needs only dcRecord. If it is now number 9, its
    // neighbours have shifted too, so lists get dcRecords.
    Notify(isSamePosition ? dcRecord : dcRecords);
    if (Active()) Fire(AfterPost);
}

// Ignores errors of rereading, since the record is already stored. The next operation will report
// them.
bool TDataSet::RereadStaysAtRecNo(int formerRecNo) {
    const int moves = moves_;
    try {
        RereadActiveOrNeighbour();
        return moves == moves_ && formerRecNo == store_->RecNo(*active_.Stored);
    } catch (const EDatabaseError&) {
        return false;
    }
}

void TDataSet::Cancel() {
    if (!IsEditing()) return;
    Fire(BeforeCancel);
    if (state_ == dsInsert) {
        // Discarding a new record changes the active record, so scroll events belong here but not
        // to the cancelling of an edit.
        Fire(BeforeScroll);
        if (state_ != dsInsert) return;
        DiscardNewRecord();
        if (Active()) Fire(AfterCancel);
        if (state_ == dsBrowse && hasRecord_) Fire(AfterScroll);
        return;
    }
    if (state_ != dsEdit) return;
    DiscardEdit();
    if (Active()) Fire(AfterCancel);
}

void TDataSet::DiscardEdit() {
    // active_ gets the values from before the edit, and CancelEdit() receives these. The discarded
    // values stay in old_ until it is next filled.
    std::swap(active_, old_);
    SwitchStateAndNotify(dsBrowse, dcRecord, [this] {
        store_->CancelEdit(*active_.Stored);
        RereadActiveOrNeighbour();
    });
}

void TDataSet::Delete() {
    if (state_ == dsInsert) {
        Cancel();
        return;
    }
    // A changed record isn't posted first, since it is about to be deleted. DiscardEdit() below
    // drops the changes.
    if (state_ != dsEdit) PostPendingEdit();
    CheckCanModify();
    if (!hasRecord_) Raise("Es gibt keinen Datensatz zum Löschen");
    Fire(BeforeDelete);
    if (Active()) Fire(BeforeScroll);
    if (state_ != dsBrowse && state_ != dsEdit) return;

    if (state_ == dsEdit) {
        const int moves = moves_;
        DiscardEdit();
        // If another record has become active during the discard, deleting would hit the wrong
        // one.
        if (state_ != dsBrowse || moves != moves_) return;
    }
    RunWithRetries(OnDeleteError, [this] { store_->DeleteRecord(*active_.Stored); });
    RereadActiveOrNeighbour();
    Notify(dcRecords);
    if (Active()) Fire(AfterDelete);
    if (state_ == dsBrowse) Fire(AfterScroll);
}

void TDataSet::Refresh() {
    PostPendingEdit();
    filterFailed_ = false;
    store_->Refresh();
    RereadActiveAndNotify();
}

void TDataSet::FlushBuffers() {
    CheckActive();
    // Doesn't end an edit, so values not yet posted aren't included.
    store_->FlushBuffers();
}
