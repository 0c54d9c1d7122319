// The contract between the program and its tables. Windows, reports and rules work with a TDataSet
// and don't know whether an engine table or a table in memory is behind it.
//
//     for (teiln.First(); !teiln.Eof(); teiln.Next()) {
//         teiln.Edit();
//         teiln.FieldByName("Bezahlt").SetValue(true);
//         teiln.Post();
//     }
//
// A dataset has one active record; fields read and write it. Lists and reports read other records
// with a TRecordReader, which never moves the active one.
//
// What always holds:
// - Moving, refreshing, filtering and changing the order first posts a record that was changed and
//   cancels one that wasn't. Closing cancels.
// - A post that fails leaves the record as it is in its edit or insert state.
// - Every "Before" event and OnNewRecord may refuse by raising; nothing has happened then.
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
    dsSetKey,     // an engine table takes key values
    dsCalcFields, // OnCalcFields runs
    dsFilter,     // OnFilterRecord runs
};

// How an error event answers: the error goes on to the caller, the action ends silently (EAbort),
// or it is tried again. An unanswered error fails.
enum TDataAction : quint8 { daFail, daAbort, daRetry };

// What listeners hear of; see TDataSource.
enum TDataChange : quint8 {
    dcField,    // one field of the active record was set
    dcRecord,   // any value of the active record may be another one
    dcPosition, // another record is active
    dcRecords,  // records came, went or changed places: read them again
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
    // The record being edited or inserted was changed.
    bool Modified() const { return modified_; }
    bool CanModify() const;

    // --- Fields. Names count without regard to case ---

    int FieldCount() const { return static_cast<int>(fields_.size()); }
    TField& Fields(int index) const;
    TField& FieldByName(const QString& name) const; // unknown: raises with the dataset's name
    TField* FindField(const QString& name) const;   // unknown: nullptr
    // Names separated by ";".
    std::vector<TField*> FieldList(const QString& names) const;

    // Both before the first Open or later; the field then belongs to the dataset for good.
    TField& AddCalculatedField(const TFieldDef& def);
    // Shows lookupResultField of the record in lookupDataSet whose lookupKeyFields have the values
    // of this dataset's keyFields; Null when there is none. The other dataset stays on its record.
    TField& AddLookupField(const TFieldDef& def, const QString& keyFields, TDataSet& lookupDataSet,
                           const QString& lookupKeyFields, const QString& lookupResultField);

    // --- Moving ---

    void First();
    void Last();
    void Next() { MoveBy(1); }
    void Prior() { MoveBy(-1); }
    int MoveBy(int distance); // returns how many records it went, 0 or above
    // True once a move wanted to go beyond the end, and in an empty dataset.
    bool Bof() const { return bof_; }
    bool Eof() const { return eof_; }
    bool IsEmpty() const; // no record, also no new one
    // Of the records shown; approximate where an engine table would have to test every record.
    int RecordCount() const;
    int RecNo(); // from 1; 0 for a new record

    // A bookmark holds until the order is changed or its record deleted.
    TBookmark GetBookmark(); // empty for a new record
    bool BookmarkValid(const TBookmark& bookmark) const;
    void GotoBookmark(const TBookmark& bookmark); // raises when the record is gone
    int CompareBookmarks(const TBookmark& a, const TBookmark& b) const;

    // Goes to the first record with these values; when there is none the active record stays and
    // the result is false. Several fields are separated by ";" and take a QVariantList.
    bool Locate(const QString& keyFields, const QVariant& keyValues, TLocateOptions options = {});
    // Reads from such a record without going there. Null when there is none; several result fields
    // give a QVariantList.
    QVariant Lookup(const QString& keyFields, const QVariant& keyValues,
                    const QString& resultFields);
    // Goes to the first record that isn't below the values in the present index, else to the last.
    void FindNearest(const QVariantList& keyValues);

    // --- Changing ---

    void Insert();
    void Append() { Insert(); } // the order decides where a record stands
    void Edit();                // in an empty dataset it inserts
    virtual void Post();
    virtual void Cancel();
    void Delete(); // a new record is only cancelled
    void Refresh();
    // Posts or cancels what is being edited, as every move does.
    void CheckBrowseMode();
    // Has listeners write what people typed into the record. Every post does it first.
    void UpdateRecord();

    virtual void EmptyTable() = 0; // deletes all records, also of a closed dataset
    void FlushBuffers();
    // Keeps other users from writing to the table. A table in memory has none.
    virtual void LockTable() {}
    virtual void UnlockTable() {}

    // --- Which records, in what order; all can be set before Open ---

    // "StIdNr=12", "(KatNr=3) and (Name='Meier')": build it with FilterText.
    const QString& Filter() const { return filter_.Text; }
    void SetFilter(const QString& text);
    TFilterOptions FilterOptions() const { return filter_.Options; }
    void SetFilterOptions(TFilterOptions options);
    void SetOnFilterRecord(TFilterRecordEvent event);
    // Text and event work only while it is on. Setting it goes to the first record.
    bool Filtered() const { return filtered_; }
    void SetFiltered(bool filtered);

    // The active record stays. Each of the two replaces the other; empty is the table's own order.
    QString IndexName() const { return isIndexFields_ ? QString() : index_; }
    void SetIndexName(const QString& name);
    QString IndexFieldNames() const { return isIndexFields_ ? index_ : QString(); }
    void SetIndexFieldNames(const QString& fields);

    // Shows only the records whose first index fields equal the master's fields, whatever record
    // the master goes to. New records get these values. Either dataset may be deleted first.
    TDataSet* MasterSource() const { return master_; }
    const QString& MasterFields() const { return masterFields_; }
    void SetMasterSource(TDataSet* master);
    void SetMasterFields(const QString& fields);

    // --- Listeners: see TDataSource ---

    // They hear of no change until the last EnableControls, then of all at once. What people typed
    // they still write before a post. TControlsGuard calls both.
    void DisableControls() { ++disabledCount_; }
    void EnableControls();
    bool ControlsDisabled() const { return disabledCount_ > 0; }

    // --- Events ---

    TEvent BeforeOpen, AfterOpen;
    TEvent BeforeClose, AfterClose;
    TEvent BeforeInsert, AfterInsert;
    TEvent OnNewRecord; // sets the values a new record starts with; they don't count as a change
    TEvent BeforeEdit, AfterEdit;
    TEvent BeforePost, AfterPost;
    // Between the two, for what is stored in one transaction with the record: it has to call store.
    // What it raises is an error of the post.
    std::function<void(const std::function<void()>& store)> OnStore;
    TEvent BeforeCancel, AfterCancel;
    TEvent BeforeDelete, AfterDelete;
    TEvent BeforeScroll, AfterScroll;
    TEvent OnCalcFields; // sets the calculated fields of the record that fields show meanwhile
    TErrorEvent OnEditError, OnPostError, OnDeleteError;

    // Gets what OnFilterRecord or a listener raises where nobody could take it: while a store tests
    // records, and when controls are enabled again. Unset, such errors are only logged.
    static std::function<void(std::exception_ptr error)> OnHandleException;
    static void HandleException() noexcept; // for a catch block

protected:
    explicit TDataSet(std::unique_ptr<TRecordStore> store);
    void CheckNotBusy() const; // raises inside OnCalcFields and OnFilterRecord

    // A record as fields show it: what is stored, and what OnCalcFields made of it.
    struct TRecord {
        std::unique_ptr<TStoreRecord> Stored;
        QVariantList Calculated;
        bool IsCalculated = false;

        void Take(const TRecord& other);
    };

    TRecordStore& Store() const { return *store_; }
    TRecord& ActiveRecord() { return active_; }
    virtual void CheckCanClose() const { CheckNotBusy(); }
    void CheckActive() const;
    void CheckInactive() const;
    void CheckCanModify() const;
    [[noreturn]] void Raise(const QString& text) const; // puts the table's name in front

    // Makes the fields of a table known before it is open. Open does it again.
    void BindFields(const std::vector<TFieldDef>& defs);
    // The one way to another record: browse mode, the scroll events, listeners. What goes gets the
    // active record and tells whether it found one; if not, everything stays as it was.
    bool GoTo(const std::function<bool(TStoreRecord& record)>& go);
    // After the store's records changed as a whole: keeps the active record, else its neighbour.
    void ReadAgain();
    // Around a change of which records are shown: browse mode and BeforeScroll, which may go
    // elsewhere (false); then the first record.
    bool LeaveRecord();
    void ShowFirst();
    // After the store's indexes have changed, also for the present one.
    void ApplyIndex(const QString& nameOrFields, bool isFields);
    // Filter and event decide for a search alone, whatever Filtered says.
    void EnforceFilter(bool isInForce) { ApplyFilter(filter_, onFilterRecord_, isInForce); }
    // What decides which records are shown. Only the dataset hears of an exchange, as of the next
    // call: they are for a store that has changed by itself.
    struct TSelection {
        TStoreFilter Filter;
        bool Filtered = false;
        QString MasterFields;
        QVariantList MasterValues;
    };
    TSelection ExchangeSelection(const TSelection& selection);
    void LinkMaster(TDataSet* master);
    virtual void MasterChanged(TDataChange change) { FollowMaster(); }
    // Until the next call fields read and write this record, and State says so; nullptr ends it.
    void ShowRecord(TRecord* record, TDataSetState state);
    // Without asking the events, since the store is about to end. The second one tells nobody, for
    // a destructor.
    void ForceClose();
    void CloseStore();

private:
    friend class TDataSource;
    friend class TField;
    friend class TFilterGuard;
    friend class TIndexGuard;
    friend class TRecordReader;
    class TShown;
    struct TSearch;

    // Fields
    TRecord NewRecord() const;
    TRecord* CurrentRecord(); // that fields read and write now; nullptr when there is none
    TField& NewField(const TFieldDef& def, TFieldKind kind);
    TField& AddField(const TFieldDef& def, TFieldKind kind);
    [[noreturn]] void RaiseNoField(const QString& name) const;
    QVariant FieldValue(const TField& field);
    QVariant FieldValue(const TField& field, TRecord& record);
    QVariant OldFieldValue(const TField& field);
    QVariant LookupValue(const TField& field, TRecord& record);
    void SetFieldValue(TField& field, const QVariant& value);
    void Calculate(TRecord& record);

    // States
    bool IsEditing() const { return state_ == dsEdit || state_ == dsInsert; }
    void CheckNotPosting() const;
    void Fire(const TEvent& event);
    void Attempt(const TErrorEvent& event, const std::function<void()>& operation);
    void SetState(TDataSetState state);
    void Leave(TDataSetState state, TDataChange change, const std::function<void()>& rest);
    void PostRecord();
    bool IsStillAt(int recNo);
    void LeaveEdit();
    void LeaveNewRecord();

    // Moving
    void FindPlace();
    void Arrive(bool found, TDataChange change);
    TSearch PrepareSearch(const QString& keyFields, const QVariant& keyValues,
                          TLocateOptions options) const;

    // Filter, order and master
    void ChangeFilter(const TStoreFilter& filter, const TFilterRecordEvent& event, bool filtered);
    void ApplyFilter(const TStoreFilter& filter, const TFilterRecordEvent& event, bool filtered);
    bool AcceptRecord(const TFilterRecordEvent& event, const TStoreRecord& record);
    void SetIndex(const QString& nameOrFields, bool isFields);
    QVariantList ToIndexValues(const QVariantList& values) const;
    QVariantList MasterValues() const;
    void FollowMaster();
    void SetMasterValues(TStoreRecord& record) const;

    // Listeners
    void RemoveSource(TDataSource* source);
    void ForSources(const std::function<void(TDataSource& source)>& tell);
    void Notify(TDataChange change, TField* field = nullptr);
    void NotifyState();

    std::unique_ptr<TRecordStore> store_;
    TDataSetState state_ = dsInactive;
    bool modified_ = false;
    bool bof_ = true;
    bool eof_ = true;
    bool hasRecord_ = false; // also a new one
    bool hadRecord_ = false; // when Insert was called
    bool posting_ = false;
    std::exception_ptr postError_; // while OnPostError runs

    TRecord active_;
    TRecord old_;              // before the edit; while inserting, the record Insert was called on
    TRecord tested_;           // what OnFilterRecord sees
    TRecord* shown_ = nullptr; // instead of the active record
    int moves_ = 0;            // how often another record became the active one
    int openings_ = 0;         // readers of an earlier opening are of no use any more

    std::vector<std::unique_ptr<TField>> ownFields_; // also those that the table no longer has
    std::vector<TField*> fields_;                    // stored ones first, as the table has them
    QHash<QString, TField*> fieldsByName_;           // as written, and in lower case
    std::vector<TField*> computedFields_;
    int calculatedCount_ = 0;

    TStoreFilter filter_; // Accept is made from the event when the filter is put in force
    TFilterRecordEvent onFilterRecord_;
    bool filtered_ = false;
    bool filterFailed_ = false;
    QString index_;
    bool isIndexFields_ = false;

    TDataSet* master_ = nullptr;
    QString masterFields_;
    QVariantList masterValues_;      // that the range stands for
    std::vector<TDataSet*> details_; // whose master this is

    std::vector<TDataSource*> sources_; // nullptr: left while they were being told
    int notifying_ = 0;
    int disabledCount_ = 0;
    bool missedState_ = false; // while the controls were disabled
    std::optional<TDataChange> missedChange_;
};
