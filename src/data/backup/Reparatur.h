// Repairs the tables of a competition or an archive.
//
//     TReparatur repair(wkVerz, WettkampfReparatur());
//     for (const QString& name : repair.Tables()) repair.ReadTable(name);
//     for (const QString& name : repair.Tables()) repair.CopyRecords(name);
//     const QString oldFiles = repair.TakeOver();
//
// Tables of the present version are read by the layouts with which the program makes them, whatever
// their own files say of themselves. Older ones are read by their own, and keep them until the
// folder is opened. All tables take the places of the old ones together. Failures are raised, and
// then the folder is as it was.
#pragma once

#include "data/backup/ReparaturArt.h"
#include "tables/engine/KarteiTable.h"

#include <QMap>
#include <QTemporaryDir>

#include <unordered_set>

class TReparatur {
public:
    TReparatur(const QString& verz, const TReparaturArt& art);
    ~TReparatur(); // the new tables go, whatever has failed

    const QStringList& Tables() const { return art_.Tables; }
    const QString& TempVerz() const { return tempVerz_; } // where the new tables are

    // What became of a table. Records are told by those of their fields that can still be read.
    struct TBefund {
        bool IsMissing = false;    // there was nothing to read: the table is empty now
        bool WasDamaged = false;   // in whatever way
        int Before = 0, After = 0; // records
        QStringList LeftOut;       // couldn't be kept
        QStringList Doubtful;      // were kept although they are damaged

        // Records of which nothing is left.
        int Unreadable() const { return std::max(Before - After - int(LeftOut.size()), 0); }
    };

    void ReadTable(const QString& tableName);
    // Of a missing table the new one stays as it is.
    const TBefund& CopyRecords(const QString& tableName,
                               const std::function<void(int count)>& onProgress = {});
    // After all tables: what it has mended between teams and their runners. Older ones wait until
    // the folder has been opened.
    QStringList MatchRunners() const;
    // Name, date, zero time and the like are those of a new competition, or may be wrong.
    bool AreSettingsLost() const { return areSettingsLost_; }

    // Returns the folder that has the old files from now on. When somebody else has a table open or
    // has changed one since it was read, the user is told and it aborts.
    QString TakeOver();
    // False when something stays in the folder, such as files that the user has put there.
    bool DeleteTemp() const;

private:
    TReparatur(const QString& verz, const TReparaturArt& art, const QString& tempVerz);

    struct TTabelle {
        TBefund Befund;
        QByteArray Digest;               // of what it held when it was read
        bool HasOwnLayout = false;       // was read by it
        std::unordered_set<int> Damaged; // record IDs
    };

    bool IsSound(const QString& tableName) const;
    bool HasPresentLayout(const QString& tableName, const QByteArray& data) const;
    void ReadByPresentLayout(const QString& tableName, const QByteArray& data);
    bool ReadByOwnLayout(const QString& tableName);
    QString StoredDBVersion() const;
    QString DBVersionOfFields() const;
    bool IsFormer() const { return !dbVersion_.startsWith(art_.DBVersion); }

    void KeepOwnLayout(TTabelle& tabelle, const QString& tableName);
    void CopySettings(TTabelle& tabelle);

    const QString verz_;
    TReparaturArt art_;
    const QString tempVerz_;
    const QTemporaryDir readVerz_; // the tables as far as they could be read
    QMap<QString, TTabelle> tabellen_;
    QString dbVersion_; // of the data; known after the settings table
    bool areSettingsLost_ = false;
};
