#include "data/export/ClubExport.h"

#include "data/export/AdressExport.h"
#include "data/export/CSVWriter.h"
#include "data/rules/names/LookupTexts.h"
#include "data/schema/FieldNames.h"
#include "framework/formats/ReportValues.h"

TOLClubExport LoadClubExport(const QVariant& clubNr, TDataSet& clubDB) {
    if (clubNr.isNull() || !clubDB.Locate(Club::ClubNr, clubNr)) return {};
    const auto text = [&](const char* field) { return clubDB.FieldByName(field).AsString(); };
    const auto number = [&](const char* field) {
        return IntFeldToRptStrNull(clubDB.FieldByName(field).Value());
    };
    return {.ClubOK = true,
            .ClubNr = number(Club::ClubNr),
            .Abk = text(Club::Abk),
            .Ort = text(Club::Ort),
            .Nat = text(Club::Nat),
            .ClubOrt = text(Club::ClubOrt),
            .Region = text(Club::Region),
            .Num1 = number(Club::Num1),
            .Num2 = number(Club::Num2),
            .Text1 = text(Club::Text1),
            .Text2 = text(Club::Text2)};
}

static QVariantList AdressIdNrsOfCurrentClub(TDataSet& clubDB) {
    QVariantList idNrs;
    for (const int typ : {1, 2, 3}) {
        idNrs << clubDB.FieldByName(Club::AdressIdNr(typ)).Value();
    }
    return idNrs;
}

// --- CSV ---

// Mail merges and other programs find columns by their heads. So the club's name is still called
// "Ort".
QString ClubCSVLabel(bool mitAdresse) {
    const QString club = CSVLabels({"Club-Nr.", "Abk", "Ort", "Nat", "Club_Location", "Region"});
    if (!mitAdresse) return club;
    return club + CSVLabels({"Club_Num1", "Club_Num2", "Club_Text1", "Club_Text2"}) +
           AdressCSVLabel("1") + AdressCSVLabel("2") + AdressCSVLabel("3");
}

QString ClubCSVLine(const QVariant& clubNr, TDataSet& clubDB, TDataSet* adressDB, bool mitAdresse) {
    const TOLClubExport c = LoadClubExport(clubNr, clubDB);
    if (!c.ClubOK) return CSVEmptyColumns(6);
    QString line =
        CSVValueColumns({c.ClubNr}) + CSVTextColumns({c.Abk, c.Ort, c.Nat, c.ClubOrt, c.Region});
    if (!mitAdresse) return line;
    line += CSVValueColumns({c.Num1, c.Num2}) + CSVTextColumns({c.Text1, c.Text2});
    for (const QVariant& idNr : AdressIdNrsOfCurrentClub(clubDB))
        line += AdressCSVLine(idNr, adressDB);
    return line;
}

// --- Labels ---

void ClubLabelFields(ILabelFieldDefs& labelLayout) {
    labelLayout.InsertFeldDefs({Feld::ClubNr, Feld::Verein, Feld::Ort.As("Vereinsname"), Feld::Abk,
                                Feld::Nat, Feld::ClubOrt, Feld::Region});
}

bool ClubLabelLoad(ILabelFields& label, const QVariant& clubNr, TDataSet& clubDB) {
    const TOLClubExport club = LoadClubExport(clubNr, clubDB);
    if (!club.ClubOK) return false;
    label.WriteFeld(club.ClubNr, Feld::ClubNr);
    label.WriteFeld(FormatClubAbkOrt(club.Ort, club.Abk), Feld::Verein);
    label.WriteFeld(club.Ort, Feld::Ort);
    label.WriteFeld(club.Abk, Feld::Abk);
    label.WriteFeld(club.Nat, Feld::Nat);
    label.WriteFeld(club.ClubOrt, Feld::ClubOrt);
    label.WriteFeld(club.Region, Feld::Region);
    return true;
}

// --- IOF XML ---

QString ClubXMLElement(const QVariant& clubNr, TDataSet& clubDB, TDataSet* adressDB) {
    const TOLClubExport club = LoadClubExport(clubNr, clubDB);
    if (!club.ClubOK) return {};
    TXMLWriter xml;
    xml.Begin("Club");
    xml.Value("ClubId", club.ClubNr);
    xml.Value("ShortName", FormatClubAbkOrt(club.Ort, club.Abk));
    xml.Lines(XMLCountryId(club.Nat));
    for (const QVariant& idNr : AdressIdNrsOfCurrentClub(clubDB))
        xml.Lines(AdressXMLElement(idNr, adressDB));
    xml.End();
    return xml.Text();
}

QString ClubXMLV3Element(const QVariant& clubNr, TDataSet& clubDB, TDataSet* adressDB) {
    const TOLClubExport club = LoadClubExport(clubNr, clubDB);
    if (!club.ClubOK) return {};
    const QString name = FormatClubAbkOrt(club.Ort, club.Abk);
    TXMLWriter xml;
    xml.Begin("Organisation");
    xml.Value("Id", club.ClubNr);
    xml.Value("Name", name);
    xml.Value("ShortName", name);
    xml.ValueIfAny("Country", club.Nat, {{"code", club.Nat}});
    // The format requires all addresses before the first contact.
    std::vector<TOLAdressExport> adressen;
    for (const QVariant& idNr : AdressIdNrsOfCurrentClub(clubDB)) {
        adressen.push_back(FillAdressExport(idNr, adressDB));
    }
    for (const TOLAdressExport& adress : adressen) WriteAdressXMLV3(xml, adress);
    for (const TOLAdressExport& adress : adressen) WriteContactXMLV3(xml, adress);
    xml.End();
    return xml.Text();
}
