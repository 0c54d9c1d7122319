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

// Copying and installing keep the modification time of the program file.
QDate GetBuildDate() {
    return QFileInfo(QCoreApplication::applicationFilePath()).lastModified().date();
}
