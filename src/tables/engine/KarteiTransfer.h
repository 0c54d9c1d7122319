// Records to and from text files and streams, for every dataset that has an engine cursor. The
// caller sees to the cursor's OnProgress, and reads its records again after adding some.
#pragma once

#include "engine/cursor/CursorTypes.h"

#include <QStringList>

class QIODevice;

// Without names the columns are all fields, in their order. An import skips the column of a name
// that it doesn't know, and takes the names from the file where the format has headers.
void ImportRecords(kartei::TKarteiCursor& cursor, const QString& fileToImport,
                   const kartei::TKarteiTextFormat& format, const QStringList& fieldsToImport);
void ExportRecords(kartei::TKarteiCursor& cursor, const QString& exportToFile,
                   const kartei::TKarteiTextFormat& format, const QStringList& fieldsToExport);

// The device is open, and all of it is the stream.
void LoadRecords(kartei::TKarteiCursor& cursor, QIODevice& source);
void SaveRecords(kartei::TKarteiCursor& cursor, QIODevice& destination);
