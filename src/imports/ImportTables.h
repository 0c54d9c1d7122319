// The tables of one import: opened and locked together, emptied together, and written in batches.
#pragma once

#include "data/competition/DatenVerz.h"
#include "tables/engine/ChangeMark.h"
#include "tables/engine/KarteiTable.h"

#include <functional>
#include <list>

class TUrWKDaten;

enum TTableUse {
    tuRead,
    tuLocked, // written; nobody else writes to it as long as it is open
    tuShared, // written; other PCs write between two batches
};

class TImportTables {
public:
    // A second cursor on a table that is written is tuRead.
    TKarteiTable& Add(const QString& tableName, TTableUse use, const QString& indexName = {});
    void Link(const TUrWKDaten& daten);

    // In the order of their index and without a filter, whatever the last run left. When it
    // raises, some may be open.
    void Open();
    void Close();  // never raises
    void Cancel(); // whatever is being edited
    // How long Open waits for what others are typing, in milliseconds. Tests are less patient.
    inline static int MaxLockWait = 20000;

    // Others while the tables are as they were, on all PCs.
    using TChangeMarks = std::vector<TChangeMark>;
    TChangeMarks ChangeMarks() const;

    // All of them, or none: when somebody else has one open, in this program too, it raises EError.
    // Afterwards they are open and locked as before, in any case.
    void EmptyTables(const QStringList& tableNames);

    // One transaction over the tables that are written. What the work has posted is stored even
    // when it raises; in a trial nothing is.
    void RunInTransaction(const std::function<void()>& work, bool isTrial = false);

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
