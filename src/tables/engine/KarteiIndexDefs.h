// The indexes of an engine table, as the program describes them and reads them.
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

// Lists of fields are separated by ";". Beside the table's own fields there are "RecordID" and
// "RecordHash".
class TKarteiIndexDef {
public:
    TKarteiIndexDef() = default;
    // What a table's file says. The position is that among its indexes; the primary one's is 0.
    TKarteiIndexDef(const kartei::TKarteiIndexDefinition& definition, int position,
                    const TKarteiFieldDefs& fields);
    // Raises for a field that the table doesn't have.
    kartei::TKarteiIndexDefinition ToEngine(const TKarteiFieldDefs& fields) const;

    QString Name; // the primary index has none
    QString Fields;
    TIndexCompression Compression = icNone;
    bool NoKeyStatistics = false; // the index doesn't count its keys

    // With ixDescending some fields sort downwards: DescFields, which at first are all.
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

    // Raises for a name that is there already.
    TKarteiIndexDef& Add(const QString& name, const QString& fields, TIndexOptions options = {},
                         const QString& descFields = {}, TIndexCompression compression = icNone,
                         bool noKeyStatistics = false);
    TKarteiIndexDef& Find(const QString& name); // raises when there is none

    // The index that sorts by exactly these fields, else one that sorts by them first. Both bring
    // the definitions up to date.
    TKarteiIndexDef* GetIndexForFields(const QString& fields, bool caseInsensitive); // or nullptr
    TKarteiIndexDef& FindIndexForFields(const QString& fields);                      // or raises
};
