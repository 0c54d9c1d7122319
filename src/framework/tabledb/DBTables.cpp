#include "framework/tabledb/DBTables.h"

#include "base/Abort.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/DBErrors.h"

// --- Opening and closing ---

void OpenTable(TKarteiTable& table) {
    try {
        table.Active() ? table.Refresh() : table.Open();
    } catch (const EKarteiEngineError& error) {
        ShowKarteiError(nullptr, error, table.TableName());
        Abort();
    } catch (const EDatabaseError&) {
        ShowDBFehler(nullptr,
                     "Datenbank ist nicht lesbar.\\\\nDie Datenstruktur entspricht nicht der "
                     "aktuellen Software-Version.",
                     table.TableName());
        Abort();
    }
}

bool CloseTable(TKarteiTable& table) {
    try {
        table.Close();
        return true;
    } catch (const EKarteiEngineError& error) {
        ShowKarteiError(nullptr, error, table.TableName());
    } catch (...) {
        // A handler has refused to close the table, and has shown why.
    }
    return false;
}

void AssignTableLink(const TKarteiTable& source, TKarteiTable& target) {
    CloseTable(target);
    target.SetDatabaseName(source.DatabaseName());
    target.SetTableName(source.TableName());
    target.SetIndexName(source.IndexName());
    target.SetExclusive(source.Exclusive());
}

void LinkTableToFolder(TKarteiTable& table, const QString& folder) {
    CloseTable(table);
    table.SetDatabaseName(folder);
    table.SetIndexName({});
    table.SetExclusive(false);
}

bool CanOpenExclusive(const QString& tableName, const QString& folder) {
    TKarteiTable table(folder, tableName);
    table.SetExclusive(true);
    try {
        OpenTable(table);
    } catch (const EAbort&) {
        return false;
    }
    return CloseTable(table);
}

// --- Emptying ---

static void CloseQuietly(TKarteiTable& table) {
    try {
        table.Close();
    } catch (...) {
        // The error is ignored: if the table is still open, the next step fails and reports it.
    }
}

static void RelockOrAbort(TKarteiTable& table) {
    try {
        table.LockTable();
    } catch (const EKarteiEngineError& error) {
        ShowKarteiError(nullptr, error, table.TableName());
        Abort();
    }
}

void EmptyTableExclusive(TKarteiTable& table, bool isLocked) {
    bool isEmptied = false;
    try {
        if (isLocked) table.UnlockTable();
        CloseQuietly(table);
        table.EmptyTable();
        isEmptied = true;
    } catch (const std::exception&) {
        ShowDBFehler(nullptr,
                     "Fuer diese Aufgabe wird exclusiver Zugriff auf die Daten "
                     "benoetigt.\\\\nBeenden Sie alle anderen Programme, die auf diesen Wettkampf "
                     "zugreifen.",
                     table.TableName());
    }
    OpenTable(table);
    if (isLocked) RelockOrAbort(table);
    if (!isEmptied) Abort();
}

void EmptyAndReopenTable(TKarteiTable& table) {
    CloseQuietly(table);
    table.EmptyTable();
    table.Open();
}

// --- Copying ---

bool CopyDBTable(const QString& sourceName, const QString& sourceFolder, const QString& targetName,
                 const QString& targetFolder) {
    try {
        TKarteiTable source(sourceFolder, sourceName);
        source.CopyTable(targetFolder, targetName);
        return true;
    } catch (const std::exception&) {
        return false;
    }
}

bool SameFieldStructure(TKarteiTable& a, TKarteiTable& b) {
    a.FieldDefs().Update();
    b.FieldDefs().Update();
    const auto isInB = [&b](const TKarteiFieldDef& field) {
        return std::any_of(b.FieldDefs().begin(), b.FieldDefs().end(),
                           [&](const TKarteiFieldDef& other) {
                               return other.DataType() == field.DataType() &&
                                      other.Name.compare(field.Name, Qt::CaseInsensitive) == 0;
                           });
    };
    return std::all_of(a.FieldDefs().begin(), a.FieldDefs().end(), isInB);
}

void CopyRecordFields(TDataSet& source, TDataSet& target) {
    for (int i = 0; i < source.FieldCount(); ++i) {
        const TField& field = source.Fields(i);
        if (field.FieldKind() != fkData) continue;
        TField* const copy = target.FindField(field.FieldName());
        if (copy && copy->FieldKind() == fkData) copy->SetValue(field.Value());
    }
}
