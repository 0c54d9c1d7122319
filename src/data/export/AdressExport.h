// Writes addresses of a competition or the archive into exports and labels. If the address or its
// table is missing, texts and CSV columns are empty.
#pragma once

#include "data/export/LabelFields.h"
#include "data/export/XMLWriter.h"
#include "tables/dataset/Dataset.h"

struct TOLAdressExport {
    bool AdressOK = false; // the address was found
    QString NachName, Vorname, Strasse, Zus, PLZ, Ort;
    QString Tel, Mobil, Fax, EMail;
};
// Reads an address, and moves the table to it.
TOLAdressExport FillAdressExport(const QVariant& idNr, TDataSet* adressDB);

QString AdressCSVLabel(const QString& suffix = {});
QString AdressCSVLine(const QVariant& idNr, TDataSet* adressDB);

void AdressLabelFields(ILabelFieldDefs& labelLayout);
// Returns false if the address is missing.
bool AdressLabelLoad(ILabelFields& label, const QVariant& idNr, TDataSet* adressDB, int occurrence,
                     int nameLayout);

QString AdressXMLElement(const QVariant& idNr, TDataSet* adressDB); // Contact in IOF XML 2.0.3
// Returns Address and Contact elements of IOF XML 3.0.
QString AdressXMLV3Element(const QVariant& idNr, TDataSet* adressDB, bool doAdress, bool doContact);

void WriteAdressXML(TXMLWriter& xml, const TOLAdressExport& adress);
void WriteAdressXMLV3(TXMLWriter& xml, const TOLAdressExport& adress);
void WriteContactXMLV3(TXMLWriter& xml, const TOLAdressExport& adress);
