// Writes classes of a competition or the archive into exports and labels. The functions look up the
// class by its number, and make it the current record. If it doesn't exist, texts are empty.
#pragma once

#include "data/export/LabelFields.h"
#include "data/export/XMLWriter.h"
#include "tables/dataset/Dataset.h"

struct TOLKatExport {
    bool KatOK = false; // the class was found
    QString KatNr, KatKurz, KatLang;
    QString KatTx; // classes of the archive have none
    QString KatTyp;
    QString AlterVon = "0", AlterBis = "0";
    QString Startgeld, Startgeld2;
    QVariant Geschlecht; // true is male; Null is both
    bool KatDoResult = true;
};
// Reads the name of the class type only if katTypDB is given.
TOLKatExport LoadKatExport(const QVariant& katNr, TDataSet& katDB, TDataSet* katTypDB = nullptr);

void KatLabelFields(ILabelFieldDefs& labelLayout, bool isArchiv);
// Returns false if there is no such class.
bool KatLabelLoad(ILabelFields& label, const QVariant& katNr, TDataSet& katDB);

// Returns a reference to the class in IOF XML 2.0.3, for a list of the kind `xmlTyp`, such as
// "StartList".
QString KatXMLElement(const QVariant& katNr, TDataSet& katDB, const QString& xmlTyp);
QString KatXMLV3Element(const QVariant& katNr, TDataSet& katDB); // a reference in IOF XML 3.0
// Writes a fee in IOF XML 3.0, or nothing if `amount` is Null.
void WriteFeeXMLV3(TXMLWriter& xml, const QString& element, const QString& name,
                   const QVariant& amount);
