// Repairs the tables of a competition or archive.
//
//     TTableRepair repair(wkVerz, RepairSchemaOfWK());
//     for (const QString& name : repair.Tables()) repair.ReadTable(name);
//     for (const QString& name : repair.Tables()) repair.CopyRecords(name);
//     const QString oldFiles = repair.ReplaceOldTablesOrAbort();
//
// Tables of the present data version are read with the program's own layouts, since those in the
// files may be damaged. Older tables are read with the layouts in their files, and keep them. If a
// function throws, the folder is unchanged.
#pragma once

#include "data/backup/RepairSchema.h"
#include "tables/engine/KarteiTable.h"

#include <QMap>
#include <QTemporaryDir>

#include <unordered_set>

class TTableRepair {
public:
    TTableRepair(const QString& verz, const TRepairSchema& art);
    ~TTableRepair(); // deletes new tables that aren't in place

    const QStringList& Tables() const { return schema_.Tables; }
    const QString& TempVerz() const { return tempVerz_; } // where the new tables are

    struct TTableResult {
        bool IsMissing = false;  // the table couldn't be found, and is empty now
        bool WasDamaged = false; // damaged in any way
        int RecordsBefore = 0, RecordsAfter = 0;
        QStringList LeftOut;  // lost records, by their readable fields
        QStringList Doubtful; // damaged records that were kept, by their readable fields

        // Returns the number of lost records that LeftOut doesn't list.
        int UnreadableCount() const {
            return std::max(RecordsBefore - RecordsAfter - int(LeftOut.size()), 0);
        }
    };

    void ReadTable(const QString& tableName);
    // Copies the readable records into the new table, if the old one isn't missing.
    const TTableResult& CopyRecords(const QString& tableName,
                                    const std::function<void(int count)>& onProgress = {});
    // Call this after all tables were copied. Repairs runners without a team and teams without
    // runners, and returns a line for each. Does nothing for data from an older version.
    QStringList RepairTeamsAndRunners() const;
    // If true, name, date, zero time and so on are those of a new competition.
    bool AreSettingsLost() const { return areSettingsLost_; }

    // Puts all new tables in place, and returns the folder with the old files. If another program
    // has a table open or has changed one, tells the user and throws EAbort.
    QString ReplaceOldTablesOrAbort();
    // Returns false if files stay in the folder, such as files of the user.
    bool DeleteTempVerz() const;

private:
    TTableRepair(const QString& verz, const TRepairSchema& art, const QString& tempVerz);

    struct TTableState {
        TTableResult TableResult;
        QByteArray Digest;               // hash of the table's files when they were read
        bool HasStoredLayout = false;    // the table was read with the layout in its own file
        std::unordered_set<int> Damaged; // record IDs
    };

    bool IsSound(const QString& tableName) const;
    bool HasCurrentLayout(const QString& tableName, const QByteArray& data) const;
    void RescueByCurrentLayout(const QString& tableName, const QByteArray& data);
    bool RescueByStoredLayout(const QString& tableName);
    QString StoredDBVersion() const;
    QString DBVersionFromLayouts() const;
    bool HasFormerDBVersion() const { return !dbVersion_.startsWith(schema_.DBVersion); }

    void CopyWithStoredLayout(TTableState& tabelle, const QString& tableName);
    void RebuildSettingsTable(TTableState& tabelle);

    const QString verz_;
    TRepairSchema schema_;
    const QString tempVerz_;
    const QTemporaryDir readVerz_; // the old tables, as far as they could be read
    QMap<QString, TTableState> tabellen_;
    QString dbVersion_; // version of the data; known once the settings table is read
    bool areSettingsLost_ = false;
};
