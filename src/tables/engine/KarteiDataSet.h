// What a table and a query have in common: they use a database of the engine, and show the records
// of one of its cursors. Each of the two says where that cursor comes from.
//
// Changes can be collected and stored in one go:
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

// How far indexes answer the filters in force.
enum TFilterOptimizeLevel : quint8 { foNone, foPartial, foFull };

enum TUpdateType : quint8 { utInsert, utUpdate, utDelete };
// What becomes of a cached change that the table refuses: the error goes on to the caller, applying
// ends silently, the change is left out, it is tried again, or the handler has stored it itself.
enum TUpdateAction : quint8 { uaFail, uaAbort, uaSkip, uaRetry, uaApplied };

// Something of the application that serves one dataset at a time. It must outlast that.
class TKarteiDataSetUpdateObject {
public:
    virtual ~TKarteiDataSetUpdateObject() = default;
    virtual TKarteiDataSet* DataSet() const = 0;
    virtual void SetDataSet(TKarteiDataSet* dataSet) = 0;
};

class TKarteiDataSet : public TDataSet, private TKarteiDatabaseClient {
public:
    ~TKarteiDataSet() override;

    // --- Where. This changes only while it is closed ---

    // A folder, "Memory", or the name of a TKarteiDatabase.
    const QString& DatabaseName() const { return databaseName_; }
    void SetDatabaseName(const QString& value);
    const QString& SessionName() const { return sessionName_; } // empty: the default session
    void SetSessionName(const QString& value);
    // Opening sets it too where the files can't be written.
    bool ReadOnly() const;
    void SetReadOnly(bool value);

    // It closes as soon as the program has nothing else open in the database: for one that is only
    // kept open because opening takes long on a share.
    bool ClosesWithOthers = false;

    // While the dataset is open or an operation works on it; else nullptr.
    TKarteiDatabase* Database() const { return database_; }
    TKarteiSession& Session() const;

    // --- Records to and from text files and streams: see KarteiTransfer.h ---

    void ImportTable(const QString& fileToImport, const kartei::TKarteiTextFormat& format = {},
                     const QStringList& fieldsToImport = {});
    void ExportTable(const QString& exportToFile, const kartei::TKarteiTextFormat& format = {},
                     const QStringList& fieldsToExport = {});
    void LoadFromStream(QIODevice& source);
    void SaveToStream(QIODevice& destination);

    // --- Finding by filter: the filter's text and event decide, whether Filtered or not ---

    bool FindFirst();
    bool FindLast();
    bool FindNext();
    bool FindPrior();
    TFilterOptimizeLevel FilterOptimizeLevel() const;
    int FilterRecordCount() const;
    double FilterExecutionTime() const; // seconds; what it took to put them in force

    // --- The active record ---

    void SetRecNo(int value); // goes there, or to the nearest record
    // Of no other record of the table, and it stays the same for good; 0 for a new one.
    int RecordID();
    void SetRecordID(int value); // in the record as the dataset has it; the table keeps its own
    QString RecordHash();        // of all its values, 32 hexadecimal digits
    bool HasSoundRecord();       // these are still the values of which the table keeps the hash
    // A new record begins as a copy of the active one.
    bool CopyOnAppend = false;
    // Fields are called by the descriptions in the table, where there are any.
    bool AutoDisplayLabels() const { return autoDisplayLabels_; }
    void SetAutoDisplayLabels(bool value);

    int KeySize() const; // bytes of a key of the active index; 0 while closed, and of a query
    // How many records each read from the disk brings along.
    int LocalReadSize() const { return localReadSize_; }
    void SetLocalReadSize(int value);
    // So many records come with one request to a server. They show what was there at that time.
    int RemoteReadSize() const { return remoteReadSize_; }
    void SetRemoteReadSize(int value);

    // The master's fields that this dataset follows, and its own that stand for them.
    virtual void GetDetailLinkFields(std::vector<TField*>& masterFields,
                                     std::vector<TField*>& detailFields) = 0;

    // --- Cached updates (KarteiCachedUpdates.cpp) ---

    // From now on the dataset works on a copy of the records that it shows. Filter, range and
    // master rest until the end. Refresh makes the copy anew and drops the changes.
    void BeginCachedUpdates();
    // Both end it, as closing does; the first one also when it raises. It starts no transaction:
    // what it has stored before a failure stays.
    void ApplyCachedUpdates();
    void CancelCachedUpdates();
    bool CachingUpdates() const { return parked_ != nullptr; }
    bool CachedUpdatesModified() const;
    // The handler may change the record. Its old values are what the table holds now.
    std::function<void(TKarteiDataSet& dataSet, TKarteiRecord& record, const std::exception& error,
                       TUpdateType updateType, TUpdateAction& action)>
        OnCachedUpdateError;

    TKarteiDataSetUpdateObject* UpdateObject() const { return updateObject_; }
    void SetUpdateObject(TKarteiDataSetUpdateObject* value); // takes it from any other dataset

protected:
    using TCursorWork = std::function<void(kartei::TKarteiCursor& cursor)>;
    enum TTransfer : quint8 { trImport, trExport, trLoad, trSave };

    TKarteiDataSet();
    // For the destructor of a descendant: the store works with that part, so it can't wait.
    void CloseForGood() noexcept;

    TKarteiStore& KarteiStore() const;
    // Whose records are shown: during cached updates the copy. Closed: nullptr, and an error.
    kartei::TKarteiCursor* Cursor() const;
    kartei::TKarteiCursor& OpenCursor() const;
    kartei::TKarteiCursor& OwnCursor() const; // never the copy
    bool WantsReadOnly() const { return readOnly_; }
    void CheckNotCaching() const;

    // Each call that needs the database holds it until it is done, the open dataset for as long.
    void TakeDatabase();
    void ReleaseDatabase() noexcept;
    void CheckCanClose() const override;

    // The cursor is open and holds the database until it is dropped. Closing comes before that,
    // unless it is too late; when it raises, it is tried again.
    virtual kartei::TKarteiCursor& OpenEngineCursor() = 0;
    virtual void CloseEngineCursor(kartei::TKarteiCursor& cursor) {}
    virtual void DropEngineCursor(kartei::TKarteiCursor& cursor) noexcept = 0;
    // Gives up what it holds in the database while it is closed.
    virtual void LeaveDatabase() noexcept {}
    virtual void DefinitionsChanged() {} // it may be another table now
    virtual QString IndexNameForFields(const QString& fields) = 0;
    virtual void WithRecords(const TCursorWork& work); // of the open dataset
    virtual kartei::TKarteiProgressEvent TransferProgress(TTransfer transfer) = 0;
    virtual void ParkKeys(bool isParked) {} // when cached updates begin and end

private:
    friend class TKarteiStore;
    struct TParked;

    void Disconnect() override;
    void CheckCanDisconnect() const override { CheckCanClose(); }
    TKarteiDataSet* AsDataSet() override { return this; }
    void Transfer(TTransfer transfer, const TCursorWork& work);
    bool FindByFilter(const std::function<bool(TStoreRecord& record)>& go);
    void CheckNotApplying() const;
    void Unpark();

    QString databaseName_;
    QString sessionName_;
    bool readOnly_ = false;
    bool autoDisplayLabels_ = false;
    int localReadSize_ = 1;
    int remoteReadSize_ = 1;

    TKarteiDatabase* database_ = nullptr;
    int databaseUses_ = 0;

    std::shared_ptr<TParked> parked_; // what rests during cached updates
    bool isApplying_ = false;
    TKarteiDataSetUpdateObject* updateObject_ = nullptr;
};
