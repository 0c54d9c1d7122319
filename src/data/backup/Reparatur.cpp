#include "data/backup/Reparatur.h"

#include "data/backup/DataFiles.h"
#include "data/backup/VerzSwap.h"
#include "data/competition/DatenVerz.h"
#include "data/schema/FieldNames.h"
#include "engine/storage/TableFormats.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/DBErrors.h"
#include "platform/Files.h"
#include "tables/engine/KarteiSession.h"

static QByteArray DigestOf(const QString& verz, const QString& tableName) {
    QCryptographicHash digest(QCryptographicHash::Md5);
    for (const QString& file : TableFiles(verz, tableName)) digest.addData(ReadWholeFile(file));
    return digest.result();
}

// A data file that ends within its header, as a power cut can leave one, holds no record.
static bool IsMissing(TKarteiTable& table) {
    if (!table.Exists()) return true;
    const QString dataFile = TableFiles(table.DatabaseName(), table.TableName()).value(0);
    return QFileInfo::exists(dataFile) && QFileInfo(dataFile).size() < kartei::FileHeaderSize;
}

TReparatur::TBefund TReparatur::RepairTableStructure(const QString& tableName,
                                                     const std::function<QString()>& newTables) {
    TKarteiTable table(verz_, tableName);
    table.SetExclusive(true);
    if (IsMissing(table)) {
        isAnyMissing_ = true;
        return bfMissing;
    }
    try {
        table.UpgradeTable();
    } catch (const EDatabaseError&) {
        // The repair mends it, or says what it is.
    }
    try {
        return table.RepairTable(true) ? bfSound : bfMended;
    } catch (const EKarteiEngineError& error) {
        const bool isDamage = NeedsRepair(error) || error.ErrorCode == kartei::KARTEI_OSENOENT;
        if (!isDamage || !RepairWithNewIndex(tableName, newTables())) throw;
    }
    return bfMended;
}

static QStringList FieldNames(TKarteiTable& table) {
    table.Open();
    QStringList names;
    for (int i = 0; i < table.FieldCount(); ++i) names << table.Fields(i).FieldName();
    table.Close();
    return names;
}

// The records are tried beside the new table's index file; the folder's own files wait.
bool TReparatur::RepairWithNewIndex(const QString& tableName, const QString& tempVerz) {
    TKarteiTable table(tempVerz, tableName);
    table.SetExclusive(true);
    const QStringList presentFields = FieldNames(table);
    TVerzSwap swap(verz_);
    for (const QString& file : TableFiles(verz_, tableName)) {
        if (file.endsWith(".idx", Qt::CaseInsensitive)) continue;
        CopyFileSafely(file, WithSlash(tempVerz) + QFileInfo(file).fileName());
    }
    table.RepairTable(true);
    // Indexes know their fields by number.
    if (FieldNames(table) != presentFields) return false;
    // With what the engine has kept of the damaged files.
    for (const QString& file : DataFiles(tempVerz)) {
        if (QFileInfo(file).completeBaseName().compare(tableName, Qt::CaseInsensitive) != 0)
            continue;
        swap.Daten().Add(file);
        DeleteFreeFile(file);
    }
    swap.Commit();
    return true;
}

bool TReparatur::HasVersion(const QString& dbVersion) const {
    TKarteiTable table(verz_, WKCfg::Table);
    if (IsMissing(table)) return true;
    table.Open();
    return table.IsEmpty() ||
           table.FieldByName(WKCfg::WKDBVersion).AsString().startsWith(dbVersion.trimmed());
}

void TReparatur::CopyTableData(const QString& tableName, const QString& tempVerz,
                               const std::function<void(TDataSet& table)>& initRec) {
    copied_[tableName] = DigestOf(verz_, tableName);
    TKarteiTable source(verz_, tableName), target(tempVerz, tableName);
    if (IsMissing(source)) return;
    source.SetExclusive(true);
    source.Open();
    // Settings that have lost their record get those of a new competition.
    if (source.IsEmpty() && tableName == WKCfg::Table) return;
    target.SetExclusive(true);
    target.EmptyTable();
    target.Open();
    CopyRecords(source, target, initRec);
    target.Close();
}

void TReparatur::TakeOver(const QString& tempVerz) {
    TVerzSwap swap(verz_);
    for (const QString& name : copied_.keys()) {
        for (const QString& file : TableFiles(tempVerz, name)) swap.Daten().Add(file);
    }
    bool isChanged = false;
    try {
        swap.Commit([&](const QString& oldVerz) {
            for (const auto& [name, digest] : copied_.asKeyValueRange()) {
                isChanged = DigestOf(oldVerz, name) != digest;
                if (isChanged) throw EError("A table has changed");
            }
        });
    } catch (const EError&) {
        // Only now, when the old tables are back in their places.
        if (isChanged) ShowFehlerAbort(nullptr, NeedsExclusiveText);
        throw;
    }
    if (!isAnyMissing_) DeleteLeftovers(verz_);
}

bool TReparatur::DeleteTemp(const QString& tempVerz) const {
    GetDefaultSession().DropConnections();
    for (const QString& name : copied_.keys()) {
        for (const QString& file : TableFiles(tempVerz, name)) DeleteFreeFile(file);
    }
    return DataFiles(tempVerz).isEmpty() && DeleteVerz(tempVerz);
}
