// The order of the letters of a locale. Index files have it and PCs share them, so it is written
// down in LetterOrders.inc: that of ICU changes with its version.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace kartei {

class TLetterOrder {
public:
    using TLetters = std::array<char16_t, 256>;

    TLetterOrder(int locale, int codePage, const TLetters& letters);

    int Compare(std::string_view a, std::string_view b, bool caseInsensitive) const;
    std::size_t MakeSortBytes(std::string_view text, std::span<std::uint8_t> bytes) const;

private:
    // What is compared: a place in the order, and behind it the letter case. Marks have none, "ß"
    // has two.
    using TElement = std::uint16_t;
    struct TUnit { // a letter or a group
        std::string Bytes;
        std::vector<TElement> Elements;
    };
    class TReader;

    void Read(std::u16string_view places, std::u16string_view compound, bool capitalsFirst,
              const TLetters& letters);
    bool GoesOn(std::string_view text, std::size_t i) const { // perhaps a group
        return i < text.size() && FIsInGroup[static_cast<std::uint8_t>(text[i])];
    }

    std::array<TElement, 256> FSingle = {}; // of letters that begin no group and are one element
    std::array<std::vector<TUnit>, 256> FUnits; // of all others, the longest first
    std::array<bool, 256> FIsInGroup = {};      // not as its first letter
};

} // namespace kartei
