// A table of the engine: a file in a folder, or a table in "Memory" that ends with the program.
//
//     TKarteiTable teiln(folder, "Teiln");
//     teiln.SetIndexName("KatNr");
//     teiln.Open();
//
// The table opens its session and database automatically. If other users have changed or locked a
// record, Edit, Post and Delete throw an EKarteiEngineError (8708 if it was changed). Refresh shows
// their changes.
#pragma once

#include "tables/engine/KarteiIndexDefs.h"
#include "tables/engine/KarteiMaintenanceEvents.h"

#include <array>
#include <optional>

namespace kartei {
struct TKarteiTableDefinition;
}

struct TKarteiTableOptions {
    int LocaleID = 0; // defines the order of texts; 0: by their bytes
    int UserMajorVersion = 1;
    int UserMinorVersion = 0;
    bool Encrypted = false;
    QString Password = {};
    QString Description = {};
    int IndexPageSize = 4096;
    int BlobBlockSize = 512;
    int LastAutoIncValue = -1; // new records continue from this number; -1: they begin with 1

    // The full-text index: its fields, separated by ";", and the stop words and characters that
    // define words. If stop words or characters aren't set, new tables get the default, and altered
    // tables keep theirs.
    QString TextIndexFields = {};
    std::optional<QStringList> TextIndexStopWords = {};
    QString TextIndexSpaceChars = {};
    QString TextIndexIncludeChars = {};
};

class TKarteiTable : public TKarteiMaintenanceEvents<TKarteiTable> {
public:
    explicit TKarteiTable(const QString& databaseName = {}, const QString& tableName = {});
    ~TKarteiTable() override;

    // --- Which table. This changes only while the table is closed ---

    // The name may have the extension of data files. If it is set as a full path, it also sets the
    // folder.
    QString TableName() const override { return tableName_; }
    void SetTableName(const QString& value);

    // Nobody else can open the table at the same time, not even another TKarteiTable.
    bool Exclusive() const { return exclusive_; }
    void SetExclusive(bool value);

    bool Exists();                 // always true while the table is open
    QString FullTableName() const; // includes the folder or remote database; the table must be open

    // --- Definitions: written for a new table, or read from an existing one by Update ---

    TKarteiFieldDefs& FieldDefs() { return fieldDefs_; }
    TKarteiIndexDefs& IndexDefs() { return indexDefs_; }
    QStringList GetIndexNames();

    // --- Whole tables ---

    // Creates the table from the definitions or, if there are none, from the dataset's fields.
    // Throws if the table exists.
    void CreateTable(const TKarteiTableOptions& options = {});
    void DeleteTable();
    void RenameTable(const QString& newTableName);
    // The functions up to DeleteAllIndexes() need no open table. EmptyTable() and the functions for
    // indexes fail if others have the table open.
    void EmptyTable() override;
    void CopyTable(const QString& newDatabaseName, const QString& newTableName,
                   bool copyData = true);
    // Copies the table's files to "Memory", which is much faster than copying records. Not possible
    // through a server.
    void CopyToMemory(const QString& newTableName);
    void AddIndex(const TKarteiIndexDef& index);
    void DeleteIndex(const QString& name);
    void DeleteAllIndexes();
    // Rewrites a closed table without gaps, and sorts its records by the index.
    void OptimizeTable(const QString& indexName = {}, bool suppressBackups = false);

    // These functions need a closed table that nobody else has open.

    // Alters the stored table to match this object's field and index definitions, and the options.
    // Fields are identified by their FieldNo; a new field has 0.
    void AlterTable(const TKarteiTableOptions& options = {}, bool suppressBackups = false);
    bool VerifyTable();                               // returns true if the table is undamaged
    bool RepairTable(bool forceIndexRebuild = false); // returns true if the table was undamaged
    void UpgradeTable(); // from an older file format; otherwise only logs a line

    // --- Properties of the table, also while it is closed ---

    int LocaleID();
    int UserMajorVersion();
    int UserMinorVersion();
    QString VersionNum(); // of the file format: "4.00"
    bool Encrypted();
    QString Password();
    QString Description();
    QDateTime LastUpdated();
    int IndexPageSize();
    int BlobBlockSize();
    int LastAutoIncValue();
    // The highest RecordID that any record ever had; 0 if the table is on a server. Only emptying
    // the table resets it. A replacement of the table must continue its IDs.
    int LastRecordID();
    void IncreaseLastRecordIDTo(int value); // nobody else may have the table open
    QString TextIndexFields();
    QStringList TextIndexStopWords();
    QString TextIndexSpaceChars();
    QString TextIndexIncludeChars();
    // These functions need an open table.
    int PhysicalRecordCount() const; // regardless of range and filters
    qint64 TableSize() const;        // in bytes

    // --- Finding by key, in the active index. See also FindNearest ---

    int IndexFieldCount() const;
    TField& IndexFields(int index) const;

    bool FindKey(const QVariantList& keyValues); // values of the first index fields

    // Finds by key in several steps: call SetKey or EditKey, set the key's fields, and call GotoKey
    // or GotoNearest. Call Post or Cancel to end without a search.
    void SetKey();  // begins with an empty key
    void EditKey(); // begins with the last key
    int KeyFieldCount() const;
    void SetKeyFieldCount(int value); // number of index fields to compare; 0: all
    bool GotoKey();
    void GotoNearest();

    // --- Ranges: records whose first index fields lie between two keys. A new order ends them ---

    void SetRange(const QVariantList& startValues, const QVariantList& endValues);
    void SetRangeStart(); // in steps, like SetKey and EditKey
    void SetRangeEnd();
    void EditRangeStart();
    void EditRangeEnd();
    void ApplyRange();
    void CancelRange();
    bool Ranged() const;

    // --- The active record ---

    // Goes to the active record of another dataset on the same table. Throws if that record isn't
    // shown here.
    void GotoCurrent(TKarteiTable& table);
    void GetDetailLinkFields(std::vector<TField*>& masterFields,
                             std::vector<TField*>& detailFields) override;

    void Post() override;
    void Cancel() override;

    // Fetches all records at once. Call it before a loop, after Open or Refresh.
    void PrefetchAll();

    // --- Locks ---

    // Until UnlockTable, nobody else can write to the table.
    void LockTable() override;
    void UnlockTable() override;
    // Returns whether this program has locked the table. Ignores locks of other PCs.
    bool TableIsLocked() const;
    bool RecordIsLocked(); // the active record
    // Semaphores are numbers that the table's users agree on. Only one user at a time can lock a
    // number.
    bool LockSemaphore(int number);
    bool UnlockSemaphore(int number);

private:
    kartei::TKarteiCursor& OpenEngineCursor() override;
    void CloseEngineCursor(kartei::TKarteiCursor& cursor) override;
    void DropEngineCursor(kartei::TKarteiCursor& cursor) noexcept override;
    QString IndexNameForFields(const QString& fields) override;
    void RunWithTransferCursor(const TCursorWork& work) override;
    void ParkOrRestoreKeys(bool park) override;

    // Calls `work` with the table's cursor. If the table is closed, `work` gets a temporary cursor,
    // which is open unless `need` is ndClosed.
    enum TNeed : quint8 { ndClosed, ndShared, ndExclusive };
    void RunWithCursor(TNeed need, const TCursorWork& work);
    template <class TRead>
    auto ReadHeader(TRead read);
    void RunMaintenance(const TSteppedProgressEvent& onProgress, const TLogEvent& onLog,
                        const TCursorWork& work);
    kartei::TKarteiTableDefinition MakeDefinition(const TKarteiTableOptions& options);

    void InvalidateDefinitions() override;
    void ReadFieldDefs();
    void ReadIndexDefs();
    void PutPrimaryIndexFirst();
    void ChangeIndexes(const TCursorWork& change);

    struct TKeyBuffer {
        TRecord Record;
        bool IsModified = false;
        int FieldCount = 0;
    };
    enum TKeyPurpose : quint8 { kpSearch, kpRangeStart, kpRangeEnd };

    TKeyBuffer NewKey() const;
    void BeginKeyEdit(TKeyPurpose purpose, bool isNew);
    void EndKeyEdit(bool keepChanges);
    void FillKey(TKeyPurpose purpose, const QVariantList& values);
    QVariantList KeyValues(TKeyPurpose purpose) const;

    QString tableName_;
    bool exclusive_ = false;

    TKarteiFieldDefs fieldDefs_{*this};
    TKarteiIndexDefs indexDefs_{*this};

    std::array<TKeyBuffer, 3> keys_;
    std::array<TKeyBuffer, 3> parkedKeys_; // during cached updates
    TKeyBuffer formerKey_;                 // restored by Cancel
    TKeyPurpose editedKey_ = kpSearch;
};
