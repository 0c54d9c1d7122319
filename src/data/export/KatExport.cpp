#include "data/export/KatExport.h"

#include "data/rules/names/LookupTexts.h"
#include "data/schema/FieldNames.h"
#include "framework/formats/ReportValues.h"

TOLKatExport LoadKatExport(const QVariant& katNr, TDataSet& katDB, TDataSet* katTypDB) {
    TOLKatExport kat;
    if (katNr.isNull() || !katDB.Locate(Kat::KatNr, katNr)) return kat;
    const auto value = [&](const char* field) { return katDB.FieldByName(field).Value(); };
    kat.KatOK = true;
    kat.KatNr = IntFeldToRptStrNull(value(Kat::KatNr));
    kat.KatKurz = value(Kat::KatKurz).toString();
    kat.KatLang = value(Kat::KatLang).toString();
    kat.Startgeld = ZahlFeldToRptStr(value(Kat::Startgeld), true, false);
    kat.Startgeld2 = ZahlFeldToRptStr(value(Kat::Startgeld2), true, false);
    if (katTypDB) kat.KatTyp = GetKatTypName(value(Kat::KatTyp1), *katTypDB);
    if (const TField* katTx = katDB.FindField(Kat::KatTx)) kat.KatTx = katTx->AsString();
    if (katDB.FindField(ArKat::Maennlich)) { // a class of the archive
        kat.Geschlecht = value(ArKat::Maennlich);
        kat.KatDoResult = value(ArKat::KatDoResult).toBool();
        kat.AlterVon = IntFeldToRptStrNull(value(ArKat::AlterVon));
        kat.AlterBis = IntFeldToRptStrNull(value(ArKat::AlterBis));
    }
    return kat;
}

// --- Labels ---

void KatLabelFields(ILabelFieldDefs& labelLayout, bool isArchiv) {
    labelLayout.InsertFeldDefs({Feld::KatNr, Feld::KatKurz.As("Kurz"), Feld::KatLang.As("Lang")});
    if (!isArchiv) labelLayout.InsertFeldDef("Kategorie Zusatztext", 35);
}

bool KatLabelLoad(ILabelFields& label, const QVariant& katNr, TDataSet& katDB) {
    const TOLKatExport kat = LoadKatExport(katNr, katDB);
    if (!kat.KatOK) return false;
    label.WriteFeld(kat.KatNr, Feld::KatNr);
    label.WriteFeld(kat.KatKurz, Feld::KatKurz);
    label.WriteFeld(kat.KatLang, Feld::KatLang);
    if (katDB.FindField(Kat::KatTx)) label.WriteFeld(kat.KatTx, Feld::KatTx);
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
