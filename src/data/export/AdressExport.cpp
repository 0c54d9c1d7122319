#include "data/export/AdressExport.h"

#include "data/export/CSVWriter.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/DatasetTexts.h"
#include "framework/basics/ZNML.h"

TOLAdressExport FillAdressExport(const QVariant& idNr, TDataSet* adressDB) {
    if (!adressDB || VarToInt(idNr) <= 0 || !adressDB->Locate(Adress::IdNr, idNr)) return {};
    const auto text = [&](const char* field) { return adressDB->FieldByName(field).AsString(); };
    return {.AdressOK = true,
            .NachName = text(Adress::Name),
            .Vorname = text(Adress::Vorname),
            .Strasse = text(Adress::Strasse),
            .Zus = text(Adress::Zus),
            .PLZ = text(Adress::PLZ),
            .Ort = text(Adress::Ort),
            .Tel = text(Adress::Tel),
            .Mobil = text(Adress::Mobil),
            .Fax = text(Adress::Fax),
            .EMail = text(Adress::EMail)};
}

// --- CSV ---

// The columns of an address begin with "Adr.", since the file also has the runner's name and the
// club's place.
QString AdressCSVLabel(const QString& suffix) {
    const auto ofAdress = [&](const char* text) {
        const QString label = MLText(text);
        return CSVValueColumns({(label.startsWith("Adr.") ? label : "Adr. " + label) + suffix});
    };
    return ofAdress("Adr. Nachname") + ofAdress("Adr. Vorname") +
           CSVLabels({"Strasse", "Zeile2", "PLZ"}, suffix) + ofAdress("Adr. Ort") +
           CSVLabels({"Tel", "Tel_Mobile", "Fax", "EMail"}, suffix);
}

QString AdressCSVLine(const QVariant& idNr, TDataSet* adressDB) {
    const TOLAdressExport a = FillAdressExport(idNr, adressDB);
    if (!a.AdressOK) return CSVEmptyColumns(10);
    return CSVTextColumns(
        {a.NachName, a.Vorname, a.Strasse, a.Zus, a.PLZ, a.Ort, a.Tel, a.Mobil, a.Fax, a.EMail});
}

// --- Labels ---

static const struct {
    TFeld Feld;
    QString TOLAdressExport::*Text;
} LabelFelder[]{
    {Feld::Strasse, &TOLAdressExport::Strasse},
    {Feld::PLZ, &TOLAdressExport::PLZ},
    {Feld::AdrOrt, &TOLAdressExport::Ort},
    {Feld::AdrNachname, &TOLAdressExport::NachName},
    {Feld::AdrVorname, &TOLAdressExport::Vorname},
    {Feld::Zus, &TOLAdressExport::Zus},
    {Feld::Tel, &TOLAdressExport::Tel},
    {Feld::Mobil, &TOLAdressExport::Mobil},
    {Feld::Fax, &TOLAdressExport::Fax},
    {Feld::EMail, &TOLAdressExport::EMail},
};

void AdressLabelFields(ILabelFieldDefs& labelLayout) {
    labelLayout.InsertFeldDefs({Feld::AdrName});
    for (const auto& feld : LabelFelder) labelLayout.InsertFeldDefs({feld.Feld});
}

bool AdressLabelLoad(ILabelFields& label, const QVariant& idNr, TDataSet* adressDB, int occurrence,
                     int nameLayout) {
    const TOLAdressExport adress = FillAdressExport(idNr, adressDB);
    if (!adress.AdressOK) return false;
    label.WriteFeld(GetNameStr(*adressDB, nameLayout), Feld::AdrName, occurrence);
    for (const auto& feld : LabelFelder) label.WriteFeld(adress.*feld.Text, feld.Feld, occurrence);
    return true;
}

// --- IOF XML 2.0.3 ---

void WriteAdressXML(TXMLWriter& xml, const TOLAdressExport& adress) {
    xml.Begin("Address",
              {{"street", adress.Strasse}, {"city", adress.Ort}, {"zipCode", adress.PLZ}});
    xml.End();
    xml.Begin("Tele", {{"phoneNumber", adress.Tel},
                       {"faxNumber", adress.Fax},
                       {"mobilePhoneNumber", adress.Mobil},
                       {"mailAddress", adress.EMail}});
    xml.End();
}

QString AdressXMLElement(const QVariant& idNr, TDataSet* adressDB) {
    const TOLAdressExport adress = FillAdressExport(idNr, adressDB);
    if (!adress.AdressOK) return {};
    TXMLWriter xml;
    xml.Begin("Contact");
    xml.Begin("Person");
    xml.Begin("PersonName");
    xml.Value("Family", adress.NachName);
    xml.Value("Given", adress.Vorname);
    xml.End();
    xml.Value("PersonId", "0");
    WriteAdressXML(xml, adress);
    xml.End();
    xml.EmptyElement("ContactType", {{"value", "entry"}});
    xml.End();
    return xml.Text();
}

// --- IOF XML 3.0 ---

void WriteAdressXMLV3(TXMLWriter& xml, const TOLAdressExport& adress) {
    const QString careOf = (adress.NachName + ' ' + adress.Vorname).trimmed();
    if ((careOf + adress.Strasse + adress.PLZ + adress.Ort).isEmpty()) return;
    xml.Begin("Address");
    xml.ValueIfAny("CareOf", careOf);
    xml.ValueIfAny("Street", adress.Strasse);
    xml.ValueIfAny("ZipCode", adress.PLZ);
    xml.ValueIfAny("City", adress.Ort);
    xml.End();
}

void WriteContactXMLV3(TXMLWriter& xml, const TOLAdressExport& adress) {
    xml.ValueIfAny("Contact", adress.Tel, {{"type", "PhoneNumber"}});
    xml.ValueIfAny("Contact", adress.Mobil, {{"type", "MobilePhoneNumber"}});
    xml.ValueIfAny("Contact", adress.Fax, {{"type", "FaxNumber"}});
    xml.ValueIfAny("Contact", adress.EMail, {{"type", "EmailAddress"}});
}

QString AdressXMLV3Element(const QVariant& idNr, TDataSet* adressDB, bool doAdress,
                           bool doContact) {
    const TOLAdressExport adress = FillAdressExport(idNr, adressDB);
    TXMLWriter xml;
    if (doAdress) WriteAdressXMLV3(xml, adress);
    if (doContact) WriteContactXMLV3(xml, adress);
    return xml.Text();
}
