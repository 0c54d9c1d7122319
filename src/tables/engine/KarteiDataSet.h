// Base of tables and queries. Shows the records of an engine cursor, which the derived class opens.
//
// Cached updates collect changes and store them together:
//
//     teiln.BeginCachedUpdates();
//     … edit, insert, delete: nobody else sees it, and nothing is locked
//     teiln.ApplyCachedUpdates();
#pragma once

#include "engine/cursor/CursorTypes.h"
#include "tables/dataset/Dataset.h"
#include "tables/engine/KarteiDatabase.h"

class QIODevice;
class TKarteiDataSet;
class TKarteiRecord;
class TKarteiStore;

// How far indexes can evaluate the active filters.
enum TFilterOptimizeLevel : quint8 { foNone, foPartial, foFull };

enum TUpdateType : quint8 { utInsert, utUpdate, utDelete };
// The reaction if the table refuses a cached change: throw the error to the caller, stop without a
// message, skip the change, or retry. uaApplied: the handler has stored the change itself.
enum TUpdateAction : quint8 { uaFail, uaAbort, uaSkip, uaRetry, uaApplied };

// An object that the application attaches to a dataset for its own use. Belongs to one dataset at a
// time, and must outlive it.
class TKarteiDataSetUpdateObject {
public:
    virtual ~TKarteiDataSetUpdateObject() = default;
    virtual TKarteiDataSet* DataSet() const = 0;
    virtual void SetDataSet(TKarteiDataSet* dataSet) = 0;
};

class TKarteiDataSet : public TDataSet, private TKarteiDatabaseClient {
public:
    ~TKarteiDataSet() override;

    // --- Location. It changes only while the dataset is closed ---

    // A folder, "Memory", or the name of a TKarteiDatabase.
    const QString& DatabaseName() const { return databaseName_; }
    void SetDatabaseName(const QString& value);
    const QString& SessionName() const { return sessionName_; } // empty: the default session
    void SetSessionName(const QString& value);
    // An open dataset is also read-only if its files can't be written.
    bool ReadOnly() const;
    void SetReadOnly(bool value);

    // If true, the dataset closes when nothing else is open in the database. For a table that stays
    // open only because opening it is slow on a share.
    bool ClosesWithOthers = false;

    // Returns nullptr if the dataset is closed, except for a prepared query.
    TKarteiDatabase* Database() const { return database_; }
    TKarteiSession& Session() const;

    // --- Text files and streams: see KarteiTransfer.h ---

    void ImportTable(const QString& fileToImport, const kartei::TKarteiTextFormat& format = {},
                     const QStringList& fieldsToImport = {});
    void ExportTable(const QString& exportToFile, const kartei::TKarteiTextFormat& format = {},
                     const QStringList& fieldsToExport = {});
    void LoadFromStream(QIODevice& source);
    void SaveToStream(QIODevice& destination);

    // --- Finding by filter text and event, even if Filtered is false ---

    bool FindFirst();
    bool FindLast();
    bool FindNext();
    bool FindPrior();
    TFilterOptimizeLevel FilterOptimizeLevel() const;
    int FilterRecordCount() const;
    double FilterExecutionTime() const; // seconds that activating the filters took

    // --- The active record ---

    void SetRecNo(int value); // goes to this record, or to the nearest one
    // The ID is unique in the table and never changes. 0 for a new record.
    int RecordID();
    void SetRecordID(int value); // changes only the dataset's copy of the record
    QString RecordHash();        // MD5 of all values, 32 hexadecimal digits
    bool IsRecordHashValid();    // compares the values with the stored hash
    // If true, new records begin as a copy of the active record.
    bool CopyOnAppend = false;
    // Sets DisplayLabel of the fields to their descriptions in the table, if any.
    bool AutoDisplayLabels() const { return autoDisplayLabels_; }
    void SetAutoDisplayLabels(bool value);

    int KeySize() const; // bytes of a key of the active index; 0 for a query or while closed
    // Records per read from the disk.
    int LocalReadSize() const { return localReadSize_; }
    void SetLocalReadSize(int recordCount);
    // How many records a server sends in one answer. Until the next request, the dataset doesn't
    // notice changes to these records.
    int RemoteReadSize() const { return remoteReadSize_; }
    void SetRemoteReadSize(int recordCount);

    virtual void GetDetailLinkFields(std::vector<TField*>& masterFields,
                                     std::vector<TField*>& detailFields) = 0;

    // --- Cached updates (KarteiCachedUpdates.cpp) ---

    // Until cached updates end, the dataset works on a copy of the shown records, and filter, range
    // and master don't apply. Refresh replaces the copy and discards the changes.
    void BeginCachedUpdates();
    // Applying, cancelling or closing ends cached updates, even if it throws. Applying uses no
    // transaction: changes stored before an error stay.
    void ApplyCachedUpdates();
    void CancelCachedUpdates();
    bool CachingUpdates() const { return parked_ != nullptr; }
    bool CachedUpdatesModified() const;
    // Called if a change can't be stored. The handler may modify the record. The record's old
    // values are those that the table has now.
    std::function<void(TKarteiDataSet& dataSet, TKarteiRecord& record, const std::exception& error,
                       TUpdateType updateType, TUpdateAction& action)>
        OnCachedUpdateError;

    TKarteiDataSetUpdateObject* UpdateObject() const { return updateObject_; }
    // If `value` belongs to another dataset, detaches it there.
    void SetUpdateObject(TKarteiDataSetUpdateObject* value);

protected:
    using TCursorWork = std::function<void(kartei::TKarteiCursor& cursor)>;
    enum TTransfer : quint8 { trImport, trExport, trLoad, trSave };

    TKarteiDataSet();
    // Call it in the destructor of each derived class, since closing calls its virtual functions.
    void CloseForGood() noexcept;

    TKarteiStore& KarteiStore() const;
    // The cursor whose records are shown: a copy during cached updates. While the dataset is
    // closed, Cursor() returns nullptr, and OpenCursor() and TableCursor() throw.
    kartei::TKarteiCursor* Cursor() const;
    kartei::TKarteiCursor& OpenCursor() const;
    kartei::TKarteiCursor& TableCursor() const; // of the table or query, never of the copy
    bool WantsReadOnly() const { return readOnly_; }
    void CheckNotCaching() const;

    // The database stays open until each AcquireDatabase has had its ReleaseDatabase.
    void AcquireDatabase();
    void ReleaseDatabase() noexcept;
    void CheckCanClose() const override;

    // OpenEngineCursor() also acquires the database, and DropEngineCursor() releases it. Before the
    // release, CloseEngineCursor() writes a table's changes. If CloseEngineCursor() throws, the
    // next Open() calls it again.
    virtual kartei::TKarteiCursor& OpenEngineCursor() = 0;
    virtual void CloseEngineCursor(kartei::TKarteiCursor& cursor) {}
    virtual void DropEngineCursor(kartei::TKarteiCursor& cursor) noexcept = 0;
    // Releases what the closed dataset still holds in the database.
    virtual void ReleaseDatabaseObjects() noexcept {}
    virtual void InvalidateDefinitions() {} // called when the dataset may refer to another table
    virtual QString IndexNameForFields(const QString& fields) = 0;
    virtual void RunWithTransferCursor(const TCursorWork& work); // the dataset must be open
    virtual kartei::TKarteiProgressEvent TransferProgress(TTransfer transfer) = 0;
    virtual void ParkOrRestoreKeys(bool park) {} // called when cached updates begin or end

private:
    friend class TKarteiStore;
    struct TParked;

    void Disconnect() override;
    void CheckCanDisconnect() const override { CheckCanClose(); }
    TKarteiDataSet* AsDataSet() override { return this; }
    void RunTransfer(TTransfer transfer, const TCursorWork& work);
    bool MoveWithFilter(const std::function<bool(TStoreRecord& record)>& findRecord);
    void CheckNotApplying() const;
    void RestoreParkedFilters();

    QString databaseName_;
    QString sessionName_;
    bool readOnly_ = false;
    bool autoDisplayLabels_ = false;
    int localReadSize_ = 1;
    int remoteReadSize_ = 1;

    TKarteiDatabase* database_ = nullptr;
    int databaseUses_ = 0;

    std::shared_ptr<TParked> parked_; // settings that don't apply during cached updates
    bool isApplying_ = false;
    TKarteiDataSetUpdateObject* updateObject_ = nullptr;
};
