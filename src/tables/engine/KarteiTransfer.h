// Imports and exports the records of a cursor as text files and streams. The caller sets the
// cursor's OnProgress, and must read the records again after an import.
#pragma once

#include "engine/cursor/CursorTypes.h"

#include <QStringList>

class QIODevice;

// If no fields are named, the columns are all fields in their order. An import skips the columns of
// unknown fields. If the format has headers, the import reads the names from the file.
void ImportRecords(kartei::TKarteiCursor& cursor, const QString& fileToImport,
                   const kartei::TKarteiTextFormat& format, const QStringList& fieldsToImport);
void ExportRecords(kartei::TKarteiCursor& cursor, const QString& exportToFile,
                   const kartei::TKarteiTextFormat& format, const QStringList& fieldsToExport);

// The device must be open, and contain nothing but the saved records.
void LoadRecords(kartei::TKarteiCursor& cursor, QIODevice& source);
void SaveRecords(kartei::TKarteiCursor& cursor, QIODevice& destination);
