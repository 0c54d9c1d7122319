#include "framework/basics/TextOrder.h"

#include "engine/support/text/LocaleText.h"
#include "platform/system/System.h"

TTextOrder UserTextOrder() {
    constexpr int German = 1031;
    const int language = GetUserLocale().Language;
    return {kartei::IsValidLocaleID(language) ? language : German, true};
}

bool IsTextBefore(const QString& a, const QString& b) {
    return Compare(TKeyPart::Of(ftString, a), TKeyPart::Of(ftString, b), UserTextOrder()) < 0;
}
