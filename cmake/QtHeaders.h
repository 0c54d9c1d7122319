// As StdHeaders.h, for libraries that use Qt. Widgets come in where the library has them.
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
