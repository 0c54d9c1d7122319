#include "services/upload/LogFiles.h"

#include "data/competition/QVWKDaten.h"

#include <QDir>

void CheckLogFiles(bool isAutoStart, int maxAnz) {
    if (maxAnz <= 0) return;
    const qsizetype limit = isAutoStart ? maxAnz : qsizetype{maxAnz} * 3 / 2;
    QDir folder(AktWK()->GetAktLogVerz());
    for (const char* mask : {"*.xml", "*.html"}) {
        const QStringList names =
            folder.entryList({mask}, QDir::Files, QDir::Name | QDir::IgnoreCase);
        if (names.size() <= limit) continue;
        for (const QString& name : names.first(names.size() - maxAnz)) folder.remove(name);
    }
}
