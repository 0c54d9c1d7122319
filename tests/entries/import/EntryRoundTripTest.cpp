#include "entries/import/QVRptMldImport.h"
#include "entries/import/RoundTrip.h"
#include "entries/import/runners/QVRptMldImportStrecken.h"
#include "framework/basics/TextReader.h"

using EntryRoundTrip = RoundTripTest;

TEST_F(EntryRoundTrip, CSVRestoresEverything) {
    WK.Set("Teiln", 1,
           {{"StBlock", 3},
            {"Num1", 4},
            {"Num2", 5},
            {"Num3", 6},
            {"Text1", "A"},
            {"Text2", "B"},
            {"Text3", "C"}});
    WK.Set("TeilnSt", 1, {{"DBIdNr", "DB7"}, {"IOFIdNr", "IOF8"}});
    WK.Set("Club", 1, {{"ClubOrt", "Uri"}, {"Region", "Mitte"}});
    const QString file = ExportTeams();
    const QByteArray before = ReadWholeFile(file);
    Empty({"Teiln", "TeilnSt", "Club"});
    Run<TQVRptMldImportForm>(Settings(2010015, file, "QV0001_V12"));
    EXPECT_THAT(Protokoll(), testing::Contains("Staffeln|3|0|0"));
    EXPECT_EQ(ReadWholeFile(ExportTeams()), before);
}

TEST_F(EntryRoundTrip, XMLRestoresTeamsAndRunners) {
    TImportHandler settings = Settings(2010015, ExportTeams(TExportTyp::XML3));
    settings.ImportIdentField = "EntryIdNr";
    const QStringList fields{"EntryIdNr", "KatNr", "ClubNr", "StBez", "IstStartgeld"};
    const QStringList before = Records("Teiln", fields);
    Empty({"Teiln", "TeilnSt", "Club"});
    Run<TQVRptMldImportForm>(settings);
    EXPECT_EQ(Records("Teiln", fields), before);
    EXPECT_THAT(
        Records("TeilnSt", {"StIdNr", "Name", "ChipNr"}),
        testing::IsSupersetOf({"1|Meier|501", "1|Huber|", "1|Kunz|503", "2|Roth|502", "3|Frei|"}));
}

// In a spreadsheet, users swap only names or all columns of two runners.
TEST_F(EntryRoundTrip, SwappedRunnersGetTheCardsOfTheList) {
    enum { fName = 3, fVorname, fIOFId = 14 };
    const auto exchange = [](const QString& file, int first, int step, int last) {
        QList<QStringList> lines;
        for (const QString& line : TTextReader(file).ReadLines()) lines += line.split(';');
        // The runners are in the same line or in a line each.
        QStringList* const moser = &*std::ranges::find_if(
            lines, [](const QStringList& line) { return line.contains("\"Moser\""); });
        QStringList* const roth = moser + (step == 0);
        for (int i = fName; i <= last; ++i) (*moser)[first + i].swap((*roth)[first + step + i]);
        QStringList all;
        for (const QStringList& line : lines) all += line.join(';');
        return all.join("\r\n").toLatin1();
    };
    const auto runners = [this] {
        return Records("TeilnSt", {"LNr", "Name", "ChipNr", "MietChip"}).mid(2, 2);
    };
    const QStringList before = runners();
    const QString teams = ExportTeams();
    const QByteArray teamLines = ReadWholeFile(teams), legLines = ReadWholeFile(ExportLegs());
    for (const int last : {fVorname, fIOFId}) {
        const bool isAll = last == fIOFId;
        const QStringList expected = isAll ? QStringList{"1|Roth|502|true", "2|Moser||false"}
                                           : QStringList{"1|Roth||false", "2|Moser|502|true"};
        Run<TQVRptMldImportForm>(
            Settings(2010015, CSV(exchange(CSV(teamLines), TeamFeld::FirstRunnerCSV - 1, 15, last)),
                     "QV0001_V12"));
        EXPECT_TRUE(ShownBoxes().last().contains("2 Laeufernamen"))
            << ShownBoxes().last().toStdString();
        EXPECT_EQ(runners(), expected);
        Run<TQVRptMldImportForm>(Settings(2010015, CSV(teamLines), "QV0001_V12"));
        EXPECT_EQ(runners(), before);
        Run<TQVRptMldImportStreckenForm>(
            Settings(2150001, CSV(exchange(CSV(legLines), 3, 0, last)), "QV0018_V12"));
        EXPECT_EQ(runners(), expected);
        Run<TQVRptMldImportForm>(Settings(2010015, CSV(teamLines), "QV0001_V12"));
    }
}

// Only the short name of the class changes in the list.
TEST_F(EntryRoundTrip, AChangedClassShortNameMovesTheTeamToThatClass) {
    const QByteArray lines = ReadWholeFile(ExportTeams());
    Run<TQVRptMldImportForm>(
        Settings(2010015, CSV(QByteArray(lines).replace("\"D21\"", "\"H70\"")), "QV0001_V12"));
    EXPECT_THAT(Records("Teiln", {"KatNr"}), testing::ElementsAre("1", "3", "1"));
}

// On a leg with extra runners, the exported list numbers all runners 1, 2, 3 …, not 201, 202 …
TEST_F(EntryRoundTrip, XMLKeepsThePlacesOfExtraRunners) {
    WK.Set("TeilnSt", 7, {{"Name", "Zeller"}, {"ChipNr", 900}, {"MietChip", true}});
    TImportHandler settings = Settings(2010015, ExportTeams(TExportTyp::XML3));
    settings.ImportIdentField = "EntryIdNr";
    const QStringList before = Records("TeilnSt");
    Run<TQVRptMldImportForm>(settings);
    EXPECT_EQ(Records("TeilnSt"), before);
}

// The list has the abbreviation and the name in one text, which is too long for the field.
TEST_F(EntryRoundTrip, XMLFindsAClubWithALongName) {
    WK.Set("Club", 1, {{"Ort", "Orientierungslaufgruppe Unten"}});
    const auto clubs = [this] { return Records("Club", {"ClubNr", "Abk", "Ort"}); };
    const QStringList before = clubs();
    TImportHandler settings = Settings(2010015, ExportTeams(TExportTyp::XML3));
    settings.ImportIdentField = "EntryIdNr";
    Run<TQVRptMldImportForm>(settings);
    EXPECT_EQ(clubs(), before);
    EXPECT_THAT(Records("Teiln", {"ClubNr"}), testing::ElementsAre("1", "1", "2"));
}

// An import may delete all teams and add them again. The next import must still recognise these
// teams, and keep the changes made at the desk.
TEST_F(EntryRoundTrip, DeskChangesAreKeptAfterAnImportThatDeletesFirst) {
    TImportHandler list = Settings(2010015, ExportTeams(TExportTyp::XML3));
    list.ImportIdentField = "EntryIdNr";
    Run<TQVRptMldImportForm>(list);
    WK.Set("Teiln", 2, {{"KatNr", 1}, {"ClubNr", 3}});
    WK.Set("TeilnSt", 4, {{"Name", "Vogel"}, {"ChipNr", 700}});

    TImportHandler own = Settings(2010015, ExportTeams(), "QV0001_V12");
    own.ImportAction = iaNeu;
    Run<TQVRptMldImportForm>(own);
    const auto entries = [this] {
        return Records("Teiln", {"StartNr", "KatNr", "ClubNr", "IstStartgeld", "Bezahlt"}) +
               Records("TeilnSt", {"Name", "ChipNr"}, "StLNr") + Records("Club", {"SG1"});
    };
    const QStringList before = entries();
    EXPECT_THAT(before, testing::IsSupersetOf<QString>({"21|1|3|20.2|false", "Vogel|700"}));
    Run<TQVRptMldImportForm>(list);
    EXPECT_EQ(entries(), before);
}

// Teams entered at the desk have no entry id, neither in the competition nor in the exported list.
TEST_F(EntryRoundTrip, XMLFindsTeamsWithoutAnId) {
    for (const int team : {1, 3}) WK.Set("Teiln", team, {{"EntryIdNr", QVariant()}});
    WK.Add("Club", {{"ClubNr", 0}, {"Ort", "Vakant"}});
    for (int i = 0; i < 2; ++i) { // vacant places
        WK.Add("TeilnSt", {{"StIdNr", WK.Add("Teiln", {{"KatNr", 2}, {"ClubNr", 0}})},
                           {"LNr", 1},
                           {"Name", "N.N."}});
    }
    TImportHandler settings = Settings(2010015, ExportTeams(TExportTyp::XML3));
    settings.ImportIdentField = "EntryIdNr";
    const QStringList before = Records("Teiln");
    Run<TQVRptMldImportForm>(settings);
    EXPECT_EQ(Records("Teiln"), before);
    EXPECT_THAT(Protokoll(), testing::Contains("Staffeln|0|5|0"));

    // Lists of a service have ids for all teams.
    for (const int team : {1, 2, 3}) WK.Set("Teiln", team, {{"EntryIdNr", 500 + team}});
    settings = Settings(2010015, ExportTeams(TExportTyp::XML3));
    settings.ImportIdentField = "EntryIdNr";
    const QStringList withIds = Records("Teiln");
    for (const int team : {1, 2, 3}) WK.Set("Teiln", team, {{"EntryIdNr", QVariant()}});
    Run<TQVRptMldImportForm>(settings);
    EXPECT_EQ(Records("Teiln"), withIds);
}
