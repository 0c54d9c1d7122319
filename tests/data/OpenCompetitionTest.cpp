#include "base/Abort.h"
#include "data/schema/QVTables.h"
#include "framework/config/QVAppCfg.h"
#include "support/data/Competition.h"
#include "support/engine/FileCalls.h"
#include "support/framework/Windows.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

// Returns the messages shown if the folder can't be opened.
QStringList BoxesOfOpening(const QString& verz, int count) {
    for (int i = 0; i < count; ++i) AnswerNextBox("Enter");
    TQVWKDaten daten;
    EXPECT_THROW(daten.Create(verz), EAbort);
    return ShownBoxes();
}

TEST(OpenCompetition, ReportsWhatIsWrongWithTheFolder) {
    const Competition wk = Competition::With();
    EXPECT_THAT(BoxesOfOpening("/none/Pokal", 1),
                ElementsAre("Wettkampf wurde nicht gefunden: /none/Pokal"));
    wk.Table("SpKat").DeleteTable();
    EXPECT_THAT(
        BoxesOfOpening(wk.Verz(), 1).join('|').toStdString(),
        testing::StartsWith("Wettkampfdaten sind nicht vollstaendig:\nDie Tabelle SpKat fehlt."));
    wk.Table("WKCfg").DeleteTable();
    EXPECT_THAT(
        BoxesOfOpening(wk.Verz(), 1).join('|').toStdString(),
        testing::StartsWith("Wettkampfdaten sind nicht vollstaendig:\nDie Tabelle WKCfg fehlt."));
}

// --- Settings ---

TEST(Settings, AreReadAsTheyWereWritten) {
    const Competition wk = Competition::With();
    TQVWKDaten& daten = wk.Daten();
    daten.Bez = "Österreich-Pokal";
    daten.ChipSystem = TChipSystem::Daze;
    daten.ChipOptions.DazeZielCodeNr = {249, -1, 250};
    daten.ChipOptions.WKCalcZeitFormat = SSMMSSZ;
    daten.SondergeldName[4] = "Karte";
    daten.SondergeldPreis[4] = 2.5;
    daten.MldLateDatum = QDateTime(QDate(2024, 5, 1), QTime(12, 0));
    daten.LastInscode = 44;
    daten.NotstartAmEnde = true;
    daten.WriteWKCfg(0);

    TQVWKDaten again;
    again.Create(wk.Verz());
    EXPECT_EQ(again.Bez, "Österreich-Pokal");
    EXPECT_EQ(again.ChipSystem, TChipSystem::Daze);
    EXPECT_THAT(again.ChipOptions.DazeZielCodeNr, ElementsAre(249, -1, 250));
    EXPECT_EQ(again.ChipOptions.WKCalcZeitFormat, SSMMSSZ);
    EXPECT_EQ(again.SondergeldName[4], "Karte");
    EXPECT_EQ(again.SondergeldPreis[4], 2.5);
    EXPECT_EQ(again.MldLateDatum, daten.MldLateDatum);
    EXPECT_EQ(again.LastInscode, 44);
    EXPECT_TRUE(again.NotstartAmEnde);
    EXPECT_EQ(again.GetAktNullzeit(1), 10 * Zeit::Stunde);
}

TEST(Settings, ChangesOfTwoPCsAreMerged) {
    const Competition wk = Competition::With();
    TQVWKDaten& mine = wk.Daten();
    TQVWKDaten other;
    other.Create(wk.Verz());
    const TQVWKDaten::TSettings settings = mine.Settings(); // the settings in an open dialog
    const int mark = mine.RefreshAndGetTimeBasisVersion();

    other.RptZus1 = "Sprint";
    other.WriteWKCfg(0);
    EXPECT_EQ(mine.RefreshAndGetTimeBasisVersion(), mark);
    other.NullZeit = 9 * Zeit::Stunde;
    other.ChipOptions.WKCalcZeitFormat = SSMMSSZ;
    other.WriteWKCfg(0);
    mine.Bez = "Cup"; // hasn't read the other PC's changes yet
    mine.WriteWKCfg(0);
    EXPECT_EQ(mine.NullZeit, 9 * Zeit::Stunde);
    EXPECT_NE(mine.LastTimeBasisVersion(), mark);

    mine.NullZeit = 10 * Zeit::Stunde; // the value in the dialog
    mine.StlVakant = 2;
    mine.MergeChangesOfOtherPCs(settings);
    EXPECT_EQ(mine.NullZeit, 9 * Zeit::Stunde);
    mine.WriteWKCfg(0);
    other.ReadWKCfg();
    EXPECT_EQ(other.Bez, "Cup");
    EXPECT_EQ(other.RptZus1, "Sprint");
    EXPECT_EQ(other.NullZeit, 9 * Zeit::Stunde);
    EXPECT_EQ(other.ChipOptions.WKCalcZeitFormat, SSMMSSZ);
    EXPECT_EQ(other.StlVakant, 2);
}

// Each file call on a share is slow. But a table kept open for speed mustn't block exclusive
// access.
TEST(Settings, AreReadWithOneFileCallWhileOtherTablesAreOpen) {
    const Competition wk = Competition::With();
    TKarteiTable alone = wk.Table("WKCfg");
    alone.SetExclusive(true);
    {
        TKarteiTable kat = wk.Table("Kat");
        kat.Open();
        wk.Daten().ReadWKCfg();
        int calls = 0;
        const auto count = [&](const TFileCall&) {
            ++calls;
            return TFileCalls::Pass;
        };
        const TFileCalls counting(count, TFileCalls::WithReadsAndLocks);
        wk.Daten().ReadWKCfg();
        EXPECT_EQ(calls, 1);
        EXPECT_THROW(alone.Open(), EKarteiEngineError);
    }
    alone.Open();
    alone.Close();
    wk.Daten().ReadWKCfg();
    alone.Open();
}

// Returns the names of the settings that the window with the number `context` writes.
QStringList Written(const Competition& wk, int context) {
    CreateWKCfgDB(wk.Verz(), "WKCfg");
    TQVWKDaten other; // all values differ from the defaults
    other.App = other.DBVersion = other.Bez = other.RptZus1 = other.RptZus2 = "x";
    other.RptPrintExtraLine = other.NotstartAmEnde = other.ChipOptions.ChipOptionsOK = true;
    other.NzDatum = other.MldLateDatum = QDate(2024, 1, 1).startOfDay();
    other.ChipOptions.PunchZielzeit = false;
    other.ChipOptions.WKCalcZeitFormat = MMM;
    other.ChipOptions.WKDauerSI = other.ChipOptions.ZielpostenTyp = 77;
    other.ChipSystem = TChipSystem::Daze;
    other.NullZeit = other.StlDefVakant = other.StlDefVakantUnit = 77;
    other.StlStartNr1 = other.StlVakant = other.LastInscode = other.StgAddUnit = 77;
    other.MietChipPreis = other.StgAdd = 77;
    other.SondergeldName.fill("x");
    other.SondergeldPreis.fill(77);
    other.InsCodeList = "x";

    TKarteiTable table = wk.Table("WKCfg");
    table.Open();
    table.Edit();
    other.SetWKCfgFields(table, context, 0);
    QStringList written;
    for (int i = 0; i < table.FieldCount(); ++i) {
        const TField& field = table.Fields(i);
        if (field.Value() != field.OldValue()) written << field.FieldName().mid(2);
    }
    return written;
}

TEST(Settings, EachWindowWritesOnlyItsOwn) {
    const Competition wk = Competition::With();
    const QString chip = "NzDatum Nullzeit DauerSI PunchZielzeit ZielPostenTyp CalcZeitFormat ";
    const QList<std::pair<int, QString>> parts{
        {2010, "StgAdd StgAddUnit"},
        {2060, "MietChipPreis SondergeldName1 SondergeldPreis1 SondergeldName2 SondergeldPreis2 "
               "SondergeldName3 SondergeldPreis3 SondergeldName4 SondergeldPreis4 SondergeldName5 "
               "SondergeldPreis5"},
        {2140, "StgAdd StgAddUnit MldLateDatum"},
        {4010, "StlDefVakant StlDefVakantUnit"},
        {4070, "StlStartNr1 StlVakant StlStartNrKat"},
        {10220, chip + "DazeZielCodeNr1 DazeZielCodeNr2 DazeZielCodeNr3 ChipOptionsOK"},
        {10230, chip + "ChipOptionsOK"},
    };
    for (const auto& [context, fields] : parts) {
        EXPECT_EQ(Written(wk, context).join(' '), fields) << context;
    }
    EXPECT_EQ(Written(wk, 0).size(), 39);
}

// --- Chip system ---

TEST(ChipSystem, UnconfirmedSettingsMustBeChecked) {
    const Competition wk = Competition::With();
    int asked = 0;
    TQVWKDaten::OnEditChipOptions = [&](QWidget*, const TZNGraphicButton*, bool allowNullzeit) {
        asked += allowNullzeit;
        return TQVWKDaten::TChipDialogResult{"SI-Einstellungen", true};
    };
    AnswerNextBox("Enter");
    AnswerNextBox("Enter");
    wk.Daten().CheckChipOptions(nullptr, true);
    EXPECT_THAT(ShownBoxes(),
                ElementsAre("Bitte ueberpruefen Sie die Einstellungen fuer das Chip-System.",
                            "Bitte definieren Sie die Funkposten fuer Start und/oder Ziel!"));
    wk.Daten().ChipOptions.ChipOptionsOK = true;
    wk.Daten().CheckChipOptions(nullptr, true);
    EXPECT_EQ(asked, 1);
    TQVWKDaten::OnEditChipOptions = {};
}

TEST(ChipSystem, KnowsDazeFinishCodes) {
    TChipOptions options;
    options.DazeZielCodeNr = {250, -1, -1};
    EXPECT_TRUE(options.IsDazeZielCode(250));
    EXPECT_FALSE(options.IsDazeZielCode1(250));
    EXPECT_TRUE(options.IsDazeZielPosten(248, TChipSystem::Daze));
    EXPECT_FALSE(options.IsDazeZielPosten(248, TChipSystem::SportIdent));
    EXPECT_FALSE(options.IsDazeZielPosten(249, TChipSystem::Daze));
    options.ZielpostenTyp = 1;
    EXPECT_TRUE(options.IsDazeZielCode1(250));
    options.PunchZielzeit = false;
    EXPECT_FALSE(options.IsDazeZielPosten(250, TChipSystem::Daze));
    EXPECT_FALSE(options.HasDazeZielCode());
}

// --- Texts ---

TEST(OpenCompetition, EventElementHasDateAndZeroTime) {
    const Competition wk = Competition::With();
    EXPECT_EQ(wk.Daten().LoadExportXMLV3WK().remove('\r'),
              "<Event>\n<Name>Pokal</Name>\n"
              "<StartTime>\n<Date>2024-05-12</Date>\n"
              "<Time>10:00:00.000</Time>\n</StartTime>\n"
              "</Event>\n");
}

TEST(OpenCompetition, CSVLinesBeginWithTheLayout) {
    const Competition wk = Competition::With();
    EXPECT_EQ(wk.Daten().InitCSVLabel("0001_V12", 1), "QV0001_V12;");
    EXPECT_EQ(wk.Daten().GetChipLogDBName(0), "ChipLog");
    EXPECT_EQ(wk.Daten().GetChipLogDBName(2), "ChipLog2");
    EXPECT_EQ(TOLWKDaten::GetZeitnahmeFehlerText(4), "*** Chip nicht gefunden");
    EXPECT_EQ(TOLWKDaten::GetZeitnahmeFehlerText(5), "");
}

} // namespace
