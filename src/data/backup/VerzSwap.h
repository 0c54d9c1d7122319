// Replaces the data of a competition or archive, and merges its logs.
//
//     TVerzSwap swap(wkVerz);
//     swap.Daten().Add(fileName);
//     swap.MergeLogs(otherLogVerz);
//     swap.Commit();
//
// No old file changes before all new ones are on the disk. Failures throw.
#pragma once

#include "data/schema/TableUpgrade.h"

#include <optional>

class TVerzSwap {
public:
    // Creates a missing folder. Without a Commit() the new folder is deleted again.
    explicit TVerzSwap(const QString& verz);
    ~TVerzSwap();

    TFileSwap& Daten() { return *daten_; }
    // Call this if the teams are replaced. Replaces the import history (ImportHistoryFiles) by that
    // of sourceVerz.
    void ReplaceImportHistory(const QString& sourceVerz); // may be empty
    // Adds the logs of another folder, but keeps all cards and times of the present logs: they may
    // be newer, or belong to another competition (LogVerzWKs.h).
    void MergeLogs(const QString& sourceVerz);

    // Puts the new files in place. If a table of the folder is open, first closes all tables of the
    // program. If another program has a table open, tells the user and throws EAbort.
    void Commit(const std::function<void(const QString& oldVerz)>& check = {});

private:
    const QString verz_;
    const bool isNew_;
    std::optional<TFileSwap> daten_, logs_;
};
