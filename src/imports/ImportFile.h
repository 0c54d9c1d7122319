// Reads the text file of an import, for its dialog and its run.
#pragma once

#include "framework/basics/TextReader.h"
#include "imports/ImportLine.h"

// Returns the file's lines, with spaces for line breaks in quoted cells. Unless `requiredLabel` is
// empty, it must be the text of the first cell. Throws EEncodingError, or a translated EError.
QStringList ReadImportFile(const QString& fileName, const QString& requiredLabel,
                           const TCSVFormat& format);

// Returns whether the file seems to be cut off: the last line has no line end, and fewer columns
// than the first line and the line before it. If columnsPerGroup > 0, a line may end after any
// group of so many columns.
bool IsFileTruncated(const QString& fileName, const QStringList& lines, const TCSVFormat& format,
                     int columnsPerGroup = 0);

// Returns whether columns of an exported file were moved. `head` is the file's first line.
// `columns` are the captions of this program's exports, from the second column on.
bool HasMovedColumns(const QString& head, const QString& columns, const TCSVFormat& format);

// Shown after an EEncodingError. German, not translated.
constexpr auto ConvertToUtf8Text =
    "Bitte konvertieren Sie die Import-Datei ins Format UTF8-kodiert.";
