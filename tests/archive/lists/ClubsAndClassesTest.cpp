/*
 * Opens the lists of clubs, club addresses, classes and runner counts, and compares their rows,
 * labels and CSV files with the small archive of the fixture. Lines takes the numbers of the
 * columns to compare and joins their texts with "|"; Label returns the fields of one record as
 * number and text. A CSV file has one header line, so its size is the number of records plus one.
 * The last tests check that the lists depend on the archive and not on an open competition.
 */
#include "ArchiveLists.h"
#include "archive/lists/OLRptArchivTeilnehmerzahlen.h"
#include "base/Abort.h"

using testing::StartsWith;

// --- Clubs and their addresses ---

TEST_F(ArchiveLists, ClubsShowTheSelectedAddresses) {
    // Belongs to the competition and must not appear in the archive's list.
    WK.Add("Club", {{"Ort", "Wettkampfdorf"}});
    auto* form = Open<TOLRptArchivClubsForm>();
    Click(form->fld_ShowAdresse2);
    // The option takes effect when the list is built again. Clubs then have a row for the first
    // and the second address, even if these are empty, but none for the third.
    Press(form, "F5");
    EXPECT_THAT(Lines({6, 57, 58, 40, 59, 145}),
                ElementsAre("1|Altdorf|OLG|0||", "+||||Club_Address1|Anna Meier",
                            "+||||Club_Address2|", "2|Bern||||", "+||||Club_Address1|",
                            "+||||Club_Address2|", "3|Cham||||", "+||||Club_Address1|",
                            "+||||Club_Address2|"));
    EXPECT_THAT(Label(Altdorf), IsSupersetOf({"12=Kader", "2=OLG Altdorf", "40=0", "144.1=Meier",
                                              "59.2=Club_Address2"}));

    const QStringList csv = ExportCSV();
    ASSERT_EQ(csv.size(), 4);
    EXPECT_THAT(csv[0].toStdString(), StartsWith("AM0010;Club-Nr.;"));
    // The file also contains the third address, which the list on screen doesn't show.
    EXPECT_EQ(ReadColumns(csv[1])[ReadColumns(csv[0]).indexOf("Adr. Nachname3")], "Huber");
}

TEST_F(ArchiveLists, AddressesShowTheirClub) {
    Open<TOLRptArchivClubAdressenForm>();
    // Postal codes are padded on the left to ten characters, so that comparing them as text puts
    // 8050 before 12345.
    EXPECT_THAT(Column("PLZ"), ElementsAre("      8050", "     12345"));
    // Only existing addresses get a row. Altdorf's are the first and the third, and the number in
    // the name is kept.
    EXPECT_THAT(Lines({6, 2, 46, 59, 145, 19}),
                ElementsAre("1|OLG Altdorf|SUI|Club_Address1|Anna Meier|8050",
                            "1|OLG Altdorf|SUI|Club_Address3|Huber|12345"));
    EXPECT_THAT(Label(Jan), IsSupersetOf({"12=Kader", "59=Club_Address3", "144=Huber", "6=1"}));

    const QStringList csv = ExportCSV();
    ASSERT_EQ(csv.size(), 3);
    EXPECT_THAT(csv[0].toStdString(), StartsWith("AM0005;Adr. Bezeichnung;"));
    EXPECT_THAT(csv[2].toStdString(), StartsWith(R"(;"Club_Address3";"Huber";)"));
}

// --- Classes ---

TEST_F(ArchiveLists, ClassesShowAgesAndFees) {
    Open<TOLRptArchivKategorienForm>();
    EXPECT_THAT(
        Lines({9, 15, 3, 183, 52, 53, 182, 54}),
        ElementsAre("1|H18|Herren 18|J_Yes|M_Male|0|18|Jugend", "2|OK|Offen|N_No|X_Mixed|||???"));
    EXPECT_THAT(Label(H18), IsSupersetOf({"12=Kader", "15=H18", "17=20,00", "49=5,50", "54=Jugend",
                                          "52=M_Male", "183=J_Yes", "53=0", "182=18"}));
    // In the file, numbers stand without quotes, and a missing second fee is an empty text, while
    // missing ages are left out entirely.
    EXPECT_THAT(ExportCSV(),
                ElementsAre("AM0011_V12;Katnr;Kurz;Lang;Startgeld;Class_Classified;G_Sex;Alter von;"
                            "Alter bis;Start_fee2;Cat_type;",
                            R"(;1;"H18";"Herren 18";"20,00";"X";"M";0;18;"5,50";"Jugend";)",
                            R"(;2;"OK";"Offen";"20,00";"0";"B";;;"";"???";)"));
}

// --- Counts ---

TEST_F(ArchiveLists, CountsRunnersByClub) {
    // A club with number 0 is a real club: its two runners must not be mixed with Moser, who has
    // none.
    const int vakant = Archiv.AddClub("Vakant", "", {{"ClubNr", 0}});
    Archiv.AddMany("ArTeiln", 2, [&](int) { return Archive::TValues{{"ClubNr", vakant}}; });
    auto* form = Open<TOLRptArchivTeilnehmerzahlenClubForm>();
    // The total includes the runner without a club: 1 + 2 + 3 + 1 + 0 = 7. Cham is listed although
    // it has no runners.
    EXPECT_THAT(Lines({6, 2, 60}),
                ElementsAre("|- ohne Verein -|1", "0|Vakant|2", "1|OLG Altdorf|3", "2|Bern|1",
                            "3|Cham|0", "|Gesamt|7", "|Anzahl Vereine|4/4"));
    EXPECT_EQ(ExportCSV().size(), 5); // has neither totals nor runners without a club

    // Gives Bern a second runner, so the new count shows that the list was read again.
    Archiv.Set("ArTeiln", Moser, {{"ClubNr", Bern}});
    // Together with the click on the row this leaves only Bern selected, hence 1/4 clubs and a
    // total of 2.
    Click(form->btn_Alles);
    ClickRow(2);
    Press(form, "F5");
    EXPECT_THAT(Lines({2, 60}), ElementsAre("Bern|2", "Gesamt|2", "Anzahl Vereine|1/4"));
}

TEST_F(ArchiveLists, CountsRunnersByClass) {
    Open<TOLRptArchivTeilnehmerzahlenKatForm>();
    // Counts Keller, who has no class, in a row of its own: 1 + 2 + 2 = 5.
    EXPECT_THAT(Lines({9, 15, 3, 60}),
                ElementsAre("||- ohne Kategorie -|1", "1|H18|Herren 18|2", "2|OK|Offen|2",
                            "||Gesamt|5", "||Anzahl Kategorien|2/2"));
}

// --- Whose they are ---

TEST_F(ArchiveLists, NeedNoOpenCompetition) {
    // From here on only the archive can supply the data. The title is then its name.
    SetAktWK(nullptr);
    Open<TOLRptArchivClubsForm>();
    EXPECT_EQ(window->WKTitel, "Kader");
    EXPECT_EQ(ExportCSV().size(), 4);
    Reopen<TOLRptArchivClubAdressenForm>();
    EXPECT_EQ(ExportCSV().size(), 3);
    Reopen<TOLRptArchivKategorienForm>();
    EXPECT_EQ(ExportCSV().size(), 3);
}

TEST_F(ArchiveLists, ReportAMissingArchive) {
    // Stops the test if the directory can't be removed, because the list would then open normally.
    ASSERT_TRUE(QDir(Archiv.Verz).removeRecursively());
    // The message comes while the list is being opened, so its answer must be ready before.
    // Opening then ends with EAbort.
    AnswerNextBox("OK");
    EXPECT_THROW(Open<TOLRptArchivKategorienForm>(), EAbort);
    EXPECT_THAT(ShownBoxes().join('|').toStdString(), StartsWith("Archiv nicht gefunden"));
}
