#include "data/schema/TableLayout.h"

#include "framework/basics/ZNML.h"
#include "framework/tabledb/DBEngine.h"

void CreateOrReplaceLayoutTable(const QString& folder, const QString& tableName,
                                const TTableLayout& layout, const QString& password) {
    TKarteiTable table(folder, tableName);
    table.SetExclusive(true);
    if (table.Exists()) table.DeleteTable();
    table.FieldDefs().Clear();
    table.IndexDefs().Clear();
    for (const TLayoutField& field : layout.Fields) {
        table.FieldDefs().Add(field.Name, field.Type, field.Size);
    }
    for (const TLayoutIndex& index : layout.Indexes) {
        table.IndexDefs().Add(index.Name, index.Fields, index.Options, {}, index.Compression);
    }
    table.CreateTable({.LocaleID = DBLocaleId,
                       .UserMajorVersion = 12,
                       .Encrypted = !password.isEmpty(),
                       .Password = password,
                       .LastAutoIncValue = 0});
    // Opens the new table once, so that a fault is reported now.
    table.Open();
    table.Close();
}

void SetRecordDefaults(TDataSet& table, const TTableLayout& layout) {
    for (const TLayoutField& field : layout.Fields) {
        if (!field.Default.isNull()) table.FieldByName(field.Name).SetValue(field.Default);
    }
}

void InitRecord(TDataSet& table, const TTableLayout& layout) {
    try {
        SetRecordDefaults(table, layout);
    } catch (const EDatabaseError&) {
        throw EDatabaseError(
            (MLText("Datenbank inkonsistent") + ": " + table.TableName()).toStdString());
    }
}
