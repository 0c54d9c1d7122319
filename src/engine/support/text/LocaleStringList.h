// A sorted list of words without duplicates, in the order of a table's locale. Letter case and
// accents don't count. Each word has a number: how often it occurs, or its position.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace kartei {

class TKarteiLocaleStringList {
public:
    struct TItem {
        std::string Text;
        std::int32_t Number = 0;
    };

    explicit TKarteiLocaleStringList(int localeID = 0) : FLocaleID(localeID) {}

    int LocaleID() const { return FLocaleID; }
    void SetLocaleID(int localeID); // sorts again

    // Returns the position of the word. If the list already has an equal word, leaves it unchanged.
    std::size_t Add(std::string_view text, std::int32_t number = 0);
    void Clear() { FItems.clear(); }

    bool Empty() const { return FItems.empty(); }
    std::size_t Count() const { return FItems.size(); }
    TItem& operator[](std::size_t index) { return FItems[index]; }
    const TItem& operator[](std::size_t index) const { return FItems[index]; }
    auto begin() const { return FItems.begin(); }
    auto end() const { return FItems.end(); }

    // Returns whether the list has the word. Sets `index` to it, or to where it would be inserted.
    bool Find(std::string_view text, std::size_t& index) const;
    // Also accepts an item "comp*" for every text that begins with "comp".
    bool FindUsingPartials(std::string_view text, std::size_t& index) const;
    // Compares only the first partialLength characters. Searches from `startAndResult` on.
    bool FindPartial(std::string_view text, std::size_t& startAndResult,
                     std::size_t partialLength) const;

private:
    template <typename TCompare>
    bool Search(std::size_t& startAndResult, TCompare compare) const;

    int FLocaleID;
    std::vector<TItem> FItems;
};

} // namespace kartei
