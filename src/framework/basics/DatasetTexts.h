// Texts made of several fields of a dataset's active record.
#pragma once

#include <QString>

class TDataSet;

// How people's names are written; the numbers stand in settings files.
enum TNameLayout { nlFirstNameFirst = 0, nlNameFirst = 1, nlNameComma = 2 };

// "Anna Meier", "Meier Anna" or "Meier, Anna" from the fields "Name" and "Vorname", both with the
// suffix. Any other layout is the first. Where only the part in front is known, the blank behind it
// stays, except with the comma.
QString GetNameStr(TDataSet& dataSet, int layout, const QString& suffix = {});
