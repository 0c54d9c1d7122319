// A table of the engine: a file in a folder, or a table in "Memory" that ends with the program.
//
//     TKarteiTable teiln(folder, "Teiln");
//     teiln.SetIndexName("KatNr");
//     teiln.Open();
//
// It opens session and database by itself. Other users may have the same table open: a record that
// they have changed or locked is refused with an EKarteiEngineError at Edit, Post and Delete
// (8708: it was changed), and Refresh shows what they changed.
#pragma once

#include "tables/engine/KarteiIndexDefs.h"
#include "tables/engine/KarteiMaintenanceEvents.h"

#include <array>
#include <optional>

namespace kartei {
struct TKarteiTableDefinition;
}

// What a new table is like beside its fields and indexes.
struct TKarteiTableOptions {
    int LocaleID = 0; // whose order texts have; 0: that of their bytes
    int UserMajorVersion = 1;
    int UserMinorVersion = 0;
    bool Encrypted = false;
    QString Password = {};
    QString Description = {};
    int IndexPageSize = 4096;
    int BlobBlockSize = 512;
    int LastAutoIncValue = -1; // numbers go on from it; -1: they begin with 1

    // The full-text index: its fields, separated by ";", and what words are. Without a list, and
    // for an empty set, a new table has the usual ones and an altered one keeps its own.
    QString TextIndexFields = {};
    std::optional<QStringList> TextIndexStopWords = {};
    QString TextIndexSpaceChars = {};
    QString TextIndexIncludeChars = {};
};

class TKarteiTable : public TKarteiMaintenanceEvents<TKarteiTable> {
public:
    explicit TKarteiTable(const QString& databaseName = {}, const QString& tableName = {});
    ~TKarteiTable() override;

    // --- Which table. This changes only while it is closed ---

    // With or without the extension of data files. A whole path sets the folder too.
    QString TableName() const override { return tableName_; }
    void SetTableName(const QString& value);

    // Nobody else can have the table open meanwhile, not even another TKarteiTable.
    bool Exclusive() const { return exclusive_; }
    void SetExclusive(bool value);

    bool Exists();                 // true for an open table, whatever became of its files
    QString FullTableName() const; // with the folder or remote database; of an open table

    // --- Definitions: of a new table, or read from an existing one by Update ---

    TKarteiFieldDefs& FieldDefs() { return fieldDefs_; }
    TKarteiIndexDefs& IndexDefs() { return indexDefs_; }
    QStringList GetIndexNames();

    // --- Whole tables ---

    // Makes it of the definitions; without any field there, of the fields that the dataset has.
    // Raises when it is there already.
    void CreateTable(const TKarteiTableOptions& options = {});
    void DeleteTable();
    void RenameTable(const QString& newTableName);
    // These work on an open table and on a closed one, as importing, exporting and streams do.
    // Where records or indexes go, nobody else may have it open.
    void EmptyTable() override;
    void CopyTable(const QString& newDatabaseName, const QString& newTableName,
                   bool copyData = true);
    // Under a new name in "Memory", as it is at this moment. It takes the files as they are, which
    // is far quicker; through a server that doesn't go.
    void CopyToMemory(const QString& newTableName);
    void AddIndex(const TKarteiIndexDef& index);
    void DeleteIndex(const QString& name);
    void DeleteAllIndexes();
    // Rewrites a closed table without gaps, its records in the order of the index.
    void OptimizeTable(const QString& indexName = {}, bool suppressBackups = false);

    // These need a closed table that nobody else has open.

    // Gives it the definitions and options. Fields are known by their FieldNo; 0 is a new one.
    void AlterTable(const TKarteiTableOptions& options = {}, bool suppressBackups = false);
    bool VerifyTable(); // true when nothing is wrong, as the next
    bool RepairTable(bool forceIndexRebuild = false);
    void UpgradeTable(); // from an older version of the file format; else it only logs a line

    // --- Facts about the table, also while it is closed ---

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
    // The highest RecordID that a record ever had, 0 through a server. Only emptying the table sets
    // it back; a table that takes the place of another one goes on from that one's.
    int LastRecordID();
    void RaiseLastRecordID(int value); // nobody else may have the table open
    QString TextIndexFields();
    QStringList TextIndexStopWords();
    QString TextIndexSpaceChars();
    QString TextIndexIncludeChars();
    // Only while it is open.
    int PhysicalRecordCount() const; // whatever range and filters say
    qint64 TableSize() const;        // in bytes

    // --- Finding by key, in the active index. See also FindNearest ---

    int IndexFieldCount() const;
    TField& IndexFields(int index) const;

    bool FindKey(const QVariantList& keyValues); // of the first index fields

    // The same in steps: fields take the key's values until Post or Cancel, or until the search.
    void SetKey();  // begins with an empty key
    void EditKey(); // begins with the last one
    int KeyFieldCount() const;
    void SetKeyFieldCount(int value); // how many index fields count; 0: all
    bool GotoKey();
    void GotoNearest();

    // --- Ranges: records whose first index fields lie between two keys. A new order ends them ---

    void SetRange(const QVariantList& startValues, const QVariantList& endValues);
    void SetRangeStart(); // in steps, as SetKey and EditKey
    void SetRangeEnd();
    void EditRangeStart();
    void EditRangeEnd();
    void ApplyRange();
    void CancelRange();
    bool Ranged() const;

    // --- The active record ---

    // Goes to the record that another dataset on the same table is on. Raises when it isn't shown.
    void GotoCurrent(TKarteiTable& table);
    void GetDetailLinkFields(std::vector<TField*>& masterFields,
                             std::vector<TField*>& detailFields) override;

    void Post() override;
    void Cancel() override;

    // After Open or Refresh, before a walk through all records: fetches them at once.
    void ReadWhole();

    // --- Locks ---

    // Until UnlockTable nobody else writes to the table.
    void LockTable() override;
    void UnlockTable() override;
    // By this program; other PCs' locks show only when one is wanted.
    bool TableIsLocked() const;
    bool RecordIsLocked(); // the active one
    // Numbers that users of the table agree on; false while another one has it.
    bool LockSemaphore(int number);
    bool UnlockSemaphore(int number);

private:
    kartei::TKarteiCursor& OpenEngineCursor() override;
    void CloseEngineCursor(kartei::TKarteiCursor& cursor) override;
    void DropEngineCursor(kartei::TKarteiCursor& cursor) noexcept override;
    QString IndexNameForFields(const QString& fields) override;
    void WithRecords(const TCursorWork& work) override;
    void ParkKeys(bool isParked) override;

    // Works with the open table's cursor, else with one that ends with the work: an open one, or
    // one that only knows the name, for what needs a closed table.
    enum TNeed : quint8 { ndClosed, ndShared, ndExclusive };
    void WithCursor(TNeed need, const TCursorWork& work);
    template <class TRead>
    auto ReadHeader(TRead read);
    void Maintain(const TSteppedProgressEvent& onProgress, const TLogEvent& onLog,
                  const TCursorWork& work);
    kartei::TKarteiTableDefinition MakeDefinition(const TKarteiTableOptions& options);

    void DefinitionsChanged() override;
    void ReadFieldDefs();
    void ReadIndexDefs();
    void PutPrimaryIndexFirst();
    void ChangeIndexes(const TCursorWork& change);

    // A key that is being made or was made: of the search, of the range's start and of its end.
    struct TKeyBuffer {
        TRecord Record;
        bool IsModified = false;
        int FieldCount = 0;
    };
    enum TKeyPurpose : quint8 { kpSearch, kpRangeStart, kpRangeEnd };

    TKeyBuffer NewKey() const;
    void BeginKey(TKeyPurpose purpose, bool isNew);
    void EndKey(bool keep);
    void FillKey(TKeyPurpose purpose, const QVariantList& values);
    QVariantList KeyValues(TKeyPurpose purpose) const;

    QString tableName_;
    bool exclusive_ = false;

    TKarteiFieldDefs fieldDefs_{*this};
    TKarteiIndexDefs indexDefs_{*this};

    std::array<TKeyBuffer, 3> keys_;
    std::array<TKeyBuffer, 3> parkedKeys_; // during cached updates
    TKeyBuffer formerKey_;                 // for Cancel
    TKeyPurpose editedKey_ = kpSearch;
};
