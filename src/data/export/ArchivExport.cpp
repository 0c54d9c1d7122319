#include "data/export/ArchivExport.h"

#include "data/export/CSVWriter.h"
#include "data/export/ClubExport.h"
#include "data/export/KatExport.h"
#include "data/rules/names/LookupTexts.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/DatasetTexts.h"
#include "framework/basics/ZNML.h"
#include "framework/formats/ReportValues.h"

TArchivTeilnExport LoadArTeilnExport(const QVariant& idNr, TDataSet& teilnDB, TDataSet& katDB) {
    TArchivTeilnExport t;
    if (idNr.isNull() || !teilnDB.Locate(ArTeiln::IdNr, idNr)) return t;
    const auto value = [&](const char* field) { return teilnDB.FieldByName(field).Value(); };
    t.TeilnOK = true;
    FillPersonExport(t, teilnDB);
    t.ClubNr = IntFeldToRptStrNull(value(ArTeiln::ClubNr));
    t.KatNr = IntFeldToRptStr(value(ArTeiln::KatNr));
    t.ChipNr = IntFeldToRptStr(value(ArTeiln::ChipNr));
    t.ChipNrDaze = IntFeldToRptStr(value(ArTeiln::ChipNrDaze));
    t.MietChip = BoolFeldTo0X(value(ArTeiln::MietChip));
    t.Rang = IntFeldToRptStrNull(value(ArTeiln::Rang));
    t.RangPunkte = FloatFeldToRptStr(value(ArTeiln::RangPunkte), 3);
    ReadExtraFelderOfRecord(t, teilnDB);
    t.KatKurz = GetKatKurz(value(ArTeiln::KatNr), katDB);
    t.KatLang = GetKatLang(value(ArTeiln::KatNr), katDB);
    return t;
}

// --- CSV ---

QString LoadExportCSVLabelArTeiln() {
    return CSVLabels(
               {"Chipnr SI", "Chipnr Daze", "Datenbank Id", "Nachname", "Vorname", "Jg", "G_Sex"}) +
           ClubCSVLabel(false) + CSVLabels({"Katnr", "Kurz", "Lang", "Rang", "Ranglistenpunkte"}) +
           CSVValueColumns({"Num1", "Num2", "Num3", "Text1", "Text2", "Text3"}) + AdressCSVLabel() +
           CSVLabels({"Gemietet", "IOF Id"});
}

QString LoadExportCSVArTeiln(const QVariant& idNr, TDataSet& teilnDB, TDataSet& adressDB,
                             TDataSet& clubDB, TDataSet& katDB) {
    const TArchivTeilnExport t = LoadArTeilnExport(idNr, teilnDB, katDB);
    if (!t.TeilnOK) return "???";
    return CSVValueColumns({t.ChipNr, t.ChipNrDaze}) +
           CSVTextColumns({t.DBIdNr, t.NachName, t.Vorname}) +
           CSVValueColumns({t.Jgg, GeschlechtFeldToKuerzel(t.Maennlich)}) +
           ClubCSVLine(teilnDB.FieldByName(ArTeiln::ClubNr).Value(), clubDB, nullptr, false) +
           CSVValueColumns({t.KatNr}) + CSVTextColumns({t.KatKurz, t.KatLang}) +
           CSVValueColumns({t.Rang, t.RangPunkte, t.NUm1, t.Num2, t.Num3}) +
           CSVTextColumns({t.Text1, t.Text2, t.Text3}) +
           AdressCSVLine(teilnDB.FieldByName(ArTeiln::AdressIdNr).Value(), &adressDB) +
           CSVValueColumns({t.MietChip}) + CSVTextColumns({t.IOFIdNr});
}

QString LoadExportCSVLabelArKat() {
    return CSVLabels({"Katnr", "Kurz", "Lang", "Startgeld", "Class_Classified", "G_Sex",
                      "Alter von", "Alter bis", "Start_fee2", "Cat_type"});
}

// --- Labels ---

void DefineArTeilnLabelFields(ILabelFieldDefs& labelLayout) {
    labelLayout.InsertFeldDefs({Feld::Name, Feld::Nachname, Feld::Vorname, Feld::KatKurz,
                                Feld::KatLang, Feld::Jgg, Feld::Geschlecht, Feld::DBIdNr,
                                Feld::IOFIdNr, Feld::ChipNr.As("Chipnr SI"), Feld::ChipNrDaze,
                                Feld::Rang, Feld::RangPunkte});
    DefineExtraLabelFields(labelLayout);
}

bool LoadLabelArTeiln(ILabelFields& label, const QVariant& idNr, TDataSet& teilnDB, TDataSet& katDB,
                      int nameLayout) {
    const TArchivTeilnExport t = LoadArTeilnExport(idNr, teilnDB, katDB);
    if (!t.TeilnOK) return false;
    label.WriteFeld(GetNameStr(teilnDB, nameLayout), Feld::Name);
    label.WriteFeld(t.NachName, Feld::Nachname);
    label.WriteFeld(t.Vorname, Feld::Vorname);
    label.WriteFeld(t.KatKurz, Feld::KatKurz);
    label.WriteFeld(t.KatLang, Feld::KatLang);
    label.WriteFeld(t.Jgg, Feld::Jgg);
    label.WriteFeld(GeschlechtFeldToRptStr(t.Maennlich), Feld::Geschlecht);
    label.WriteFeld(t.DBIdNr, Feld::DBIdNr);
    label.WriteFeld(t.IOFIdNr, Feld::IOFIdNr);
    label.WriteFeld(t.Rang, Feld::Rang);
    label.WriteFeld(t.RangPunkte, Feld::RangPunkte);
    WriteExtraLabelFields(label, t);
    label.WriteFeld(t.ChipNr, Feld::ChipNr);
    label.WriteFeld(t.ChipNrDaze, Feld::ChipNrDaze);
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
    xml.EmptyElement("PunchingUnitType", {{"value", chipSystem}});
    xml.End();
}

QString LoadExportXMLArTeiln(const QVariant& idNr, TDataSet& teilnDB, TDataSet& adressDB,
                             TDataSet& clubDB, TDataSet& katDB) {
    const TArchivTeilnExport t = LoadArTeilnExport(idNr, teilnDB, katDB);
    if (!t.TeilnOK) return {};
    TXMLWriter xml;
    xml.Begin("Competitor");
    WritePersonXML(xml, t,
                   FillAdressExport(teilnDB.FieldByName(ArTeiln::AdressIdNr).Value(), &adressDB),
                   {{"dateFormat", "YYYY"}});
    xml.Lines(ClubXMLElement(teilnDB.FieldByName(ArTeiln::ClubNr).Value(), clubDB, nullptr));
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
    WriteFeeXMLV3(xml, "Fee", "Default", katDB.FieldByName(ArKat::Startgeld).Value());
    WriteFeeXMLV3(xml, "Fee", "Startfee 2", katDB.FieldByName(ArKat::Startgeld2).Value());
    xml.End();
    return xml.Text();
}
