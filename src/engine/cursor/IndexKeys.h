// Builds, compares and completes the keys of one index.
//
// A key has KeySize bytes. Each key field has a null flag and the value in its key form. Null comes
// before all values, or after them if the field is descending. If the index isn't unique, the
// record ID follows at the end, so that no two keys are equal.
#pragma once

#include "engine/support/Types.h"
#include "engine/support/text/LocaleText.h"

#include <cstdint>
#include <span>
#include <vector>

namespace kartei {

class TKarteiTableManager;

// A buffer for any key. Only its first KeySize bytes are set.
struct TKarteiKey {
    TKarteiKey() {} // NOLINT: clearing 4110 bytes for each key would cost more than the key
    std::uint8_t Bytes[KeyBufferSize];

    operator std::uint8_t*() { return Bytes; }
    operator const std::uint8_t*() const { return Bytes; }
};

class TKarteiIndexKeys {
public:
    TKarteiIndexKeys() = default; // of natural order: KeySize 0, no fields
    // Throws KARTEI_INDEXCORRUPT when the definition doesn't fit the table's fields.
    TKarteiIndexKeys(const TKarteiTableManager& table, int indexPos);

    int IndexPos() const { return FIndexPos; }
    const TKarteiIndexDefinition& Definition() const { return FDefinition; }
    int KeySize() const { return FDefinition.KeySize; }
    int KeyFieldCount() const { return static_cast<int>(FFields.size()); }
    bool KeyUnique() const { return FDefinition.KeyUnique; }

    void GetKeyValues(const std::uint8_t* record, std::uint8_t* key) const;

    // Compares the first `length` bytes, which may end within a text. Returns -1, 0 or 1.
    int CompareKeys(const std::uint8_t* a, const std::uint8_t* b, int length) const {
        return FBytesOnly ? CompareShortKeys(a, b, length) : CompareFields(a, b, length);
    }
    int CompareKeys(const std::uint8_t* a, const std::uint8_t* b) const {
        return CompareKeys(a, b, KeySize());
    }

    // Fills `bytes` with values that sort like the key, see MakeSortPrefix. Returns their number.
    int GetSortBytes(const std::uint8_t* key, std::span<std::uint8_t> bytes) const;

    // Returns the size of the first fieldCount fields in a key, plus partialLength characters of
    // the next.
    int KeyPrefixLength(int fieldCount, int partialLength = 0) const;

    // Fill up a search key behind its first `length` bytes, so that it comes before or after all
    // keys that begin with these bytes.
    void FillKeyLowValues(std::uint8_t* key, int length) const { FillRest(key, length, false); }
    void FillKeyHighValues(std::uint8_t* key, int length) const { FillRest(key, length, true); }

private:
    struct TField {
        TKarteiFieldDefinition Definition;
        int KeySize = 0; // with the null flag
        bool IsText = false;
        bool Descending = false;
        bool AlwaysSet = false; // record ID and hash have no null flag in the record
    };

    // Most keys are numbers and differ in their first bytes. Compares them without slow function
    // calls.
    static int CompareShortKeys(const std::uint8_t* a, const std::uint8_t* b, int length) {
        const auto first = [](const std::uint8_t* key) {
            return std::uint32_t(key[0]) << 24 | key[1] << 16 | key[2] << 8 | key[3];
        };
        for (; length >= 4; a += 4, b += 4, length -= 4)
            if (first(a) != first(b)) return first(a) < first(b) ? -1 : 1;
        for (; length > 0; a++, b++, length--)
            if (*a != *b) return *a < *b ? -1 : 1;
        return 0;
    }
    int CompareFields(const std::uint8_t* a, const std::uint8_t* b, int length) const;
    int CompareField(const TField& field, const std::uint8_t* a, const std::uint8_t* b,
                     int length) const;
    void FillRest(std::uint8_t* key, int length, bool withHighest) const;

    int FIndexPos = NaturalOrderPos;
    int FLocaleID = 0;
    bool FBytesOnly = true; // no field is compared by the locale, none is descending
    TKarteiIndexDefinition FDefinition;
    std::vector<TField> FFields;
};

} // namespace kartei
