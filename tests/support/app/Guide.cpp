#include "support/app/Guide.h"

#include "framework/config/QVAppCfg.h"
#include "platform/files/Files.h"

QString GuideText(int language) {
    return QString::fromUtf8(ReadWholeFile(GetHelpDateiName(language)));
}

bool GuideHasSection(int language, int helpContext) {
    return GuideText(language).contains(QString(" id=\"h%1\"").arg(helpContext));
}
