// Texts made of several fields of a dataset's current record.
#pragma once

#include <QString>

class TDataSet;

// The order in which people's names are written. Settings files store the numbers.
enum TNameLayout { nlFirstNameFirst = 0, nlNameFirst = 1, nlNameComma = 2 };

// Returns "Anna Meier", "Meier Anna" or "Meier, Anna". The first is the default.
QString FormatName(const QString& name, const QString& vorname, int layout);
// Formats the name in the fields "Name" + suffix and "Vorname" + suffix.
QString GetNameStr(TDataSet& dataSet, int layout, const QString& suffix = {});
