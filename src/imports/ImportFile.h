// Reading the text file of an import, for its dialog and its run alike.
#pragma once

#include "framework/basics/TextReader.h"

// All lines. Unless the label is empty, the first one must begin with it and the delimiter. Raises
// EEncodingError, or an EError that tells people in their language what is wrong.
QStringList ReadImportFile(const QString& fileName, const QString& label, QChar delimiter);

// What people are asked after an EEncodingError; native.
constexpr auto ConvertToUtf8Text =
    "Bitte konvertieren Sie die Import-Datei ins Format UTF8-kodiert.";
