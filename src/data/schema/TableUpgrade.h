// New forms of a folder's tables, as the steps of an upgrade make them.
//
//     const TUpgradeLock lock(aktWKVerz);
//     TTableUpgrade step(aktWKVerz);
//     step.Rebuild("ArKat", CreateArKatDB, InitArKatRec, [](TKarteiTable& neu) {…});
//     step.Replace("ArKatTyp", CreateArKatTypDB);
//     step.Commit();
//
// All are built in a sub-folder and take their places together in Commit. Until then, and
// whenever anything fails, the old tables stay as they are. Failures are raised.
#pragma once

#include "tables/engine/KarteiTable.h"
#include "tables/engine/SharedFiles.h"

#include <functional>
#include <string_view>

// One PC alone upgrades a folder, as long as this lives. It first brings back the old tables where
// a PC stopped in the middle of a Commit, and removes what was left of new ones.
class TUpgradeLock {
public:
    explicit TUpgradeLock(const QString& folder); // raises while another PC has it

    static bool IsInterrupted(const QString& folder); // a Commit that stopped in the middle
    static bool HasLeftovers(const QString& folder);  // of a program that ended before a Commit
    static void DeleteLeftovers(const QString& folder);
    // … at the settings table, so that nothing tells what the folder holds.
    static bool IsInterruptedAtSettings(const QString& folder);

private:
    TFileLock lock_;
};

// Files of a folder make way for others: all of them or none, also when the program is killed.
//
//     TFileSwap swap(wkVerz);
//     swap.Add(fileName);
//     swap.Commit();
//
// The new ones are gathered in a sub-folder, on the folder's own disk.
class TFileSwap {
public:
    explicit TFileSwap(const QString& folder);
    ~TFileSwap(); // without a Commit the new files go
    TFileSwap(const TFileSwap&) = delete;

    QString NewVerz() const; // what lies there at the Commit is new; tables may be made in it
    void Add(const QString& fileName);    // a checked copy of it
    void Remove(const QString& fileName); // of the folder; it goes although there is no new one
    // The old files stay, in this new sub-folder.
    void SetOldFilesFolder(const QString& subFolder) { keptName_ = subFolder; }

    // A new table replaces all files of the old one. Raises when anybody has an old file open.
    // The check gets the folder with the old files when nobody can change them any more, and may
    // refuse by raising.
    void Commit(const std::function<void(const QString& oldVerz)>& check = {});

private:
    const QString folder_;
    const TUpgradeLock lock_;
    QStringList removed_;
    QString keptName_;
};

// The paths of those files of the table that exist.
QStringList TableFiles(const QString& folder, const QString& tableName);
// Appends all records: each starts with its defaults and takes the fields that both tables have.
void CopyRecords(TDataSet& source, TDataSet& target,
                 const std::function<void(TDataSet& table)>& initRec);

// Whether each of these steps begins where the one before ends, and the last ends with this
// version. A version without a step of its own would mark folders as new whose tables are old.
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
    ~TTableUpgrade(); // without a Commit the new tables go
    TTableUpgrade(const TTableUpgrade&) = delete;

    const QString& Folder() const { return folder_; }

    // The table in its present layout with all its records: each starts with its defaults and takes
    // every field of the old record that still exists. The change then works on the open new table.
    // A table that doesn't exist is left out: false.
    bool Rebuild(const QString& tableName, const TCreateTable& create, const TInitRec& initRec,
                 const TChange& change = {});
    // A new table instead of the old one.
    void Replace(const QString& tableName, const TCreateTable& create, const TChange& change = {});
    // The settings table, whose one record takes over the old fields and the new version.
    void RebuildWKCfg(const TCreateTable& create, const QString& dbVersion,
                      const TChange& change = {});

    // When one can't take its place, all old ones come back.
    void Commit();

private:
    // Nobody else may write to the old table until the new one has its place.
    TKarteiTable* OpenOld(const QString& tableName);
    void Create(const QString& tableName, const TCreateTable& create, const TChange& change);

    const QString folder_;
    std::vector<std::unique_ptr<TKarteiTable>> oldTables_;
    QStringList newTables_;
};
