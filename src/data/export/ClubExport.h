// Exports clubs of a competition or the archive as text, CSV, XML and labels. The functions move
// clubDB to the club. If it doesn't exist, texts and CSV columns are empty. adressDB may be null.
#pragma once

#include "data/export/LabelFields.h"
#include "tables/dataset/Dataset.h"

struct TOLClubExport {
    bool ClubOK = false; // the club was found
    QString ClubNr, Abk, Ort, Nat, ClubOrt, Region;
    QString Num1, Num2, Text1, Text2;
};
TOLClubExport LoadClubExport(const QVariant& clubNr, TDataSet& clubDB);

// With mitAdresse there are also columns for the free fields and three addresses.
QString ClubCSVLabel(bool mitAdresse);
QString ClubCSVLine(const QVariant& clubNr, TDataSet& clubDB, TDataSet* adressDB, bool mitAdresse);

void ClubLabelFields(ILabelFieldDefs& labelLayout);
// Returns false if there is no such club.
bool ClubLabelLoad(ILabelFields& label, const QVariant& clubNr, TDataSet& clubDB);

// Return a club as an element of IOF XML 2.0.3 and 3.0.
QString ClubXMLElement(const QVariant& clubNr, TDataSet& clubDB, TDataSet* adressDB);
QString ClubXMLV3Element(const QVariant& clubNr, TDataSet& clubDB, TDataSet* adressDB);
