// The fields of an engine table, as the program describes a new one and reads an existing one.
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
    // What a table's file says. A type that fields can't have gives ftUnknown: leave it out, and
    // hidden fields too.
    explicit TKarteiFieldDef(const kartei::TKarteiFieldDefinition& definition);

    QString Name;
    int FieldNo = 0; // in the table, from 1; 0: not numbered yet
    bool Required = false;
    QString DefaultValue = {}; // as filters write values: "12.5", "CURRENT_DATE"
    QString MinValue = {};
    QString MaxValue = {};
    QString Description = {};
    TFieldCharCase CharCase = fcNoChange; // letters are stored so
    int Compression = 0;                  // of BLOBs, up to 9

    TFieldType DataType() const { return dataType_; }
    void SetDataType(TFieldType value); // with the type's usual size
    int Size() const { return size_; }  // as in TFieldDef
    void SetSize(int value);            // raises for one that the type can't have

    // For the dataset's fields, and for the engine. There the names are 8-bit text: 60 characters,
    // the other texts 100.
    TFieldDef ToFieldDef() const;
    kartei::TKarteiFieldDefinition ToEngine() const;

private:
    TFieldType dataType_ = ftUnknown;
    int size_ = 0;
};

// For DataType and SubType, as the engine has them.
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

    // The first two raise when there is none.
    TKarteiFieldDef& Find(const QString& name);
    const TKarteiFieldDef& Find(const QString& name) const;
    const TKarteiFieldDef* FindByNo(int fieldNo) const; // nullptr then
};
