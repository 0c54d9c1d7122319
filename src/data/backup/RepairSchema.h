// What a repair must know of competitions and archives: their tables as this program version
// creates them.
#pragma once

#include "tables/dataset/Dataset.h"

struct TRepairSchema {
    const char* WKApp;                                  // see IsWKOfApp
    QString DBVersion;                                  // data version of this program
    QStringList Tables;                                 // the settings table first
    // For each table a function that sets the default values of a new record.
    void (*CreateNew)(const QString& verz);
    // For each table a function that sets the default values of a new record.
    QHash<QString, void (*)(TDataSet& table)> InitRecs;

    // The data versions before the present one, the oldest first. ChangedTables are those whose
    // layout the upgrade from this version changes.
    struct TVersion {
        QString DBVersion;
        QStringList ChangedTables;
    };
    std::vector<TVersion> FormerVersions;

    // Returns whether the table already has its present layout in data of the version `dbVersion`.
    bool HasCurrentLayout(const QString& tableName, const QString& dbVersion) const;
    // Returns the newest data version in which all the given tables still have a former layout.
    QString VersionWithFormerLayouts(const QStringList& tables) const;
};

TRepairSchema RepairSchemaOfWK();
TRepairSchema RepairSchemaOfArchiv();
