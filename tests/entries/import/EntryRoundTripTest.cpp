#include "entries/import/QVRptMldImport.h"
#include "entries/import/RoundTrip.h"

using EntryRoundTrip = RoundTripTest;

TEST_F(EntryRoundTrip, CSVBringsEverythingBack) {
    const QString file = ExportTeams();
    const QByteArray before = ReadWholeFile(file);
    Empty({"Teiln", "TeilnSt", "Club"});
    Run<TQVRptMldImportForm>(Settings(2010015, file, "QV0001_V12"));
    EXPECT_THAT(Protokoll(), testing::Contains("Staffeln|3|0|0"));
    EXPECT_EQ(ReadWholeFile(ExportTeams()), before);
}

TEST_F(EntryRoundTrip, XMLBringsTeamsAndRunnersBack) {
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

// On a leg with extra runners a list numbers all of them together.
TEST_F(EntryRoundTrip, XMLLeavesExtraRunnersInTheirPlaces) {
    WK.Set("TeilnSt", 7, {{"Name", "Zeller"}, {"ChipNr", 900}, {"MietChip", true}});
    TImportHandler settings = Settings(2010015, ExportTeams(TExportTyp::XML3));
    settings.ImportIdentField = "EntryIdNr";
    const QStringList before = Records("TeilnSt");
    Run<TQVRptMldImportForm>(settings);
    EXPECT_EQ(Records("TeilnSt"), before);
}

// Teams that were entered at the desk have no entry id, neither here nor in the list.
TEST_F(EntryRoundTrip, XMLFindsTeamsWithoutAnId) {
    for (const int team : {1, 3}) WK.Set("Teiln", team, {{"EntryIdNr", QVariant()}});
    WK.Add("Club", {{"ClubNr", 0}, {"Ort", "Vakant"}});
    for (int i = 0; i < 2; ++i) { // empty places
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

    // The list of a service has ids for all of them.
    for (const int team : {1, 2, 3}) WK.Set("Teiln", team, {{"EntryIdNr", 500 + team}});
    settings = Settings(2010015, ExportTeams(TExportTyp::XML3));
    settings.ImportIdentField = "EntryIdNr";
    const QStringList withIds = Records("Teiln");
    for (const int team : {1, 2, 3}) WK.Set("Teiln", team, {{"EntryIdNr", QVariant()}});
    Run<TQVRptMldImportForm>(settings);
    EXPECT_EQ(Records("Teiln"), withIds);
}
