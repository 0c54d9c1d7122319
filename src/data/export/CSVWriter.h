// Columns of CSV files in the format that the user has chosen. Each column ends with the delimiter,
// so that a line is put together from blocks:
//
//     InitCSVLine() + CSVValues({r.KatNr}) + CSVTexts({r.KatKurz, r.KatLang})
//
// A value never shifts the columns: GetCSVField reads back what it holds.
#pragma once

#include <QStringList>

// In text delimiters; without any only where the text needs them, and these are double quotes then.
// What a spreadsheet would take for a formula begins with a blank.
QString CSVTexts(const QStringList& texts);
// Numbers, times and marks: in text delimiters only where they need them.
QString CSVValues(const QStringList& values);
// Heads of columns: translated, each with the suffix.
QString CSVLabels(const QStringList& texts, const QString& suffix = {});
QString CSVEmptyColumns(int count);
