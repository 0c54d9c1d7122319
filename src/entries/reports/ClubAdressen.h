// The addresses of a club: up to three, of the types 1 to 3.
#pragma once

#include "data/schema/FieldNames.h"
#include "framework/basics/ZNML.h"
#include "tables/dataset/Dataset.h"

constexpr int AnzClubAdressen = 3;

// Table names, by default a competition's. An archive's tables have the same fields.
struct TClubTables {
    const char* Clubs = Club::Table;
    const char* Adressen = Adress::Table;
};

inline QString GetNativeAdressTypText(int typ) { // German, not translated
    return "Club_Address" + QString::number(typ);
}
// Returns the name that the user has given to the address type, or else "Adresse 1".
inline QString GetAdressTypText(int typ) {
    return MLText(GetNativeAdressTypText(typ));
}
// Returns the number of an address of clubDB's current club, or Null or 0 if there is none.
inline QVariant GetClubAdressIdNr(TDataSet& clubDB, int typ) {
    return clubDB.FieldByName(Club::AdressIdNr(typ)).Value();
}
