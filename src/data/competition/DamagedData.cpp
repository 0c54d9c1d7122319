#include "data/competition/DamagedData.h"

#include "data/competition/QVWKDaten.h"
#include "platform/Files.h"

static QString damagedWKVerz;

void SetDamagedWKVerz(const QString& wkVerz) {
    damagedWKVerz = wkVerz;
}

QString WKVerzToRepair() {
    if (AktWK()) return AktWK()->aktWKVerz;
    // It may have been deleted since.
    const bool isThere = !damagedWKVerz.isEmpty() && QFileInfo(FindPath(damagedWKVerz)).isDir();
    return isThere ? damagedWKVerz : QString();
}
