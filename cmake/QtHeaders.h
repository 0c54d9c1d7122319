// Like StdHeaders.h, for libraries that use Qt. Includes widgets if the library uses them.
#pragma once

#include "StdHeaders.h"

#include <QDateTime>
#include <QHash>
#include <QList>
#include <QString>
#include <QStringList>
#include <QVariant>

#ifdef QT_WIDGETS_LIB
#include <QtWidgets>
#endif
