// Texts made of several fields of a dataset's active record.
#pragma once

#include <QString>

class TDataSet;

// How people's names are written; the numbers stand in settings files.
enum TNameLayout { nlFirstNameFirst = 0, nlNameFirst = 1, nlNameComma = 2 };

// "Anna Meier", "Meier Anna" or "Meier, Anna". Any other layout is the first.
QString FormatName(const QString& name, const QString& vorname, int layout);
// Of the fields "Name" and "Vorname", both with the suffix.
QString GetNameStr(TDataSet& dataSet, int layout, const QString& suffix = {});
