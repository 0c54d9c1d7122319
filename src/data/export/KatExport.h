// Classes in exports and on labels, of a competition as of the archive. Relays have more to say
// about theirs: see QVExportXML.h.
//
// A class that isn't there gives an empty text. The table stands on the class afterwards.
#pragma once

#include "data/export/LabelFields.h"
#include "data/export/XMLWriter.h"
#include "tables/dataset/Dataset.h"

struct TOLKatExport {
    bool KatOK = false; // it was found
    QString KatNr, KatKurz, KatLang;
    QString KatTx; // classes of the archive have none
    QString KatTyp;
    QString AlterVon = "0", AlterBis = "0";
    QString Startgeld, Startgeld2;
    QVariant Geschlecht; // true is male, Null both
    bool KatDoResult = true;
};
// The name of the class type only with the table of them.
TOLKatExport LoadKatExport(const QVariant& katNr, TDataSet& katDB, TDataSet* katTypDB = nullptr);

void KatLabelFields(ILabelFieldDefs& labelLayout, bool isArchiv);
// False when there is no such class; the fields stay as they are then.
bool KatLabelLoad(ILabelFields& label, const QVariant& katNr, TDataSet& katDB);

// IOF XML 2.0.3: a reference; xmlTyp is the kind of list that it goes into, "StartList".
QString KatXMLElement(const QVariant& katNr, TDataSet& katDB, const QString& xmlTyp);
QString KatXMLV3Element(const QVariant& katNr, TDataSet& katDB); // 3.0
// 3.0: a fee in the element of that name; nothing without an amount.
void WriteFeeXMLV3(TXMLWriter& xml, const QString& element, const QString& name,
                   const QVariant& amount);
