#include "framework/tabledb/DBMemTables.h"

#include "framework/tabledb/DBEngine.h"
#include "framework/tabledb/DBTables.h"
#include "tables/engine/DatabaseNames.h"

QString UnusedMemTableName(const QString& pattern) {
    for (int number = 1;; ++number) {
        QString name = pattern.arg(number);
        if (!TKarteiTable(MemoryDatabaseName, name).Exists()) return name;
    }
}

void CreateMemTable(TKarteiTable& table) {
    CloseTable(table);
    table.SetDatabaseName(MemoryDatabaseName);
    table.SetTableName(UnusedMemTableName(table.TableName() + "_%1"));
    table.CreateTable({.LocaleID = DBLocaleId});
}

void DeleteMemTable(TKarteiTable& table) {
    try {
        table.Close();
    } catch (...) {
        // Deletes the table even if it can't be closed.
    }
    table.DeleteTable();
}
