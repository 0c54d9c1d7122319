// For rules that change several records, while other PCs work on the same tables.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <functional>
#include <vector>

// A further dataset on an open table, in its primary order. Filter, active record and events of the
// caller's dataset don't matter to it; that one sees the changes after a refresh.
class TTableCursor : public TKarteiTable {
public:
    explicit TTableCursor(const TKarteiTable& source);

    void AppendCopy(); // of the active record
    // Stores them in the active record.
    void StoreValues(const std::vector<TField*>& fields, const QVariantList& values);
};

QVariantList ValuesOf(const std::vector<TField*>& fields);

// Posts the new record with a number of its own in the first field, which no deleted one had
// either: GetNewIdNr. When another PC takes that number at the same moment, it gets the one after.
void PostWithNewIdNr(TKarteiTable& table);

// Changes that belong together: all of them are stored, or none.
//
//     TTableTransaction transaction({&teams, &runners});
//     … change records
//     transaction.Commit();
//
// Without Commit they are undone when the scope ends. Inside another transaction of the folder they
// are a part of that one. Nobody else can write to the tables meanwhile, so nothing may be asked or
// told: use a TTableCursor for each, made before.
class TTableTransaction {
public:
    explicit TTableTransaction(const std::vector<TTableCursor*>& tables); // of one folder
    // A table whose events neither ask nor tell, and others.
    explicit TTableTransaction(TKarteiTable& table, const std::vector<TTableCursor*>& others = {});
    TTableTransaction(const TTableTransaction&) = delete;
    ~TTableTransaction();

    void Commit();

private:
    void Start();

    std::vector<TKarteiTable*> tables_;
    TKarteiDatabase* database_ = nullptr; // whose transaction this is to end
};

// For records that are brought into step with others, as far as that is possible: what fails
// cancels the pending change of the table and goes no further.
void TryChanges(TDataSet& table, const std::function<void()>& changes) noexcept;
