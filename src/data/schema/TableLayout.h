// Layouts of the tables that the program creates, written as tables: fields with their defaults,
// and indexes.
//
//     const TTableLayout layout{{{"IdNr", ftInteger}, {"Name", ftString, 60}, {"Xtra", ftBoolean,
//     0,
//                                false}},
//                               {{"", "IdNr", ixPrimary | ixUnique}, {"Name", "Name"}}};
//     CreateLayoutTable(folder, "Teiln", layout);
#pragma once

#include "tables/engine/KarteiTable.h"

#include <vector>

struct TLayoutField {
    QString Name;
    TFieldType Type;
    int Size = 0;          // characters
    QVariant Default = {}; // what InitLayoutRec puts into a new record; Null leaves the field alone
};

struct TLayoutIndex {
    QString Name; // the primary index has none
    QString Fields;
    TIndexOptions Options = {};
    TIndexCompression Compression = icFull;
};

struct TTableLayout {
    std::vector<TLayoutField> Fields;
    std::vector<TLayoutIndex> Indexes;
};

// Replaces a table of that name; its records are lost. Engine errors pass on.
void CreateLayoutTable(const QString& folder, const QString& tableName, const TTableLayout& layout,
                       const QString& password = {}); // with one the table is encrypted

// Sets the defaults of a record being inserted or edited. It neither posts nor numbers it.
void SetLayoutDefaults(TDataSet& table, const TTableLayout& layout);
// The same; of a table that lacks a field the EDatabaseError says that it is damaged.
void InitLayoutRec(TDataSet& table, const TTableLayout& layout);
