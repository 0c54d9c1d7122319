#include "data/competition/OpenMark.h"

#include "framework/basics/AllgemeinFiles.h"
#include "platform/files/Files.h"
#include "tables/engine/KarteiEngine.h"
#include "tables/engine/SharedFiles.h"

#include <QCoreApplication>
#include <QDir>
#include <QSysInfo>

#include <optional>

// "open Anmeldung 2 4711.lck", which its program holds. On a disk of its own PC it ends otherwise.
static const QString Start = "open ", End = ".lck", LocalEnd = "-lokal.lck";

static QString OwnName(const QString& verz) {
    return Start + QSysInfo::machineHostName() + ' ' +
           QString::number(QCoreApplication::applicationPid()) +
           (IsNetzwerkLaufwerk(verz) ? End : LocalEnd);
}

static QString PCOf(const QString& name) {
    return name.mid(Start.size()).section(' ', 0, -2);
}

void MarkAsOpen(const QString& verz) {
    static std::optional<TFileLock> mark;
    mark.reset();
    if (verz.isEmpty()) return;
    try {
        mark.emplace(WithSlash(FindPath(verz)) + OwnName(verz));
        mark->LetRead(); // or no service would copy it
    } catch (const EKarteiEngineError& error) {
        qWarning() << error.what();
    }
}

QStringList OpenOnOthers(const QString& verz) {
    const QDir folder(FindPath(verz));
    QStringList pcs;
    for (const QString& name : folder.entryList({Start + '*' + End}, QDir::Files)) {
        const QString path = folder.filePath(name);
        if (name == OwnName(verz) || DeleteFreeFile(path)) continue; // its program was killed
        if (QFileInfo::exists(path)) pcs += PCOf(name);
    }
    pcs.removeDuplicates();
    return pcs;
}

QStringList OpenInCopies(const QString& verz) {
    if (IsNetzwerkLaufwerk(verz)) return {};
    const QDir folder(FindPath(verz));
    QStringList pcs;
    for (const QString& name : folder.entryList({Start + '*' + LocalEnd}, QDir::Files)) {
        if (PCOf(name) == QSysInfo::machineHostName()) continue;
        if (DeleteFreeFile(folder.filePath(name))) pcs += PCOf(name);
    }
    pcs.removeDuplicates();
    return pcs;
}
