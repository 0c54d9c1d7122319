#include "data/competition/WKNames.h"

#include "framework/basics/AllgemeinText.h"
#include "platform/files/Files.h"

#include <QDir>

QString UnusedFolderName(const QString& datenVerz, const QString& bez) {
    const QString stem = StripNameChars30(bez);
    QString name = stem;
    for (int i = 2; !stem.isEmpty() && QFileInfo::exists(PathAsOnDisk(WithSlash(datenVerz) + name));
         ++i) {
        name = stem.left(27) + '_' + QString::number(i);
    }
    return name;
}

QString BezWithUnusualFolder(const QString& bez, const QString& wkVerz) {
    const QString ordner = QDir(wkVerz).dirName();
    const bool isUsual = ordner.compare(StripNameChars30(bez), Qt::CaseInsensitive) == 0;
    return isUsual ? bez : bez + " [" + ordner + ']';
}
