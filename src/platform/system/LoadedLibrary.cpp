#include "platform/system/LoadedLibrary.h"

#include "platform/files/Files.h"

#include <QDebug>
#include <QFileInfo>
#include <QLibrary>

TLoadedLibrary::TLoadedLibrary(const QString& fileName) {
    const QString path = QFileInfo(PathAsOnDisk(fileName)).canonicalFilePath();
    if (path.isEmpty()) return;
    QLibrary library(path);
    library.setLoadHints(QLibrary::PreventUnloadHint | QLibrary::ResolveAllSymbolsHint);
    if (library.load()) {
        fileName_ = path;
    } else {
        qWarning().noquote() << library.errorString();
    }
}

QFunctionPointer TLoadedLibrary::Resolve(const char* name) const {
    return *this ? QLibrary::resolve(fileName_, name) : nullptr;
}
