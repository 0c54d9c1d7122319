#include "framework/config/ProgTexts.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QFileInfo>

QString GetOwnerText() {
    return "Quarvelle";
}

QString GetProgCaption() {
    return QCoreApplication::applicationName() + ' ' + GetOwnerText();
}

// The program file's modification time is the build time, since copying and installing keep it.
QDate GetBuildDate() {
    return QFileInfo(QCoreApplication::applicationFilePath()).lastModified().date();
}
