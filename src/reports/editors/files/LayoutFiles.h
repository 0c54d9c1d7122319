// Compares the layout files of two folders.
#pragma once

#include <QDateTime>
#include <QStringList>

#include <optional>
#include <vector>

struct TLayoutFile {
    QString Datei; // full path
    QString Titel;
    QDateTime Datum; // last change, in whole seconds
    QString Layouts; // "L0=Standard L1=Kurz "
    QStringList Namen;
    QString Version;
    int AppId = -1;
};

// Ordered by severity: the check of several files returns the highest value.
enum TLayoutCheck { lcOK, lcWrongVersion, lcWrongProgram };
TLayoutCheck CheckLayoutFile(const TLayoutFile& file, int programId);

struct TLayoutFolders {
    struct TPair {
        TLayoutFile Quelle;
        std::optional<TLayoutFile> Ziel; // file with the same name in the target folder
    };
    std::vector<TPair> Pairs; // one for each file of the source folder
    int AnzZielGesamt = 0;    // all files of the target folder
    TLayoutCheck QuelleCheck = lcOK, ZielCheck = lcOK;
};

// A folder that doesn't exist counts as empty. The mask is "*.znrpt" or "*.znlbl".
TLayoutFolders ReadLayoutFolders(const QString& quellVerz, const QString& zielVerz,
                                 const QString& mask, int programId);

// Returns the layouts that copying would delete from the target file. If the target file is newer,
// returns all its layouts, since each may have changed. Otherwise, returns the layouts that the
// source file lacks.
QStringList LayoutsLostByCopying(const TLayoutFolders::TPair& pair);

bool IsSameFolder(const QString& one, const QString& other);
