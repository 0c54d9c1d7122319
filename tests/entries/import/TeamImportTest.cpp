// Imports whole teams with their results.
#include "data/race/RaceReader.h"
#include "entries/import/QVRptImportTeilnehmer.h"
#include "entries/import/RoundTrip.h"
#include "framework/basics/TextReader.h"
#include "framework/basics/ZNML.h"
#include "support/data/Race.h"

using testing::ElementsAre;
using testing::IsSupersetOf;

class TeamImport : public RoundTripTest {
protected:
    void Import(const QString& file, int action, bool allNew, TWKZeitFormat format = SSMMSS) {
        IniFile ini(IniName(Code));
        ini.WriteBool("Import", "ClubNew", allNew);
        ini.WriteBool("Import", "ClassNew", allNew);
        ini.WriteInteger("Import", "TimeFormat", format);
        ini.Save();
        TImportHandler settings = Settings(Code, file, "QV0001_V12");
        settings.ImportAction = action;
        Run<TQVRptImportTeilnehmerForm>(settings);
    }
    QString Lines(const QByteArray& lines) const { return CSV("QV0001_V12;\n" + lines); }
    // club: number, Abk, Ort; kat: number, short and long name, legs
    static QByteArray Line(const QByteArray& startNr, const QByteArray& club, const QByteArray& kat,
                           const QByteArray& runners = {}) {
        return ';' + startNr + ";;;;;5:00;;;;;;;" + club + ";;;;" + kat + ";;;;;;;;;" + runners +
               '\n';
    }
    static QByteArray Runner(const QByteArray& leg, const QByteArray& name,
                             const QByteArray& ziel) {
        return ';' + leg + ";;" + name + ";;;;;" + ziel + ";;;;;;;";
    }
    // Adds a race. Its teams, from the fourth on, get a club and a bib number.
    void AddTeams(const QString& race) {
        AddRace(WK, race);
        for (int team = 4; team <= WK.Count("Teiln"); ++team) {
            WK.Set("Teiln", team, {{"ClubNr", 3}, {"StartNr", 100 + team}, {"IstStartgeld", 10}});
        }
    }
    // Returns the total time in minutes and the result code of each new team: "95/0". An M follows
    // if the team had a mass restart.
    QStringList Totals() const {
        TKarteiTable teams = WK.Table("Teiln"), kats = WK.Table("Kat");
        teams.Open();
        kats.Open();
        QStringList totals;
        for (teams.First(); !teams.Eof(); teams.Next()) {
            const TRaceLeg last = ReadLegsOfTeam(teams, kats).Last();
            totals += RaceText(last.Gesamt.Wert) + '/' + QString::number(last.Gesamt.NCKen) +
                      (last.UsedNotstart ? "M" : "");
        }
        return totals.mid(3);
    }
    static constexpr int Code = 7040001;
};

TEST_F(TeamImport, ImportingIntoAnEmptyCompetitionRestoresAllResults) {
    AddTeams(R"(
        Elite AnzL=3 StartZ1=5 NotStartZ13=60
            Altdorf 30 58 95 GutZeit=1:30
            Bern    31 -/1 -
            Cham    40 70 98 StrafZeit=2 NCKommentar=Sperrgebiet
            Davos   30 50 M99
            Emmen   30 55/3 90
    )");
    WK.Set("Teiln", 1,
           {{"Ziel1", RaceTime("20")}, {"Start2", RaceTime("20")}, {"Ziel2", RaceTime("45")}});
    WK.Set("TeilnSt", 8, {{"Ziel", RaceTime("50")}, {"NCKen", 3}}); // extra runner
    const QStringList totals = Totals();
    ASSERT_THAT(totals, ElementsAre("88:30/0", "-/2", "105/0M", "84/0M", "-/3"));
    const QString file = ExportTeams();
    const QStringList before = TTextReader(file).ReadLines();

    Import(file, iaAddUpdate, false); // into the same competition
    EXPECT_EQ(Totals(), totals);

    Empty({"Teiln", "TeilnSt", "Club", "Kat", "Adress"});
    Import(file, iaAddUpdate, true);
    EXPECT_THAT(Reasons(), ElementsAre());
    EXPECT_THAT(Protokoll(),
                IsSupersetOf({"Teilnehmers|8|0|0", "Vereine|3|5|0", "Kategorien|3|5|0"}));
    EXPECT_EQ(Totals(), totals);
    const int emmen2 = WK.Find("TeilnSt", "Name", "Emmen2");
    EXPECT_EQ(WK.Value("TeilnSt", emmen2, "Gesagt"), "3"); // so that a card doesn't replace it
    EXPECT_THAT(TTextReader(ExportTeams()).ReadLines(), testing::ElementsAreArray(before));
}

TEST_F(TeamImport, ReportsReplacedResults) {
    AddTeams("Elite AnzL=2 NotStartZ12=60\n Altdorf -/1 90\n Bern 31 70");
    const QString file = ExportTeams();
    Import(file, iaAddUpdate, false);
    EXPECT_EQ(WK.Value("Teiln", 4, "Start2"), Zeit::Keine); // not stored
    EXPECT_FALSE(Protokoll().join("").contains("Ersetzt"));
    WK.Set("Teiln", 5, {{"NCKen1", 4}, {"Ziel2", RaceTime("71")}, {"AKKen", true}});
    Import(file, iaAddUpdate, false);
    EXPECT_TRUE(ShownBoxes().last().contains("2 Ergebnisse, 1 Angabe \"AK\""))
        << ShownBoxes().last().toStdString();
    EXPECT_THAT(Protokoll(), testing::Contains("Staffeln: AK geaendert|1||"));
    EXPECT_THAT(Protokoll().join('\n').toStdString(),
                testing::AllOf(testing::HasSubstr("Zielzeiten: Ersetzt|2"),
                               testing::HasSubstr("105-1 Bern1: 10:31:00 Disqu -> 10:31:00"),
                               testing::HasSubstr("105-2 Bern2: 11:11:00 -> 11:10:00")));
}

// In the file, the first runner didn't start. In the competition, he still has a finish time.
TEST_F(TeamImport, ARunnerWhoDidNotStartGivesTheNextNoStartTime) {
    AddTeams("Elite AnzL=2\n Altdorf -/1 90");
    const QString file = ExportTeams();
    for (const auto& [field, time] : {std::pair("Ziel1", "30"), {"Start2", "30"}}) {
        WK.Set("Teiln", 4, {{field, RaceTime(time)}, {"NCKen1", 0}});
    }
    Import(file, iaAddUpdate, false);
    EXPECT_EQ(WK.Value("Teiln", 4, "NCKen1"), 1);
    EXPECT_EQ(WK.Value("Teiln", 4, "Start2"), Zeit::Keine);
}

TEST_F(TeamImport, ReportsDifferingTotalsIfANewClassHasNoRestart) {
    AddTeams("Jagd AnzL=2 RestartZ2=100\n Altdorf 30 140 Start2=100");
    const QString file = ExportTeams();
    Import(file, iaNeu, false);
    EXPECT_THAT(Totals(), ElementsAre("70/0"));
    EXPECT_THAT(Reasons(), ElementsAre());
    Import(file, iaNeu, true);
    EXPECT_THAT(Reasons(), ElementsAre("Gesamtzeit weicht von der Datei ab"));
}

TEST_F(TeamImport, ReportsReplacedStartsAndCredits) {
    AddTeams("Jagd AnzL=2 RestartZ2=100\n Altdorf 30 140 Start2=100 GutZeit=1");
    const QString file = ExportTeams();
    WK.Set("Teiln", 4, {{"Start2", RaceTime("102")}, {"GutZeit", RaceTime("2")}});
    Import(file, iaAddUpdate, false);
    EXPECT_TRUE(ShownBoxes().last().contains("2 Ergebnisse")) << ShownBoxes().last().toStdString();
    EXPECT_THAT(Protokoll().join('\n').toStdString(),
                testing::AllOf(testing::HasSubstr("104-2 Altdorf2: 11:42:00 -> 11:40:00"),
                               testing::HasSubstr("Altdorf: 2:00 -> 1:00")));
}

TEST_F(TeamImport, AnInvalidTimeSkipsOnlyItsRunner) {
    Import(Lines(Line("50", "1;;", "9;Vier;;4",
                      Runner("1", "A", "30:00") + Runner("2", "B", "75:10") +
                          Runner("3", "C", "x") + Runner("4", "D", "99:00"))),
           iaAddUpdate, false, MMMSS);
    EXPECT_THAT(Reasons(), ElementsAre("Zeitformat fehlerhaft"));
    EXPECT_THAT(Protokoll(), IsSupersetOf({"Teilnehmers|1|0|1", "Zeitformat fehlerhaft|||1"}));
    EXPECT_THAT(Records("TeilnSt", {"Name"}).mid(9), ElementsAre("A", "B", "N.N.", "D"));
    EXPECT_EQ(WK.Value("Teiln", 4, "Ziel2"), RaceTime("75:10"));
    EXPECT_EQ(WK.Value("Teiln", 4, "Ziel4"), RaceTime("99"));
}

TEST_F(TeamImport, DeletesNothingIfNoTeamCanBeImported) {
    const auto tables = [&] { return Records("Teiln") + Records("Kat") + Records("Club"); };
    const QStringList before = tables();
    Import(
        Lines(Line("5", "1;;Zug", ";;;2") + Line("6", "1;;Zug", "1;H21;;2").replace("5:00", "x")),
        iaNeu, true);
    EXPECT_THAT(Reasons(), ElementsAre("Kategorie unbekannt", "Zeitformat fehlerhaft"));
    EXPECT_EQ(tables(), before);
}

// The file has numbers of another competition.
TEST_F(TeamImport, ClubsAndClassesAreFoundByNameOrCreated) {
    Import(Lines(Line("50", "7;olg;ALTDORF", "7;h21;;2") + Line("51", "1;;Davos", "1;D35;;2") +
                 Line("52", "9;;Vakant", "8;Elf;;11") + Line("53", "1;OLG;Altdorf", "1;;;")),
           iaAddUpdate, false);
    EXPECT_THAT(Reasons(),
                ElementsAre("Club-Nr. geaendert", "Club-Nr. geaendert", "Kategorie unbekannt"));
    EXPECT_THAT(Records("Club", {"ClubNr", "Ort"}),
                ElementsAre("0|Vakant", "1|Altdorf", "2|Bern", "3|Cham", "90001|Davos"));
    EXPECT_THAT(Records("Kat", {"KatNr", "KatKurz", "AnzL", "StartZ1"}).mid(3),
                ElementsAre("4|D35|2|30000"));
    EXPECT_THAT(Records("Teiln", {"StartNr", "ClubNr", "KatNr"}).mid(3),
                ElementsAre("50|1|1", "51|90001|4", "53|1|1"));
}

TEST_F(TeamImport, VacantPlacesInAnotherLanguageChangeNoClub) {
    const TMLTranslator translator(nullptr);
    Import(Lines(Line("52", "9;;Vacant", "7;h21;;2")), iaAddUpdate, false);
    EXPECT_THAT(Records("Club", {"ClubNr", "Ort"}),
                ElementsAre("0|Vakant", "1|Altdorf", "2|Bern", "3|Cham"));
}

// The file was exported before the race, and is imported after it with a corrected name.
TEST_F(TeamImport, AnOldFileDoesNotUndoChangesAtTheDesk) {
    WK.Set("TeilnSt", 1, {{"MietChip", false}});
    const QString file = ExportTeams();
    for (const int team : {1, 2, 3}) {
        WK.Set("Teiln", team,
               {{"Bezahlt", true}, {"NCKen1", 4}, {"GutZeit", 60}, {"NCKommentar", "Jury"}});
    }
    WK.Set("TeilnSt", 1, {{"MietChip", true}, {"ChipNr", 900}});
    const QStringList before = Records("Teiln") + Records("TeilnSt");
    Import(file, iaAddUpdate, false);
    EXPECT_EQ(Records("Teiln") + Records("TeilnSt"), before);
    EXPECT_THAT(Reasons(),
                ElementsAre("Gemieteter Chip steht noch hier, die Datei hat einen anderen"));
}

TEST_F(TeamImport, TeamsOfANewClassChangeNoOthers) {
    const QStringList before = Records("Teiln") + Records("TeilnSt");
    // Bib number 12 belongs to an existing team.
    Import(Lines(Line("12", "1;;Davos", "1;D35;;2", Runner("1", "A", "30:00"))), iaAddUpdate, true);
    EXPECT_EQ(Records("Teiln") + Records("TeilnSt"), before);
    EXPECT_THAT(Reasons(), testing::Contains("Unter dieser Nummer ist eine andere Staffel"));
}

TEST_F(TeamImport, ProtocolShowsBothStartsIfATeamWithResultsChangesItsClass) {
    AddTeams(R"(
        Elite AnzL=2 StartZ1=5
            Altdorf 30 58
        Lang  AnzL=2 StartZ1=15
            Bern    40 70
    )");
    QStringList lines = TTextReader(ExportTeams()).ReadLines();
    lines.replaceInStrings("\"Elite\"", "\"Lang\"");
    Import(CSV(lines.join('\n').toLatin1()), iaUpdate, false);
    EXPECT_TRUE(Protokoll().join('|').contains("Elite 10:05:00 -> Lang 10:15:00"));
}
