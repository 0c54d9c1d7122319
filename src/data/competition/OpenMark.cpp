#include "data/competition/OpenMark.h"

#include "framework/basics/AllgemeinFiles.h"
#include "platform/files/Files.h"
#include "tables/engine/KarteiEngine.h"
#include "tables/engine/SharedFiles.h"

#include <QCoreApplication>
#include <QDir>
#include <QSysInfo>

#include <optional>

// A locked file marks the competition as open. "open Anmeldung 2 4711.lck" contains the PC's name
// and the process id. On the PC's own disk, the name ends in "-lokal.lck".
static const QString Start = "open ", End = ".lck", LocalMarkSuffix = "-lokal.lck";

static QString OpenMarkFileName(const QString& verz) {
    return Start + QSysInfo::machineHostName() + ' ' +
           QString::number(QCoreApplication::applicationPid()) +
           (IsNetzwerkLaufwerk(verz) ? End : LocalMarkSuffix);
}

static QString PCOfOpenMark(const QString& name) {
    return name.mid(Start.size()).section(' ', 0, -2);
}

void SetOpenMark(const QString& verz) {
    static std::optional<TFileLock> mark;
    mark.reset();
    if (verz.isEmpty()) return;
    try {
        mark.emplace(WithSlash(PathAsOnDisk(verz)) + OpenMarkFileName(verz));
        mark->AllowReading(); // otherwise a synchronisation service couldn't copy the file
    } catch (const EKarteiEngineError& error) {
        qWarning() << error.what();
    }
}

QStringList PCsOfOtherUsersOfWK(const QString& verz) {
    const QDir folder(PathAsOnDisk(verz));
    QStringList pcs;
    for (const QString& name : folder.entryList({Start + '*' + End}, QDir::Files)) {
        const QString path = folder.filePath(name);
        if (name == OpenMarkFileName(verz) || DeleteUnusedFile(path))
            continue; // the program that made the mark was killed
        if (QFileInfo::exists(path)) pcs += PCOfOpenMark(name);
    }
    pcs.removeDuplicates();
    return pcs;
}

QStringList DeleteOpenMarksAndListTheirPCs(const QString& verz) {
    if (IsNetzwerkLaufwerk(verz)) return {};
    const QDir folder(PathAsOnDisk(verz));
    QStringList pcs;
    for (const QString& name : folder.entryList({Start + '*' + LocalMarkSuffix}, QDir::Files)) {
        if (PCOfOpenMark(name) == QSysInfo::machineHostName()) continue;
        if (DeleteUnusedFile(folder.filePath(name))) pcs += PCOfOpenMark(name);
    }
    pcs.removeDuplicates();
    return pcs;
}
