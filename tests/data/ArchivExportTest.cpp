#include "data/export/ArchivExport.h"

#include "data/export/ClubExport.h"
#include "data/export/KatExport.h"
#include "data/schema/ArchivTables.h"
#include "support/data/Exports.h"
#include "support/framework/Tables.h"

namespace {

// An archive with a runner whose fields are all filled.
class ArchivExport : public TableTest {
protected:
    using TValues = std::vector<std::pair<QString, QVariant>>;

    ArchivExport() {
        CreateNeuesArchiv(Path());
        for (TKarteiTable* table : {&Teiln, &Adress, &Club, &Kat, &KatTyp}) table->Open();
        Append(Adress,
               {{"IdNr", 5}, {"Name", "Müller"}, {"Ort", "Bürglen"}, {"EMail", "a&b@example.org"}});
        Append(Adress, {{"IdNr", 6}, {"Tel", "041 1"}});
        Append(Club, {{"ClubNr", 3}, {"Ort", "Altdorf"}, {"Abk", "OLG"}, {"AdressIdNr2", 5}});
        Append(KatTyp, {{"IdNr", 2}, {"Name", "Elite"}});
        Append(Kat, {{"KatNr", 9},
                     {"KatKurz", "D35"},
                     {"KatLang", "Damen 35"},
                     {"KatDoResult", true},
                     {"Maennlich", false},
                     {"AlterVon", 35},
                     {"Startgeld", 12.5},
                     {"KatTyp1", 2}});
        Append(Teiln, {{"IdNr", 1},
                       {"DBIdNr", "A1"},
                       {"IOFIdNr", "77"},
                       {"ClubNr", 3},
                       {"KatNr", 9},
                       {"ChipNr", 4711},
                       {"ChipNrDaze", 12},
                       {"Name", "Meier"},
                       {"Vorname", "Anna \"Änni\""},
                       {"Jgg", 1985},
                       {"Maennlich", false},
                       {"AdressIdNr", 5},
                       {"Rang", 4},
                       {"RangPunkte", 98.5},
                       {"Num1", 0},
                       {"Text2", "a;b"},
                       {"MietChip", true}});
        Append(Teiln, {{"IdNr", 2}, {"Name", "Moser"}, {"Jgg", 0}, {"Maennlich", true}});
    }
    static void Append(TKarteiTable& table, const TValues& values) {
        table.Append();
        for (const auto& [field, value] : values) table.FieldByName(field).SetValue(value);
        table.Post();
    }

    const ExportSettings Settings;
    TKarteiTable Teiln{Path(), "ArTeiln"}, Adress{Path(), "ArAdress"}, Club{Path(), "ArClub"};
    TKarteiTable Kat{Path(), "ArKat"}, KatTyp{Path(), "ArKatTyp"};
};

} // namespace

TEST_F(ArchivExport, RunnersAsCSV) {
    const QString line = LoadExportCSVArTeiln(1, Teiln, Adress, Club, Kat);
    EXPECT_EQ(line, "4711;12;\"A1\";\"Meier\";\"Anna \"\"Änni\"\"\";1985;F;"
                    "3;\"OLG\";\"Altdorf\";\"\";\"\";\"\";9;\"D35\";\"Damen 35\";"
                    "4;98,500;0;;;\"\";\"a;b\";\"\";"
                    "\"Müller\";\"\";\"\";\"\";\"\";\"Bürglen\";\"\";\"\";\"\";"
                    "\"a&b@example.org\";X;\"77\";");
    const qsizetype columns = ReadColumns(LoadExportCSVLabelArTeiln()).size();
    EXPECT_EQ(ReadColumns(line).size(), columns);
    EXPECT_EQ(ReadColumns(LoadExportCSVArTeiln(2, Teiln, Adress, Club, Kat)).size(), columns);
    EXPECT_EQ(LoadExportCSVArTeiln(3, Teiln, Adress, Club, Kat), "???");
}

TEST_F(ArchivExport, RunnersAsXML) {
    EXPECT_EQ(ReadXML(LoadExportXMLArTeiln(1, Teiln, Adress, Club, Kat)),
              QStringList({"Competitor",
                           "Person sex=F",
                           "PersonName",
                           "Family Meier",
                           "Given Anna \"Änni\"",
                           "PersonId A1",
                           "BirthDate",
                           "Date dateFormat=YYYY 1985",
                           "Address street= city=Bürglen zipCode=",
                           "Tele phoneNumber= faxNumber= mobilePhoneNumber= "
                           "mailAddress=a&b@example.org",
                           "Club",
                           "ClubId 3",
                           "ShortName OLG Altdorf",
                           "CountryId value=other",
                           "PreSelectedClass sequence=1",
                           "ClassId 9",
                           "PreSelectedClass sequence=2",
                           "ClassShortName D35",
                           "PreSelectedClass sequence=3",
                           "ClassShortName Damen 35",
                           "CCard",
                           "CCardId 4711",
                           "PunchingUnitType value=SI",
                           "CCard",
                           "CCardId 12",
                           "PunchingUnitType value=Daze",
                           "Rank",
                           "Name Unknown",
                           "RankPosition 4",
                           "RankValue 98,500"}));
    EXPECT_EQ(LoadExportXMLArTeiln(3, Teiln, Adress, Club, Kat), "");
}

TEST_F(ArchivExport, RunnersAsXML3) {
    EXPECT_EQ(ReadXML(LoadExportXMLV3ArTeiln(1, Teiln, Adress, Club, Kat)),
              QStringList({"Competitor",
                           "Person sex=F",
                           "Id A1",
                           "Id type=IOF 77",
                           "Name",
                           "Family Meier",
                           "Given Anna \"Änni\"",
                           "BirthDate 1985-01-01",
                           "Address",
                           "CareOf Müller",
                           "City Bürglen",
                           "Contact type=EmailAddress a&b@example.org",
                           "Organisation",
                           "Id 3",
                           "Name OLG Altdorf",
                           "ShortName OLG Altdorf",
                           "Address",
                           "CareOf Müller",
                           "City Bürglen",
                           "Contact type=EmailAddress a&b@example.org",
                           "ControlCard 4711",
                           "Class resultListMode=Default sex=F minAge=35",
                           "Id 9",
                           "Name Damen 35",
                           "ShortName D35",
                           "Fee",
                           "Name Default",
                           "Amount 12.50",
                           "Score type=RankingPosition 4",
                           "Score type=RankingPoints 98.50"}));
    EXPECT_EQ(ReadXML(LoadExportXMLV3ArTeiln(2, Teiln, Adress, Club, Kat)),
              QStringList({"Competitor", "Person sex=M", "Name", "Family Moser", "Given"}));
}

// --- Clubs, addresses and classes ---

TEST_F(ArchivExport, ClubsAsCSV) {
    const qsizetype columns = 6 + 4 + 3 * 10;
    EXPECT_EQ(ReadColumns(ClubCSVLabel(true)).size(), columns);
    const QStringList club = ReadColumns(ClubCSVLine(3, Club, &Adress, true));
    EXPECT_EQ(club.size(), columns);
    EXPECT_EQ(club[10 + 10], "Müller"); // of the second address
    EXPECT_EQ(ClubCSVLine(-2, Club, &Adress, true), ";;;;;;");
    EXPECT_EQ(ClubCSVLine(QVariant(), Club, nullptr, false), ";;;;;;");
}

TEST_F(ArchivExport, ClubsAsXMLHaveAddressesIfTheTableIsGiven) {
    for (const auto& [adressDB, addresses] :
         {std::pair<TDataSet*, int>(&Adress, 1), {nullptr, 0}}) {
        EXPECT_EQ(ReadXML(ClubXMLElement(3, Club, adressDB)).filter("Address ").size(), addresses);
        EXPECT_EQ(ReadXML(ClubXMLV3Element(3, Club, adressDB)).filter("Address").size(),
                  addresses * 2); // EmailAddress contains "Address", too
    }
    EXPECT_EQ(ClubXMLElement(99, Club, &Adress) + ClubXMLV3Element(99, Club, nullptr), "");
}

TEST_F(ArchivExport, AddressesWithContactsOnly) {
    EXPECT_EQ(AdressXMLV3Element(6, &Adress, true, true),
              "<Contact type=\"PhoneNumber\">041 1</Contact>\r\n");
    EXPECT_EQ(AdressXMLV3Element(QVariant(), &Adress, true, true), "");
    EXPECT_EQ(AdressXMLElement(6, nullptr), "");
}

TEST_F(ArchivExport, ClassesAreExportedWithTheirTypeFeeAndAges) {
    const TOLKatExport kat = LoadKatExport(9, Kat, &KatTyp);
    EXPECT_EQ(kat.KatTyp, "Elite");
    EXPECT_EQ(kat.Startgeld, "12,50");
    EXPECT_EQ(kat.AlterVon + "-" + kat.AlterBis, "35-");
    EXPECT_EQ(KatXMLElement(9, Kat, "EntryList"),
              "<ClassId>9</ClassId>\r\n<ClassShortName>Damen 35</ClassShortName>\r\n");
    EXPECT_EQ(KatXMLElement(9, Kat, "ResultList"), "<ClassShortName>Damen 35</ClassShortName>\r\n");
    EXPECT_FALSE(LoadKatExport(8, Kat).KatOK);
}
