// What a repair knows of competitions and of archives: their tables as the program makes them.
#pragma once

#include "tables/dataset/Dataset.h"

struct TRepairSchema {
    const char* WKApp;                                  // see IsWKOfApp
    QString DBVersion;                                  // of this program
    QStringList Tables;                                 // the settings table first
    void (*CreateNew)(const QString& verz);             // all tables, empty
    QHash<QString, void (*)(TDataSet& table)> InitRecs; // by table: the defaults of a new record

    // The data versions before this one, the oldest first, each with the tables to which the
    // upgrade from it gives another layout.
    struct TVersion {
        QString DBVersion;
        QStringList ChangedTables;
    };
    std::vector<TVersion> FormerVersions;

    // Of data in that version the table has the present layout.
    bool HasCurrentLayout(const QString& tableName, const QString& dbVersion) const;
    // The newest version in which all these tables still had another layout.
    QString VersionWithFormerLayouts(const QStringList& tables) const;
};

TRepairSchema RepairSchemaOfWK();
TRepairSchema RepairSchemaOfArchiv();
