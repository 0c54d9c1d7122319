// Returns the texts that lists and reports show for the number of a club, class, class type or
// address.
//
// The text is empty for Null, for a negative number of a club, class or class type, and for class
// type 0. It is "???" if there is no such record. Otherwise the record becomes the table's current
// one.
#pragma once

#include "tables/dataset/Dataset.h"

QString GetClubText(const QVariant& clubNr, TDataSet& clubDB, bool abkFirst);
QString FormatClubAbkOrt(const QString& ort, const QString& abk); // "OLG Altdorf"
QString FormatClubOrtAbk(const QString& ort, const QString& abk); // "Altdorf, OLG"

QString GetKatKurz(const QVariant& katNr, TDataSet& katDB);
QString GetKatLang(const QVariant& katNr, TDataSet& katDB);
QString GetKatTypName(const QVariant& idNr, TDataSet& katTypDB);

// Returns an empty text if there is no such address.
QString GetAdressText(const QVariant& idNr, TDataSet& adressDB, bool withName);
QString FormatAdressText(TDataSet& adressDB, bool withName); // formats the active record
