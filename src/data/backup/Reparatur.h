// The steps that repair the tables of a competition or an archive.
//
//     TReparatur repair(wkVerz);
//     repair.RepairTableStructure(name, newTables);   // of each table, in place
//     repair.CopyTableData(name, tempVerz, initRec);  // into the empty one of the present layout
//     repair.TakeOver(tempVerz);
//
// Failures are raised. Whenever one comes, the folder has all its old tables or all the new ones.
#pragma once

#include "tables/dataset/Dataset.h"

#include <QMap>

class TReparatur {
public:
    explicit TReparatur(const QString& verz) : verz_(verz) {}

    enum TBefund { bfSound, bfMended, bfMissing };
    // An index file that is beyond repair, or gone, is made after that of a new table. Only then
    // newTables is called: it makes all tables in a folder, empty, and returns that.
    TBefund RepairTableStructure(const QString& tableName,
                                 const std::function<QString()>& newTables);

    // False for data of another version: the present layout may have no place for some of them.
    bool HasVersion(const QString& dbVersion) const;

    // Of a missing table the new one stays as it is.
    void CopyTableData(const QString& tableName, const QString& tempVerz,
                       const std::function<void(TDataSet& table)>& initRec);

    // The copies replace the tables, as TVerzSwap does it. When somebody
    // else has one open or has changed one since it was copied, the user is told and it aborts.
    void TakeOver(const QString& tempVerz);
    // False when something stays in the folder, such as files that the user has put there.
    bool DeleteTemp(const QString& tempVerz) const;

private:
    bool RepairWithNewIndex(const QString& tableName, const QString& tempVerz);

    const QString verz_;
    QMap<QString, QByteArray> copied_; // the tables, with the digest of what they held
    bool isAnyMissing_ = false;
};
