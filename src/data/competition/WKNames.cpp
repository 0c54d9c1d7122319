#include "data/competition/WKNames.h"

#include "framework/basics/AllgemeinText.h"
#include "platform/Files.h"

#include <QDir>

QString FreeWKOrdner(const QString& datenVerz, const QString& bez) {
    const QString stem = StripNameChars30(bez);
    QString name = stem;
    for (int i = 2; !stem.isEmpty() && QFileInfo::exists(FindPath(WithSlash(datenVerz) + name));
         ++i) {
        name = stem.left(27) + '_' + QString::number(i);
    }
    return name;
}

QString BezMitOrdner(const QString& bez, const QString& wkVerz) {
    return bez + " [" + QDir(wkVerz).dirName() + ']';
}

QString BezInTitle(const QString& bez, const QString& wkVerz) {
    const QDir folder(wkVerz);
    const QString original = StripNameChars30(bez);
    const bool isOriginal = folder.dirName().compare(original, Qt::CaseInsensitive) == 0;
    const bool isAlone =
        original.isEmpty() || !QFileInfo::exists(FindPath(folder.filePath("../" + original)));
    return isOriginal || isAlone ? bez : BezMitOrdner(bez, wkVerz);
}
