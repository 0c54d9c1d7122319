// Reading the text file of an import, for its dialog and its run alike.
#pragma once

#include "framework/basics/TextReader.h"
#include "imports/ImportLine.h"

// All lines; one whose quoted cells have line breaks is one, with spaces for them. Unless the label
// is empty, the first one must begin with it, also in double quotes, and the delimiter. Raises
// EEncodingError, or an EError that tells people in their language what is wrong.
QStringList ReadImportFile(const QString& fileName, const QString& label, const TCSVFormat& format);

// Of a file with these lines, which should all have the same columns: the last one lacks its line
// end, and has fewer columns than the first one and the one before it. Where the last columns are
// groups, of that many columns each, a line may end with any of them.
bool IsFileTruncated(const QString& fileName, const QStringList& lines, const TCSVFormat& format,
                     int groupColumns = 0);

// Whether somebody has moved, inserted or deleted columns: one has the caption that belongs to
// another. columns are the captions of the program's own files, behind the label. Those of another
// language or a program of its own tell nothing.
bool HasMovedColumns(const QString& head, const QString& columns, const TCSVFormat& format);

// What people are asked after an EEncodingError; native.
constexpr auto ConvertToUtf8Text =
    "Bitte konvertieren Sie die Import-Datei ins Format UTF8-kodiert.";
