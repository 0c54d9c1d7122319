// A visible field of an engine table. Reads and writes values in the engine's records.
#pragma once

#include "engine/cursor/Cursor.h"
#include "tables/dataset/FieldDef.h"

struct TKarteiColumn {
    TFieldDef Def;
    int Position;           // from 1, in the cursor or in the stored record
    std::uint16_t FieldNum; // identifies the field in indexes
    int Offset;             // of the null flag in the record; the value follows it
    int Size;
    kartei::TKarteiNumbering Numbering;

    QVariant Value(kartei::TKarteiCursor& cursor, std::uint8_t* record) const;
    // `value` must be a result of ToFieldValue. After storing the record, release its BLOB handles.
    void SetValue(kartei::TKarteiCursor& cursor, std::uint8_t* record, const QVariant& value) const;

private:
    QVariant BlobValue(kartei::TKarteiCursor& cursor, std::uint8_t* record) const;
};

std::vector<TKarteiColumn> ColumnsOf(const kartei::TKarteiCursor& cursor,
                                     kartei::TKarteiNumbering numbering = kartei::fnCursor);

// Convert values between the program and the engine, except BLOBs and Null. ToEngineValue needs a
// buffer of ValueBufferSize zeros.
QVariant FromEngineValue(TFieldType type, const std::uint8_t* stored, int size);
void ToEngineValue(const TFieldDef& field, const QVariant& value, std::uint8_t* stored);

QString HashText(const TMD5Digest& hash); // 32 hexadecimal digits
