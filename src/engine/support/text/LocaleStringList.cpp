#include "engine/support/text/LocaleStringList.h"

#include "engine/support/text/LocaleText.h"

namespace kartei {

void TKarteiLocaleStringList::SetLocaleID(int localeID) {
    if (localeID == FLocaleID) return;
    FLocaleID = localeID;
    std::vector<TItem> items = std::move(FItems);
    FItems.clear();
    // Add() skips words that are equal in the new locale.
    for (const TItem& item : items) Add(item.Text, item.Number);
}

std::size_t TKarteiLocaleStringList::Add(std::string_view text, std::int32_t number) {
    std::size_t index;
    if (!Find(text, index)) {
        FItems.insert(FItems.begin() + static_cast<std::ptrdiff_t>(index),
                      {std::string(text), number});
    }
    return index;
}

// Searches from `startAndResult` on, and sets it to the first item for which compare(item) isn't
// negative. Returns whether compare(item) is 0.
template <typename TCompare>
bool TKarteiLocaleStringList::Search(std::size_t& startAndResult, TCompare compare) const {
    const auto start =
        FItems.begin() + static_cast<std::ptrdiff_t>(std::min(startAndResult, Count()));
    const auto found = std::partition_point(
        start, FItems.end(), [&](const TItem& item) { return compare(item.Text) < 0; });
    startAndResult = static_cast<std::size_t>(found - FItems.begin());
    return found != FItems.end() && compare(found->Text) == 0;
}

bool TKarteiLocaleStringList::Find(std::string_view text, std::size_t& index) const {
    index = 0;
    return Search(index, [&](std::string_view item) {
        return CompareStringsLocale(FLocaleID, item, text, true);
    });
}

// Find() compares whole words. The loop finds items such as "com*", which matches "comz".
bool TKarteiLocaleStringList::FindUsingPartials(std::string_view text, std::size_t& index) const {
    if (Find(text, index)) return true;
    for (std::size_t i = 0; i < FItems.size(); ++i) {
        const std::string_view item = FItems[i].Text;
        if (item.size() > 1 && item.ends_with('*') &&
            CompareStringsLocale(FLocaleID, item, text, true, item.size() - 1) == 0) {
            index = i;
            return true;
        }
    }
    return false;
}

bool TKarteiLocaleStringList::FindPartial(std::string_view text, std::size_t& startAndResult,
                                          std::size_t partialLength) const {
    return Search(startAndResult, [&](std::string_view item) {
        return CompareStringsLocale(FLocaleID, item, text, true, partialLength);
    });
}

} // namespace kartei
