// ICU's name of a locale that tables know by its Windows number.
#pragma once

#include <string>

namespace kartei {

// "de_DE@collation=phonebook"; empty for an unknown number, and for those that mean "the user's
// own".
std::string ICULocaleName(int locale);

} // namespace kartei
