#include "framework/config/ProgTexts.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QFileInfo>

QString ProgramName() {
    return "Quarvelle";
}

QString FullProgramName() {
    return QCoreApplication::applicationName() + ' ' + ProgramName();
}

// Uses the program file's modification time, which copying and installing keep.
QDate GetBuildDate() {
    return QFileInfo(QCoreApplication::applicationFilePath()).lastModified().date();
}
