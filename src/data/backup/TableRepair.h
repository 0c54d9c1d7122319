// Repairs the tables of a competition or an archive.
//
//     TTableRepair repair(wkVerz, RepairSchemaOfWK());
//     for (const QString& name : repair.Tables()) repair.ReadTable(name);
//     for (const QString& name : repair.Tables()) repair.CopyRecords(name);
//     const QString oldFiles = repair.ReplaceOldTables();
//
// Tables of the present version are read by the layouts with which the program makes them, whatever
// their own files say of themselves. Older ones are read by their own, and keep them until the
// folder is opened. All tables take the places of the old ones together. Failures are raised, and
// then the folder is as it was.
#pragma once

#include "data/backup/RepairSchema.h"
#include "tables/engine/KarteiTable.h"

#include <QMap>
#include <QTemporaryDir>

#include <unordered_set>

class TTableRepair {
public:
    TTableRepair(const QString& verz, const TRepairSchema& art);
    ~TTableRepair(); // the new tables go, whatever has failed

    const QStringList& Tables() const { return schema_.Tables; }
    const QString& TempVerz() const { return tempVerz_; } // where the new tables are

    // What became of a table. Records are told by those of their fields that can still be read.
    struct TTableResult {
        bool IsMissing = false;  // there was nothing to read: the table is empty now
        bool WasDamaged = false; // in whatever way
        int RecordsBefore = 0, RecordsAfter = 0; // records
        QStringList LeftOut;                     // couldn't be kept
        QStringList Doubtful;                    // were kept although they are damaged

        // Records of which nothing is left.
        int UnreadableCount() const {
            return std::max(RecordsBefore - RecordsAfter - int(LeftOut.size()), 0);
        }
    };

    void ReadTable(const QString& tableName);
    // Of a missing table the new one stays as it is.
    const TTableResult& CopyRecords(const QString& tableName,
                                    const std::function<void(int count)>& onProgress = {});
    // After all tables: what it has mended between teams and their runners. Older ones wait until
    // the folder has been opened.
    QStringList RepairTeamsAndRunners() const;
    // Name, date, zero time and the like are those of a new competition, or may be wrong.
    bool AreSettingsLost() const { return areSettingsLost_; }

    // Returns the folder that has the old files from now on. When somebody else has a table open or
    // has changed one since it was read, the user is told and it aborts.
    QString ReplaceOldTables();
    // False when something stays in the folder, such as files that the user has put there.
    bool DeleteTempVerz() const;

private:
    TTableRepair(const QString& verz, const TRepairSchema& art, const QString& tempVerz);

    struct TTableState {
        TTableResult TableResult;
        QByteArray Digest;               // of what it held when it was read
        bool HasStoredLayout = false;    // was read by it
        std::unordered_set<int> Damaged; // record IDs
    };

    bool IsSound(const QString& tableName) const;
    bool HasCurrentLayout(const QString& tableName, const QByteArray& data) const;
    void ReadByCurrentLayout(const QString& tableName, const QByteArray& data);
    bool ReadByStoredLayout(const QString& tableName);
    QString StoredDBVersion() const;
    QString DBVersionFromLayouts() const;
    bool HasFormerDBVersion() const { return !dbVersion_.startsWith(schema_.DBVersion); }

    void CopyWithStoredLayout(TTableState& tabelle, const QString& tableName);
    void CopySettings(TTableState& tabelle);

    const QString verz_;
    TRepairSchema schema_;
    const QString tempVerz_;
    const QTemporaryDir readVerz_; // the tables as far as they could be read
    QMap<QString, TTableState> tabellen_;
    QString dbVersion_; // of the data; known after the settings table
    bool areSettingsLost_ = false;
};
