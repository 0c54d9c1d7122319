// Converts the tables of a folder in one step of an upgrade.
//
//     const TUpgradeLock lock(aktWKVerz);
//     TTableUpgrade step(aktWKVerz);
//     step.RebuildIfPresent("ArKat", CreateArKatDB, InitArKatRec, [](TKarteiTable& neu) {…});
//     step.ReplaceWithoutRecords("ArKatTyp", CreateArKatTypDB);
//     step.Commit();
//
// The new tables are built in a subfolder, and Commit() puts all of them in place together. If
// anything fails before, the functions throw, and the old tables stay as they are.
#pragma once

#include "tables/engine/KarteiTable.h"
#include "tables/engine/SharedFiles.h"

#include <functional>
#include <string_view>

// Makes sure that only one PC upgrades a folder. If a Commit() was interrupted, the constructor
// restores the old tables. It also deletes new tables that were never committed.
class TUpgradeLock {
public:
    explicit TUpgradeLock(const QString& folder); // throws while another PC has the lock

    static bool IsInterrupted(const QString& folder); // a Commit() was interrupted
    static bool HasLeftovers(const QString& folder);  // new files that were never committed
    static void RestoreOrDeleteLeftovers(const QString& folder);
    // Returns whether a Commit() was interrupted after it had moved the settings table away.
    // Creating a TUpgradeLock brings this table back.
    static bool IsInterruptedAtSettings(const QString& folder);

private:
    TFileLock lock_;
};

// Replaces files of a folder by new ones: all of them or none, even if the program is killed.
//
//     TFileSwap swap(wkVerz);
//     swap.Add(fileName);
//     swap.Commit();
class TFileSwap {
public:
    explicit TFileSwap(const QString& folder);
    ~TFileSwap(); // deletes new files that weren't committed
    TFileSwap(const TFileSwap&) = delete;

    QString NewVerz() const;              // the new files; tables may be created there
    void Add(const QString& fileName);    // copies the file and checks the copy
    void Remove(const QString& fileName); // removes a file without replacement
    // The old files will stay in a new subfolder with this name.
    void SetOldFilesFolder(const QString& subFolder) { keptName_ = subFolder; }

    // Puts the new files in place. A new table replaces all files of the old one. Throws if any
    // program has an old file open. `check` is called with the folder of the old files when nobody
    // can change them any more. If it throws, they are brought back.
    void Commit(const std::function<void(const QString& oldVerz)>& check = {});

private:
    const QString folder_;
    const TUpgradeLock lock_;
    QStringList removed_;
    QString keptName_;
};

QStringList TableFiles(const QString& folder, const QString& tableName);
// Appends all records of `source` to `target`. Fields that `source` lacks get default values.
void CopyRecords(TDataSet& source, TDataSet& target,
                 const std::function<void(TDataSet& table)>& initRec);

// Returns whether the upgrade steps lead to `version` without a gap. With a gap, old tables would
// miss changes but be marked as up to date.
template <class TStep, size_t count>
constexpr bool StepsLeadTo(std::string_view version, const TStep (&steps)[count]) {
    for (size_t i = 1; i < count; ++i) {
        if (std::string_view(steps[i].From) != steps[i - 1].To) return false;
    }
    return steps[count - 1].To == version;
}

class TTableUpgrade {
public:
    using TCreateTable = std::function<void(const QString& folder, const QString& tableName)>;
    using TInitRec = std::function<void(TDataSet& table)>;
    using TChange = std::function<void(TKarteiTable& table)>;

    explicit TTableUpgrade(const QString& folder);
    ~TTableUpgrade(); // deletes new tables that weren't committed
    TTableUpgrade(const TTableUpgrade&) = delete;

    const QString& Folder() const { return folder_; }

    // Creates the table in its present layout, with the old records and default values in new
    // fields. Then calls `change` with the new table. Returns false if there is no old table.
    bool RebuildIfPresent(const QString& tableName, const TCreateTable& create,
                          const TInitRec& initRec, const TChange& change = {});
    void ReplaceWithoutRecords(const QString& tableName, const TCreateTable& create,
                               const TChange& change = {});
    void RebuildWKCfg(const TCreateTable& create, const QString& dbVersion,
                      const TChange& change = {});

    // If a new table can't replace its old one, brings all old tables back.
    void Commit();

private:
    // Keeps others from writing to the old table until the new one is in place.
    TKarteiTable* OpenOldExclusively(const QString& tableName);
    void Create(const QString& tableName, const TCreateTable& create, const TChange& change);

    const QString folder_;
    std::vector<std::unique_ptr<TKarteiTable>> oldTables_;
    QStringList newTables_;
};
