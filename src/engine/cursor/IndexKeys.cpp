#include "engine/cursor/IndexKeys.h"

#include "engine/session/TableManager.h"
#include "engine/support/FieldValues.h"
#include "engine/support/text/TextRoutines.h"

#include <algorithm>
#include <cstring>

namespace kartei {

static const int RecordIDSize = 4; // in the keys of an index that isn't unique

TKarteiIndexKeys::TKarteiIndexKeys(const TKarteiTableManager& table, int indexPos)
    : FIndexPos(indexPos),
      FLocaleID(table.DataFile().LocaleID()),
      FDefinition(table.IndexFile().GetIndexDefinition(indexPos)) {
    // Full-text keys (cursor/TextIndex.h) have no null flag before the word. The last byte of the
    // field's position is there instead, and is compared like a flag.
    if (indexPos == TextIndexPos) {
        if (KeySize() != TextIndexKeySize) table.IndexFile().RaiseCorruptError();
        FFields.emplace_back().KeySize = 2;
        FFields.emplace_back().KeySize = TextIndexKeySize - 2 - RecordIDSize;
        FFields.back().IsText = true;
        FBytesOnly = FLocaleID == 0;
        return;
    }
    int size = FDefinition.KeyUnique ? 0 : RecordIDSize;
    for (int i = 0; i < std::min<int>(FDefinition.KeyFieldCount, MaxKeyFieldCount); i++) {
        const int number = FDefinition.KeyFields[i];
        const TKarteiFieldDefinition* field = table.DataFile().GetFieldDefinitionByNumber(number);
        if (!field) table.IndexFile().RaiseCorruptError();
        TField& keyField = FFields.emplace_back();
        keyField.Definition = *field;
        keyField.KeySize = KeyDataSize(*field) + 1;
        keyField.IsText = field->DataType == dtString;
        keyField.Descending = FDefinition.KeyDescendingFields[i];
        keyField.AlwaysSet = number == RecordIDFieldNum || number == RecordHashFieldNum;
        FBytesOnly &= !keyField.Descending && !(keyField.IsText && FLocaleID != 0);
        size += keyField.KeySize;
    }
    if (size != KeySize() || size > KeyBufferSize) table.IndexFile().RaiseCorruptError();
}

void TKarteiIndexKeys::GetKeyValues(const std::uint8_t* record, std::uint8_t* key) const {
    for (const TField& field : FFields) {
        const std::uint8_t* stored = record + field.Definition.Offset;
        *key = field.AlwaysSet || *stored == 1;
        BuildKeyValue(field.Definition, field.AlwaysSet ? stored : stored + 1, key,
                      FDefinition.KeyCaseInsensitive, FLocaleID);
        key += field.KeySize;
    }
    if (!KeyUnique()) EncodeInt32Key(LoadValue<TKarteiRecordHeader>(record).ID, key);
}

int TKarteiIndexKeys::CompareFields(const std::uint8_t* a, const std::uint8_t* b,
                                    int length) const {
    for (const TField& field : FFields) {
        if (length <= 0) return 0;
        const int compared = std::min(field.KeySize, length);
        if (const int order = CompareField(field, a, b, compared))
            return field.Descending ? -order : order;
        a += compared;
        b += compared;
        length -= compared;
    }
    return CompareBytes(a, b, length);
}

static std::string_view KeyText(const std::uint8_t* text, int length) {
    const auto* begin = reinterpret_cast<const char*>(text);
    return {begin, strnlen(begin, length)};
}

int TKarteiIndexKeys::CompareField(const TField& field, const std::uint8_t* a,
                                   const std::uint8_t* b, int length) const {
    if (!field.IsText || FLocaleID == 0 || *a != *b) return CompareBytes(a, b, length);
    return CompareStringsLocale(FLocaleID, KeyText(a + 1, length - 1), KeyText(b + 1, length - 1),
                                false);
}

// Stops after the first text that is sorted by locale. Its sort bytes cover only its first letters.
// If these are equal, the rest of the text must decide, not the later fields.
int TKarteiIndexKeys::GetSortBytes(const std::uint8_t* key, std::span<std::uint8_t> bytes) const {
    std::size_t length = 0;
    for (const TField& field : FFields) {
        const std::size_t size = std::min<std::size_t>(field.KeySize, bytes.size() - length);
        if (size == 0) break;
        const std::span<std::uint8_t> part = bytes.subspan(length, size);
        const bool isByLocale = field.IsText && FLocaleID != 0;
        std::copy_n(key, size, part.begin());
        length += !isByLocale ? size
                              : 1 + MakeSortPrefix(FLocaleID, KeyText(key + 1, field.KeySize - 1),
                                                   part.subspan(1));
        if (field.Descending)
            for (std::uint8_t& byte : part) byte = static_cast<std::uint8_t>(~byte);
        if (isByLocale) break;
        key += field.KeySize;
    }
    return static_cast<int>(length);
}

int TKarteiIndexKeys::KeyPrefixLength(int fieldCount, int partialLength) const {
    int length = 0;
    const int whole = std::min(fieldCount, KeyFieldCount());
    for (int i = 0; i < whole; i++) length += FFields[i].KeySize;
    if (partialLength > 0 && whole < KeyFieldCount())
        length += std::min(partialLength + 1, FFields[whole].KeySize);
    return length;
}

void TKarteiIndexKeys::FillRest(std::uint8_t* key, int length, bool withHighest) const {
    int end = 0;
    for (const TField& field : FFields) {
        const int begin = std::max(length, end);
        end += field.KeySize;
        if (begin >= end) continue;
        const TKarteiLocaleCharMap& letters = CharsInLocaleOrder(FLocaleID);
        const std::uint8_t highest = field.IsText ? letters.back() : 255;
        std::memset(key + begin, withHighest != field.Descending ? highest : 0, end - begin);
    }
    if (!KeyUnique()) std::memset(key + end, withHighest ? 255 : 0, RecordIDSize);
}

} // namespace kartei
