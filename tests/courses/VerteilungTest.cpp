#include "courses/Courses.h"
#include "courses/lists/QVRptBahnVerteilung.h"
#include "courses/lists/QVRptBahnVerteilungPruefen.h"
#include "courses/lists/QVRptBahnVerteilungTz.h"
#include "courses/windows/QVBahnVerteilung.h"
#include "courses/windows/QVKombiAuto.h"
#include "data/rules/times/LegResult.h"
#include "data/schema/OLTables.h"
#include "entries/reports/EntryReports.h"
#include "framework/basics/Wertung.h"
#include "framework/formats/RptFontStyle.h"
#include "reports/output/WebDispatch.h"

#include <QLabel>
#include <QScopeGuard>

namespace {

// H21 has a forked course on legs 1 and 3, and a simple one on leg 2.
class Verteilung : public CoursesTest {
protected:
    Verteilung() {
        AddBahn("Lang", 2, 2);
        AddBahn("Kurz", 0, 12);
        SetTeil(1, "1A", {31, 33}, {{"BahnHm", 20}});
        SetTeil(1, "1B", {32, 33});
        SetTeil(1, "2A", {41});
        SetTeil(1, "2B", {42});
        SetTeil(2, "2A", {50}, {{"ImportVar", "K12"}});
        altdorf = wk.Add("Club", {{"Ort", "Altdorf"}, {"Abk", "OLG"}});
        h21 = AddKat("H21", {1, 2, 1});
    }
    int AddTeam(const QStringList& kombis, Competition::TValues values = {}) {
        values.insert(values.begin(), {{"ClubNr", altdorf}, {"StBez", wk.Count("Teiln") + 1}});
        return AddStaffel(h21, kombis, values);
    }
    QString Kombis() { return Stored("TeilnSt", "Var;TbNr"); }

    int altdorf, h21;
};

// --- The window ---

TEST_F(Verteilung, TypedCombinationsAlsoApplyToExtraRunnersWithoutOne) {
    const int team = AddTeam({"", "", ""});
    AddLaeufer(team, 201, "");
    AddLaeufer(team, 202, "#5");
    AddLaeufer(team, 203, "#13"); // the course has only 12 variants
    AddStaffel(ReserveKatNr, {});
    auto* window = Open<TQVBahnVerteilungForm>();
    EXPECT_THAT(Rows(*window->tvTip), ElementsAre("1 Lang BA", "2 Kurz #1", "3 Lang AB"));
    Press(work, "ab", "Tab", "2", "Tab", "ba", "Tab");
    EXPECT_EQ(Focused(), "Var1");
    EXPECT_FALSE(window->miKombiAuto->isEnabled());
    Press(work, "Enter");
    EXPECT_EQ(Kombis(), "AB, A 2, BA, A 2, A 5, A 2");
    EXPECT_THAT(Rows(View()), ElementsAre("1 1 H21 OLG Altdorf 1 AB #2 K12 BA"));

    Press(work, "Del", "Tab", "Del", "Tab", "Del", "Enter");
    EXPECT_EQ(Kombis(), ", , , , A 5, ");
}

// Leg 2 has two extra runners, but its regular runner is missing ("N.N."). So the first runner of
// the leg is the extra runner Abt.
TEST_F(Verteilung, TypedCombinationAppliesToTheFirstRunnerOfTheLeg) {
    const int team = AddTeam({"AB", "", "BA"});
    wk.Set("TeilnSt", 2, {{"Name", "N.N."}});
    AddLaeufer(team, 201, "#1", "Abt");
    AddLaeufer(team, 202, "#2", "Cho");
    Open<TQVBahnVerteilungForm>();
    EXPECT_THAT(Rows(View()), ElementsAre("1 1 H21 OLG Altdorf 1 AB #1 BA"));
    Type("Var2", "#4", "Enter");
    EXPECT_EQ(Kombis(), "AB, , BA, A 4, A 2");
    Type("Var2", "#1", "Enter");
    EXPECT_EQ(Kombis(), "AB, , BA, A 1, A 2");

    // If a runner leaves the team, his map is kept for the runner who replaces him.
    wk.Set("TeilnSt", 2, {{"Var", "A"}, {"TbNr", 7}});
    Type("Var1", "ba", "Tab", "Tab", "ab", "Enter");
    for (const char* typed : {"#4", "#1"}) Type("Var2", typed, "Enter");
    EXPECT_EQ(Kombis(), "BA, A 7, AB, A 1, A 2");

    // Dora is added later, and has no map yet. She doesn't get the map of another runner.
    AddLaeufer(team, 203, "", "Dora");
    for (const char* typed : {"#4", "#1"}) Type("Var2", typed, "Enter");
    EXPECT_EQ(Kombis(), "BA, A 7, AB, A 1, A 2, ");
}

TEST_F(Verteilung, ACourseWithoutForksNeedsNoInput) {
    AddTeam({"", ""}, {{"KatNr", AddKat("D21", {1, AddBahn("Wald", 0, 1)})}});
    Open<TQVBahnVerteilungForm>();
    Press(work, "aa", "Enter");
    EXPECT_THAT(Marks(), IsEmpty());
    EXPECT_EQ(Kombis(), "AA, A 1");
    Press(work, "Del", "Tab", "Del", "Enter");
    EXPECT_EQ(Kombis(), ", ");
}

// A readout may swap the records of a leg's runners. Then nobody knows which runner has which map,
// so typing doesn't change the maps.
TEST_F(Verteilung, ExtraRunnersKeepTheirMapsOnceACardIsRead) {
    const int team = AddTeam({"AB", "#1", "BA"}, {{"Ziel2", 30 * Zeit::Minute}});
    AddLaeufer(team, 201, "#1", "Abt");
    AddLaeufer(team, 202, "#2", "Cho");
    Open<TQVBahnVerteilungForm>();
    Type("Var1", "ba", "Tab", "3", "Tab", "ab", "Enter");
    EXPECT_EQ(Kombis(), "BA, A 1, AB, A 1, A 2");
    EXPECT_THAT(Rows(View()), ElementsAre("1 1 H21 OLG Altdorf 1 BA #1 AB")); // stored values

    for (const int runner : {2, 4}) wk.Set("TeilnSt", runner, {{"Var", ""}, {"TbNr", QVariant()}});
    Open<TQVBahnVerteilungForm>();
    Type("Var2", "3", "Enter"); // leg 2 had no combination
    EXPECT_EQ(Kombis(), "BA, A 3, AB, A 3, A 2");
}

// The name on a map may differ from the variant's number. Here the map of variant 2 shows "10".
TEST_F(Verteilung, VariantsAreTypedByTheNamesOnTheMaps) {
    for (const auto& [teil, name] : {std::pair("2A", "10"), {"5A", "2"}, {"7A", "AB"}}) {
        SetTeil(2, teil, {50}, {{"ImportVar", name}});
    }
    AddTeam({"AB", "#1", "BA"});
    Open<TQVBahnVerteilungForm>();
    for (const auto& [typed, tbNr] :
         {std::pair("2", 5), {"#2", 2}, {"10", 2}, {"3", 3}, {"ab", 7}}) {
        Type("Var2", typed, "Enter");
        EXPECT_EQ(Kombis(), QString("AB, A %1, BA").arg(tbNr)) << typed;
    }
    Type("Var2", "5", "Enter"); // is on no map
    EXPECT_THAT(Marks(), ElementsAre("Erlaubtes Format: #<Zahl>"));
}

TEST_F(Verteilung, CardsOfATeamAreCheckedAgainAfterAChange) {
    const int team = AddTeam({"AB", "#2", "BA"});
    std::set<int> checked;
    const QScopedValueRollback recheck(OnRecheckCards);
    OnRecheckCards = [&](const std::set<int>& teams) {
        EXPECT_TRUE(Kombis().contains("A 1"));
        checked = teams;
    };
    Open<TQVBahnVerteilungForm>();
    Type("Var2", "#1", "Enter");
    EXPECT_THAT(checked, ElementsAre(team));
}

TEST_F(Verteilung, MarksOfNeighbouringLegsDoNotOverlap) {
    AddTeam({"", "", ""});
    Open<TQVBahnVerteilungForm>();
    Press(work, "a", "Tab", "x", "Tab", "ac", "Enter");
    ASSERT_EQ(Marks().size(), 3);
    QRegion taken;
    for (const QWidget* mark : View().findChildren<QWidget*>("FehlerHintPanel")) {
        if (!mark->isVisible()) continue;
        EXPECT_FALSE(taken.intersects(mark->geometry()));
        taken += mark->geometry();
    }
    EXPECT_FALSE(taken.isEmpty());
}

TEST_F(Verteilung, InvalidCombinationsAreMarked) {
    AddTeam({"AB", "#2", "BA"});
    Open<TQVBahnVerteilungForm>();
    const struct {
        const char *Column, *Typed, *Mark;
    } cases[]{
        {"Var1", "Del", "Eingabe fehlt"},
        {"Var2", "Del", "Eingabe fehlt"},
        {"Var2", "0", "Erlaubtes Format: #<Zahl>"},
        {"Var3", "bc", "Erlaubte Varianten: A - B"},
    };
    for (const auto& c : cases) {
        Type(c.Column, c.Typed, "Enter");
        EXPECT_THAT(Marks(), ElementsAre(c.Mark));
        EXPECT_EQ(Focused(), c.Column);
        Press(work, "Esc");
        EXPECT_THAT(Rows(View()), ElementsAre("1 1 H21 OLG Altdorf 1 AB #2 K12 BA"));
    }
    Type("Var3", "bc", "Enter");
    Press(work, "ba", "Enter"); // replaces the text
    EXPECT_THAT(Marks(), ElementsAre());
    AnswerNextBox("Nein");
    Type("Var3", "bb", "Enter");
    EXPECT_THAT(Marks(), ElementsAre("Varianten fehlen oder kommen doppelt vor"));
    EXPECT_EQ(Focused(), "Var1");
    EXPECT_EQ(Kombis(), "AB, A 2, BA");
    AnswerNextBox("Ja");
    Press(work, "Enter");
    EXPECT_EQ(Kombis(), "AB, A 2, BB");
}

TEST_F(Verteilung, TeamsCannotBeSortedWhileInputIsUnsaved) {
    AddTeam({"AB", "#1", "BA"}, {{"KatNr", AddKat("D21", {1, 2, 1})}});
    AddTeam({"AA", "#3", "BB"});
    Open<TQVBahnVerteilungForm>();
    Press(work, "Tab", "7");
    const QPoint head = View().CellRect(View().RecordAt(0), View().Column("KatNr")).topLeft();
    ClickAt(&View(), head + QPoint(10, -10));
    EXPECT_THAT(Marks(), ElementsAre(Says("Bitte Aenderungen Speichern")));
    Press(work, "Enter");
    EXPECT_EQ(Kombis(), "AB, A 7, BA, AA, A 3, BB");
    ClickAt(&View(), head + QPoint(10, -10));
    Press(work, "Up", "9", "Tab", "X", "Esc");
    EXPECT_THAT(Rows(View()),
                ElementsAre("2 2 H21 OLG Altdorf 2 AA #3 BB", "1 1 D21 OLG Altdorf 1 AB #7 BA"));
}

// After a draw, the bib number and the typed map belong to another team.
TEST_F(Verteilung, InputIsDiscardedIfTheTeamsBibNumberHasChanged) {
    AddTeam({"AB", "#1", "BA"});
    Open<TQVBahnVerteilungForm>();
    wk.Set("Teiln", 1, {{"StartNr", 205}});
    AnswerNextBox("Enter");
    Press(work, "Tab", "5");
    EXPECT_TRUE(ShownBoxes().last().contains("geaendert"));
    EXPECT_EQ(Kombis(), "AB, A 1, BA");
    EXPECT_THAT(Rows(View()), ElementsAre("1 205 H21 OLG Altdorf 1 AB #1 BA"));
}

TEST_F(Verteilung, ChangesOfOtherPCsAreNotOverwritten) {
    AddTeam({"AB", "#1", "BA"});
    Open<TQVBahnVerteilungForm>();
    wk.Set("TeilnSt", 1, {{"Var", "AA"}});
    wk.Set("TeilnSt", 3, {{"Var", "BB"}});
    AddTeam({"BA", "#4", "AB"});
    Press(work, "Tab", "5", "Enter");
    EXPECT_THAT(Rows(View()),
                ElementsAre("1 1 H21 OLG Altdorf 1 AA #5 BB", "2 2 H21 OLG Altdorf 2 BA #4 AB"));

    TKarteiTable other = wk.Table("TeilnSt");
    other.Open();
    other.Locate("IdNr", 3);
    other.Edit();
    AnswerNextBox("Enter");
    Press(work, "Shift+Tab", "AB", "Tab", "Tab", "BA", "Enter");
    EXPECT_THAT(Kombis(), Says("AA, A 5, BB"));
    other.Cancel();
    Press(work, "Enter");
    EXPECT_THAT(Kombis(), Says("AB, A 5, BA"));
}

class Vorlagen : public Verteilung {
protected:
    // Adds teams with the bib numbers 7 to 1, in this order. The teams with the lowest bib numbers
    // are templates: their forkings are copied to the other teams.
    Vorlagen() {
        for (int startNr = 7; startNr >= 1; --startNr) {
            AddTeam({startNr == 2 ? "AA" : "", QString("#%1").arg(startNr)},
                    {{"StartNr", startNr}});
        }
        AddLaeufer(3, 201, "");
        AddLaeufer(3, 3, "BB"); // the templates have no such runner
        AddTeam({"", "#9"}, {{"KatNr", AddKat("D21", {1, 2})}});
    }
    void Distribute(const QString& count, const QString& answers) {
        InNextDialog([=](TZNForm* dialog) {
            EXPECT_EQ(static_cast<TQVKombiAutoForm*>(dialog)->fld_Kat->text(), "H21");
            Press(dialog, count, "Enter");
        });
        for (const QString& answer : answers.split(' ')) AnswerNextBox(answer);
        Click(static_cast<TQVBahnVerteilungForm*>(work.data())->miKombiAuto);
    }
    QString Legs() const {
        QStringList legs;
        for (const QString& row : Rows(View())) legs += row.section(' ', 6).remove(" K12");
        return legs.join(", ");
    }
};

TEST_F(Vorlagen, AreCopiedToTheOtherTeamsInRotation) {
    Open<TQVBahnVerteilungForm>();
    const auto startNr = [this] { return View().FocusedValue(Teiln::StartNr); };
    EXPECT_EQ(startNr(), 1); // not the first team entered
    Distribute("7", "Enter");
    EXPECT_EQ(ShownBoxes().last(), "Keine Staffeln mehr zu bearbeiten");
    work->miSuchen->setFocus();
    Press(work, "5");
    EXPECT_EQ(startNr(), 5);
    const QString before = Kombis();
    Distribute("3", "Enter"); // No, as some teams have other forks
    EXPECT_EQ(Kombis(), before);
    Distribute("3", "Ja");
    EXPECT_EQ(Legs(), "#1, AA #2, #3, #1, AA #2 BB, #3, #1, #9");
    EXPECT_EQ(wk.Value("TeilnSt", wk.Find("TeilnSt", "LNr", 201), "TbNr"), 2);
    Distribute("0", "Ja");
    EXPECT_EQ(Legs(), "#1, #1, #1, #1, #1 BB, #1, #1, #9");
}

TEST_F(Vorlagen, AreByDefaultTheFirstTeamsWithCombinations) {
    for (int runner = 1; runner <= 8; ++runner) { // the teams with bib numbers 7 to 4
        wk.Set("TeilnSt", runner, {{"Var", ""}, {"TbNr", QVariant()}});
    }
    Open<TQVBahnVerteilungForm>();
    InNextDialog([](TZNForm* dialog) {
        EXPECT_EQ(static_cast<TQVKombiAutoForm*>(dialog)->fld_Anz->Value(), 3);
        Press(dialog, "Enter");
    });
    Click(static_cast<TQVBahnVerteilungForm*>(work.data())->miKombiAuto);
    EXPECT_EQ(Legs(), "#1, AA #2, #3, #1, AA #2 BB, #3, #1, #9");

    for (int runner = 13; runner <= 14; ++runner) {
        wk.Set("TeilnSt", runner, {{"Var", ""}, {"TbNr", QVariant()}});
    }
    AnswerNextBox("Enter");
    Click(static_cast<TQVBahnVerteilungForm*>(work.data())->miKombiAuto);
    EXPECT_THAT(ShownBoxes().last(), Says("Die erste Staffel dieser Kategorie hat noch keine"));
}

TEST_F(Vorlagen, RequireAnAnswerIfThereAreFinishTimes) {
    wk.Set("Teiln", 2, {{"Ziel2", 30 * Zeit::Minute}});
    Open<TQVBahnVerteilungForm>();
    wk.Add("Chip", {{"IdNr", 1}});
    const QString before = Kombis();
    Distribute("1", "Enter"); // Enter means No
    EXPECT_THAT(ShownBoxes().last(), Says("Einige Staffeln haben bereits Zielzeiten."));
    EXPECT_EQ(Kombis(), before);
    Distribute("6", "Ja"); // no message box follows
    EXPECT_EQ(Legs(), "#1, AA #2, #3, #4, #5 BB, #6, #1, #9");
}

// --- The lists ---

TEST_F(Verteilung, CheckReportsTeamsThatRepeatAVariantOfASimpleCourse) {
    const int d21 = AddKat("D21", {2, 2});
    AddTeam({"#1", "#2"}, {{"KatNr", d21}});
    AddTeam({"#2", "#2"}, {{"KatNr", d21}});
    // The course has fewer variants than legs.
    AddTeam({"#1", "#2", "#1"}, {{"KatNr", AddKat("D14", QList<int>(3, AddBahn("Park", 0, 2)))}});
    Open<TQVRptBahnVerteilungPruefenForm>();
    EXPECT_THAT(Lines().filter("***"),
                ElementsAre("*** Varianten fehlen oder kommen doppelt vor: 2  OLG Altdorf 2"));
}

TEST_F(Verteilung, CheckShowsAllMapsOfALegWithExtraRunners) {
    AddLaeufer(AddTeam({"AB", "#2", "BA"}), 101, "BB");
    Open<TQVRptBahnVerteilungPruefenForm>();
    EXPECT_TRUE(Lines().contains("AB, BB|#2K12|BA"));
}

TEST_F(Verteilung, CheckReportsAllFaults) {
    const QString dots(20, '.');
    AddLaeufer(AddTeam({"AB", "#2", "BA"}), 101, "");
    AddTeam({"AB", "#1", "AA"}, {{"AKKen", true}});
    AddTeam({"", "", "AA"});
    AddTeam({"AB", "BA"}, {{"KatNr", AddKat("D21", {1, 1})}});
    AddStaffel(ReserveKatNr, {""});
    Open<TQVRptBahnVerteilungPruefenForm>();
    EXPECT_THAT(Lines(),
                ElementsAre("*** Varianten fehlen oder kommen doppelt vor: 2  " +
                                MLText("AK_notclass") + " OLG Altdorf 2",
                            Says("!!! Teilbahnen ohne Posten"), "     2 Kurz #1",
                            Says("1|OLG Altdorf 1|H21|!!! Strecken"), "AB|#2K12|BA",
                            Says("2|" + MLText("AK_notclass") + " OLG Altdorf 2|H21|*** Varianten"),
                            "AB|#1|AA", "3|OLG Altdorf 3|H21|--- Eingabe fehlt",
                            dots + '|' + dots + "|AA", "4|OLG Altdorf 4|D21|OK", "AB|BA",
                            RptMark::Bold + QString("Was nicht zusammenpasst"),
                            Says("1  OLG Altdorf 1: Keine Kombination, Strecken: 1 "),
                            Says("3  OLG Altdorf 3: Keine Kombi")));
}

TEST_F(Verteilung, CheckShowsTheVariantNumberAndItsNameInTheFile) {
    SetTeil(2, "2A", {50}, {{"ImportVar", "3"}});
    AddTeam({"AB", "#2", "BA"});
    Open<TQVRptBahnVerteilungPruefenForm>();
    EXPECT_TRUE(Lines().contains("AB|#2 3|BA"));
}

TEST_F(Verteilung, CheckAllowsRepeatedVariantsWithTheSameControls) {
    for (const char* teil : {"2A", "2B"}) SetTeil(1, teil, {41, 42});
    const int d21 = AddKat("D21", {1, 1});
    AddTeam({"AA", "BA"}, {{"KatNr", d21}});
    AddTeam({"AA", "AB"}, {{"KatNr", d21}});
    Open<TQVRptBahnVerteilungPruefenForm>();
    EXPECT_THAT(Lines(), ElementsAre(Says("*** Varianten"), "1|OLG Altdorf 1|D21|OK", "AA|BA",
                                     Says("2|OLG Altdorf 2|D21|*** Varianten"), "AA|AB"));
}

TEST_F(Verteilung, TooFewColumnsForTheLegsAreReportedOnce) {
    Open<TQVRptBahnVerteilungPruefenForm>();
    for (TRptLabel& column : list->ReportWriter.RptLabelListe[2]) {
        if (column.SerienIndex > 2) column.ShowField = false;
    }
    AnswerNextBox("Enter");
    Press(list, "F5", "F5");
    EXPECT_THAT(ShownBoxes(), ElementsAre(Says("Das Layout zeigt zu wenig Spalten")));
}

class VerteilungList : public Verteilung {
protected:
    VerteilungList() {
        SetTeil(1, "2A", {41, 42, 43, 44, 45, 46, 47, 48});
        AddLaeufer(AddTeam({"AA", "#2", "BB"}), 201, "#2", "Meier");
        wk.Set("TeilnSt", 4, {{"Vorname", "Eva"}, {"Jgg", 1985}, {"Maennlich", false}});
        AddTeam({"", ""}, {{"KatNr", AddKat("D21", {0, 2})}, {"ClubNr", 77}});
        window = Open<TQVRptBahnVerteilungForm>();
    }
    const QString S = MLText("S_Startcourse"), Z = MLText("Z_Finishcourse");
    TQVRptBahnVerteilungForm* window;
};

TEST_F(VerteilungList, ShowsTheControlsOfEachRunner) {
    QStringList lines = Lines();
    lines.replaceInStrings(QRegularExpression(R"((\d,\d{3}) [^|]*)"), "\\1");
    EXPECT_THAT(lines, ElementsAre(Says("2|"), "1|L1", "2|L2|Kurz|#" + KombiPlaceholder,
                                   "1|OLG Altdorf 1|H21|10:00:00",
                                   "1|L1|Lang|AA|3,000|" + S + "|31|33|41|42|43|44|45|46",
                                   "47|48|" + Z, "2|L2|Kurz|#2 K12|1,500|" + S + "|50|" + Z,
                                   "*2|Eva Meier|Kurz|#2 K12|1,500|" + S + "|50|" + Z,
                                   "3|L3|Lang|BB|3,000|" + S + "|32|33|42|" + Z));
}

// Runners of an unforked course need no stored forking. The list still shows the course's only
// forking ("#1" or "AA"), so that an exported list can be imported again.
TEST_F(VerteilungList, ShowsUnforkedCoursesForAllRunners) {
    const int wald = AddBahn("Wald", 0, 1), park = AddBahn("Park", 2, 1);
    SetTeil(wald, "1A", {50}, {{"ImportVar", "Wald"}});
    wk.Set("Kat", 2, {{"BahnNr1", wald}, {"BahnNr2", park}});
    Press(list, "F5");
    EXPECT_THAT(Lines(),
                testing::IsSupersetOf({Says("1|L1|Wald|#1 Wald|1,500"), Says("2|L2|Park|AA|")}));
    EXPECT_TRUE(Record(2).contains("\"Wald\";#1;\"1,500\";"));
    InstallPublishAndExportOutputs();
    InNextDialog([](TZNForm* dialog) { Press(dialog, "Esc"); });
    Click(window->miExport);
    Click(window->miExportBahnVerteilungKurz);
    EXPECT_EQ(Record(2), ";2;#1;AA;;;;;;;;;");
}

TEST_F(VerteilungList, KeepsATeamWithAllItsLinesOnOnePage) {
    QStringList blocks;
    for (const TReportZeile& zeile : list->ReportWriter.ZeilenListe) {
        if (zeile.zTyp == ztCondFF) blocks += zeile.Zeilentext;
    }
    EXPECT_THAT(blocks, ElementsAre("3", "6"));
}

TEST_F(VerteilungList, ExportsBothLayouts) {
    EXPECT_THAT(list->GetCSVHeader(), Says("QV0020;Stnr;Club-Nr.;Verein;Bez;Katnr;"));
    const QString team = ";1;1;\"OLG Altdorf\";\"1\";1;\"H21\";";
    EXPECT_THAT(Record(1).split("\r\n"),
                ElementsAre(team + "0;1;1;\"L1\";\"\";;M;1;\"Lang\";AA;\"3,000\";20;" + S +
                                ";31;33;41;42;43;44;45;46;47;48;" + Z + ';',
                            Says(team + "0;2;1;\"L2\""),
                            team + "X;2;2;\"Meier\";\"Eva\";1985;F;2;\"Kurz\";#2;\"1,500\";;" + S +
                                ";50;" + Z + ';',
                            Says(team + "0;3;1;")));
    EXPECT_THAT(Record(2), Says(";2;77;\"\";\"2\";2;\"D21\";0;1;1;\"L1\";\"\";;M;;\"\";;;;" + S +
                                ';' + Z + ";\r\n"));
    EXPECT_EQ(Record(3), "???");

    InstallPublishAndExportOutputs();
    InNextDialog([](TZNForm* dialog) { Press(dialog, "Esc"); });
    Click(window->miExport);
    Click(window->miExportBahnVerteilungKurz);
    EXPECT_THAT(list->GetCSVHeader(), Says("QV0022;Stnr;Kombination1;Kombination2;"));
    EXPECT_EQ(Record(1), ";1;AA;#2;BB;;;;;;;;");
}

TEST_F(VerteilungList, LabelsHaveTheWholeTeam) {
    TSampleLabel label;
    list->LabelPrintout = &label;
    list->OpenTables();
    list->WriteLabelFields(1);
    list->CloseTables();
    list->LabelPrintout = nullptr;
    EXPECT_THAT(label.Felder,
                testing::IsSupersetOf({"82=OLG Altdorf 1", "31.1=AA", "27.1=Lang", "30.3=*2",
                                       "31.3=#2 K12", "27.3=Kurz", "31.4=BB"}));
}

// A late entry may need the map.
TEST_F(VerteilungList, SpareMapsArePrinted) {
    AddLaeufer(1, 202, "#3", "N.N.");
    Press(list, "F5");
    EXPECT_THAT(Lines(), testing::Contains(Says("*2|N.N.|Kurz|#3")));
    EXPECT_EQ(Record(1).count("\r\n"), 4);
}

TEST_F(Verteilung, CountsAllRunnersAndSpareMaps) {
    AddLaeufer(AddTeam({"BA", "#10", "AB"}), 301, "BA");
    AddLaeufer(AddTeam({"AB", "#2", "AB"}), 301, "AB", "N.N.");
    AddLaeufer(2, 302, "", "N.N.");
    AddLaeufer(AddTeam({"AB", "#2", "AB"}, {{"ClubNr", VakantClubNr}}), 301, "AB", "N.N.");
    AddTeam({"AC", "#13", "A"});
    const int huge = AddKat("Elite", {AddBahn("Gross", 10, 10), 0, 0, 2});
    AddBahn("Leer", 1, 1);
    for (const char* kombi : {"JJJJJJJJJJ", "ABCDEFGHIJ", "JJJJJJJJJJ"}) AddStaffel(huge, {kombi});
    Open<TQVRptBahnVerteilungTzForm>();
    QStringList lines = Lines();
    lines.replaceInStrings(QRegularExpression(R"((\d,\d{3}) [^|]*)"), "\\1");
    EXPECT_THAT(lines, ElementsAre("1|Lang|2 Varianten|2 Teile", "AB|3,000|2|0|3+1*|6",
                                   "BA|3,000|1|0|0+1*|2", "- ohne Kombination -|1|0|1|2",
                                   Says("2|Kurz|"), "#2 K12|1,500|0|2|0|0|2", "#10|0,000|0|1|0|0|1",
                                   "- ohne Kombination -|0|1|0|0|1", Says("3|Gross|"),
                                   "ABCDEFGHIJ|0,000|1|0|0|0|1", "JJJJJJJJJJ|0,000|2|0|0|0|2"));
}

} // namespace
