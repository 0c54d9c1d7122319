#include "engine/maintenance/NewTable.h"

#include "engine/maintenance/TableSwap.h"
#include "engine/session/EngineManager.h"

#include <utility>

namespace kartei {

TKarteiTempDatabase::TKarteiTempDatabase(TKarteiDatabaseManager& database)
    : FIsOwn(!database.InMemory() && !database.Engine().TempTablesInDatabase),
      FTempDatabase(FIsOwn ? database.Session().OpenDatabase(
                                 "Temp", database.Session().PrivateDirectory(), false, true)
                           : database) {}

TKarteiTempDatabase::~TKarteiTempDatabase() {
    if (FIsOwn) FTempDatabase.Session().CloseDatabase(FTempDatabase);
}

TKarteiNewTable::TKarteiNewTable(TKarteiDatabaseManager& tempDatabase,
                                 TKarteiDatabaseManager& database, std::string_view tableName)
    : FDatabase(database),
      FCursor(tempDatabase.AddCursor(std::make_unique<TKarteiCursor>(tempDatabase))) {
    FCursor.SetErrorTableName(tableName); // which makes a proper name of it
    FTableName = FCursor.ErrorTableName();
    FCursor.SetTableName(FreeTableName(FTableName));
    FCursor.Exclusive = true;
    FCursor.StandsAside = true;
    FCursor.SuppressRecordIDs = true;
    FCursor.SuppressTriggers = true;
}

// Nobody needs what isn't written yet, and on a full disk it couldn't be.
TKarteiNewTable::~TKarteiNewTable() {
    TKarteiDatabaseManager& tempDatabase = FCursor.DatabaseManager();
    const std::string name = FCursor.TableName();
    try {
        if (FCursor.IsOpen()) FCursor.FreeBuffers(false, false, false);
        FCursor.CloseCursor();
    } catch (const std::exception&) {
        // The cursor tries it once more when it goes.
    }
    tempDatabase.RemoveCursor(FCursor);
    try {
        if (FIsCreated) tempDatabase.DeleteTable(name);
    } catch (const std::exception&) {
        // What brought us here says more, and the name is nobody's.
    }
}

void TKarteiNewTable::Create(TKarteiTableDefinition definition) {
    FCursor.CreateTable(std::move(definition), false, true);
    FIsCreated = true;
}

void TKarteiNewTable::TakePlace(bool keepBackup, const std::function<void()>& closeOldTable) {
    FCursor.CloseCursor();
    ReplaceTable(FCursor.DatabaseManager(), FCursor.TableName(), FDatabase, FTableName, keepBackup,
                 closeOldTable);
    FIsCreated = false;
}

TKarteiTableDefinition DefinitionOf(const TKarteiCursor& cursor) {
    TKarteiTableDefinition definition;
    definition.LocaleID = cursor.LocaleID();
    definition.UserMajorVersion = cursor.UserMajorVersion();
    definition.UserMinorVersion = cursor.UserMinorVersion();
    definition.Encrypted = cursor.Encrypted();
    definition.Password = cursor.Password();
    definition.Description = cursor.Description();
    definition.IndexPageSize = cursor.IndexPageSize();
    definition.BlobBlockSize = cursor.BlobBlockSize();
    definition.LastAutoIncID = cursor.LastAutoIncID();
    for (int i = 1; i <= cursor.PhysicalFieldCount(); i++)
        definition.Fields.push_back(cursor.GetPhysicalFieldDefinitionByPos(i));
    definition.PrimaryIndex = cursor.GetIndexDefinition(PrimaryIndexPos);
    for (int i = 1; i <= cursor.IndexCount(); i++)
        definition.SecondaryIndexes.push_back(cursor.GetIndexDefinition(i));
    definition.TextIndex = cursor.GetIndexDefinition(TextIndexPos);
    return definition;
}

TKarteiTableDefinition WithoutIndexes(TKarteiTableDefinition definition, bool keepUnique) {
    if (!keepUnique) definition.PrimaryIndex = AutoPrimaryIndexDefinition();
    definition.TextIndex = EmptyTextIndexDefinition();
    std::erase_if(definition.SecondaryIndexes, [=](const TKarteiIndexDefinition& index) {
        return !keepUnique || !index.KeyUnique;
    });
    return definition;
}

void CopyCounters(const TKarteiCursor& source, TKarteiCursor& target) {
    target.Data().SetLastAutoIncID(source.Data().GetLastAutoIncID());
    target.Data().SetLastRecordID(source.Data().GetLastRecordID());
}

} // namespace kartei
