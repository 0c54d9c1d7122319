/*
 * Splits texts into words, searches them directly or through the index tree, and keeps the tree in
 * step with the records. Record texts and search texts go through WordsOf and Upper, so a sought
 * word and an indexed one compare alike. A direct search counts matches in a given text, while an
 * index search collects record numbers from the keys in a bitmap. For updates, KeysOf turns a
 * record into sorted keys, and TChange applies only the difference between two such lists. The
 * settings and stop words are loaded on first use and shared by both paths.
 */
#include "engine/cursor/TextIndex.h"

#include "engine/cursor/FieldExpressions.h"
#include "engine/session/EngineManager.h"
#include "engine/support/FieldValues.h"
#include "engine/support/errors/FileErrors.h"

#include <algorithm>
#include <numeric>

namespace kartei {

namespace {

using TKey = TKarteiTextIndex::TKey;

// With words of up to 61 bytes, the word takes bytes 3 to 63 and the record ID bytes 64 to 67.
const int WordAt = 3;
const int RecordIDAt = WordAt + MaxWordLength;

// Cuts a longer word to MaxWordLength. After a shorter one the bytes stay 0, which is how TextAt
// finds its end.
TKey KeyOfWord(int fieldPos, std::string_view upperWord) { // the record ID stays 0, the lowest
    TKey key = {1};
    EncodeWordKey(static_cast<std::uint16_t>(fieldPos), &key[1]);
    upperWord.copy(reinterpret_cast<char*>(&key[WordAt]), MaxWordLength);
    return key;
}

// A text that fills its whole space has no zero byte at the end, so the size limits the scan.
std::string_view TextAt(const std::uint8_t* bytes, std::size_t size) {
    const auto* const text = reinterpret_cast<const char*>(bytes);
    return {text, strnlen(text, size)};
}

// Uses the tree's own comparison, so that sorting, removing duplicates and taking differences
// agree with the tree on which keys are equal.
auto KeyOrder(const TKarteiCursor& cursor) {
    return [&keys = cursor.Keys(TextIndexPos)](const TKey& a, const TKey& b) {
        return keys.CompareKeys(a.data(), b.data()) < 0;
    };
}

} // namespace

// Settings and words

// The settings change only in exclusive use, so reading them needs no lock.
const TKarteiTextSettings& TKarteiTextIndex::Settings() {
    // IsStopWord reads FStopWords without loading it, so this must run first; WordsOf sees to
    // that. FSettings is set last: if loading throws, the next call starts afresh.
    if (FSettings) return *FSettings;
    TKarteiTextSettings settings = FCursor.ReadTextIndexSettings();
    FStopWords = TKarteiLocaleStringList(FCursor.LocaleID());
    for (const std::string& word : settings.StopWords) FStopWords.Add(word);
    return FSettings.emplace(std::move(settings));
}

std::vector<const TKarteiFieldDefinition*> TKarteiTextIndex::Fields() const {
    const TKarteiIndexDefinition& index = FCursor.GetIndexDefinition(TextIndexPos);
    std::vector<const TKarteiFieldDefinition*> fields;
    // The list of key fields ends at the first 0 or when it is full. A field listed twice is taken
    // once, or its keys would be added twice.
    for (int i = 0; i < MaxKeyFieldCount && index.KeyFields[i] != 0; i++) {
        const auto* const field = FCursor.Data().GetFieldDefinitionByNumber(index.KeyFields[i]);
        if (!field) FCursor.Index().RaiseCorruptError();
        if (std::ranges::count(fields, field) == 0) fields.push_back(field);
    }
    return fields;
}

bool TKarteiTextIndex::IsTextIndexField(int fieldNum) const {
    return std::ranges::any_of(Fields(), [=](auto* field) { return field->FieldNum == fieldNum; });
}

TKarteiLocaleStringList TKarteiTextIndex::WordsOf(std::string_view fieldName, std::string_view text,
                                                  bool isSearchText) {
    const TKarteiEngineEvents& events = FCursor.Engine().Events;
    const std::string table = FCursor.ProperTableName();
    TKarteiLocaleStringList words(FCursor.LocaleID());
    // Only a record's text passes through the filter. Both kinds of text are split by the same
    // space and include characters.
    BuildWordList(events, table, fieldName,
                  isSearchText ? std::string(text)
                               : TextIndexFilter(events, table, fieldName, text),
                  {Settings().SpaceChars, Settings().IncludeChars, true, isSearchText}, words);
    return words;
}

bool TKarteiTextIndex::IsStopWord(std::string_view word) const {
    std::size_t index = 0;
    return FStopWords.Find(word, index);
}

std::string TKarteiTextIndex::Upper(std::string_view word) const {
    std::string upper(word);
    UpperCaseLocale(FCursor.LocaleID(), upper);
    return upper;
}

// Searching

std::vector<TKarteiTextIndex::TSought> TKarteiTextIndex::SoughtWords(std::string_view fieldName,
                                                                     std::string_view words) {
    std::vector<TSought> sought;
    for (const auto& word : WordsOf(fieldName, words, true)) {
        // "Post*" becomes "POST" with IsPrefix set; subtracting the bool drops the "*". A prefix
        // is kept even if it is itself a stop word.
        const bool isPrefix = word.Text.ends_with('*');
        if (isPrefix || !IsStopWord(word.Text))
            sought.push_back({Upper(word.Text.substr(0, word.Text.size() - isPrefix)), isPrefix});
    }
    return sought;
}

// Compares two upper-case words. If there is a locale, ignores letter case nevertheless: the words
// can still contain "ß", which otherwise wouldn't equal "SS".
int TKarteiTextIndex::Compare(std::string_view a, std::string_view b) const {
    return CompareStringsLocale(FCursor.LocaleID(), a, b, FCursor.LocaleID() != 0);
}

bool TKarteiTextIndex::Matches(const TSought& sought, std::string_view upperWord) const {
    // For the prefix "POST", "POSTAGE" is cut to its first 4 bytes and so compares equal.
    if (sought.IsPrefix) upperWord = upperWord.substr(0, sought.Text.size());
    return Compare(upperWord, sought.Text) == 0;
}

// Returns one count for each sought word, in the order of the search. For "post* letter" and the
// text "Post postage" the counts are 2 and 0 if none of these is a stop word, so TextSearch
// returns false and TextOccurs 2.
std::vector<int> TKarteiTextIndex::CountMatches(std::string_view fieldName, std::string_view words,
                                                std::string_view text) {
    const std::vector<TSought> sought = SoughtWords(fieldName, words);
    std::vector<int> counts(sought.size());
    for (const auto& word : WordsOf(fieldName, text, false)) {
        const std::string upper = Upper(word.Text);
        for (std::size_t i = 0; i < sought.size(); i++)
            if (Matches(sought[i], upper)) counts[i] += word.Number;
    }
    return counts;
}

bool TKarteiTextIndex::TextSearch(int, std::string_view fieldName, std::string_view words,
                                  std::string_view text) {
    // If only stop words were sought, there are no counts, thus no zero among them, and the result
    // is true.
    return std::ranges::count(CountMatches(fieldName, words, text), 0) == 0;
}

int TKarteiTextIndex::TextOccurs(int, std::string_view fieldName, std::string_view words,
                                 std::string_view text) {
    const std::vector<int> counts = CountMatches(fieldName, words, text);
    return std::accumulate(counts.begin(), counts.end(), 0);
}

bool TKarteiTextIndex::CanFindRecords(int fieldNum, std::string_view words) {
    if (!IsTextIndexField(fieldNum)) return false;
    const TKarteiFieldDefinition& field = FCursor.GetPhysicalFieldDefinitionByNumber(fieldNum);
    // SoughtWords has already dropped plain stop words, so this concerns prefixes. If "the" is a
    // stop word, "th*" would miss the records that contain only "the". The call also loads the
    // stop words that the inner loop reads.
    for (const TSought& sought : SoughtWords(field.FieldName, words))
        for (const auto& stopWord : FStopWords)
            if (Matches(sought, Upper(stopWord.Text))) return false;
    return true;
}

TKarteiSparseBitmap TKarteiTextIndex::FindRecords(int fieldNum, std::string_view words) {
    const TKarteiFieldDefinition& field = FCursor.GetPhysicalFieldDefinitionByNumber(fieldNum);
    const std::vector<TSought> sought = SoughtWords(field.FieldName, words);
    const auto find = [&](TKarteiIndexTree& tree) {
        if (sought.empty()) return TKarteiSparseBitmap(FCursor.PhysicalRecordsUsed());
        // The first word's records are the start, and each further word can only remove some, so a
        // record must have all words.
        TKarteiSparseBitmap found = FindWord(tree, field.FieldPos, sought[0]);
        for (std::size_t i = 1; i < sought.size(); i++)
            found.AndBits(FindWord(tree, field.FieldPos, sought[i]));
        return found;
    };
    return FCursor.Walk(find, TextIndexPos);
}

// Searches in both directions from the word's own key, since matching keys may lie on both sides.
TKarteiSparseBitmap TKarteiTextIndex::FindWord(TKarteiIndexTree& tree, int fieldPos,
                                               const TSought& sought) const {
    const TKey key = KeyOfWord(fieldPos, sought.Text);
    const char highest = static_cast<char>(CharsInLocaleOrder(FCursor.LocaleID()).back());
    // The upper bound of the walk. For a prefix, it is the text followed by MaxWordLength of the
    // locale's highest character; for a whole word, it is the word itself.
    const std::string last =
        sought.Text + std::string(sought.IsPrefix ? MaxWordLength : 0, highest);
    TKarteiSparseBitmap found(FCursor.PhysicalRecordsUsed());
    // Each key takes more than one byte, so an intact index has fewer keys than bytes. For 100
    // pages of 4096 bytes, the limit is 409600 steps, shared by both walks.
    std::int64_t steps = std::int64_t{FCursor.PhysicalPagesUsed()} * FCursor.IndexPageSize();
    const auto visit = [&](const TKarteiIndexPlace& place) { // false if no more can match
        const std::string_view word = TextAt(place.Key() + WordAt, MaxWordLength);
        // The first three bytes differ when the walk has reached another field's keys.
        if (CompareBytes(place.Key(), key.data(), WordAt) != 0 || Compare(word, sought.Text) < 0 ||
            Compare(word, last) > 0)
            return false;
        const int number = place.RecordNumber();
        if (steps-- == 0 || number < 1 || number > FCursor.PhysicalRecordsUsed())
            FCursor.Index().RaiseCorruptError(); // damaged pages can lead in circles
        // A key within the bounds needn't match; the walk passes over it and goes on.
        if (Matches(sought, word)) found.SetBit(number);
        return true;
    };
    for (auto place = tree.LastNotAbove(key.data()); place && visit(place) && tree.Prior(place);) {
    }
    for (auto place = tree.FirstNotBelow(key.data()); place && visit(place) && tree.Next(place);) {
    }
    return found;
}

// Updating the index

// During a repair, returns an empty text for a memo that can't be read.
std::string TKarteiTextIndex::TextOf(const TKarteiFieldDefinition& field,
                                     const std::uint8_t* record) {
    // The byte at the field's offset tells whether it has a value, so the text begins one byte
    // later.
    if (field.DataType != dtBlob)
        return std::string(TextAt(record + field.Offset + 1, field.DataSize));
    try {
        const TKarteiBytes content = ReadBlobContent(FCursor, field, record);
        return {content.begin(), std::ranges::find(content, 0)};
    } catch (const EKarteiEngineError& e) {
        // A file error is thrown even during a repair, so that a failed read isn't taken for an
        // empty memo.
        if (!FCursor.Repairing || IsFileError(e.ErrorCode)) throw;
        return "";
    }
}

std::vector<TKey> TKarteiTextIndex::KeysOf(const TKarteiFieldDefinition& field,
                                           const std::uint8_t* record) {
    std::vector<TKey> keys;
    // A missing record or a field without a value has no keys. This lets TChange treat new and
    // deleted records like changed ones.
    if (!record || record[field.Offset] != 1) return keys;
    for (const auto& word : WordsOf(field.FieldName, TextOf(field, record), false)) {
        if (IsStopWord(word.Text)) continue;
        TKey& key = keys.emplace_back(KeyOfWord(field.FieldPos, Upper(word.Text)));
        EncodeInt32Key(TKarteiCursor::RecordHeader(record).ID, &key[RecordIDAt]);
    }
    const auto isBefore = KeyOrder(FCursor);
    std::ranges::sort(keys, isBefore);
    // In sorted order, a neighbour that isn't before the next key equals it. Equal keys arise, for
    // instance, from words that differ only beyond MaxWordLength.
    keys.erase(std::unique(keys.begin(), keys.end(), std::not_fn(isBefore)), keys.end());
    return keys;
}

TKarteiTextIndex::TChange::TChange(TKarteiTextIndex& index, const std::uint8_t* oldRecord,
                                   const std::uint8_t* record, int recordNumber)
    : FCursor(index.FCursor), FRecordNumber(recordNumber) {
    // The ID is part of each key, so if it changes, all keys change even where the text doesn't.
    const bool isSameID =
        oldRecord && record &&
        int(FCursor.RecordHeader(oldRecord).ID) == FCursor.RecordHeader(record).ID;
    for (const TKarteiFieldDefinition* field : index.Fields()) {
        // Skips unchanged fields. A memo being edited counts as changed, since its field contains a
        // handle.
        const int offset = field->Offset;
        if (isSameID && CompareBytes(oldRecord + offset, record + offset, field->DataSize + 1) == 0)
            continue;
        const std::vector<TKey> before = index.KeysOf(*field, oldRecord);
        const std::vector<TKey> after = index.KeysOf(*field, record);
        // If "red car" becomes "red bus", CAR is removed and BUS added, while the key of RED stays
        // untouched. Both lists must be sorted in this same order.
        std::ranges::set_difference(before, after, std::back_inserter(FRemoved), KeyOrder(FCursor));
        std::ranges::set_difference(after, before, std::back_inserter(FAdded), KeyOrder(FCursor));
    }
    // To delete a record whose keys are missing in the index, skip these keys.
    if (!record)
        std::erase_if(FRemoved, [&](const TKey& key) {
            return !FCursor.Tree(TextIndexPos).KeyExists(key.data());
        });
}

// Each counter advances only after its tree call has returned. If a call throws, the counters tell
// Undo exactly which keys were done.
bool TKarteiTextIndex::TChange::Apply() {
    for (; FRemovedCount < FRemoved.size(); FRemovedCount++)
        FCursor.Tree(TextIndexPos).RemoveKey(FRemoved[FRemovedCount].data());
    for (; FAddedCount < FAdded.size(); FAddedCount++)
        FCursor.Tree(TextIndexPos).AddKey(FAdded[FAddedCount].data(), FRecordNumber);
    return !FRemoved.empty() || !FAdded.empty();
}

// Goes backwards through what Apply did: first takes out the added keys, then puts back the
// removed ones. Afterwards both counters are 0, so Apply can start again.
void TKarteiTextIndex::TChange::Undo() {
    while (FAddedCount > 0) FCursor.Tree(TextIndexPos).RemoveKey(FAdded[--FAddedCount].data());
    while (FRemovedCount > 0)
        FCursor.Tree(TextIndexPos).AddKey(FRemoved[--FRemovedCount].data(), FRecordNumber);
}

// The keys are sorted within each field, and the fields follow in the order of the index
// definition.
std::vector<TKey> TKarteiTextIndex::KeysOf(const std::uint8_t* record) {
    std::vector<TKey> keys;
    for (const TKarteiFieldDefinition* field : Fields())
        std::ranges::copy(KeysOf(*field, record), std::back_inserter(keys));
    return keys;
}

void TKarteiTextIndex::AddTextIndexEntries(const std::uint8_t* record, int recordNumber) {
    for (const TKey& key : KeysOf(record)) {
        TKarteiIndexTree tree = FCursor.Tree(TextIndexPos);
        if (!tree.KeyExists(key.data())) tree.AddKey(key.data(), recordNumber);
    }
}

void TKarteiTextIndex::AddAllEntries() {
    // Without indexed fields there are no keys, so this saves reading the whole table.
    if (Fields().empty()) return;
    for (int number = 1; number <= FCursor.PhysicalRecordsUsed(); number++) {
        const TKarteiHeld<TKarteiRecord> record = FCursor.GetTableRecord(number, dirForward);
        // A deleted record still occupies its number, but must not get keys.
        if (record->Status() != rsDeleted) AddTextIndexEntries(record->Buffer(), number);
    }
}

} // namespace kartei
