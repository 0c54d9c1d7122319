// New data for a competition or an archive, and for its logs.
//
//     TVerzSwap swap(wkVerz);
//     swap.Daten().Add(fileName);
//     swap.MergeLogs(otherLogVerz);
//     swap.Commit();
//
// Nothing of the old data changes before all the new is on their disks. Failures are raised.
#pragma once

#include "data/schema/TableUpgrade.h"

#include <optional>

class TVerzSwap {
public:
    // Makes the folder when it is missing; without a Commit it then goes again.
    explicit TVerzSwap(const QString& verz);
    ~TVerzSwap();

    TFileSwap& Daten() { return *daten_; }
    // With other teams come their ImportHistoryFiles, or none.
    void ReplaceImportHistory(const QString& sourceVerz); // may be empty
    // No card and no time gets lost: the folder may be that of another competition too
    // (LogVerzWKs.h), and have cards that were read after a backup.
    void MergeLogs(const QString& sourceVerz);

    // When a table of the folder is open, all tables of the program are closed. When somebody else
    // has it, the user is told and it aborts. The check is that of TFileSwap::Commit.
    void Commit(const std::function<void(const QString& oldVerz)>& check = {});

private:
    const QString verz_;
    const bool isNew_;
    std::optional<TFileSwap> daten_, logs_;
};
