// Exports a person: a runner of a relay or of the archive.
#pragma once

#include "data/export/AdressExport.h"

struct TPersonExport {
    QString DBIdNr, IOFIdNr, NachName, Vorname, Jgg;
    bool Maennlich = false;
    int XMLJgg = -1; // year of birth; -1 if it is unknown or can't be right
};
// Reads the current record of personDB, a table of a relay's runners or of the archive's runners.
void FillPersonExport(TPersonExport& person, TDataSet& personDB);

// Writes the person in IOF XML 2.0.3. `adress` may be empty.
void WritePersonXML(TXMLWriter& xml, const TPersonExport& person, const TOLAdressExport& adress,
                    const XMLAttributes& dateFormat = {});
QString LoadExportXMLV3Person(const TPersonExport& person, const QVariant& adressIdNr,
                              TDataSet* adressDB);
