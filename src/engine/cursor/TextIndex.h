// Searches the texts of a table for words, and updates its full-text index. The index has one key
// for each word of each indexed field of a record, except for stop words.
//
// A key is the byte 1, the position of the field (2 bytes), the word in upper case (61) and the
// record's ID (4). Each cursor has a TKarteiTextIndex, even if no field is indexed.
#pragma once

#include "engine/cursor/Cursor.h"
#include "engine/fulltext/TextSettings.h"

namespace kartei {

class TKarteiTextIndex final : public TKarteiExprDataSource {
public:
    explicit TKarteiTextIndex(TKarteiCursor& cursor) : FCursor(cursor) {}

    const TKarteiTextSettings& Settings(); // cached; throws KARTEI_INDEXCORRUPT if damaged
    void ForgetSettings() { FSettings.reset(); }
    bool IsTextIndexField(int fieldNum) const;

    // Searching. Ignores letter case and the stop words in a search. "Post*" finds all words that
    // begin with "Post".

    // TextSearch returns whether the text has all of the words, TextOccurs how often it has any of
    // them.
    bool TextSearch(int fieldNumber, std::string_view fieldName, std::string_view words,
                    std::string_view text) override;
    int TextOccurs(int fieldNumber, std::string_view fieldName, std::string_view words,
                   std::string_view text) override;
    // Returns false if the field isn't indexed, or if a word matches a stop word, which has no
    // keys.
    bool CanFindRecords(int fieldNum, std::string_view words);
    // Searches the index; needs read access. Finds nothing if `words` has only stop words.
    TKarteiSparseBitmap FindRecords(int fieldNum, std::string_view words);

    // Updating the index. This needs the write lock or exclusive use.

    using TKey = std::array<std::uint8_t, TextIndexKeySize>;

    // The keys that a record loses and gains by a change. Create it while the table still has the
    // old BLOBs. oldRecord is null for a new record, `record` for a deleted one.
    class TChange {
    public:
        TChange(TKarteiTextIndex& index, const std::uint8_t* oldRecord, const std::uint8_t* record,
                int recordNumber);
        bool Apply(); // false when there is nothing to change
        void Undo();  // undoes what Apply has done so far

    private:
        TKarteiCursor& FCursor;
        const int FRecordNumber;
        std::vector<TKey> FRemoved, FAdded;
        std::size_t FRemovedCount = 0, FAddedCount = 0;
    };

    std::vector<TKey> KeysOf(const std::uint8_t* record);
    void AddTextIndexEntries(const std::uint8_t* record, int recordNumber); // only missing keys
    void AddAllEntries();

private:
    struct TSought {
        std::string Text; // in upper case, without the "*"
        bool IsPrefix = false;
    };

    TKarteiLocaleStringList WordsOf(std::string_view fieldName, std::string_view text,
                                    bool isSearchText);
    std::vector<TSought> SoughtWords(std::string_view fieldName, std::string_view words);
    bool IsStopWord(std::string_view word) const;
    std::string Upper(std::string_view word) const;
    int Compare(std::string_view a, std::string_view b) const;
    bool Matches(const TSought& sought, std::string_view upperWord) const;
    std::vector<int> CountMatches(std::string_view fieldName, std::string_view words,
                                  std::string_view text);
    TKarteiSparseBitmap FindWord(TKarteiIndexTree& tree, int fieldPos, const TSought& sought) const;

    std::vector<const TKarteiFieldDefinition*> Fields() const;
    std::string TextOf(const TKarteiFieldDefinition& field, const std::uint8_t* record);
    std::vector<TKey> KeysOf(const TKarteiFieldDefinition& field, const std::uint8_t* record);

    TKarteiCursor& FCursor;
    std::optional<TKarteiTextSettings> FSettings;
    TKarteiLocaleStringList FStopWords; // from FSettings
};

} // namespace kartei
