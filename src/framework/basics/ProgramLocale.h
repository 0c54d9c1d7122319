// Returns the locale for the names of days and months, which are in the program's language. For the
// date format and the separators use GetUserLocale().
#pragma once

#include "framework/basics/ZNML.h"

#include <QLocale>

inline QLocale ProgramLocale() {
    const auto* translator = TMLTranslator::Instance();
    return !translator || translator->IsGerman() ? QLocale::German : QLocale::English;
}
