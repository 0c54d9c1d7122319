#include "engine/maintenance/LogTime.h"

#include "base/Text.h"

#include <unicode/localpointer.h>
#include <unicode/udat.h>

namespace kartei {

std::string LogTimeText() {
    const auto part = [](UDateFormatStyle timeStyle, UDateFormatStyle dateStyle) {
        char16_t text[64];
        UErrorCode error = U_ZERO_ERROR;
        const icu::LocalUDateFormatPointer format(
            udat_open(timeStyle, dateStyle, nullptr, nullptr, 0, nullptr, 0, &error));
        const std::int32_t length =
            udat_format(format.getAlias(), ucal_getNow(), text, 64, nullptr, &error);
        return U_SUCCESS(error) ? UnicodeToAnsi({text, static_cast<std::size_t>(length)}) : "";
    };
    return part(UDAT_NONE, UDAT_MEDIUM) + " " + part(UDAT_MEDIUM, UDAT_NONE);
}

} // namespace kartei
