#include "framework/basics/MomentText.h"

#include "framework/basics/ProgramLocale.h"
#include "platform/system/System.h"

QString MomentText(const QDateTime& moment) {
    const QLocale locale = ProgramLocale();
    return locale.standaloneDayName(moment.date().dayOfWeek(), QLocale::ShortFormat) + ' ' +
           locale.toString(moment, GetUserLocale().ShortDateFormat + " HH:mm:ss");
}
