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

// Uses the program file's modification time, which copying and installing keep.
QDate GetBuildDate() {
    return QFileInfo(QCoreApplication::applicationFilePath()).lastModified().date();
}
