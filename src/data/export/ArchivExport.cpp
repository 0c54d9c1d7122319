#include "data/export/ArchivExport.h"

#include "data/export/CSVWriter.h"
#include "data/export/ClubExport.h"
#include "data/export/KatExport.h"
#include "data/rules/LookupTexts.h"
#include "framework/basics/DatasetTexts.h"
#include "framework/basics/ZNML.h"
#include "framework/formats/ReportValues.h"

TArchivTeilnExport LoadArTeilnExport(const QVariant& idNr, TDataSet& teilnDB, TDataSet& katDB) {
    TArchivTeilnExport t;
    if (idNr.isNull() || !teilnDB.Locate("IdNr", idNr)) return t;
    const auto value = [&](const char* field) { return teilnDB.FieldByName(field).Value(); };
    t.TeilnOK = true;
    FillPersonExport(t, teilnDB);
    t.ClubNr = IntFeldToRptStrNull(value("ClubNr"));
    t.KatNr = IntFeldToRptStr(value("KatNr"));
    t.ChipNr = IntFeldToRptStr(value("ChipNr"));
    t.ChipNrDaze = IntFeldToRptStr(value("ChipNrDaze"));
    t.MietChip = BoolFeldTo0X(value("MietChip"));
    t.Rang = IntFeldToRptStrNull(value("Rang"));
    t.RangPunkte = FloatFeldToRptStr(value("RangPunkte"), 3);
    FillExtraFelder(t, teilnDB);
    t.KatKurz = GetKatKurz(value("KatNr"), katDB);
    t.KatLang = GetKatLang(value("KatNr"), katDB);
    return t;
}

// --- CSV ---

QString LoadExportCSVLabelArTeiln() {
    return CSVLabels(
               {"Chipnr SI", "Chipnr Daze", "Datenbank Id", "Nachname", "Vorname", "Jg", "G_Sex"}) +
           ClubCSVLabel(false) + CSVLabels({"Katnr", "Kurz", "Lang", "Rang", "Ranglistenpunkte"}) +
           CSVValues({"Num1", "Num2", "Num3", "Text1", "Text2", "Text3"}) + AdressCSVLabel() +
           CSVLabels({"Gemietet", "IOF Id"});
}

QString LoadExportCSVArTeiln(const QVariant& idNr, TDataSet& teilnDB, TDataSet& adressDB,
                             TDataSet& clubDB, TDataSet& katDB) {
    const TArchivTeilnExport t = LoadArTeilnExport(idNr, teilnDB, katDB);
    if (!t.TeilnOK) return "???";
    return CSVValues({t.ChipNr, t.ChipNrDaze}) + CSVTexts({t.DBIdNr, t.NachName, t.Vorname}) +
           CSVValues({t.Jgg, GeschlechtFeldToKuerzel(t.Maennlich)}) +
           ClubCSVLine(teilnDB.FieldByName("ClubNr").Value(), clubDB, nullptr, false) +
           CSVValues({t.KatNr}) + CSVTexts({t.KatKurz, t.KatLang}) +
           CSVValues({t.Rang, t.RangPunkte, t.NUm1, t.Num2, t.Num3}) +
           CSVTexts({t.Text1, t.Text2, t.Text3}) +
           AdressCSVLine(teilnDB.FieldByName("AdressIdNr").Value(), &adressDB) +
           CSVValues({t.MietChip}) + CSVTexts({t.IOFIdNr});
}

QString LoadExportCSVLabelArKat() {
    return CSVLabels({"Katnr", "Kurz", "Lang", "Startgeld", "Class_Classified", "G_Sex",
                      "Alter von", "Alter bis", "Start_fee2", "Cat_type"});
}

// --- Labels ---

void DefineArTeilnLabelFields(ILabelFieldDefs& labelLayout) {
    labelLayout.InsertFeldDef("Name", 1);
    labelLayout.InsertFeldDef("Nachname", 131);
    labelLayout.InsertFeldDef("Vorname", 130);
    labelLayout.InsertFeldDef("Kategorie (kurz)", 15);
    labelLayout.InsertFeldDef("Kategorie (lang)", 3);
    labelLayout.InsertFeldDef("Jg", 48);
    labelLayout.InsertFeldDef("Geschlecht", 52);
    labelLayout.InsertFeldDef("Datenbank Id", 47);
    labelLayout.InsertFeldDef("IOF Id", 192);
    labelLayout.InsertFeldDef("Chipnr SI", 25);
    labelLayout.InsertFeldDef("Chipnr Daze", 152);
    labelLayout.InsertFeldDef("Rang", 150);
    labelLayout.InsertFeldDef("Ranglistenpunkte", 151);
    DefineExtraLabelFields(labelLayout);
}

bool LoadLabelArTeiln(ILabelFields& label, const QVariant& idNr, TDataSet& teilnDB, TDataSet& katDB,
                      int nameLayout) {
    const TArchivTeilnExport t = LoadArTeilnExport(idNr, teilnDB, katDB);
    if (!t.TeilnOK) return false;
    label.WriteFeld(GetNameStr(teilnDB, nameLayout), 1);
    label.WriteFeld(t.NachName, 131);
    label.WriteFeld(t.Vorname, 130);
    label.WriteFeld(t.KatKurz, 15);
    label.WriteFeld(t.KatLang, 3);
    label.WriteFeld(t.Jgg, 48);
    label.WriteFeld(GeschlechtFeldToRptStr(t.Maennlich), 52);
    label.WriteFeld(t.DBIdNr, 47);
    label.WriteFeld(t.Rang, 150);
    label.WriteFeld(t.RangPunkte, 151);
    WriteExtraLabelFields(label, t);
    label.WriteFeld(t.ChipNr, 25);
    label.WriteFeld(t.ChipNrDaze, 152);
    return true;
}

// --- IOF XML 2.0.3 ---

static void WriteKatXML(TXMLWriter& xml, const TArchivTeilnExport& t) {
    if (t.KatKurz.isEmpty()) return;
    const auto write = [&](const char* sequence, const char* name, const QString& value) {
        xml.Begin("PreSelectedClass", {{"sequence", sequence}});
        xml.Value(name, value);
        xml.End();
    };
    write("1", "ClassId", t.KatNr);
    write("2", "ClassShortName", t.KatKurz);
    write("3", "ClassShortName", t.KatLang);
}

static void WriteChipXML(TXMLWriter& xml, const QString& chipNr, const QString& chipSystem) {
    if (chipNr.isEmpty()) return;
    xml.Begin("CCard");
    xml.Value("CCardId", chipNr);
    xml.Empty("PunchingUnitType", {{"value", chipSystem}});
    xml.End();
}

QString LoadExportXMLArTeiln(const QVariant& idNr, TDataSet& teilnDB, TDataSet& adressDB,
                             TDataSet& clubDB, TDataSet& katDB) {
    const TArchivTeilnExport t = LoadArTeilnExport(idNr, teilnDB, katDB);
    if (!t.TeilnOK) return {};
    TXMLWriter xml;
    xml.Begin("Competitor");
    WritePersonXML(xml, t, FillAdressExport(teilnDB.FieldByName("AdressIdNr").Value(), &adressDB),
                   {{"dateFormat", "YYYY"}});
    xml.Lines(ClubXMLElement(teilnDB.FieldByName("ClubNr").Value(), clubDB, &adressDB));
    WriteKatXML(xml, t);
    WriteChipXML(xml, t.ChipNr, "SI");
    WriteChipXML(xml, t.ChipNrDaze, "Daze");
    if (!t.Rang.isEmpty() || !t.RangPunkte.isEmpty()) {
        xml.Begin("Rank");
        xml.Value("Name", "Unknown");
        xml.Value("RankPosition", t.Rang);
        xml.Value("RankValue", t.RangPunkte);
        xml.End();
    }
    xml.End();
    return xml.Text();
}

// --- IOF XML 3.0 ---

QString LoadExportXMLV3ArTeiln(const QVariant& idNr, TDataSet& teilnDB, TDataSet& adressDB,
                               TDataSet& clubDB, TDataSet& katDB) {
    const TArchivTeilnExport t = LoadArTeilnExport(idNr, teilnDB, katDB);
    if (!t.TeilnOK) return {};
    const auto value = [&](const char* field) { return teilnDB.FieldByName(field).Value(); };
    TXMLWriter xml;
    xml.Begin("Competitor");
    xml.Lines(LoadExportXMLV3Person(t, value("AdressIdNr"), &adressDB));
    xml.Lines(ClubXMLV3Element(value("ClubNr"), clubDB, &adressDB));
    xml.ValueIfAny("ControlCard", t.ChipNr);
    xml.Lines(LoadExportXMLV3ArKatExt(value("KatNr"), katDB));
    xml.ValueIfAny("Score", t.Rang, {{"type", "RankingPosition"}});
    xml.ValueIfAny("Score", VarToXMLFloatStr(value("RangPunkte")), {{"type", "RankingPoints"}});
    xml.End();
    return xml.Text();
}

QString LoadExportXMLV3ArKatExt(const QVariant& katNr, TDataSet& katDB) {
    const TOLKatExport kat = LoadKatExport(katNr, katDB);
    if (!kat.KatOK) return {};
    XMLAttributes attributes{{"resultListMode", XMLResultListMode(kat.KatDoResult)},
                             {"sex", GeschlechtFeldToKuerzel(kat.Geschlecht)}};
    if (!kat.AlterBis.isEmpty()) attributes.emplace_back("maxAge", kat.AlterBis);
    if (!kat.AlterVon.isEmpty()) attributes.emplace_back("minAge", kat.AlterVon);
    TXMLWriter xml;
    xml.Begin("Class", attributes);
    xml.Value("Id", kat.KatNr);
    xml.Value("Name", kat.KatLang);
    xml.Value("ShortName", kat.KatKurz);
    WriteFeeXMLV3(xml, "Fee", "Default", katDB.FieldByName("Startgeld").Value());
    WriteFeeXMLV3(xml, "Fee", "Startfee 2", katDB.FieldByName("Startgeld2").Value());
    xml.End();
    return xml.Text();
}
