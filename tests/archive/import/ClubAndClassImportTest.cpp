#include "archive/import/ArchiveImport.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;

class ArchiveClubs : public ArchiveImportTest {
protected:
    QString Lines(const QByteArray& lines) const { return CSV("AM0010;\n" + lines); }
};

TEST_F(ArchiveClubs, ClubsWhoseNumberReachesTheLimitAreSkipped) {
    const QString file = Lines(";0;;Vakant\n;99999;;Bern\n;100000;;Biel;;;;;;;;Adresse\n;x;;\n");
    ImportClubs(file, iaAddUpdate, {}, {{"DomaxImpClubNo", 1}});
    EXPECT_EQ(archiv.Stored("ArClub", "ClubNr;AdressIdNr1"), "0 , 99999 ");
    EXPECT_THAT(Protokoll(),
                IsSupersetOf({"Vereine|2|0|1", "Nicht importierte Vereine (Clubnummer)|1||"}));
    ImportClubs(file);
    EXPECT_EQ(archiv.Stored("ArClub", "ClubNr;AdressIdNr1"), "0 , 99999 , 100000 1");
}

TEST_F(ArchiveClubs, RunnersKeepTheirClubWhenItGetsAnotherNumber) {
    const int club = archiv.AddClub("Altdorf", "OLG",
                                    {{"AdressIdNr1", archiv.Add("ArAdress", {{"Name", "Club"}})}});
    archiv.AddRunner("Zeller", {},
                     {{"ClubNr", club}, {"AdressIdNr", archiv.Add("ArAdress", {{"Name", "Kim"}})}});
    ImportClubs(Lines(";7;OLG;Altdorf\n;1;;Bern\n"), iaAddUpdate, "OrtAbk");
    EXPECT_EQ(archiv.Stored("ArTeiln", "ClubNr"), "7");

    ImportClubs(Lines(";;;\n"), iaNeu);
    EXPECT_EQ(archiv.Stored("ArClub", "Ort"), "Bern, Altdorf");

    ImportClubs(Lines(";2;;Cham\n"), iaNeu);
    EXPECT_EQ(archiv.Stored("ArClub", "Ort"), "Cham, Altdorf");
    EXPECT_EQ(archiv.Stored("ArAdress", "Name"), "Club, Kim");
    EXPECT_THAT(Protokoll(), IsSupersetOf({"Vereine: Geloescht|1||", "     1 Bern"}));
}

TEST_F(ArchiveClubs, ReadsTheExamplesOfTheStandard) {
    if (!QFile::exists(Example({}))) GTEST_SKIP() << "needs the examples in QV_OUTSIDE";
    ImportClubs(Example("2.0.3/ClubList_example.xml"));
    EXPECT_EQ(archiv.Value("ArClub", 3390, "Ort"), "Orienteringsklubben Pan, Århus");
    ImportClubs(Example("3.0/examples/OrganisationList.xml"));
    EXPECT_EQ(archiv.Value("ArClub", 2, "Ort"), "Bushmen OC");
    EXPECT_THAT(Reasons(), ElementsAre());
}

class ArchiveClasses : public ArchiveImportTest {};

TEST_F(ArchiveClasses, RecreatingReplacesUnusedClasses) {
    archiv.Add("ArKatTyp", {{"Name", "Alt"}});
    archiv.AddRunner("Zeller", {}, {{"KatNr", archiv.AddKat("H21")}});
    archiv.AddKat("Frei");
    const QByteArray type = "<ClassType><Name>Jugend</Name></ClassType>";
    ImportClasses(
        XML("<ClassList iofVersion='3.0'><Class sex='F' minAge='11' maxAge='12'><Id>2</Id>"
            "<Name>Damen 12</Name><ShortName>D12</ShortName>" +
            type +
            "<Fee><Amount>7.5</Amount></Fee><Fee><Amount>9</Amount></Fee></Class>"
            "<Class resultListMode='UnorderedNoTimes'><Id>3</Id><Name>Kinder</Name>" +
            type + "</Class></ClassList>"),
        iaNeu);
    EXPECT_EQ(archiv.Stored("ArKat", "KatNr;KatKurz;KatLang;AlterVon;AlterBis;KatTyp1"),
              "1 H21 H21   , 2 D12 Damen 12 11 12 2, 3 Kinder Kinder   2");
    const auto values = [&](int katNr) {
        QVariantList list;
        for (const char* field : {"Startgeld", "Startgeld2", "Maennlich", "KatDoResult"}) {
            list += archiv.Value("ArKat", katNr, field);
        }
        return list;
    };
    EXPECT_THAT(values(2), ElementsAre(7.5, 9.0, false, true));
    // Class 3: no fee, both sexes.
    EXPECT_THAT(values(3), ElementsAre(QVariant(), QVariant(), QVariant(), false));
    EXPECT_EQ(archiv.Stored("ArKatTyp", "IdNr;Name"), "1 Alt, 2 Jugend");
    EXPECT_THAT(Protokoll(), IsSupersetOf({"Kategorien|2|0|0", "Kategorientypen|1||",
                                           "Kategorien: Geloescht|1||"}));
}
