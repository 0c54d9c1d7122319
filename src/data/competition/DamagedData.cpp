/*
 * Remembers one damaged folder for the whole program, and offers it only while no competition is
 * open and the folder still exists.
 */
#include "data/competition/DamagedData.h"

#include "data/competition/QVWKDaten.h"
#include "framework/basics/AllgemeinFiles.h"
#include "platform/files/Files.h"

static QString damagedWKVerz;

void SetDamagedWKVerz(const QString& wkVerz) {
    damagedWKVerz = wkVerz;
}

QString OpenOrDamagedWKVerz() {
    if (AktWK()) return AktWK()->aktWKVerz;
    const bool isThere = IsFolder(damagedWKVerz);
    return isThere ? damagedWKVerz : QString();
}
