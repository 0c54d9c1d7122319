// The layout files of two folders side by side.
#pragma once

#include <QDateTime>
#include <QStringList>

#include <optional>
#include <vector>

struct TLayoutFile {
    QString Datei; // the whole path
    QString Titel;
    QDateTime Datum; // of its last change, in whole seconds
    QString Layouts; // "L0=Standard L1=Kurz "
    QStringList Namen;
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
    TLayoutCheck QuelleCheck = lcOK, ZielCheck = lcOK;
};

// A folder that isn't there is an empty one. The mask is "*.znrpt" or "*.znlbl".
TLayoutFolders CompareLayoutFolders(const QString& quellVerz, const QString& zielVerz,
                                    const QString& mask, int programId);

// The names of the layouts that go with the target's file: those that only it has, and all of them
// when it is the newer one.
QStringList LayoutsLostByCopying(const TLayoutFolders::TPair& pair);

bool IsSameFolder(const QString& one, const QString& other); // however they are written
