// Returns the locale of the program's language, for the names of days and months. For date formats
// and separators use GetUserLocale().
#pragma once

#include "framework/basics/ZNML.h"

#include <QLocale>

inline QLocale ProgramLocale() {
    const auto* translator = TMLTranslator::Instance();
    return !translator || translator->IsGerman() ? QLocale::German : QLocale::English;
}
