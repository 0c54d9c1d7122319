#include "engine/support/text/Locales.h"

#include "base/SystemCalls.h"
#include "base/Text.h"
#include "engine/support/text/TextRoutines.h"

#include <unicode/uloc.h>

namespace kartei {

namespace {

const int GermanID = 1031;

std::string NameInEnglish(const char* locale) {
    char16_t name[ULOC_FULLNAME_CAPACITY];
    UErrorCode error = U_ZERO_ERROR;
    const std::int32_t length =
        uloc_getDisplayName(locale, "en", name, ULOC_FULLNAME_CAPACITY, &error);
    return U_FAILURE(error) ? "" : UnicodeToAnsi({name, static_cast<std::size_t>(length)});
}

std::string Abbreviation(const char* locale) {
    std::string text = uloc_getISO3Language(locale);
    for (char& c : text) c = static_cast<char>(c - 'a' + 'A');
    return text;
}

// Lists ICU's locales that have a country. If several have the same Windows number, the best known
// of them gives the name.
std::vector<TKarteiLocale> ListLocales() {
    std::map<int, TKarteiLocale> locales;
    for (int i = 0; i < uloc_countAvailable(); ++i) {
        const std::uint32_t id = uloc_getLCID(uloc_getAvailable(i));
        char locale[ULOC_FULLNAME_CAPACITY], country[ULOC_COUNTRY_CAPACITY];
        UErrorCode error = U_ZERO_ERROR;
        uloc_getLocaleForLCID(id, locale, ULOC_FULLNAME_CAPACITY, &error);
        uloc_getCountry(locale, country, ULOC_COUNTRY_CAPACITY, &error);
        if (id == 0 || U_FAILURE(error) || !*country) continue;
        const int number = static_cast<int>(id);
        locales[number] = {number, NameInEnglish(locale), Abbreviation(locale)};
    }
    locales[0x10000 + GermanID] = {0x10000 + GermanID, "German (German Phone Book)", "DEP"};

    std::vector<TKarteiLocale> list;
    for (auto& [id, locale] : locales) list.push_back(std::move(locale));
    std::sort(list.begin(), list.end(),
              [](const TKarteiLocale& a, const TKarteiLocale& b) { return a.Name < b.Name; });
    list.insert(list.begin(), {0, "ANSI Standard", "ANSI"});
    return list;
}

template <typename TCondition>
const TKarteiLocale* FindLocale(TCondition condition) {
    const std::vector<TKarteiLocale>& locales = GetLocales();
    const auto found = std::find_if(locales.begin(), locales.end(), condition);
    return found == locales.end() ? nullptr : &*found;
}

const TKarteiLocale* FindLocaleByName(std::string_view name) {
    return FindLocale([&](const TKarteiLocale& locale) { return SameName(locale.Name, name); });
}

} // namespace

const std::vector<TKarteiLocale>& GetLocales() {
    static const std::vector<TKarteiLocale> locales = ListLocales();
    return locales;
}

bool IsValidLocaleConstant(std::string_view name) {
    return FindLocaleByName(name) != nullptr;
}

int ConvertLocaleConstantToID(std::string_view name) {
    const TKarteiLocale* locale = FindLocaleByName(name);
    return locale ? locale->ID : 0;
}

std::string ConvertIDToLocaleConstant(int localeID) {
    const TKarteiLocale* locale =
        FindLocale([&](const TKarteiLocale& entry) { return entry.ID == localeID; });
    return locale ? locale->Name : "";
}

int DefaultLocaleID() {
    return SystemLanguageOrGerman();
}

} // namespace kartei
