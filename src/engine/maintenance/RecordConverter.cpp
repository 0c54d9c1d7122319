/*
 * Turns a record of the old table structure into one of the new structure, field by field. The
 * constructor pairs the visible old fields with the new fields of the same number. A record then
 * goes through the pairs, and a value takes the route that its two types need: from a BLOB, to a
 * BLOB, or between plain types. The routes report whether the value was kept, cut or lost, and
 * FLosses is asked about the latter two. Plain values are converted in place in a zeroed buffer,
 * on whose zero bytes the length checks rely.
 */
#include "engine/maintenance/RecordConverter.h"

#include "engine/cursor/FieldExpressions.h"
#include "engine/expression/ValueConversions.h"
#include "engine/maintenance/RecordCopier.h"
#include "engine/support/Decimals.h"
#include "engine/support/errors/FileErrors.h"

#include <algorithm>
#include <cstring>

namespace kartei {

TKarteiRecordConverter::TKarteiRecordConverter(TKarteiCursor& oldTable, TKarteiCursor& newTable,
                                               TKarteiDataLoss& losses)
    : FOldTable(oldTable), FNewTable(newTable), FLosses(losses), FLocaleID(oldTable.LocaleID()) {
    for (int i = 1; i <= oldTable.PhysicalFieldCount(); i++) {
        // The pair keeps a pointer to the new definition, which belongs to newTable, so that
        // definition must stay in place as long as the converter is used.
        const TKarteiFieldDefinition& field = oldTable.GetPhysicalFieldDefinitionByPos(i);
        if (!field.Hidden)
            FFields.push_back({field, newTable.Data().GetFieldDefinitionByNumber(field.FieldNum)});
    }
}

bool TKarteiRecordConverter::ConvertAndConfirmLosses(const std::uint8_t* oldRecord,
                                                     std::uint8_t* newRecord) {
    FNewTable.InitRecord(newRecord);
    // Just the ID is taken over. The old number, status and hash don't describe the new record.
    TKarteiRecordHeader header;
    header.ID = TKarteiCursor::RecordHeader(oldRecord).ID;
    TKarteiCursor::SetRecordHeader(newRecord, header);
    // Stops at the first refused loss, so after false the new record is incomplete and must not be
    // appended.
    return std::all_of(FFields.begin(), FFields.end(), [&](const TFieldPair& pair) {
        return ConvertFieldAndConfirmLoss(pair, oldRecord, newRecord);
    });
}

bool TKarteiRecordConverter::ConvertFieldAndConfirmLoss(const TFieldPair& pair,
                                                        const std::uint8_t* oldRecord,
                                                        std::uint8_t* newRecord) {
    // Asked before the value is read, so a dropped field counts as a loss even where it is null.
    if (!pair.New) return FLosses.ConfirmLoss(dlFieldDeletion, pair.Old.FieldName.Str());
    const int number = pair.New->FieldNum;
    std::uint8_t value[2 * ValueBufferSize] = {};
    FNewTable.PutPhysicalField(number, newRecord, nullptr); // overwrites a default value
    if (!FOldTable.GetPhysicalField(pair.Old.FieldPos, oldRecord, value)) return true;

    TFate fate = Kept;
    if (pair.Old.DataType == dtBlob) {
        fate = ConvertBlob(pair, oldRecord, newRecord);
    } else if (pair.New->DataType == dtBlob) {
        fate = ConvertToBlob(pair, value, newRecord);
    } else {
        fate = ConvertValue(pair.Old, value, *pair.New);
        // A cut value is still stored; a lost one leaves the field null.
        if (fate != Lost) FNewTable.PutPhysicalField(number, newRecord, value);
    }
    return fate == Kept || FLosses.ConfirmLoss(dlFieldConversion, pair.Old.FieldName.Str());
}

static bool IsTextOrBytes(int dataType) {
    return dataType == dtString || dataType == dtBytes || dataType == dtVarBytes;
}

static std::string_view TextOf(const std::uint8_t* value, std::size_t size) {
    const auto* text = reinterpret_cast<const char*>(value);
    return {text, strnlen(text, size)};
}

static TKarteiValueType TypeOf(const TKarteiFieldDefinition& field) {
    return {field.DataType, field.DataSize, field.DataDecimals};
}

// Trailing blanks don't count.
static bool LosesTextIfCut(std::string_view text, std::size_t room) {
    // With room for 5 characters, "abcde  " loses nothing, but "abcde f" loses the f.
    return text.size() > room && text.find_first_not_of(' ', room) != std::string_view::npos;
}

TKarteiRecordConverter::TFate TKarteiRecordConverter::ConvertBlob(const TFieldPair& pair,
                                                                  const std::uint8_t* oldRecord,
                                                                  std::uint8_t* newRecord) {
    TKarteiBytes content;
    try {
        content = ReadBlobContent(FOldTable, pair.Old, oldRecord);
    } catch (const EKarteiEngineError& e) {
        // A file error must stop the work: if it counted as a lost value, an undamaged BLOB could
        // be dropped.
        if (IsFileError(e.ErrorCode)) throw;
        return Lost; // damaged
    }
    const int number = pair.New->FieldNum;
    if (pair.New->DataType == dtBlob) {
        PutBlobContent(FNewTable, number, newRecord, content);
        return Kept;
    }
    if (pair.Old.SubType != subMemo || pair.New->DataType != dtString) return Lost;
    const std::string text(TextOf(content.data(), content.size()));
    FNewTable.PutPhysicalField(number, newRecord, text.c_str());
    // DataSize counts the closing zero, so a string field of size 21 has room for 20 characters.
    return LosesTextIfCut(text, pair.New->DataSize - 1) ? Cut : Kept;
}

// A memo gets the value as text, other BLOBs get its bytes.
TKarteiRecordConverter::TFate TKarteiRecordConverter::ConvertToBlob(const TFieldPair& pair,
                                                                    std::uint8_t* value,
                                                                    std::uint8_t* newRecord) {
    std::size_t size = pair.Old.DataSize;
    // A value that is neither text nor bytes needs a text form for a memo. For other BLOBs it
    // keeps its DataSize bytes.
    if (pair.New->SubType == subMemo && !IsTextOrBytes(pair.Old.DataType)) {
        if (ConvertToText(pair.Old, value, ValueBufferSize - 1) == Lost) return Lost;
        size = ValueBufferSize;
    }
    // Text ends at its first zero byte, so the unused rest of the field doesn't get into the BLOB.
    if (pair.Old.DataType == dtString || pair.New->SubType == subMemo)
        size = TextOf(value, size).size();
    PutBlobContent(FNewTable, pair.New->FieldNum, newRecord, {value, size});
    return Kept;
}

// Converts the value in place to a text of at most `room` characters.
TKarteiRecordConverter::TFate
TKarteiRecordConverter::ConvertToText(const TKarteiFieldDefinition& from, std::uint8_t* value,
                                      std::size_t room) const {
    const std::string_view text = TextOf(value, ValueBufferSize);
    if (IsTextOrBytes(from.DataType)) return LosesTextIfCut(text, room) ? Cut : Kept;
    if (!ConvertDataValue(TypeOf(from), value, {dtString, ValueBufferSize}, FLocaleID)) return Lost;
    const std::string_view converted = TextOf(value, ValueBufferSize);
    if (converted.size() <= room) return Kept;
    // A number may only lose decimals: if another digit were cut, it would be a different number.
    const bool isNumber = converted.find_first_not_of("-0123456789.,") == std::string_view::npos;
    // "12345.678" in 7 characters becomes "12345.6" and counts as cut. In 4 characters it is lost,
    // because the separator at index 5 lies beyond them. A value with other characters, such as
    // the E of an exponent, is lost too.
    return isNumber && converted.find_first_of(".,") <= room ? Cut : Lost;
}

static bool FitsIntegerType(int dataType, std::int64_t value) {
    // As a 16-bit number, 40000 turns into -25536, so it doesn't fit dtSmallInt, but it fits
    // dtWord. -1 doesn't fit dtWord, where it would be 65535.
    switch (dataType) {
    case dtSmallInt:
        return value == static_cast<std::int16_t>(value);
    case dtWord:
        return value == static_cast<std::uint16_t>(value);
    case dtInteger:
        return value == static_cast<std::int32_t>(value);
    default:
        return false;
    }
}

// Converts the value in place. Texts and bytes that are too long are cut later by PutPhysicalField.
TKarteiRecordConverter::TFate
TKarteiRecordConverter::ConvertValue(const TKarteiFieldDefinition& from, std::uint8_t* value,
                                     const TKarteiFieldDefinition& to) const {
    switch (to.DataType) {
    case dtString:
        return ConvertToText(from, value, to.DataSize - 1);
    case dtBytes:
    case dtVarBytes: {
        const auto isSet = [](std::uint8_t byte) { return byte != 0; };
        // The buffer is zero behind the value, so a byte other than zero beyond the new size
        // belongs to the value and will be cut off.
        return std::any_of(value + to.DataSize, value + ValueBufferSize, isSet) ? Cut : Kept;
    }
    case dtSmallInt:
    case dtWord:
    case dtInteger: {
        if (from.DataType == dtBytes || from.DataType == dtVarBytes) break;
        // Goes through 64 bits, so that a value too large for the new type is still seen whole and
        // can be refused.
        const bool isWhole = ConvertDataValue(TypeOf(from), value, {dtLargeInt, 8}, FLocaleID);
        return isWhole && FitsIntegerType(to.DataType, LoadValue<std::int64_t>(value)) ? Kept
                                                                                       : Lost;
    }
    case dtBcd:
        if (from.DataType != dtBcd || from.DataDecimals == to.DataDecimals) break;
        StoreValue(value,
                   CurrencyToBcd(to.DataDecimals, BcdToCurrency(LoadValue<TKarteiBcd>(value))));
        return Kept;
    default:
        break;
    }
    return ConvertDataValue(TypeOf(from), value, TypeOf(to), FLocaleID) ? Kept : Lost;
}

} // namespace kartei
