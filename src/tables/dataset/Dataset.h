// The interface of all tables, whether of the engine or in memory.
//
//     for (teiln.First(); !teiln.Eof(); teiln.Next()) {
//         teiln.Edit();
//         teiln.FieldByName("Bezahlt").SetValue(true);
//         teiln.Post();
//     }
//
// A dataset has one active record, which its fields read and write. Lists and reports read other
// records with a TRecordReader.
//
// Rules:
// - Moving, refreshing, filtering and changing the order first end an edit: a changed record is
//   posted, an unchanged one is cancelled. Closing cancels.
// - If a post fails, the record stays in its edit or insert state.
// - Every "Before" event and OnNewRecord may throw to prevent the action. Nothing has changed then.
// - Handlers may call the dataset, close it, and remove listeners. They must not delete it.
#pragma once

#include "base/Errors.h"
#include "tables/dataset/Field.h"
#include "tables/dataset/RecordStore.h"

#include <QHash>

#include <exception>
#include <optional>

class TDataSource;
class TRecordReader;

enum TDataSetState : quint8 {
    dsInactive,
    dsBrowse,
    dsEdit,
    dsInsert,
    dsSetKey,     // the fields of a search key are set (engine tables only)
    dsCalcFields, // while OnCalcFields runs
    dsFilter,     // while OnFilterRecord runs
};

// The decision of an error event: rethrow the error to the caller (the default), end the action
// without a message (EAbort), or try again.
enum TDataAction : quint8 { daFail, daAbort, daRetry };

// Changes that are reported to listeners; see TDataSource.
enum TDataChange : quint8 {
    dcField,    // one field of the active record was set
    dcRecord,   // any value of the active record may have changed
    dcPosition, // another record has become active
    dcRecords,  // records were added, deleted or moved: read them again
};

class TDataSet {
public:
    using TEvent = std::function<void(TDataSet& dataSet)>;
    using TFilterRecordEvent = std::function<void(TDataSet& dataSet, bool& accept)>;
    using TErrorEvent =
        std::function<void(TDataSet& dataSet, const EDatabaseError& error, TDataAction& action)>;

    TDataSet(const TDataSet&) = delete;
    virtual ~TDataSet(); // closes without events

    virtual QString TableName() const = 0;

    void Open();
    void Close();
    bool Active() const { return state_ != dsInactive; }
    TDataSetState State() const { return state_; }
    bool Modified() const { return modified_; }
    bool CanModify() const;

    // --- Fields. Names are case-insensitive ---

    int FieldCount() const { return static_cast<int>(fields_.size()); }
    TField& Fields(int index) const;
    TField& FieldByName(const QString& name) const; // throws if the name is unknown
    TField* FindField(const QString& name) const;
    // `names` are separated by ";".
    std::vector<TField*> FieldList(const QString& names) const;

    // Calculated and look-up fields can be added at any time. They stay until the dataset is
    // deleted.
    TField& AddCalculatedField(const TFieldDef& def);
    // Adds a field that looks up a value in another dataset: lookupResultField of the record whose
    // lookupKeyFields equal keyFields here, or Null if there is none. Doesn't move lookupDataSet.
    TField& AddLookupField(const TFieldDef& def, const QString& keyFields, TDataSet& lookupDataSet,
                           const QString& lookupKeyFields, const QString& lookupResultField);

    // --- Moving ---

    void First();
    void Last();
    void Next() { MoveBy(1); }
    void Prior() { MoveBy(-1); }
    int MoveBy(int distance); // returns the number of records moved, never negative
    // Bof is true after First() or a move beyond the first record, Eof likewise at the end. Both
    // are true if the dataset is empty.
    bool Bof() const { return bof_; }
    bool Eof() const { return eof_; }
    bool IsEmpty() const; // true if there isn't even a new record
    // Number of records shown. Approximate if an engine table would have to test every record.
    int RecordCount() const;
    int RecNo(); // from 1; 0 for a new record

    // A bookmark is valid until the order changes or its record is deleted.
    TBookmark GetBookmark(); // empty for a new record
    bool BookmarkValid(const TBookmark& bookmark) const;
    void GotoBookmark(const TBookmark& bookmark); // throws if the record is gone
    int CompareBookmarks(const TBookmark& a, const TBookmark& b) const;

    // Goes to the first record with these values. If there is none, returns false and keeps the
    // active record. Several key fields are separated by ";" and need a QVariantList.
    bool Locate(const QString& keyFields, const QVariant& keyValues, TLocateOptions options = {});
    // Returns the value of resultFields in the first record with these key values, or Null if there
    // is none. The active record stays. Several result fields give a QVariantList.
    QVariant Lookup(const QString& keyFields, const QVariant& keyValues,
                    const QString& resultFields);
    // Goes to the first record that isn't below keyValues in the current index, or else to the last
    // one.
    void FindNearest(const QVariantList& keyValues);

    // --- Changing ---

    void Insert();
    void Append() { Insert(); } // the table's order decides the position
    void Edit();                // inserts if the dataset is empty
    virtual void Post();
    virtual void Cancel();
    void Delete(); // cancels a new record
    void Refresh();
    // Posts a changed record, otherwise cancels the edit.
    void PostPendingEdit();
    // Lets the listeners write the user's input into the record (OnUpdateData). Post() calls this
    // first.
    void UpdateRecord();

    virtual void EmptyTable() = 0; // the dataset may be closed
    void FlushBuffers();
    // Keeps other users from writing to an engine table.
    virtual void LockTable() {}
    virtual void UnlockTable() {}

    // --- Filter, order and master: all can be set before Open ---

    // For example "StIdNr=12" or "(KatNr=3) and (Name='Meier')"; see FilterText().
    const QString& Filter() const { return filter_.Text; }
    void SetFilter(const QString& text);
    TFilterOptions FilterOptions() const { return filter_.Options; }
    void SetFilterOptions(TFilterOptions options);
    void SetOnFilterRecord(TFilterRecordEvent event);
    // The filter text and OnFilterRecord apply only while Filtered() is true. SetFiltered() moves
    // to the first record.
    bool Filtered() const { return filtered_; }
    void SetFiltered(bool filtered);

    // The order of the records: the name of an index or a list of fields. Setting one clears the
    // other. If both are empty, the table's own order applies. The active record stays.
    QString IndexName() const { return isIndexFields_ ? QString() : index_; }
    void SetIndexName(const QString& name);
    QString IndexFieldNames() const { return isIndexFields_ ? index_ : QString(); }
    void SetIndexFieldNames(const QString& fields);

    // With a master dataset, this dataset shows only the records whose first index fields equal
    // MasterFields() in the master's active record. New records get these values. Either dataset
    // may be deleted first.
    TDataSet* MasterSource() const { return master_; }
    const QString& MasterFields() const { return masterFields_; }
    void SetMasterSource(TDataSet* master);
    void SetMasterFields(const QString& fields);

    // --- Listeners: see TDataSource ---

    // After DisableControls(), listeners get only OnUpdateData, before a record is stored. The last
    // EnableControls() reports all changes at once. TControlsGuard calls both functions.
    void DisableControls() { ++disabledCount_; }
    void EnableControls();
    bool ControlsDisabled() const { return disabledCount_ > 0; }

    // --- Events ---

    TEvent BeforeOpen, AfterOpen;
    TEvent BeforeClose, AfterClose;
    TEvent BeforeInsert, AfterInsert;
    TEvent OnNewRecord; // sets initial values, which don't count as a change
    TEvent BeforeEdit, AfterEdit;
    TEvent BeforePost, AfterPost;
    // Called when a record is posted. The handler must call `store`, which stores the record. The
    // handler can store other data in the same transaction. If the handler throws, the post fails.
    std::function<void(const std::function<void()>& store)> OnStore;
    TEvent BeforeCancel, AfterCancel;
    TEvent BeforeDelete, AfterDelete;
    TEvent BeforeScroll, AfterScroll;
    // Sets the calculated fields of a record. While the handler runs, all fields have this record's
    // values.
    TEvent OnCalcFields;
    TErrorEvent OnEditError, OnPostError, OnDeleteError;

    // Receives exceptions that can't reach a caller: those of destructors, and those of
    // OnFilterRecord while a store tests records. Without a handler, they are only logged.
    static std::function<void(std::exception_ptr error)> OnHandleException;
    static void HandleException() noexcept; // call it in a catch block

protected:
    explicit TDataSet(std::unique_ptr<TRecordStore> store);
    void CheckNotBusy() const; // throws during OnCalcFields and OnFilterRecord

    struct TRecord {
        std::unique_ptr<TStoreRecord> Stored;
        QVariantList Calculated;
        bool IsCalculated = false;

        void Assign(const TRecord& other);
    };

    TRecordStore& Store() const { return *store_; }
    TRecord& ActiveRecord() { return active_; }
    virtual void CheckCanClose() const { CheckNotBusy(); }
    void CheckActive() const;
    void CheckInactive() const;
    void CheckCanModify() const;
    [[noreturn]] void Raise(const QString& text) const; // prefixes the table's name

    // Creates the fields of a closed table. Open() updates them.
    void BindFields(const std::vector<TFieldDef>& defs);
    // Ends an edit, loads a record with findRecord, and notifies scroll events and listeners. If
    // findRecord returns false, the active record stays.
    bool MoveWithEvents(const std::function<bool(TStoreRecord& record)>& findRecord);
    // Call it if any of the store's records may have changed. Keeps the active record or activates
    // its neighbour.
    void RereadActiveAndNotify();
    // Call PrepareScroll() before you change the filter or range, and ResetToFirstRecord()
    // afterwards. PrepareScroll() ends an edit and fires BeforeScroll. If it returns false, don't
    // make the change.
    bool PrepareScroll();
    void ResetToFirstRecord();
    // Sets the index even if it is the current one, since the store's indexes may have changed.
    void ApplyIndex(const QString& nameOrFields, bool isFields);
    // Switches filter text and event on or off for a single search, regardless of Filtered().
    void SwitchFilter(bool isInForce) { ApplyFilter(filter_, onFilterRecord_, isInForce); }
    // The settings that choose the shown records. ExchangeSelection() and LinkMaster() change only
    // the dataset's settings. The caller must also change those of Store().
    struct TSelection {
        TStoreFilter Filter;
        bool Filtered = false;
        QString MasterFields;
        QVariantList MasterValues;
    };
    TSelection ExchangeSelection(const TSelection& selection);
    void LinkMaster(TDataSet* master);
    virtual void HandleMasterChange(TDataChange change) { FilterByMasterValues(); }
    // Until the next call, fields read and write this record, and State() returns `state`. nullptr
    // restores the active record.
    void RedirectFieldsTo(TRecord* record, TDataSetState state);
    // Close the dataset without Before and After events. CloseWithoutNotifying() doesn't notify
    // listeners either.
    void CloseWithoutEvents();
    void CloseWithoutNotifying();

private:
    friend class TDataSource;
    friend class TField;
    friend class TFilterGuard;
    friend class TIndexGuard;
    friend class TRecordReader;
    class TShown;
    struct TSearch;

    // Fields
    TRecord CreateRecordBuffer() const;
    TRecord* CurrentRecord(); // that fields refer to; nullptr if there is none
    TField& CreateField(const TFieldDef& def, TFieldKind kind);
    TField& AddField(const TFieldDef& def, TFieldKind kind);
    [[noreturn]] void RaiseNoField(const QString& name) const;
    QVariant FieldValue(const TField& field);
    QVariant FieldValue(const TField& field, TRecord& record);
    QVariant OldFieldValue(const TField& field);
    QVariant LookupValue(const TField& field, TRecord& record);
    void SetFieldValue(TField& field, const QVariant& value);
    void EnsureCalculated(TRecord& record);

    // States
    bool IsEditing() const { return state_ == dsEdit || state_ == dsInsert; }
    void CheckNotPosting() const;
    void Fire(const TEvent& event);
    void RunWithRetries(const TErrorEvent& event, const std::function<void()>& operation);
    void SetState(TDataSetState state);
    void SwitchStateAndNotify(TDataSetState state, TDataChange change,
                              const std::function<void()>& rest);
    void PostRecord();
    bool RereadStaysAtRecNo(int formerRecNo);
    void DiscardEdit();
    void DiscardNewRecord();

    // Moving
    void RereadActiveOrNeighbour();
    void HandleRecordChange(bool found, TDataChange change);
    TSearch PrepareSearch(const QString& keyFields, const QVariant& keyValues,
                          TLocateOptions options) const;

    // Filter, order and master
    void ChangeFilter(const TStoreFilter& filter, const TFilterRecordEvent& event, bool filtered);
    void ApplyFilter(const TStoreFilter& filter, const TFilterRecordEvent& event, bool filtered);
    bool PassesFilterEvent(const TFilterRecordEvent& event, const TStoreRecord& record);
    void SetIndex(const QString& nameOrFields, bool isFields);
    QVariantList ToIndexValues(const QVariantList& values) const;
    QVariantList MasterValues() const;
    void FilterByMasterValues();
    void CopyMasterValuesTo(TStoreRecord& record) const;

    // Listeners
    void RemoveSource(TDataSource* source);
    void ForSources(const std::function<void(TDataSource& source)>& notify);
    void Notify(TDataChange change, TField* field = nullptr);
    void NotifyState();

    std::unique_ptr<TRecordStore> store_;
    TDataSetState state_ = dsInactive;
    bool modified_ = false;
    bool bof_ = true;
    bool eof_ = true;
    bool hasRecord_ = false; // true for a new record too
    bool hadRecordBeforeInsert_ = false;
    bool posting_ = false;
    std::exception_ptr postError_; // set while OnPostError runs

    TRecord active_;
    TRecord old_;    // the record before the edit, or the record that was active before Insert
    TRecord tested_; // the record that OnFilterRecord reads
    TRecord* shown_ = nullptr; // if set, fields refer to it instead of active_
    int moves_ = 0;            // number of changes of the active record
    int openings_ = 0;         // number of Open calls; a reader is valid during one of them

    // Includes fields that the table no longer has.
    std::vector<std::unique_ptr<TField>> ownFields_;
    std::vector<TField*> fields_;          // stored fields first, in the table's order
    QHash<QString, TField*> fieldsByName_; // both as written and in lower case
    std::vector<TField*> computedFields_;
    int calculatedCount_ = 0;

    TStoreFilter filter_; // without Accept, which ApplyFilter adds
    TFilterRecordEvent onFilterRecord_;
    bool filtered_ = false;
    bool filterFailed_ = false;
    QString index_;
    bool isIndexFields_ = false;

    TDataSet* master_ = nullptr;
    QString masterFields_;
    QVariantList masterValues_;      // the master's values that limit the records now
    std::vector<TDataSet*> details_; // datasets that have this one as master

    std::vector<TDataSource*> sources_; // nullptr: removed during a notification
    int notifying_ = 0;
    int disabledCount_ = 0;
    bool missedState_ = false; // the state has changed while controls were disabled
    std::optional<TDataChange> missedChange_;
};
