#include "data/competition/OpenMark.h"

#include "platform/files/Files.h"
#include "tables/engine/KarteiEngine.h"
#include "tables/engine/SharedFiles.h"

#include <QCoreApplication>
#include <QDir>
#include <QSysInfo>

#include <optional>

// "open Anmeldung 2 4711.lck", which its program holds.
static const QString Start = "open ", End = ".lck";

static QString OwnName() {
    return Start + QSysInfo::machineHostName() + ' ' +
           QString::number(QCoreApplication::applicationPid()) + End;
}

void MarkAsOpen(const QString& verz) {
    static std::optional<TFileLock> mark;
    mark.reset();
    if (verz.isEmpty()) return;
    try {
        mark.emplace(WithSlash(FindPath(verz)) + OwnName());
    } catch (const EKarteiEngineError& error) {
        qWarning() << error.what();
    }
}

QStringList OpenOnOthers(const QString& verz) {
    const QDir folder(FindPath(verz));
    QStringList pcs;
    for (const QString& name : folder.entryList({Start + '*' + End}, QDir::Files)) {
        const QString path = folder.filePath(name);
        if (name == OwnName() || DeleteFreeFile(path)) continue; // its program was killed
        if (QFileInfo::exists(path)) pcs += name.mid(Start.size()).section(' ', 0, -2);
    }
    pcs.removeDuplicates();
    return pcs;
}
