#include "data/export/KatExport.h"

#include "data/rules/LookupTexts.h"
#include "framework/formats/ReportValues.h"

TOLKatExport LoadKatExport(const QVariant& katNr, TDataSet& katDB, TDataSet* katTypDB) {
    TOLKatExport kat;
    if (katNr.isNull() || !katDB.Locate("KatNr", katNr)) return kat;
    const auto value = [&](const char* field) { return katDB.FieldByName(field).Value(); };
    kat.KatOK = true;
    kat.KatNr = IntFeldToRptStrNull(value("KatNr"));
    kat.KatKurz = value("KatKurz").toString();
    kat.KatLang = value("KatLang").toString();
    kat.Startgeld = ZahlFeldToRptStr(value("Startgeld"), true, false);
    kat.Startgeld2 = ZahlFeldToRptStr(value("Startgeld2"), true, false);
    if (katTypDB) kat.KatTyp = GetKatTypName(value("KatTyp1"), *katTypDB);
    if (const TField* katTx = katDB.FindField("KatTx")) kat.KatTx = katTx->AsString();
    if (katDB.FindField("Maennlich")) { // the archive's
        kat.Geschlecht = value("Maennlich");
        kat.KatDoResult = value("KatDoResult").toBool();
        kat.AlterVon = IntFeldToRptStrNull(value("AlterVon"));
        kat.AlterBis = IntFeldToRptStrNull(value("AlterBis"));
    }
    return kat;
}

// --- Labels ---

void KatLabelFields(ILabelFieldDefs& labelLayout, bool isArchiv) {
    labelLayout.InsertFeldDef("Kategorien-Nr.", 9);
    labelLayout.InsertFeldDef("Kurz", 15);
    labelLayout.InsertFeldDef("Lang", 3);
    if (!isArchiv) labelLayout.InsertFeldDef("Kategorie Zusatztext", 35);
}

bool KatLabelLoad(ILabelFields& label, const QVariant& katNr, TDataSet& katDB) {
    const TOLKatExport kat = LoadKatExport(katNr, katDB);
    if (!kat.KatOK) return false;
    label.WriteFeld(kat.KatNr, 9);
    label.WriteFeld(kat.KatKurz, 15);
    label.WriteFeld(kat.KatLang, 3);
    if (katDB.FindField("KatTx")) label.WriteFeld(kat.KatTx, 35);
    return true;
}

// --- IOF XML ---

QString KatXMLElement(const QVariant& katNr, TDataSet& katDB, const QString& xmlTyp) {
    const TOLKatExport kat = LoadKatExport(katNr, katDB);
    if (!kat.KatOK) return {};
    TXMLWriter xml;
    if (xmlTyp != "StartList" && xmlTyp != "ResultList") xml.Value("ClassId", kat.KatNr);
    xml.Value("ClassShortName", kat.KatLang);
    return xml.Text();
}

QString KatXMLV3Element(const QVariant& katNr, TDataSet& katDB) {
    const TOLKatExport kat = LoadKatExport(katNr, katDB);
    if (!kat.KatOK) return {};
    TXMLWriter xml;
    xml.Begin("Class", {{"sex", GeschlechtFeldToKuerzel(kat.Geschlecht)}});
    xml.Value("Id", kat.KatNr);
    xml.Value("Name", kat.KatKurz);
    xml.End();
    return xml.Text();
}

void WriteFeeXMLV3(TXMLWriter& xml, const QString& element, const QString& name,
                   const QVariant& amount) {
    if (amount.isNull()) return;
    xml.Begin(element);
    xml.Value("Name", name);
    xml.Value("Amount", VarToXMLFloatStr(amount));
    xml.End();
}
