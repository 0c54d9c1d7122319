// What exports say about a person, be it a relay's runner or one of the archive.
#pragma once

#include "data/export/AdressExport.h"

struct TPersonExport {
    QString DBIdNr, IOFIdNr, NachName, Vorname, Jgg;
    bool Maennlich = false;
    int XMLJgg = -1; // year of birth; -1 when it is none that a date could have
};
// Of the active record; both tables of runners have these fields.
void FillPersonExport(TPersonExport& person, TDataSet& teilnDB);

// IOF XML 2.0.3. The address may be one that wasn't found.
void WritePersonXML(TXMLWriter& xml, const TPersonExport& person, const TOLAdressExport& adress,
                    const XMLAttributes& dateFormat = {});
// IOF XML 3.0.
QString LoadExportXMLV3Person(const TPersonExport& person, const QVariant& adressIdNr,
                              TDataSet* adressDB);
