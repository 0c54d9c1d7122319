// Clubs in exports and on labels, of a competition as of the archive.
//
// A club that isn't there gives an empty text, and in CSV its six columns without any. The table
// stands on the club afterwards. Without a table of addresses none are written.
#pragma once

#include "data/export/LabelFields.h"
#include "tables/dataset/Dataset.h"

struct TOLClubExport {
    bool ClubOK = false; // it was found
    QString ClubNr, Abk, Ort, Nat, ClubOrt, Region;
    QString Num1, Num2, Text1, Text2;
};
TOLClubExport LoadClubExport(const QVariant& clubNr, TDataSet& clubDB);

// With the free fields and three addresses, if wanted.
QString ClubCSVLabel(bool mitAdresse);
QString ClubCSVLine(const QVariant& clubNr, TDataSet& clubDB, TDataSet* adressDB, bool mitAdresse);

void ClubLabelFields(ILabelFieldDefs& labelLayout);
// False when there is no such club; the fields stay as they are then.
bool ClubLabelLoad(ILabelFields& label, const QVariant& clubNr, TDataSet& clubDB);

// IOF XML 2.0.3 and 3.0.
QString ClubXMLElement(const QVariant& clubNr, TDataSet& clubDB, TDataSet* adressDB);
QString ClubXMLV3Element(const QVariant& clubNr, TDataSet& clubDB, TDataSet* adressDB);
