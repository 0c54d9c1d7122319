// Helpers for changing several records while other PCs work on the same tables.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <functional>
#include <vector>

// A second dataset on an open table, in primary order, with its own filter, active record and
// events. Refresh the first dataset after changes with this one.
class TTableCursor : public TKarteiTable {
public:
    explicit TTableCursor(const TKarteiTable& source);

    void AppendCopy(); // of the active record
    void StoreValues(const std::vector<TField*>& fields, const QVariantList& values);
};

QVariantList ValuesOf(const std::vector<TField*>& fields);

// Posts the new record. Its first field gets a number that not even a deleted record had.
void PostWithNewIdNr(TKarteiTable& table);

// A transaction: either all changes are stored, or none.
//
//     TTableTransaction transaction({&teams, &runners});
//     … change records
//     transaction.Commit();
//
// Without Commit() the changes are undone at the end of the scope. If the folder already has a
// transaction, the changes become a part of it. Nobody else can write to the tables meanwhile, so
// don't show any message. Change each table through a TTableCursor.
class TTableTransaction {
public:
    explicit TTableTransaction(const std::vector<TTableCursor*>& tables); // tables of one folder
    // The events of `table` run within the transaction, so they must not show messages.
    explicit TTableTransaction(TKarteiTable& table, const std::vector<TTableCursor*>& others = {});
    TTableTransaction(const TTableTransaction&) = delete;
    ~TTableTransaction();

    void Commit();

private:
    void Start();

    std::vector<TKarteiTable*> tables_;
    TKarteiDatabase* database_ = nullptr; // set if this object began the transaction
};

// Runs changes whose failure does no harm. If they throw, cancels the edit and ignores the error.
void TryChanges(TDataSet& table, const std::function<void()>& changes) noexcept;
