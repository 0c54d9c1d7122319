// The tables of competitions and archives as this program version creates them, for repairs.
#pragma once

#include "tables/dataset/Dataset.h"

struct TRepairSchema {
    const char* WKApp;  // see TidyAndTestWKOfApp
    QString DBVersion;  // data version of this program
    QStringList Tables; // the settings table first
    // Creates all tables, without records.
    void (*CreateNew)(const QString& verz);
    // The functions that set the default values of a new record, by table.
    QHash<QString, void (*)(TDataSet& table)> InitRecs;

    // The former data versions, the oldest first. The upgrade from each changes the layout of its
    // ChangedTables.
    struct TVersion {
        QString DBVersion;
        QStringList ChangedTables;
    };
    std::vector<TVersion> FormerVersions;

    // Returns whether data of the version `dbVersion` has the present layout of the table.
    bool HasCurrentLayout(const QString& tableName, const QString& dbVersion) const;
    // Returns the newest former data version in which none of these tables has its present layout.
    QString LastVersionWithFormerLayouts(const QStringList& tables) const;
};

TRepairSchema RepairSchemaOfWK();
TRepairSchema RepairSchemaOfArchiv();
