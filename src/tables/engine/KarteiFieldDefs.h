// The field definitions of an engine table, written by the program or read from an existing table.
//
//     teiln.FieldDefs().Add("IdNr", ftInteger, 0, true);
//     teiln.FieldDefs().Add("Name", ftString, 50);
#pragma once

#include "engine/support/Types.h"
#include "tables/engine/KarteiDefs.h"

using TFieldCharCase = kartei::TKarteiCharCase;
using enum kartei::TKarteiCharCase; // fcNoChange, fcLowerCase, fcUpperCase

class TKarteiFieldDef {
public:
    TKarteiFieldDef() = default;
    explicit TKarteiFieldDef(const TFieldDef& def);
    // Converts a definition from a table's file. Skip the result if its type is ftUnknown, or if
    // the field is hidden.
    explicit TKarteiFieldDef(const kartei::TKarteiFieldDefinition& definition);

    QString Name;
    int FieldNo = 0; // in the table, from 1; 0 if not numbered yet
    bool Required = false;
    QString DefaultValue = {}; // in the format of filters: "12.5", "CURRENT_DATE"
    QString MinValue = {};
    QString MaxValue = {};
    QString Description = {};
    TFieldCharCase CharCase = fcNoChange; // converts texts when they are stored
    int Compression = 0;                  // for BLOBs, 0 to 9

    TFieldType DataType() const { return dataType_; }
    void SetDataTypeAndUsualSize(TFieldType value); // also sets the type's default size
    int Size() const { return size_; }              // as in TFieldDef
    void SetSize(int value);                        // throws if the type can't have this size

    // Convert to a field definition of the dataset or of the engine. The engine cuts the name after
    // 60 characters, and the other texts after 100.
    TFieldDef ToFieldDef() const;
    kartei::TKarteiFieldDefinition ToEngine() const;

private:
    TFieldType dataType_ = ftUnknown;
    int size_ = 0;
};

// Returns a definition in which only DataType and SubType are set.
kartei::TKarteiFieldDefinition EngineTypeOf(TFieldType dataType);

class TKarteiFieldDefs : public TKarteiDefs<TKarteiFieldDef> {
public:
    using TKarteiDefs::TKarteiDefs;

    TKarteiFieldDef& Add(const QString& name, TFieldType dataType, int size = 0,
                         bool required = false, const QString& defaultValue = {},
                         const QString& minValue = {}, const QString& maxValue = {},
                         const QString& description = {}, TFieldCharCase charCase = fcNoChange,
                         int compression = 0);
    TKarteiFieldDef& Add(const TKarteiFieldDef& def) { return Insert(Count(), def); }
    TKarteiFieldDef& Insert(int index, const TKarteiFieldDef& def);

    // Throw if there is no such field.
    TKarteiFieldDef& Find(const QString& name);
    const TKarteiFieldDef& Find(const QString& name) const;
    const TKarteiFieldDef* FindByNo(int fieldNo) const; // nullptr if there is none
};
