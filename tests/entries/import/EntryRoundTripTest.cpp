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
