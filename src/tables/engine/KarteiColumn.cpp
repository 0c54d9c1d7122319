/*
 * Translates between the bytes of an engine record and QVariant values. ColumnsOf collects the
 * visible fields of a cursor. Each resulting column finds its bytes by offset, position and
 * numbering, so it fits only records with the layout it was made from. Reading tests the null flag
 * first, then gets BLOBs through a handle of the cursor and other values through FromEngineValue.
 * Writing goes through a zeroed buffer and ToEngineValue. The two conversions must agree on the
 * format of each type, or a value would change when it is written back.
 */
#include "tables/engine/KarteiColumn.h"

#include "base/Errors.h"
#include "engine/support/DateTime.h"
#include "engine/support/Decimals.h"
#include "tables/dataset/FieldText.h"
#include "tables/engine/KarteiFieldDefs.h"

#include <QDateTime>

#include <cmath>
#include <cstring>

using namespace kartei;

namespace {

// Makes 1 January of year 1 day 1, so 2 January is day 2.
const qint64 JulianDayOfZero = QDate(1, 1, 1).toJulianDay() - 1;

int ToDayNumber(QDate date) {
    return static_cast<int>(date.toJulianDay() - JulianDayOfZero);
}

QDate ToDate(qint64 dayNumber) {
    return QDate::fromJulianDay(dayNumber + JulianDayOfZero);
}

QDateTime ToDateTime(double timestamp) {
    // Rounds before splitting, so that a fraction just before midnight carries into the next day:
    // 86399999.7 becomes 86400000, which is day 1 at 0:00 instead of an invalid time. 129600000
    // gives day 1 at 12:00.
    const qint64 msecs = std::llround(timestamp);
    return {ToDate(msecs / MSecsPerDay),
            QTime::fromMSecsSinceStartOfDay(static_cast<int>(msecs % MSecsPerDay))};
}

// Converts to units of 1/10000.
TKarteiCurrency ToCurrency(const TFieldDef& field, double value) {
    const double units = value * CurrencyUnit;
    // The result is a 64-bit integer, which ends at about 9.223e18. The limit lies just below,
    // since llround has no defined result beyond that range.
    if (std::abs(units) > 9.2e18) {
        throw EDatabaseError(QString("Der Wert %1 ist zu groß für das Feld '%2'")
                                 .arg(ValueAsText(value), field.Name)
                                 .toStdString());
    }
    // Rounding removes the binary error of the product: 12.3456 gives exactly 123456.
    return std::llround(units);
}

template <class TNumber>
TNumber NumberAt(const std::uint8_t* stored) {
    TNumber number;
    // Copies the bytes, since a value that follows the one-byte null flag may not be aligned for
    // its type.
    std::memcpy(&number, stored, sizeof number);
    return number;
}

QByteArray GetBytes(const std::uint8_t* stored, int size) {
    return {reinterpret_cast<const char*>(stored), size};
}

} // namespace

QVariant FromEngineValue(TFieldType type, const std::uint8_t* stored, int size) {
    switch (type) {
    case ftString:
    case ftFixedChar:
    case ftWideString:
    case ftGuid: {
        const char* const text = reinterpret_cast<const char*>(stored);
        // A text that fills the whole field has no zero at its end, so the search stops at the
        // field size.
        return FromAnsi({text, strnlen(text, static_cast<std::size_t>(size))});
    }
    case ftSmallint:
        return static_cast<int>(NumberAt<std::int16_t>(stored));
    case ftWord:
        return static_cast<int>(NumberAt<std::uint16_t>(stored));
    case ftInteger:
    case ftAutoInc:
        return static_cast<int>(NumberAt<std::int32_t>(stored));
    case ftLargeint:
        return static_cast<qint64>(NumberAt<std::int64_t>(stored));
    case ftFloat:
    case ftCurrency:
        return NumberAt<double>(stored);
    case ftBCD:
        // Goes through units of 1/10000, so at most four decimals are kept: 123456 units become
        // 12.3456.
        return static_cast<double>(BcdToCurrency(NumberAt<TKarteiBcd>(stored))) / CurrencyUnit;
    case ftBoolean:
        return NumberAt<std::uint16_t>(stored) != 0;
    case ftDate:
        return ToDate(NumberAt<std::int32_t>(stored));
    case ftTime:
        return QTime::fromMSecsSinceStartOfDay(NumberAt<std::int32_t>(stored));
    case ftDateTime:
        return ToDateTime(NumberAt<double>(stored));
    case ftBytes:
        return GetBytes(stored, size);
    case ftVarBytes: { // unused bytes at the end are zero
        QByteArray bytes = GetBytes(stored, size);
        while (bytes.endsWith('\0')) bytes.chop(1);
        return bytes;
    }
    default:
        return {};
    }
}

void ToEngineValue(const TFieldDef& field, const QVariant& value, std::uint8_t* stored) {
    const auto put = [&](const auto& number) { std::memcpy(stored, &number, sizeof number); };
    switch (field.DataType) {
    case ftString:
    case ftFixedChar:
    case ftWideString:
    case ftGuid:
        // copy() writes no zero at the end. The zeroed buffer provides it, and the limit leaves
        // room for it.
        ToAnsi(value.toString(), field.Size)
            .copy(reinterpret_cast<char*>(stored), ValueBufferSize - 1);
        break;
    case ftSmallint:
    case ftWord:
        // Serves both types, since the cast keeps the bits: -1 is stored as 65535, and
        // FromEngineValue reads it as -1 again for ftSmallint.
        put(static_cast<std::uint16_t>(value.toInt()));
        break;
    case ftInteger:
    case ftAutoInc:
        put(static_cast<std::int32_t>(value.toInt()));
        break;
    case ftLargeint:
        put(static_cast<std::int64_t>(value.toLongLong()));
        break;
    case ftFloat:
    case ftCurrency:
        put(value.toDouble());
        break;
    case ftBCD:
        put(CurrencyToBcd(field.Size, ToCurrency(field, value.toDouble())));
        break;
    case ftBoolean:
        put(static_cast<std::uint16_t>(value.toBool()));
        break;
    case ftDate:
        put(static_cast<std::int32_t>(ToDayNumber(value.toDate())));
        break;
    case ftTime:
        put(static_cast<std::int32_t>(value.toTime().msecsSinceStartOfDay()));
        break;
    case ftDateTime: {
        const QDateTime time = value.toDateTime();
        // Multiplies as double, because the milliseconds since year 1 exceed a 32-bit integer by
        // far. A double still holds them exactly.
        put(static_cast<double>(ToDayNumber(time.date())) * MSecsPerDay +
            time.time().msecsSinceStartOfDay());
        break;
    }
    case ftBytes:
    case ftVarBytes: {
        const QByteArray bytes = value.toByteArray();
        // Shorter content leaves the zeros of the buffer behind it, and longer content is cut at
        // the end of the buffer.
        std::memcpy(stored, bytes.data(), std::min<std::size_t>(bytes.size(), ValueBufferSize));
        break;
    }
    default:
        break;
    }
}

QVariant TKarteiColumn::Value(TKarteiCursor& cursor, std::uint8_t* record) const {
    const std::uint8_t* const stored = record + Offset;
    // In a live query result, the record's ID and hash are read from its header and have no null
    // flag.
    if (Offset < RecordHeaderSize) return FromEngineValue(Def.DataType, stored, Size);
    // Only a flag of 1 marks a value. Otherwise the field is Null, and the bytes behind the flag
    // are not read.
    if (*stored != 1) return {};
    if (IsBlobField(Def.DataType)) return BlobValue(cursor, record);
    return FromEngineValue(Def.DataType, stored + 1, Size);
}

QVariant TKarteiColumn::BlobValue(TKarteiCursor& cursor, std::uint8_t* record) const {
    // OpenBlob returns the length, which sizes the buffer. The handle opened here is given back
    // even if reading fails.
    QByteArray content(cursor.OpenBlob(Position, record, bmRead, Numbering), Qt::Uninitialized);
    TKarteiScopeGuard free([&] { cursor.FreeBlob(Position, record, Numbering); });
    cursor.GetBlob(Position, record, 0, content.data(), static_cast<int>(content.size()),
                   Numbering);
    free.Run();
    // Empty content is returned as Null, so callers can't tell an empty memo from a missing one.
    if (content.isEmpty()) return {};
    if (Def.DataType != ftMemo) return content;
    return FromAnsi({content.data(), static_cast<std::size_t>(content.size())});
}

void TKarteiColumn::SetValue(TKarteiCursor& cursor, std::uint8_t* record,
                             const QVariant& value) const {
    if (IsBlobField(Def.DataType)) {
        const std::string content =
            Def.DataType == ftMemo ? ToAnsi(value.toString()) : value.toByteArray().toStdString();
        const bool wasOpen = cursor.ValidBlobHandle(Position, record, Numbering);
        cursor.OpenBlob(Position, record, bmReadWrite, Numbering);
        // Without this, shorter content would keep the old end: "xy" written over "abcdef" would
        // give "xycdef".
        cursor.TruncateBlob(Position, record, 0, Numbering);
        cursor.PutBlob(Position, record, 0, content.data(), static_cast<int>(content.size()),
                       Numbering);
        // If a handle was open before, the additional opening is given back. A handle first opened
        // here stays open, and the caller releases it after storing the record.
        if (wasOpen) cursor.FreeBlob(Position, record, Numbering);
        return;
    }
    std::uint8_t buffer[ValueBufferSize] = {};
    if (value.isValid()) ToEngineValue(Def, value, buffer);
    // A null pointer stores Null. Zeros in the buffer would be a real value, such as the number 0.
    const std::uint8_t* const stored = value.isValid() ? buffer : nullptr;
    if (Numbering == fnStored) {
        cursor.PutPhysicalField(Position, record, stored);
    } else {
        cursor.PutField(Position, record, stored);
    }
}

std::vector<TKarteiColumn> ColumnsOf(const TKarteiCursor& cursor, TKarteiNumbering numbering) {
    std::vector<TKarteiColumn> columns;
    const bool isStored = numbering == fnStored;
    for (int i = 1; i <= (isStored ? cursor.PhysicalFieldCount() : cursor.FieldCount()); ++i) {
        const TKarteiFieldDefinition& field = isStored ? cursor.GetPhysicalFieldDefinitionByPos(i)
                                                       : cursor.GetFieldDefinitionByPos(i);
        TFieldDef def = TKarteiFieldDef(field).ToFieldDef();
        // Skipped fields still count in `i`. If the second of three fields is hidden, the columns
        // have positions 1 and 3, so a position is no index into this list.
        if (field.Hidden || def.DataType == ftUnknown) continue;
        def.Origin = FromAnsi(field.FieldOrigin);
        def.IsComputed = field.ExpressionField;
        const bool isLive = !isStored && cursor.ResultSet && field.OriginFieldNum != 0;
        // A live query result shows fields of a table. They take their number from there, so that
        // they match the table's indexes.
        const std::uint16_t number = isLive ? field.OriginFieldNum : field.FieldNum;
        columns.push_back({def, i, number, field.Offset, field.DataSize, numbering});
    }
    return columns;
}

QString HashText(const TMD5Digest& hash) {
    return QByteArray(reinterpret_cast<const char*>(&hash), sizeof hash).toHex().toUpper();
}
