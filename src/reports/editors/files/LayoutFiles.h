// The layout files of two folders side by side.
#pragma once

#include <QDateTime>
#include <QString>

#include <optional>
#include <vector>

struct TLayoutFile {
    QString Datei; // the whole path
    QString Titel;
    QDateTime Datum; // of its last change, in whole seconds
    QString Layouts; // "L0=Standard L1=Kurz "
    QString Version;
    int AppId = -1;
};

// From good to bad; of several files the worst counts.
enum TLayoutCheck { lcOK, lcWrongVersion, lcWrongProgram };
TLayoutCheck CheckLayoutFile(const TLayoutFile& file, int programId);

struct TLayoutFolders {
    struct TPair {
        TLayoutFile Quelle;
        std::optional<TLayoutFile> Ziel; // of the same name
    };
    std::vector<TPair> Pairs; // one for each file of the source
    int AnzZielGesamt = 0;    // with those that only the target has
    TLayoutCheck Quelle = lcOK, Ziel = lcOK;
};

// A folder that isn't there is an empty one. The mask is "*.znrpt" or "*.znlbl".
TLayoutFolders CompareLayoutFolders(const QString& quellVerz, const QString& zielVerz,
                                    const QString& mask, int programId);

bool IsSameFolder(const QString& one, const QString& other); // however they are written
