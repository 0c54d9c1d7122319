// The layouts of the program's tables: fields with default values, and indexes.
//     const TTableLayout layout{
//         {{"IdNr", ftInteger}, {"Name", ftString, 60}, {"Xtra", ftBoolean, 0, false}},
//         {{"", "IdNr", ixPrimary | ixUnique}, {"Name", "Name"}}};
//     CreateOrReplaceLayoutTable(folder, "Teiln", layout);
#pragma once

#include "tables/engine/KarteiTable.h"

#include <vector>

struct TLayoutField {
    QString Name;
    TFieldType Type;
    int Size = 0;          // characters
    QVariant Default = {}; // value in new records; Null sets nothing
};

struct TLayoutIndex {
    QString Name; // empty for the primary index
    QString Fields;
    TIndexOptions Options = {};
    TIndexCompression Compression = icFull;
};

struct TTableLayout {
    std::vector<TLayoutField> Fields;
    std::vector<TLayoutIndex> Indexes;
};

// Encrypts the table if a password is given. Throws the engine's errors.
void CreateOrReplaceLayoutTable(const QString& folder, const QString& tableName,
                                const TTableLayout& layout, const QString& password = {});

// Sets the default values of the record in edit state, without posting or numbering it.
void SetRecordDefaults(TDataSet& table, const TTableLayout& layout);
// Like SetRecordDefaults(), but reports a missing field as damage to the table.
void InitRecord(TDataSet& table, const TTableLayout& layout);
