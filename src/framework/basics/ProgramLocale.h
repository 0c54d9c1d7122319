// How the language of the program writes the names of days and months. The order of dates and the
// separators are the system's: GetUserLocale.
#pragma once

#include "framework/basics/ZNML.h"

#include <QLocale>

inline QLocale ProgramLocale() {
    const auto* translator = TMLTranslator::Instance();
    return !translator || translator->IsGerman() ? QLocale::German : QLocale::English;
}
