// Addresses in exports and on labels, of a competition as of the archive.
//
// An address that isn't there, also for want of a table, gives an empty text, and in CSV its
// columns without any.
#pragma once

#include "data/export/LabelFields.h"
#include "data/export/XMLWriter.h"
#include "tables/dataset/Dataset.h"

struct TOLAdressExport {
    bool AdressOK = false; // it was found
    QString NachName, Vorname, Strasse, Zus, PLZ, Ort;
    QString Tel, Mobil, Fax, EMail;
};
// The table stands on the address afterwards.
TOLAdressExport FillAdressExport(const QVariant& idNr, TDataSet* adressDB);

QString AdressCSVLabel(const QString& suffix = {});
QString AdressCSVLine(const QVariant& idNr, TDataSet* adressDB);

void AdressLabelFields(ILabelFieldDefs& labelLayout);
// False when there is no such address; the fields stay as they are then.
bool AdressLabelLoad(ILabelFields& label, const QVariant& idNr, TDataSet* adressDB, int index,
                     int nameLayout);

// IOF XML 2.0.3: a contact of a club.
QString AdressXMLElement(const QVariant& idNr, TDataSet* adressDB);
// IOF XML 3.0.
QString AdressXMLV3Element(const QVariant& idNr, TDataSet* adressDB, bool doAdress, bool doContact);

// The same of an address already read: 2.0.3 has it in this form inside persons.
void WriteAdressXML(TXMLWriter& xml, const TOLAdressExport& adress);
void WriteAdressXMLV3(TXMLWriter& xml, const TOLAdressExport& adress);
void WriteContactXMLV3(TXMLWriter& xml, const TOLAdressExport& adress);
