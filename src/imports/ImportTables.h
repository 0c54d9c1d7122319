// The tables of one import, which are opened, locked and emptied together, and written in batches.
#pragma once

#include "data/competition/DatenVerz.h"
#include "tables/engine/ChangeMark.h"
#include "tables/engine/KarteiTable.h"

#include <functional>
#include <list>

class TUrWKDaten;

enum TTableUse {
    tuRead,
    tuLocked, // written; locked against other writers while open
    tuShared, // written; other PCs may write between two batches
};

class TImportTables {
public:
    // To read a table that is also written, add it a second time with tuRead.
    TKarteiTable& Add(const QString& tableName, TTableUse use, const QString& indexName = {});
    void Link(const TUrWKDaten& daten);

    // Opens all tables, sorted by their index and without a filter. If it throws, some may stay
    // open.
    void Open();
    void Close();  // never throws
    void Cancel(); // discards all pending edits
    // How many milliseconds Open() waits until users at other PCs have saved their records.
    inline static int MaxLockWait = 20000;

    // ReadChangeMarks() returns equal marks as long as no PC has changed any of the tables.
    using TChangeMarks = std::vector<TChangeMark>;
    TChangeMarks ReadChangeMarks() const;

    // Empties either all of these tables or none. Throws EError if one of them is open elsewhere,
    // even in this program. The tables stay open and locked.
    void EmptyTables(const QStringList& tableNames);

    // Runs `work` in one transaction over all written tables. If `work` throws, the records that it
    // has posted are still stored. isTrial: stores nothing.
    void RunCommittingOnError(const std::function<void()>& work, bool isTrial = false);

private:
    struct TEntry {
        TKarteiTable Table;
        TTableUse Use = tuRead;
        QString IndexName;
    };
    static void Open(TEntry& entry);
    static void Close(TEntry& entry);
    void Lock();
    bool TryLock(bool isLastTime);

    QString folder_;
    std::list<TEntry> entries_;
};
