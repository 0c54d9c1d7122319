#include "data/export/PersonExport.h"

#include "data/schema/FieldNames.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/formats/ReportValues.h"

void FillPersonExport(TPersonExport& person, TDataSet& personDB) {
    const auto text = [&](const char* field) { return personDB.FieldByName(field).AsString(); };
    const QVariant jgg = personDB.FieldByName(TeilnSt::Jgg).Value();
    person.DBIdNr = text(TeilnSt::DBIdNr);
    person.IOFIdNr = text(TeilnSt::IOFIdNr);
    person.NachName = text(TeilnSt::Name);
    person.Vorname = text(TeilnSt::Vorname);
    person.Jgg = Int2FeldToRptStrEx(jgg, false);
    person.Maennlich = personDB.FieldByName(TeilnSt::Maennlich).AsBoolean();
    person.XMLJgg = IsInRange(VarToInt(jgg), 1900, 2100) ? jgg.toInt() : -1;
}

static QString Sex(const TPersonExport& person) {
    return GeschlechtFeldToKuerzel(person.Maennlich);
}

void WritePersonXML(TXMLWriter& xml, const TPersonExport& person, const TOLAdressExport& adress,
                    const XMLAttributes& dateFormat) {
    xml.Begin("Person", {{"sex", Sex(person)}});
    xml.Begin("PersonName");
    xml.Value("Family", person.NachName);
    xml.Value("Given", person.Vorname);
    xml.End();
    xml.Value("PersonId", person.DBIdNr);
    xml.Begin("BirthDate");
    xml.Value("Date", person.Jgg, dateFormat);
    xml.End();
    if (adress.AdressOK) WriteAdressXML(xml, adress);
    xml.End();
}

QString LoadExportXMLV3Person(const TPersonExport& person, const QVariant& adressIdNr,
                              TDataSet* adressDB) {
    TXMLWriter xml;
    xml.Begin("Person", {{"sex", Sex(person)}});
    xml.ValueIfAny("Id", person.DBIdNr);
    xml.ValueIfAny("Id", person.IOFIdNr, {{"type", "IOF"}});
    xml.Begin("Name");
    xml.Value("Family", person.NachName);
    xml.Value("Given", person.Vorname);
    xml.End();
    if (person.XMLJgg > 0) xml.Value("BirthDate", DateToXMLStr(QDate(person.XMLJgg, 1, 1)));
    xml.Lines(AdressXMLV3Element(adressIdNr, adressDB, true, true));
    xml.End();
    return xml.Text();
}
