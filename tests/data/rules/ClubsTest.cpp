#include "data/rules/ReserveTeiln.h"
#include "data/rules/names/ArchivClub.h"
#include "data/rules/names/ClubSearch.h"
#include "data/rules/names/LookupTexts.h"
#include "support/data/Competition.h"
#include "support/framework/Windows.h"

#include <gmock/gmock.h>

namespace {

int AddClub(const Competition& wk, const QString& ort, const QString& abk) {
    return wk.Add("Club", {{"Ort", ort}, {"Abk", abk}});
}

TEST(Clubs, AreFoundByNameAndAbbreviation) {
    const Competition wk = Competition::With();
    const int altdorf = AddClub(wk, "Altdorf", "OLG");
    const int nord = AddClub(wk, "Altdorf Nord", "Neudorf");
    const int whole = AddClub(wk, "SC Bergtal", "");
    const int none = 0;
    struct TCase {
        QString Ort, Abk;
        int Club;
    };
    TKarteiTable clubDB = wk.Table("Club");
    clubDB.Open();
    for (const TCase& c : {
             TCase{"Altdorf", "OLG", altdorf},
             {"altdorf", "olg", altdorf},
             {"OLG Altdorf", "", altdorf},
             {"OLG  Altdorf", "", altdorf},
             {"Neudorf Altdorf Nord", "", nord},
             {"Bergtal", "SC", whole},
             {"SC Bergtal", "", whole},
             {"Altdorf", "", altdorf},
             {"Altdorf", "SC", none},
             {"OLG Altdorf", "OLG", none},
             {"Altd", "OLG", none},
             {"", "", none},
         }) {
        const int found =
            LocateClubByOrtAbk(c.Ort, c.Abk, clubDB) ? clubDB.FieldByName("ClubNr").AsInteger() : 0;
        EXPECT_EQ(found, c.Club) << c.Ort.toStdString() << ", " << c.Abk.toStdString();
    }
}

TEST(Clubs, NamesAreUniqueExceptForTheOneBeingEdited) {
    const Competition wk = Competition::With();
    AddClub(wk, "Altdorf", "OLG");
    AddClub(wk, "Bergtal", "SC");
    TKarteiTable clubDB = wk.Table("Club");
    clubDB.Open();
    TField& ort = clubDB.FieldByName("Ort");
    clubDB.Edit();
    EXPECT_TRUE(IsClubFieldUnique(ort, "OLG Altdorf", ""));
    EXPECT_FALSE(IsClubFieldUnique(ort, "Bergtal", "SC"));
    EXPECT_FALSE(IsClubFieldUnique(ort, "", ""));
    EXPECT_FALSE(IsClubUnique(clubDB, "Altdorf", "OLG", true));
    clubDB.Cancel();
    clubDB.Append();
    EXPECT_FALSE(IsClubFieldUnique(ort, "Altdorf", "OLG"));
    EXPECT_TRUE(IsClubFieldUnique(ort, "Neudorf", "OLG"));
}

TEST(Clubs, NewNumbersStayBelowTheSpecialOnes) {
    const Competition wk = Competition::With();
    TKarteiTable clubDB = wk.Table("Club");
    clubDB.Open();
    const auto add = [&](int clubNr) {
        wk.Add("Club", {{"ClubNr", clubNr}, {"Ort", QString::number(clubNr)}});
        return GetNextClubNr(clubDB);
    };
    EXPECT_EQ(GetNextClubNr(clubDB), 1);
    EXPECT_EQ(add(BckClubNr + 1), 1);
    EXPECT_EQ(add(BckClubNr), 1);
    EXPECT_EQ(add(57), 58);
    EXPECT_EQ(add(BckClubNr - 1), 58); // often used for runners without a club
}

TEST(Clubs, AreCopiedFromTheArchiveWithTheirAddresses) {
    const Competition wk = Competition::With();
    CreateClubTable(wk.Verz(), "ArClub", true);
    CreateAdressTable(wk.Verz(), "ArAdress");
    wk.Add("ArAdress", {{"IdNr", 7}, {"Name", "Meier"}});
    wk.Add("ArClub", {{"ClubNr", 30}, {"Ort", "Altdorf"}, {"AdressIdNr1", 7}, {"AdressIdNr2", 8}});
    wk.Add("Adress", {{"Name", "Huber"}});
    TKarteiTable clubDB = wk.Table("Club"), adressDB = wk.Table("Adress");
    TKarteiTable archivClubDB = wk.Table("ArClub"), archivAdressDB = wk.Table("ArAdress");
    for (TKarteiTable* table : {&clubDB, &adressDB, &archivClubDB, &archivAdressDB}) table->Open();
    const auto insert = [&]() -> std::string {
        try {
            InsertClubFromArchiv(false, clubDB, adressDB, archivClubDB, archivAdressDB);
            return "";
        } catch (const EError& error) {
            return error.what();
        }
    };

    EXPECT_EQ(insert(), "");
    EXPECT_EQ(wk.Value("Club", 1, "Ort"), "Altdorf");
    EXPECT_EQ(wk.Value("Club", 1, "SG1"), 0.0);
    EXPECT_EQ(wk.Value("Club", 1, "AdressIdNr1"), 2);
    EXPECT_EQ(wk.Value("Club", 1, "AdressIdNr2"), QVariant()); // missing in the archive
    EXPECT_EQ(wk.Value("Adress", 2, "Name"), "Meier");

    EXPECT_EQ(insert(), "Verein kann nicht eingefuegt werden:\nAltdorf"); // the club exists already
    wk.Set("ArClub", 30, {{"Ort", "Bern"}});
    archivClubDB.Refresh();
    archivAdressDB.Close();
    EXPECT_NE(insert(), ""); // the address can't be read
    EXPECT_EQ(wk.Count("Club"), 1);
    EXPECT_EQ(wk.Count("Adress"), 2);
    EXPECT_EQ(clubDB.State(), dsBrowse);
    archivAdressDB.Open();
    EXPECT_EQ(insert(), "");
    EXPECT_EQ(clubDB.FieldByName("Ort").AsString(), "Bern");
}

TEST(SpecialRecords, AreCreatedOnceWithAnUnusedName) {
    const Competition wk = Competition::With("RES 2 legs");
    AddClub(wk, "additional chip", "");
    TKarteiTable katDB = wk.Table("Kat"), clubDB = wk.Table("Club");
    katDB.Open();
    clubDB.Open();
    for (int i = 0; i < 2; ++i) {
        CheckReserveKat(katDB);
        CheckBckClub(clubDB);
    }
    EXPECT_EQ(wk.Count("Kat"), 2);
    EXPECT_EQ(wk.Value("Kat", ReserveKatNr, "KatKurz"), "Res01");
    EXPECT_EQ(wk.Value("Kat", ReserveKatNr, "AnzL"), 1);
    EXPECT_EQ(wk.Count("Club"), 2);
    EXPECT_EQ(wk.Value("Club", BckClubNr, "Ort"), "Additional Chip01");
}

TEST(LookupTexts, ShowWhatIsMissing) {
    const Competition wk = Competition::With("H21 3 legs");
    AddClub(wk, "Altdorf", "OLG");
    wk.Add("Adress", {{"Ort", "Altdorf"}});
    TKarteiTable clubDB = wk.Table("Club"), katDB = wk.Table("Kat"), adressDB = wk.Table("Adress");
    clubDB.Open();
    katDB.Open();
    adressDB.Open();
    EXPECT_EQ(GetClubText(1, clubDB, true), "OLG Altdorf");
    EXPECT_EQ(GetClubText(1, clubDB, false), "Altdorf, OLG");
    EXPECT_EQ(GetClubText(2, clubDB, true), "???");
    EXPECT_EQ(GetClubText(-1, clubDB, true), "");
    EXPECT_EQ(GetClubText({}, clubDB, true), "");
    EXPECT_EQ(FormatClubOrtAbk("Altdorf", ""), "Altdorf");
    EXPECT_EQ(GetKatKurz(1, katDB), "H21");
    EXPECT_EQ(GetKatLang(2, katDB), "???");
    EXPECT_EQ(GetAdressText(1, adressDB, false), ", , , , Altdorf");
    EXPECT_EQ(GetAdressText(2, adressDB, false), "");
    katDB.Close();
    EXPECT_EQ(GetKatKurz(1, katDB), "???");
    TKarteiTable katTypDB = wk.Table("KatTyp");
    katTypDB.Open();
    EXPECT_EQ(GetKatTypName(wk.Value("Kat", 1, "KatTyp1"), katTypDB), ""); // no type yet
    EXPECT_EQ(GetKatTypName(3, katTypDB), "???");
}

} // namespace
