#include "framework/tabledb/DBMemTables.h"

#include "framework/tabledb/DBEngine.h"
#include "framework/tabledb/DBTables.h"
#include "tables/engine/DatabaseNames.h"

void CreateMemTable(TKarteiTable& table) {
    static int number = 0;
    CloseTable(table);
    table.SetDatabaseName(MemoryDatabaseName);
    table.SetTableName(QString("%1_%2").arg(table.TableName()).arg(++number));
    table.CreateTable({.LocaleID = DBLocaleId});
}

void DeleteMemTable(TKarteiTable& table) {
    try {
        table.Close();
    } catch (...) {
        // It goes anyway.
    }
    table.DeleteTable();
}
