#include "engine/support/text/LocaleStringList.h"

#include "engine/support/text/LocaleText.h"

namespace kartei {

void TKarteiLocaleStringList::SetLocaleID(int localeID) {
    if (localeID == FLocaleID) return;
    FLocaleID = localeID;
    std::vector<TItem> items = std::move(FItems);
    FItems.clear();
    for (const TItem& item : items) Add(item.Text, item.Number); // some may be equal now
}

std::size_t TKarteiLocaleStringList::Add(std::string_view text, std::int32_t number) {
    std::size_t index;
    if (!Find(text, index)) {
        FItems.insert(FItems.begin() + static_cast<std::ptrdiff_t>(index),
                      {std::string(text), number});
    }
    return index;
}

// Sets index to the first item from there on for which compare (item against the text) is not below
// 0, and tells whether it is 0.
template <typename TCompare>
bool TKarteiLocaleStringList::Search(std::size_t& index, TCompare compare) const {
    const auto start = FItems.begin() + static_cast<std::ptrdiff_t>(std::min(index, Count()));
    const auto found = std::partition_point(
        start, FItems.end(), [&](const TItem& item) { return compare(item.Text) < 0; });
    index = static_cast<std::size_t>(found - FItems.begin());
    return found != FItems.end() && compare(found->Text) == 0;
}

bool TKarteiLocaleStringList::Find(std::string_view text, std::size_t& index) const {
    index = 0;
    return Search(index, [&](std::string_view item) {
        return CompareStringsLocale(FLocaleID, item, text, true);
    });
}

// Items that match a text need not stand together: "com*" and "comz" have "coma" between them.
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

bool TKarteiLocaleStringList::FindPartial(std::string_view text, std::size_t& index,
                                          std::size_t partialLength) const {
    return Search(index, [&](std::string_view item) {
        return CompareStringsLocale(FLocaleID, item, text, true, partialLength);
    });
}

} // namespace kartei
