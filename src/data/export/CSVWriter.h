// Writes columns of CSV files in the format that the user has chosen. Each column ends with the
// delimiter, so a line can be joined from several parts:
//
//     InitCSVLine() + CSVValues({r.KatNr}) + CSVTexts({r.KatKurz, r.KatLang})
//
// A value never shifts the columns, whatever it contains. GetCSVField reads the same value back.
#pragma once

#include <QStringList>

// Puts each text between text delimiters. If the user has chosen none, only texts that need
// delimiters get double quotes. A text that a spreadsheet would take for a formula gets a leading
// blank.
QString CSVTexts(const QStringList& texts);
// Writes numbers, times and marks. They get text delimiters only if they need them.
QString CSVValues(const QStringList& values);
// Returns the translated heads of columns, each followed by the suffix.
QString CSVLabels(const QStringList& texts, const QString& suffix = {});
QString CSVEmptyColumns(int count);
