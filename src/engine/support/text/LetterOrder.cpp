/*
 * Compares 8-bit texts by the letter order of a locale and code page. The constructor picks the
 * best fitting entry of a built-in table, and Read turns it into tables indexed by byte, which
 * don't change afterwards. TReader uses them to translate a text into a sequence of elements, and
 * Compare decides by the first elements with different places, then by letter case. MakeSortPrefix
 * writes the places of a text's first letters as plain bytes, as far as single bytes can express
 * the order.
 */
#include "engine/support/text/LetterOrder.h"

#include "base/Text.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <map>

namespace kartei {

namespace {

// An entry has three lines. The first holds the code page, a list of locales separated by commas
// and, if capitals sort first, some further text. The second holds the places in ascending order,
// the third the characters that sort as several letters or are ignored.
constexpr char Orders[] =
#include "engine/support/text/LetterOrders.inc"
    ;

const char16_t PrivateUse = 0xE000; // codes from here on are bytes without a letter

// If `end` is missing, the part is the whole text, and the min keeps remove_prefix from going past
// the end.
std::u16string_view SplitOffUntil(std::u16string_view& text, char16_t end) {
    const std::u16string_view part = text.substr(0, text.find(end));
    text.remove_prefix(std::min(part.size() + 1, text.size()));
    return part;
}

// The text must not be empty. "⟨ch⟩a" gives "ch" and leaves "a".
std::u16string_view SplitOffLetterOrGroup(std::u16string_view& text) {
    if (text.starts_with(u'⟨')) return SplitOffUntil(text, u'⟩').substr(1);
    const std::u16string_view letter = text.substr(0, 1);
    text.remove_prefix(1);
    return letter;
}

// Returns how well a list of locales fits: 3 if it has this locale, 2 for its language, 1 for "*"
// (all others), or else 0.
int LocaleMatchQuality(std::u16string_view names, int locale) {
    int best = 0;
    while (!names.empty()) {
        const std::string name = UnicodeToUtf8(SplitOffUntil(names, u','));
        // The lowest ten bits of a Windows locale number are the language: 1031 & 0x3FF is 7, so
        // an entry for "7" fits all locales of that language.
        const int fit = name == std::to_string(locale)           ? 3
                        : name == std::to_string(locale & 0x3FF) ? 2
                        : name == "*"                            ? 1
                                                                 : 0;
        best = std::max(best, fit);
    }
    return best;
}

// "ch" gives 0, "Ch" 1 and "CH" 2, or the reverse if capitals come first. The result must fit into
// the lowest two bits of an element.
int CaseOf(std::u16string_view unit, bool capitalsFirst) {
    const auto isCapital = [](char16_t c) { return u_tolower(c) != UChar32(c); };
    const auto capitals = std::count_if(unit.begin(), unit.end(), isCapital);
    const int letterCase = capitals == 0 ? 0 : capitals == std::ssize(unit) ? 2 : 1;
    return capitalsFirst ? 2 - letterCase : letterCase;
}

} // namespace

TLetterOrder::TLetterOrder(int locale, int codePage, const TLetters& letters) {
    const std::u16string all = Utf8ToUnicode(Orders),
                         page = Utf8ToUnicode(std::to_string(codePage));
    std::u16string_view rest = all, places, compound;
    bool capitalsFirst = false;
    for (int best = 0; !rest.empty();) {
        std::u16string_view head = SplitOffUntil(rest, u'\n');
        // All three lines are taken before an entry can be skipped. Otherwise the next round would
        // start in the middle of an entry.
        const std::u16string_view entryPlaces = SplitOffUntil(rest, u'\n'),
                                  entryCompound = SplitOffUntil(rest, u'\n');
        if (SplitOffUntil(head, u' ') != page) continue;
        const int fit = LocaleMatchQuality(SplitOffUntil(head, u' '), locale);
        // Among entries that fit equally well, the first wins.
        if (fit <= best) continue;
        best = fit;
        places = entryPlaces;
        compound = entryCompound;
        capitalsFirst = !head.empty();
    }
    Read(places, compound, capitalsFirst, letters);
}

void TLetterOrder::Read(std::u16string_view places, std::u16string_view compound,
                        bool capitalsFirst, const TLetters& letters) {
    std::map<std::u16string, TElement, std::less<>> elements;
    // `letters` has the character of each byte, so the index found is the byte. A unit with a
    // letter that the code page lacks is dropped before any table is changed.
    const auto add = [&](std::u16string_view unit, std::vector<TElement> unitElements) {
        std::string bytes;
        for (const char16_t letter : unit) {
            const auto found = std::find(letters.begin(), letters.end(), letter);
            if (found == letters.end()) return; // the code page doesn't have this letter
            bytes += static_cast<char>(found - letters.begin());
        }
        for (std::size_t i = 1; i < bytes.size(); i++)
            FIsInGroup[static_cast<std::uint8_t>(bytes[i])] = true;
        FUnits[static_cast<std::uint8_t>(bytes[0])].push_back({bytes, std::move(unitElements)});
    };
    // Places count from 1, because element 0 means the end of a text in TReader and "no single
    // element" in FSingle.
    TElement place = 0;
    const auto addPlace = [&](std::u16string_view units) {
        place++;
        while (!units.empty()) {
            const std::u16string_view unit = SplitOffLetterOrGroup(units);
            // The place is above the two bits for the case. At place 10, "a" becomes 40 and "A"
            // 42, and shifting right by 2 gives 10 for both.
            const auto element = static_cast<TElement>(place << 2 | CaseOf(unit, capitalsFirst));
            // Units that the code page lacks are kept here too, since a compound may be made up of
            // them.
            elements.emplace(unit, element);
            add(unit, {element});
        }
    };
    // The blanks take places 1 to 6, before all letters. The ordinary and the no-break blank share
    // one place and so compare as equal.
    for (const char16_t* blanks : {u"\t", u"\n", u"\v", u"\f", u"\r", u" \u00A0"}) addPlace(blanks);
    while (!places.empty()) addPlace(SplitOffUntil(places, u' '));
    for (const char16_t& letter : letters) // bytes without a letter come last
        if (letter >= PrivateUse) addPlace({&letter, 1});
    while (!compound.empty()) {
        // The first unit is the character itself, the others are what it sorts as: "ßss" gives ß
        // the elements of s and s. If nothing follows, the character has no elements and is
        // ignored.
        std::u16string_view parts = SplitOffUntil(compound, u' ');
        const std::u16string_view unit = SplitOffLetterOrGroup(parts);
        std::vector<TElement> unitElements;
        // Each part must occur in `places`, as the result of find is used without a test. That is
        // why the places are read first.
        while (!parts.empty())
            unitElements.push_back(elements.find(SplitOffLetterOrGroup(parts))->second);
        add(unit, std::move(unitElements));
    }
    for (int i = 0; i < 256; i++) {
        std::vector<TUnit>& units = FUnits[i];
        // The longest units come first so that TReader finds "ch" before "c".
        std::ranges::stable_sort(units, std::greater(),
                                 [](const TUnit& u) { return u.Bytes.size(); });
        // A byte such as "c" that also begins "ch" has two units and keeps 0, which sends TReader
        // to FUnits.
        if (units.size() == 1 && units[0].Elements.size() == 1) FSingle[i] = units[0].Elements[0];
    }
}

// Reads a text element by element. It only refers to the order and the text, so both must outlive
// it. FElements holds what is left of a character with several elements.
class TLetterOrder::TReader {
public:
    TReader(const TLetterOrder& order, std::string_view text) : FOrder(order), FText(text) {}

    TElement Next() { // 0 at the end
        // This is a loop because ignored characters leave FElements empty. A byte without a
        // matching unit is skipped in the same way, with length 1.
        while (FElements.empty()) {
            if (FText.empty()) return 0;
            const auto first = static_cast<std::uint8_t>(FText[0]);
            std::size_t length = 1;
            if (const TElement single = FOrder.FSingle[first]) {
                FText.remove_prefix(1);
                return single;
            }
            for (const TUnit& unit : FOrder.FUnits[first]) {
                if (!FText.starts_with(unit.Bytes)) continue;
                length = unit.Bytes.size();
                FElements = unit.Elements;
                break;
            }
            FText.remove_prefix(length);
        }
        const TElement element = FElements.front();
        FElements = FElements.subspan(1);
        return element;
    }

private:
    const TLetterOrder& FOrder;
    std::string_view FText;
    std::span<const TElement> FElements;
};

// Letter case only decides if all letters are equal.
int TLetterOrder::Compare(std::string_view a, std::string_view b, bool caseInsensitive) const {
    // Equal beginnings give equal elements, so reading can start near the first difference.
    const auto differing = std::mismatch(a.begin(), a.end(), b.begin(), b.end());
    auto i = static_cast<std::size_t>(differing.first - a.begin());
    if (i == a.size() && i == b.size()) return 0;
    // Steps back to a place where a letter begins in both texts. Several characters can be sorted
    // as one letter, such as "ch".
    while (i > 0 && (IsContinuedAt(a, i) || IsContinuedAt(b, i))) i--;

    TReader readerA(*this, a.substr(i)), readerB(*this, b.substr(i));
    int byCase = 0;
    while (true) {
        const TElement elementA = readerA.Next(), elementB = readerB.Next();
        if (elementA != elementB) {
            const int order = elementA < elementB ? -1 : 1;
            // Without the case bits, only the places are compared. A different place decides at
            // once, while a case difference is just remembered: "ab" comes after "Aa" because of
            // its second letter. The end of a text is 0, so "ab" comes before "abc".
            if (elementA >> 2 != elementB >> 2) return order;
            if (byCase == 0) byCase = order;
        }
        // Here both places are equal, so if one text has ended, the other has too.
        if (elementA == 0) return caseInsensitive ? 0 : byCase;
    }
}

// Case is left out, so equal prefixes don't mean equal texts. The result says how many bytes at
// the front hold complete letters.
std::size_t TLetterOrder::MakeSortPrefix(std::string_view text,
                                         std::span<std::uint8_t> bytes) const {
    std::ranges::fill(bytes, 0);
    for (std::size_t i = 0; i < std::min(text.size(), bytes.size()); i++) {
        bytes[i] = static_cast<std::uint8_t>(FSingle[static_cast<std::uint8_t>(text[i])] >> 2);
        // Stops at a byte that has no single element or whose successor may belong to the same
        // group, so that the counted part ends where a letter begins.
        if (bytes[i] == 0 || IsContinuedAt(text, i + 1)) return i;
    }
    // Also returned for a shorter text: the zeros behind it are less than any place, so it sorts
    // before its continuations.
    return bytes.size();
}

} // namespace kartei
