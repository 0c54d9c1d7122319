// A field of an engine table that the program sees, and its values in the engine's records.
#pragma once

#include "engine/cursor/Cursor.h"
#include "tables/dataset/FieldDef.h"

struct TKarteiColumn {
    TFieldDef Def;
    int Position;           // among the cursor's fields or the stored ones, from 1
    std::uint16_t FieldNum; // by which indexes know it
    int Offset;             // of the null flag in the record; the value follows it
    int Size;
    kartei::TKarteiNumbering Numbering;

    QVariant Value(kartei::TKarteiCursor& cursor, std::uint8_t* record) const;
    // The value is one of the field, see ToFieldValue. A BLOB stays open in the record, until that
    // is stored and its handles are released.
    void SetValue(kartei::TKarteiCursor& cursor, std::uint8_t* record, const QVariant& value) const;

private:
    QVariant BlobValue(kartei::TKarteiCursor& cursor, std::uint8_t* record) const;
};

std::vector<TKarteiColumn> ColumnsOf(const kartei::TKarteiCursor& cursor,
                                     kartei::TKarteiNumbering numbering = kartei::fnCursor);

// Values other than BLOBs and Null as the engine has them. The second one writes into a buffer of
// ValueBufferSize zeros.
QVariant FromEngineValue(TFieldType type, const std::uint8_t* stored, int size);
void ToEngineValue(const TFieldDef& field, const QVariant& value, std::uint8_t* stored);

QString HashText(const TMD5Digest& hash); // 32 hexadecimal digits
