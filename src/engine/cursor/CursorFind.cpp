// Finds records by key or by the values of any fields, and limits an index to a range of keys.

#include "engine/cursor/Cursor.h"

#include "engine/cursor/FieldExpressions.h"
#include "engine/support/FieldValues.h"
#include "engine/support/text/LocaleText.h"
#include "engine/support/text/TextRoutines.h"

#include <algorithm>
#include <cstring>

namespace kartei {

// Search keys

// `buffer` is a key if keyProvided, otherwise a record with the search values.
void TKarteiCursor::CopyOrBuildKey(bool keyProvided, const std::uint8_t* buffer,
                                   std::uint8_t* key) const {
    if (keyProvided)
        std::memcpy(key, buffer, KeySize());
    else
        GetKeyValues(buffer, key);
}

// Fills up the key, so that the search finds the first key that begins with the given fields or
// characters.
TKarteiCursor::TSearch TKarteiCursor::MakeSearch(bool keyProvided, const std::uint8_t* buffer,
                                                 int fieldCount, int partialLength) const {
    TSearch search;
    CopyOrBuildKey(keyProvided, buffer, search.Key);
    // Without a field count or partial length, the whole key is searched. A count of 0 with a
    // partial length stays 0 and means the first characters of the first key field.
    if (fieldCount <= 0 && partialLength == 0) fieldCount = KeyFieldCount();
    search.FieldCount = std::clamp(fieldCount, 0, KeyFieldCount());
    // The partial length refers to the field after the full ones. If the full fields already use
    // up the key, there is no such field, so it is dropped.
    search.PartialLength = search.FieldCount < KeyFieldCount() ? partialLength : 0;
    search.Length = Keys().KeyPrefixLength(search.FieldCount, search.PartialLength);
    // Everything behind the compared prefix gets the lowest values, so no key with this prefix
    // sorts before the search key.
    Keys().FillKeyLowValues(search.Key, search.Length);
    return search;
}

bool TKarteiCursor::Matches(const TSearch& search, const std::uint8_t* key) const {
    return Keys().CompareKeys(key, search.Key, search.Length) == 0;
}

// Letter case decides the order only of texts with the same letters, so "musb" comes between "Musa"
// and "Musc". A search for "Mus" has to skip "musb".
bool TKarteiCursor::MatchesButForCase(const TSearch& search, const std::uint8_t* key) const {
    if (search.PartialLength == 0 || KeyCaseInsensitive()) return false;
    // KeyFields counts from 0, so this index gives the field after the full ones. It exists,
    // because MakeSearch keeps a partial length only if there are fewer full fields than key
    // fields.
    const TKarteiFieldDefinition& field =
        *Data().GetFieldDefinitionByNumber(Keys().Definition().KeyFields[search.FieldCount]);
    const int begin = Keys().KeyPrefixLength(search.FieldCount);
    // The full fields in front still have to match exactly. The tolerance for letter case covers
    // just the partial text.
    if (field.DataType != dtString || Keys().CompareKeys(key, search.Key, begin) != 0) return false;
    const auto text = [&](const std::uint8_t* from) {
        const char* const first = reinterpret_cast<const char*>(from) + begin + 1;
        // Compares no more than the partial length. For a search for "Mus", "musb" is cut to
        // "mus", which is equal without case, so the walk goes on. "Mut" ends it.
        return std::string_view(first, strnlen(first, search.PartialLength));
    };
    return CompareStringsLocale(LocaleID(), text(key), text(search.Key), true) == 0;
}

// Finds the first record that matches and passes range and filters.
TKarteiIndexPlace TKarteiCursor::FindMatch(TKarteiIndexTree& tree, const TSearch& search) const {
    // Starts at the first shown key that isn't below the search key. With gaps caused by letter
    // case, this may come before the first real match.
    TKarteiIndexPlace place = FindShownRecord(tree, search.Key, dirForward);
    while (place && !Matches(search, place.Key())) {
        if (!MatchesButForCase(search, place.Key()) || !tree.Next(place) ||
            !SkipHiddenKeys(tree, place, dirForward))
            place.Page.reset();
    }
    return place;
}

// Finding by the active index

bool TKarteiCursor::Find(bool keyProvided, const std::uint8_t* buffer, int searchFieldCount,
                         bool isSoftSeek, int partialLength, std::uint8_t* newRecord) {
    if (!buffer || IsPhysicalNavigation()) return false;
    auto read = ReadAccess();
    const TSearch search = MakeSearch(keyProvided, buffer, searchFieldCount, partialLength);
    bool found = RecordCount() > 0 && Walk([&](TKarteiIndexTree& tree) {
                     const TKarteiIndexPlace place = FindMatch(tree, search);
                     if (place) SetCurrentPlace(place);
                     return bool(place);
                 });
    if (found)
        UpdateFilterKeyPos();
    else if (isSoftSeek || search.Length < KeySize())
        SeekKey(search.Key, true);
    RefreshCurrentRecord(dirForward);
    VerifyCurrentRecord(dirForward);
    // The search went past the last record. The cursor goes to the last one and refreshes
    // backwards, so that it stands on a record if there is one.
    if (FEOF && !FBOF) {
        GotoLast();
        RefreshCurrentRecord(dirBackward);
        VerifyCurrentRecord(dirBackward);
    }
    // Refreshing can put the cursor on another record than the one found, so the result is taken
    // from the record it stands on now.
    if (found) found = CompareCurrentRecordToKey(search.Key, search.Length);
    if (newRecord) CopyCurrentRecord(newRecord, nullptr);
    read.Run();
    return found;
}

bool TKarteiCursor::CompareCurrentRecordToKey(const std::uint8_t* key, int compareLength) {
    TKarteiKey current;
    GetKeyValues(CurrentRecordBuffer(), current);
    // With both FBOF and FEOF set there is no current record, and the buffer mustn't count as a
    // match.
    return !(FBOF && FEOF) && CompareKeys(current, key, compareLength) == 0;
}

// Ignores range and filters. Doesn't look for other users' changes, since the table is locked.
bool TKarteiCursor::ExactFind(const std::uint8_t* record, std::uint8_t* newRecord) {
    auto read = KeepReadLock();
    TKarteiKey key;
    GetKeyValues(record, key);
    const int length = Keys().KeyPrefixLength(KeyFieldCount());
    const bool found = Walk([&](TKarteiIndexTree& tree) {
        const TKarteiIndexPlace place = tree.FirstNotBelow(key, length);
        // FirstNotBelow may give a larger key, so equality is checked before the cursor moves.
        // After a miss it stays where it was.
        if (!place || CompareKeys(place.Key(), key, length) != 0) return false;
        SetCurrentPlace(place);
        return true;
    });
    if (found) {
        ReadRecordInto(FCurRecordNumber, CurrentRecordBuffer());
        // The computed fields aren't stored, so they have to be calculated after each direct read
        // of a record.
        CalcExpressionFields(CurrentRecordBuffer());
        if (newRecord) CopyCurrentRecord(newRecord, nullptr);
    }
    read.Run();
    return found;
}

// Moves to the first key >= the record's key, or to the last key if there is none. Returns whether
// both keys are equal. If searchFieldCount covers only a part of the key, returns whether this part
// of the found key is <= the record's.
bool TKarteiCursor::CompareFind(const std::uint8_t* record, int searchFieldCount) {
    if (!record) return false;
    auto read = KeepReadLock();
    bool result;
    if (searchFieldCount > 0 && searchFieldCount < KeyFieldCount()) {
        const TSearch search = MakeSearch(false, record, searchFieldCount, 0);
        SeekKey(search.Key, true);
        // For a search for 5 in the first of two key fields, a found key of 5 gives true and one
        // of 7 gives false. An empty table gives false.
        result = RecordCount() > 0 && CompareKeys(CurrentKey(), search.Key, search.Length) <= 0;
    } else {
        TKarteiKey key;
        GetKeyValues(record, key);
        result = SeekKey(key, true);
    }
    if (FEOF) GotoLast();
    RefreshCurrentRecord();
    read.Run();
    return result;
}

// Locating by any fields

bool TKarteiCursor::Locate(std::span<const std::uint16_t> fields, const std::uint8_t* record,
                           bool isCaseInsensitive, int lastPartialLength, std::uint8_t* newRecord) {
    if (!record || fields.empty()) return false;
    auto read = ReadAccess();
    const std::optional<int> indexPos = IndexAvailableForFields(fields, isCaseInsensitive, false);
    const int number =
        indexPos && (!FRangeInEffect || *indexPos == FIndexPos)
            ? LocateByIndex(*indexPos, static_cast<int>(fields.size()), record, lastPartialLength)
            : FindRecordByValues(fields, record, isCaseInsensitive, lastPartialLength);
    // Both searches return just a number. GotoRecord moves the cursor and has the last word on
    // whether the record is shown.
    const bool found = number != 0 && GotoRecord(number);
    if (found && newRecord) CopyCurrentRecord(newRecord, nullptr);
    read.Run();
    return found;
}

// LocateByIndex and FindRecordByValues return the number of the first matching record, or 0. They
// don't move the cursor.

int TKarteiCursor::LocateByIndex(int indexPos, int fieldCount, const std::uint8_t* record,
                                 int lastPartialLength) {
    if (RecordCount() == 0) return 0;
    // The search needs another index for a moment. KeepIndex brings the former one back, also if
    // the search throws.
    auto index = KeepIndex();
    SelectIndexPos(indexPos);
    const bool isPartial = lastPartialLength > 0;
    // A partial last field doesn't count as a full one. Two fields with a partial length of 3 give
    // one full field and 3 characters of the second.
    const TSearch search = MakeSearch(false, record, fieldCount - isPartial, lastPartialLength);
    const int number = Walk([&](TKarteiIndexTree& tree) {
        const TKarteiIndexPlace place = FindMatch(tree, search);
        return place ? place.RecordNumber() : 0;
    });
    index.Run();
    return number;
}

int TKarteiCursor::FindRecordByValues(std::span<const std::uint16_t> fields,
                                      const std::uint8_t* record, bool isCaseInsensitive,
                                      int lastPartialLength) {
    // Works on a copy, since a range without filters replaces the candidates by the records
    // between its two keys.
    TKarteiSparseBitmap candidates = FFilterBitmap;
    if (!FFiltersInEffect && FRangeInEffect) {
        candidates = TKarteiSparseBitmap(PhysicalRecordsUsed());
        ScanKeyRangeIntoBitmap(FBeginBuffer, FEndBuffer, candidates);
    }
    int firstNumber = 0;
    TKarteiKey firstKey;
    TKarteiKey key;
    const auto keepFirst = [&](const std::uint8_t* candidate, int number) {
        if (!HasSameValues(fields, record, candidate, isCaseInsensitive, lastPartialLength))
            return false;
        GetKeyValues(candidate, key);
        // Records don't come in index order, so the match with the lowest key is kept. If record 3
        // has key B and record 8 has key A, the result is 8. With equal keys, the one seen first
        // stays.
        if (firstNumber != 0 && Keys().CompareKeys(key, firstKey) >= 0) return false;
        firstNumber = number;
        std::memcpy(firstKey, key, KeySize());
        return false;
    };
    // Without filters or a range, the flag is false and the candidates don't limit the search.
    EvaluateFilterRecords(candidates, FFiltersInEffect || FRangeInEffect, keepFirst);
    return firstNumber;
}

bool TKarteiCursor::HasSameValues(std::span<const std::uint16_t> fields, const std::uint8_t* a,
                                  const std::uint8_t* b, bool isCaseInsensitive,
                                  int lastPartialLength) {
    for (const std::uint16_t& number : fields) {
        const TKarteiFieldDefinition& field = GetPhysicalFieldDefinitionByNumber(number);
        // The last field is recognised by its address, so `number` has to be a reference. A copy
        // would never be equal, and the partial length would be lost.
        const int partial = &number == &fields.back() ? lastPartialLength : 0;
        if (!HasSameValue(field, a, b, isCaseInsensitive, partial)) return false;
    }
    return true;
}

bool TKarteiCursor::HasSameValue(const TKarteiFieldDefinition& field, const std::uint8_t* a,
                                 const std::uint8_t* b, bool isCaseInsensitive, int partialLength) {
    a += field.Offset;
    b += field.Offset;
    // Header fields have no flag byte, so their data begins at the offset itself.
    if (field.FieldNum == RecordIDFieldNum || field.FieldNum == RecordHashFieldNum)
        return std::memcmp(a, b, field.DataSize) == 0;
    // Two null fields count as equal, and null never equals a value. The data is compared only if
    // both flags are 1.
    if (*a != 1 || *b != 1) return *a == *b;
    if (field.DataType == dtBlob)
        return ReadBlobContent(*this, field, a - field.Offset) ==
               ReadBlobContent(*this, field, b - field.Offset);
    if (field.DataType == dtString)
        return CompareStringsLocale(LocaleID(), reinterpret_cast<const char*>(a + 1),
                                    reinterpret_cast<const char*>(b + 1), isCaseInsensitive,
                                    partialLength) == 0;
    std::uint8_t keys[2][ValueBufferSize] = {}; // as keys, since equal values can differ in bytes
    // Both buffers start out zeroed, since the comparison below covers their full size, including
    // bytes that the key value may not fill.
    BuildKeyValue(field, a + 1, keys[0], false, 0);
    BuildKeyValue(field, b + 1, keys[1], false, 0);
    return std::memcmp(keys[0], keys[1], ValueBufferSize) == 0;
}

// If range or filters exclude the record, returns false and doesn't move the cursor.
bool TKarteiCursor::GotoRecord(int recordNumber) {
    if (IsPhysicalNavigation()) {
        // In natural order there is no key to seek, so the bitmap tells whether the record is
        // shown.
        if (!FFilterBitmap.BitSet(recordNumber)) return false;
        GotoPhysicalRecordOrNeighbour(recordNumber);
    } else {
        std::vector<std::uint8_t> record(RecordSize());
        TKarteiKey key;
        ReadRecordInto(recordNumber, record.data());
        GetKeyValues(record.data(), key);
        // The key is built from the stored record, since an index is searched by key and not by
        // record number.
        if (!SeekKey(key, false)) return false;
    }
    RefreshCurrentRecord(dirForward);
    VerifyCurrentRecord(dirForward);
    // Seeking or refreshing may end on a neighbour, for example if the record has gone. That
    // counts as not found.
    return FCurRecordNumber == recordNumber;
}

// Finding an index by its fields

std::optional<int> TKarteiCursor::IndexAvailableForFields(std::span<const std::uint16_t> fields,
                                                          bool isCaseInsensitive,
                                                          bool matchDescending) const {
    // KeyFields has a fixed size, so longer lists have to be turned away before the copy.
    if (fields.size() > MaxKeyFieldCount) return std::nullopt;
    TKarteiIndexDefinition wanted;
    wanted.KeyFieldCount = static_cast<std::uint8_t>(fields.size());
    // std::copy can't be used, since KeyFields is packed.
    for (std::size_t i = 0; i < fields.size(); i++) wanted.KeyFields[i] = fields[i];
    wanted.KeyCaseInsensitive = isCaseInsensitive;
    // Takes the first match, so the primary index comes before the secondary ones. An index with
    // more fields than wanted will do, if it begins with them in the same order.
    for (int pos = PrimaryIndexPos; pos <= IndexCount(); pos++)
        if (CompareIndexDefinitions(wanted, GetIndexDefinition(pos), true, matchDescending))
            return pos;
    return std::nullopt;
}

bool TKarteiCursor::CompareIndexDefinitions(const TKarteiIndexDefinition& first,
                                            const TKarteiIndexDefinition& second,
                                            bool partialFieldsMatch,
                                            bool descendingFieldsMatch) const {
    if (!partialFieldsMatch && first.KeyFieldCount != second.KeyFieldCount) return false;
    if (descendingFieldsMatch && bool(first.KeyDescending) != bool(second.KeyDescending))
        return false;
    bool hasText = false;
    // A field number of 0 ends the list. Only the fields of `first` are compared, so with
    // partialFieldsMatch (A, B) matches (A, B, C), but not the other way round.
    for (int i = 0; i < MaxKeyFieldCount && first.KeyFields[i] != 0; i++) {
        if (first.KeyFields[i] != second.KeyFields[i]) return false;
        if (descendingFieldsMatch &&
            bool(first.KeyDescendingFields[i]) != bool(second.KeyDescendingFields[i]))
            return false;
        const TKarteiFieldDefinition* field = Data().GetFieldDefinitionByNumber(first.KeyFields[i]);
        hasText |= field && field->DataType == dtString;
    }
    // Letter case makes no difference to an index without text fields, so this setting has to
    // agree only if there is a text.
    return !hasText || bool(first.KeyCaseInsensitive) == bool(second.KeyCaseInsensitive);
}

void TKarteiCursor::SetIndexName(std::string_view value) {
    // In natural order the name is looked up even if it is the same, since the cursor has to
    // change to that index.
    if (!IsPhysicalNavigation() && SameName(value, IndexName())) return;
    for (int pos = PrimaryIndexPos; pos <= IndexCount(); pos++)
        if (SameName(value, GetIndexDefinition(pos).IndexName)) return SetIndexPos(pos);
    RaiseError(KARTEI_INVALIDINDEXNAME, {.TableName = ProperTableName(),
                                         .DatabaseName = ProperDatabaseName(),
                                         .IndexName = std::string(value)});
}

// Ranges

void TKarteiCursor::MakeRangeKey(bool keyProvided, const std::uint8_t* buffer, int fieldCount,
                                 bool isEnd, std::uint8_t* key) const {
    // Without a buffer the length stays 0, so the whole key gets the lowest or highest values and
    // the range is open on that side.
    int length = 0;
    if (buffer) {
        CopyOrBuildKey(keyProvided, buffer, key);
        length = Keys().KeyPrefixLength(fieldCount > 0 ? fieldCount : KeyFieldCount());
    }
    // If just the first of two fields is given as 5 on both sides, the begin key is 5 with the
    // lowest second value and the end key 5 with the highest. So all keys with a 5 are included.
    if (isEnd)
        Keys().FillKeyHighValues(key, length);
    else
        Keys().FillKeyLowValues(key, length);
}

void TKarteiCursor::SetRange(bool keysProvided, const std::uint8_t* begin, int beginFieldCount,
                             const std::uint8_t* end, int endFieldCount) {
    if (IsPhysicalNavigation()) return; // natural order has no keys
    auto read = ReadAccess();
    TKarteiKey beginKey;
    TKarteiKey endKey;
    MakeRangeKey(keysProvided, begin, beginFieldCount, false, beginKey);
    MakeRangeKey(keysProvided, end, endFieldCount, true, endKey);
    // Both keys are complete before the range is activated. Filters are refreshed next and the
    // position last, since the new position depends on both.
    ActivateRange(beginKey, endKey);
    RefreshRangeAndFilters();
    RepositionCurrentRecord();
    read.Run();
}

void TKarteiCursor::ResetRange() {
    auto read = ReadAccess();
    // Follows the order of SetRange: first the range, then the filters, then the position.
    ClearRange();
    RefreshRangeAndFilters();
    RepositionCurrentRecord();
    read.Run();
}

} // namespace kartei
