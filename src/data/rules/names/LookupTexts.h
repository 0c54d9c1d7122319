// What lists and reports show for the number of a club, class, class type or address.
//
// Null gives an empty text, and so do a negative club, class or class type and the class type 0,
// which new classes have; a number that isn't in the table gives "???". The table stands on the
// record afterwards, if there is one.
#pragma once

#include "tables/dataset/Dataset.h"

QString GetClubText(const QVariant& clubNr, TDataSet& clubDB, bool abkFirst);
QString FormatClubAbkOrt(const QString& ort, const QString& abk); // "OLG Altdorf"
QString FormatClubOrtAbk(const QString& ort, const QString& abk); // "Altdorf, OLG"

QString GetKatKurz(const QVariant& katNr, TDataSet& katDB);
QString GetKatLang(const QVariant& katNr, TDataSet& katDB);
QString GetKatTypName(const QVariant& idNr, TDataSet& katTypDB);

// An address that isn't there is empty.
QString GetAdressText(const QVariant& idNr, TDataSet& adressDB, bool withName);
QString FormatAdressText(TDataSet& adressDB, bool withName); // of the active record
