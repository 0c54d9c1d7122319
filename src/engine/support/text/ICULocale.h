// ICU's name for a locale. Tables know locales by their Windows numbers.
#pragma once

#include <string>

namespace kartei {

// Returns for example "de_DE@collation=phonebook", or an empty text if the number is unknown or
// means the user's default locale.
std::string ICULocaleName(int locale);

} // namespace kartei
