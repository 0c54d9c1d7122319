// The index definitions of an engine table, written by the program or read from an existing table.
//
//     teiln.IndexDefs().Add("", "IdNr", ixPrimary | ixUnique);
//     teiln.IndexDefs().Add("Name", "Name;Vorname", ixCaseInsensitive);
#pragma once

#include "tables/engine/KarteiFieldDefs.h"

enum TIndexOption { ixPrimary = 1, ixUnique = 2, ixDescending = 4, ixCaseInsensitive = 8 };
Q_DECLARE_FLAGS(TIndexOptions, TIndexOption)
Q_DECLARE_OPERATORS_FOR_FLAGS(TIndexOptions)

using TIndexCompression = kartei::TKarteiKeyCompression;
using enum kartei::TKarteiKeyCompression; // icNone, icDuplicateByte, icTrailingByte, icFull

// Field names are separated by ";". "RecordID" and "RecordHash" are allowed too.
class TKarteiIndexDef {
public:
    TKarteiIndexDef() = default;
    // Converts a definition from a table's file. `position` 0 is the primary index.
    TKarteiIndexDef(const kartei::TKarteiIndexDefinition& definition, int position,
                    const TKarteiFieldDefs& fields);
    // Throws if the table doesn't have one of the fields.
    kartei::TKarteiIndexDefinition ToEngine(const TKarteiFieldDefs& fields) const;

    QString Name; // empty for the primary index
    QString Fields;
    TIndexCompression Compression = icNone;
    bool NoKeyStatistics = false; // the index doesn't count its keys

    // With ixDescending, DescFields are sorted in descending order, or all fields if none are
    // given.
    TIndexOptions Options() const { return options_; }
    void SetOptions(TIndexOptions value);
    const QString& DescFields() const { return descFields_; }
    void SetDescFields(const QString& value);

private:
    TIndexOptions options_;
    QString descFields_;
};

class TKarteiIndexDefs : public TKarteiDefs<TKarteiIndexDef> {
public:
    using TKarteiDefs::TKarteiDefs;

    // Throws if the name exists already.
    TKarteiIndexDef& Add(const QString& name, const QString& fields, TIndexOptions options = {},
                         const QString& descFields = {}, TIndexCompression compression = icNone,
                         bool noKeyStatistics = false);
    TKarteiIndexDef& Find(const QString& name); // throws if there is none

    // Return the index of exactly these fields or, if there is none, an index that begins with
    // them.
    TKarteiIndexDef* GetIndexForFields(const QString& fields, bool caseInsensitive);
    TKarteiIndexDef& FindIndexForFields(const QString& fields); // throws if there is none
};
