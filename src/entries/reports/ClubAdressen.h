// The addresses that a club can have: 1 to 3.
#pragma once

#include "framework/basics/ZNML.h"
#include "tables/dataset/Dataset.h"

constexpr int AnzClubAdressen = 3;

// What the user calls them, translated.
inline QString GetAdressTypText(int typ) {
    return MLText("Club_Address" + QString::number(typ));
}
// Null or 0 when the club that the table stands on hasn't that one.
inline QVariant GetClubAdressIdNr(TDataSet& clubDB, int typ) {
    return clubDB.FieldByName("AdressIdNr" + QString::number(typ)).Value();
}
