// The sort order of a locale's letters. Index files need the same order on all PCs, but ICU's
// changes with its version, so LetterOrders.inc has a fixed copy.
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
    std::size_t MakeSortPrefix(std::string_view text, std::span<std::uint8_t> bytes) const;

private:
    // The value by which a letter is compared: its position in the order, and its letter case in
    // the lowest two bits. "ß" has two elements, ignored characters have none.
    using TElement = std::uint16_t;
    struct TUnit { // a letter, or a group that sorts as one, such as "ch"
        std::string Bytes;
        std::vector<TElement> Elements;
    };
    class TReader;

    void Read(std::u16string_view places, std::u16string_view compound, bool capitalsFirst,
              const TLetters& letters);
    // Returns whether text[i] may continue a group of letters.
    bool IsContinuedAt(std::string_view text, std::size_t i) const {
        return i < text.size() && FIsInGroup[static_cast<std::uint8_t>(text[i])];
    }

    // For each byte, the value by which its letter is compared. 0 if the letter is ignored, counts
    // as several letters, or may begin a group (TUnit).
    std::array<TElement, 256> FSingle = {};
    std::array<std::vector<TUnit>, 256> FUnits; // by first byte, the longest first
    // Whether a byte can continue a group of letters, such as the "h" of "ch".
    std::array<bool, 256> FIsInGroup = {};
};

} // namespace kartei
