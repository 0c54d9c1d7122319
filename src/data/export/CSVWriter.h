// Writes columns of CSV files in the format that the user has chosen. Each column ends with the
// delimiter, so a line can be joined from several parts:
//
//     InitCSVLine() + CSVValueColumns({r.KatNr}) + CSVTextColumns({r.KatKurz, r.KatLang})
#pragma once

#include <QStringList>

// Joins texts to columns, each between the user's text delimiters. If the user has set no
// delimiter, only texts that need it get double quotes. A text that looks like a formula gets a
// leading blank.
QString CSVTextColumns(const QStringList& texts);
// Joins numbers, times and other values. Only puts text delimiters around values that need them.
QString CSVValueColumns(const QStringList& values);
// Returns the translated heads of columns, each followed by the suffix.
QString CSVLabels(const QStringList& texts, const QString& suffix = {});
QString CSVEmptyColumns(int count);
