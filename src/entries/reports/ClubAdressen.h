// The addresses that a club can have: 1 to 3.
#pragma once

#include "data/schema/FieldNames.h"
#include "framework/basics/ZNML.h"
#include "tables/dataset/Dataset.h"

constexpr int AnzClubAdressen = 3;

// Where a list finds clubs and their addresses: a competition and the archive keep them alike.
struct TClubTables {
    const char* Clubs = Club::Table;
    const char* Adressen = Adress::Table;
};

inline QString GetAdressTypName(int typ) { // native
    return "Club_Address" + QString::number(typ);
}
// What the user calls them, translated.
inline QString GetAdressTypText(int typ) {
    return MLText(GetAdressTypName(typ));
}
// Null or 0 when the club that the table stands on hasn't that one.
inline QVariant GetClubAdressIdNr(TDataSet& clubDB, int typ) {
    return clubDB.FieldByName(Club::AdressIdNr(typ)).Value();
}
