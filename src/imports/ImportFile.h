// Reads the text file of an import. Used by the import's dialog and by its run.
#pragma once

#include "framework/basics/TextReader.h"
#include "imports/ImportLine.h"

// Returns all lines of the file. A record with line breaks in quoted cells becomes a single line,
// with spaces for the line breaks. Unless `label` is empty, the first line must begin with the
// label (also in double quotes) and the delimiter. Throws EEncodingError, or an EError with a
// translated message.
QStringList ReadImportFile(const QString& fileName, const QString& label, const TCSVFormat& format);

// Returns whether the file seems to be cut off: the last line has no line end, and fewer columns
// than the first line and the line before it. If the last columns are groups of `groupColumns`
// columns each, a line may end after any group.
bool IsFileTruncated(const QString& fileName, const QStringList& lines, const TCSVFormat& format,
                     int groupColumns = 0);

// Returns whether columns were moved, inserted or deleted: a column has the caption that belongs to
// another column. `head` is the first line of the file. `columns` are the captions in the program's
// own exports, without the label. Unknown captions, such as those of another language, are ignored.
bool HasMovedColumns(const QString& head, const QString& columns, const TCSVFormat& format);

// Shown after an EEncodingError. German, not translated.
constexpr auto ConvertToUtf8Text =
    "Bitte konvertieren Sie die Import-Datei ins Format UTF8-kodiert.";
