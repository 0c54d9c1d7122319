/*
 * Connects a dataset to the TMemStore it creates, and passes field definitions, indexes and
 * emptying on to it.
 */
#include "tables/memory/MemTable.h"

#include "tables/memory/MemStore.h"

TMemTable::TMemTable(const QString& tableName, const std::vector<TFieldDef>& fields, int localeID)
    : TDataSet(std::make_unique<TMemStore>(localeID)), tableName_(tableName) {
    ClearAndSetFieldDefs(fields);
}

TMemStore& TMemTable::MemStore() const {
    return static_cast<TMemStore&>(Store());
}

void TMemTable::ClearAndSetFieldDefs(const std::vector<TFieldDef>& fields) {
    CheckInactive();
    MemStore().ClearAndSetFieldDefs(fields);
    BindFields(fields);
}

void TMemTable::AddIndex(const TMemIndex& index) {
    MemStore().AddIndex(index);
}

void TMemTable::EmptyTable() {
    // An edit has to be posted first, since ModifyRecord throws once Clear has removed its row.
    if (Active()) PostPendingEdit();
    MemStore().Clear();
    if (Active()) RereadActiveAndNotify();
}
