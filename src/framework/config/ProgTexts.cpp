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

// Copying and installing keep the time of the file.
QDate GetBuildDate() {
    return QFileInfo(QCoreApplication::applicationFilePath()).lastModified().date();
}
