#include "Lists.h"
#include "finish/cards/CardCorrections.h"
#include "finish/evaluation/OLChipInsCode.h"
#include "finish/lists/QVRptZielChipsCodeKontrolle.h"
#include "finish/lists/QVRptZielChipsPostenWerten.h"
#include "finish/lists/QVRptZielSIStationenNotStarted.h"
#include "finish/timing/log/FinishLog.h"

namespace {

class CorrectionRuns : public ListsTest {
protected:
    static void AnswerCode(const QString& code) {
        InNextDialog([code](TZNForm* form) {
            Press(dynamic_cast<TOLChipInsCodeForm&>(*form).fld_CodeNr, code, "Enter");
        });
    }
    QString Card(const char* runner) const { return CardOf(Runner(runner)).section(": ", 1); }
    int XtraCode(int runner) const { return Wk.Value("TeilnSt", runner, "NCKen").toInt(); }
};

// --- Cards ---

TEST_F(CorrectionRuns, ACreditedControlIsInsertedAtItsPlace) {
    const struct {
        QList<int> Course, Punched;
        int Code;
        const char* Expected; // "" if nothing changes
        bool IsDaze = false;
    } cases[] = {
        {{31, 32, 33}, {31, 47, 33}, 32, "31 47 +32 33"},
        {{31, 32, 33}, {32, 33}, 31, "+31 32 33"},
        {{31, 32, 33}, {31, 32}, 33, "31 32 +33"},
        {{31, 32, 33}, {31, 32, 250}, 33, "31 32 +33 250", true},
        {{31, 32, 33}, {250, 31, 33, 250}, 32, "250 31 +32 33 250", true},
        {{50, 31, 50, 32}, {31, 32}, 50, "+50 31 +50 32"},
        {{50, 31, 50, 32}, {50, 31, 32}, 50, "50 31 +50 32"},
        {{50, 31, 33, 50}, {31, 50, 31, 33}, 50, "+50 31 50 31 33 +50"}, // an additional punch
        {{31, 32, 33}, {31}, 32, "31 +32"},
        {{31, 32, 33}, {31, 32}, 32, ""},
        {{31, 32, 33}, {31, 33}, 47, ""},
        {{31}, {}, 31, ""},
    };
    for (const auto& each : cases) {
        TChipSatz card(Wk.Daten());
        card.ChipVersion = each.IsDaze ? ChipTyp::Daze : ChipTyp::SI6;
        card.Sollposten = each.Course;
        for (const int code : each.Punched) card.Stempel.Add(0, code, Zeit::Minute);
        card.CheckCode();
        QStringList punches;
        if (CreditControl(card, each.Code)) {
            for (const TTeilnStempel& punch : card.Stempel) {
                punches +=
                    (punch.CodeZeit == Zeit::Credited ? "+" : "") + QString::number(punch.CodeNr);
            }
        }
        EXPECT_EQ(punches.join(' '), each.Expected);
        EXPECT_FALSE(CreditControl(card, each.Code)) << each.Expected;
    }
}

TEST_F(CorrectionRuns, AFailedControlIsCreditedOnceToAllRunners) {
    Wk.Set("Kat", 1, {{"Xtra3", true}});
    Wk.Set("Teiln", A, {{"NCKen1", 3}, {"NCKen2", 3}, {"NCKen3", 3}, RaceField("Ziel1=30")});
    Wk.Set("Teiln", B, {{"NCKen1", 4}, {"NCKen3", 3}});
    Wk.Set("TeilnSt", Runner("B1"), {{"Gesagt", "4"}});
    const int kept = AddXtra(A, 301, "A3", 8000013), xtra = AddXtra(B, 301, "X", 4711);
    Wk.Set("TeilnSt", xtra, {{"Var", "A"}, {"NCKen", 3}});
    Wk.Set("TeilnSt", kept, {{"Var", "A"}, {"NCKen", 3}});
    for (const char* runner : {"A1", "A2", "A3", "B1"}) {
        PutCard(runner, "31=10:05 33=10:07 finish=10:30");
    }
    PutCard("B3", "31=10:05");
    PutCard("X", "31=10:05 33=10:07"); // the finish punch is missing, too

    AnswerCode("32");
    auto* const window = Open<TQVRptZielChipsPostenWertenForm>();
    const std::vector<int> fields{Feld::Nachname, Feld::Zeit};
    EXPECT_THAT(Lines(window, fields),
                ElementsAre(testing::EndsWith("Posten 32"), "A1 30:00", "A3", "B1 Disqu",
                            "B3 Fehlst", "X Disqu", "+++ Anzahl korrigierte Teilnehmer: 5"));
    EXPECT_EQ(Legs(A, 3), "30 -/3 -"); // leg 2 has another control
    EXPECT_EQ(Legs(B, 3), "-/4 - -/3");
    EXPECT_EQ(XtraCode(kept), 0);
    EXPECT_EQ(XtraCode(xtra), 4);
    EXPECT_EQ(CardOf(kept), "8000099: 31 32 33");
    EXPECT_EQ(Card("A2"), "31 33");
    EXPECT_EQ(Wk.Count("Kat"), 1);

    AnswerCode("32");
    Click(window->miRefresh);
    EXPECT_EQ(Lines(window).back(), "+++ Anzahl korrigierte Teilnehmer: 0");
    AnswerNextBox("Esc");
    Click(window->miRefresh);
    EXPECT_EQ(Lines(window).back(), "+++ Aktion abgebrochen");
    EXPECT_EQ(Listed(window), "A1 A3 B1 B3 X");
    EXPECT_EQ(Card("A1"), "31 32 33");
}

// If the extra runner X gets the control first, he counts for the team and takes over the record of
// runner A2. But A2 must get the control too.
TEST_F(CorrectionRuns, AControlIsCreditedToAllRunnersOfALegInAnyOrder) {
    Wk.Set("Kat", 1, {{"Xtra2", true}});
    Wk.Set("Teiln", A, {{"NCKen2", 3}, RaceField("Ziel2=20")});
    const int xtra = AddXtra(A, 201, "X", 4711);
    Wk.Set("TeilnSt", xtra, {{"Var", "B"}, {"NCKen", 3}, {"Ziel", RaceTime("30")}});
    for (const char* runner : {"A2", "X"}) PutCard(runner, "31=10:05 33=10:07");

    AnswerCode("99");
    auto* const window = Open<TQVRptZielChipsPostenWertenForm>();
    for (const char* column : {"StartNr", "LNr"}) {
        window->tvReportAuswahl->Column(column).SetSortOrder(soDescending);
    }
    AnswerCode("42");
    Click(window->miRefresh);
    EXPECT_EQ(Listed(window), "A2 X");
    EXPECT_EQ(Legs(A, 2), "- 20");
    EXPECT_EQ(Wk.Find("TeilnSt", "NCKen", 3), -1);
}

TEST_F(CorrectionRuns, AControlIsCreditedToTheSelectedRunnerEvenIfAnotherCounts) {
    Wk.Set("Kat", 1, {{"Xtra1", true}});
    Wk.Set("TeilnSt", AddXtra(A, 101, "X", 8000051), {{"Var", "A"}});
    const auto read = [&](const QString& text) {
        TCardTables db(Wk.Daten());
        ProcessReadCard(db, ToChipSatz(Wk.Daten(), RelayTest::Card(text)), {});
    };
    read("11 31 33 @30");
    AnswerCode("99");
    auto* const window = Open<TQVRptZielChipsPostenWertenForm>();
    TZNAuswahlView& runners = *window->tvReportAuswahl;
    Click(window->btn_Alles);
    ClickAt(&runners,
            runners.CellRect(runners.FindRecord("Name", "A1"), runners.Column("Name")).center());
    ASSERT_EQ(runners.SelectedCount(), 1);
    read("51 31 33 @28");
    EXPECT_EQ(Legs(A, 1), "28/3");

    AnswerCode("32");
    Click(window->miRefresh);
    EXPECT_EQ(Listed(window), "A1");
    EXPECT_EQ(Legs(A, 1), "30");
    Click(window->btn_RefreshAuswahl);
    EXPECT_EQ(runners.SelectedCount(), 1);
    EXPECT_TRUE(runners.IsSelected(runners.FindRecord("Name", "A1")));
}

TEST_F(CorrectionRuns, HandlesMoreRunnersThanATransactionCanLock) {
    for (std::size_t i = 0; i < CorrectionBatchSize + 2; ++i) {
        const QString name = QString("R%1").arg(i);
        Wk.Set("Teiln", Wk.AddTeam("H21", name, {name}), {{"NCKen1", 3}});
        Wk.Set("TeilnSt", Runner(name), {{"Var", "A"}});
        PutCard(name, "31=10:05 33=10:07");
    }
    AnswerCode("32");
    EXPECT_EQ(Lines(Open<TQVRptZielChipsPostenWertenForm>()).back(),
              "+++ Anzahl korrigierte Teilnehmer: 27");
    EXPECT_EQ(Wk.Find("Teiln", "NCKen1", 3), -1);
}

TEST_F(CorrectionRuns, CardAndResultCodeStayConsistentIfATeamIsLocked) {
    for (const int team : {A, B}) Wk.Set("Teiln", team, {{"NCKen1", 3}});
    for (const char* runner : {"A1", "B1"}) PutCard(runner, "31=10:05 33=10:07");
    TKarteiTable other = Wk.Table("Teiln");
    other.Open();
    other.Locate("IdNr", B);
    other.Edit();
    TCardTables db(Wk.Daten());
    EXPECT_ANY_THROW(CreditControlForRunners(db, std::vector{Runner("A1"), Runner("B1")}, 32));
    other.Cancel();
    EXPECT_EQ(Card("A1") + ", " + Card("B1"), "31 33, 31 33");
    EXPECT_EQ(Legs(A, 1), "-/3");
}

TEST_F(CorrectionRuns, TheCodeCheckChangesOnlyOKAndMispunches) {
    Wk.Add("BahnTeil", {{"BahnNr", 1},
                        {"TbNr", 1},
                        {"Var", "C"},
                        {"CodeNr1", 31},
                        {"CodeNr2", 2},
                        {"CodeNr3", 3},
                        {"CodeNr4", 4},
                        {"CodeNr5", 5},
                        {"CodeNr6", 6}});
    Wk.Set("TeilnSt", Runner("A3"), {{"Var", "C"}});
    Wk.Set("TeilnSt", Runner("B3"), {{"Var", QVariant()}});
    Wk.Set("Teiln", A, {{"NCKen1", 3}});
    Wk.Set("Teiln", B, {{"NCKen1", 2}, {"NCKen2", 4}, {"NCKen3", 3}});
    for (const int team : {A, B}) {
        for (const char* ziel : {"Ziel1=30", "Ziel2=30", "Ziel3=30"})
            Wk.Set("Teiln", team, {RaceField(ziel)});
    }
    for (const char* runner : {"A1", "A2", "A3", "B1", "B2", "B3"}) {
        PutCard(runner, "31=10:05 32=10:06 33=10:07 finish=10:30");
    }
    auto* const window = Open<TQVRptZielChipsCodeKontrolleForm>();
    EXPECT_EQ(Listed(window), "A1 A2 A3 B3"); // no course to check B3's card
    EXPECT_EQ(Legs(A, 3), "30 30/3 30/3");    // gaps in a card are never "given up"
    EXPECT_EQ(Legs(B, 3), "30/2 30/4 30/3");

    Wk.Add("PosReserv", {{"CodeNr", 42}, {"ReserveCodeNr", 32}});
    Click(window->miRefresh);
    EXPECT_EQ(Listed(window), "A1 A2 A3 B3 A2 B3");
    EXPECT_EQ(Legs(A, 3), "30 30 30/3");

    // An official's decision is kept and listed.
    TCardTables db(Wk.Daten());
    CorrectCardAndGetRunnerIdNr(db, *db.LocateAndLoadCard(Runner("A3")), {.NCKen = Wertung::OK});
    Click(window->miRefresh);
    EXPECT_EQ(Legs(A, 3), "30 30 30");

    // A deleted finish is replaced by the card's.
    Wk.Set("Teiln", A, {{"Ziel1", Zeit::Keine}});
    Click(window->miRefresh);
    EXPECT_THAT(Lines(window, {Feld::Nachname, Feld::Zielzeit}), testing::Contains("A1 10:30:00"));
}

// The course was corrected after the finish.
TEST_F(CorrectionRuns, TheCodeCheckKeepsDecisionsAboutACorrectedCard) {
    TCardTables db(Wk.Daten());
    for (const char* runner : {"A1", "B1"}) {
        PutCard(runner, "31=10:05 42=10:06 33=10:07 finish=10:30");
        db.Refresh();
        CorrectCardAndGetRunnerIdNr(db, *db.LocateAndLoadCard(Runner(runner)),
                                    {.Ziel = RaceTime("29")});
    }
    EXPECT_EQ(Legs(A, 1) + ' ' + Legs(B, 1), "29/3 29/3");
    Wk.Add("PosReserv", {{"CodeNr", 32}, {"ReserveCodeNr", 42}});
    db.Refresh();
    CorrectCardAndGetRunnerIdNr(db, *db.LocateAndLoadCard(Runner("B1")),
                                {.NCKen = Wertung::Fehlstempel});
    auto* const window = Open<TQVRptZielChipsCodeKontrolleForm>();
    EXPECT_EQ(Legs(A, 1) + ' ' + Legs(B, 1), "29 29/3");
    EXPECT_THAT(Lines(window), testing::Contains(testing::StartsWith("Von Hand")));
    EXPECT_EQ(Lines(window).back(), "+++ Anzahl korrigierte Teilnehmer: 1");
}

// --- Runners who didn't start ---

using TNotStartedForm = TQVRptZielSIStationenNotStartedForm;

TEST_F(CorrectionRuns, MarkingRunnersAsNotStartedCanBeUndone) {
    AddRace(Wk, R"(D21 AnzL=3
                       C 30 -/2 90 ClubNr=7 StartNr=3
                       V - - - ClubNr=0 StartNr=4)");
    Vacate("V", 3);
    const int xtra = AddXtra(A, 201, "X", 4711);
    PutStationPunch(8000011, 51, "0");
    PutStationPunch(8000012, 10, "20");
    PutStationPunch(8000013, 6, "50");
    PutStationPunch(8000022, 2, "50"); // a control
    PutCard("B1", "31=10:05");
    Wk.Set("Teiln", A, {{"NCKen2", 1}});

    auto* const window = Open<TNotStartedForm>();
    EXPECT_THAT(Lines(window), IsEmpty());
    AnswerNextBox("Nein");
    Click(window->btn_Start);
    EXPECT_EQ(Listed(window), "X A3 B3");
    EXPECT_THAT(Lines(window),
                testing::IsSupersetOf({"Startstempels: Ja Anzahl Startstempel: 1",
                                       "Loeschstempels: Nein", "Anzahl eingelesene Chips: 1",
                                       "Anzahl Teilnehmer: 3", "+++ Aktion abgebrochen"}));
    EXPECT_EQ(Legs(A, 3) + ", " + Legs(B, 3), "- - -, - - -"); // A2 punched at the check

    Click(window->fld_ClearStempel);
    AnswerNextBox("Ja");
    Click(window->btn_Start);
    EXPECT_EQ(Legs(A, 3) + ", " + Legs(B, 3), "- - -, - - -/1");
    EXPECT_EQ(XtraCode(xtra), 1);
    Click(window->btn_Start);
    EXPECT_EQ(Lines(window).back(), "+++ Es wurden keine fehlenden Teilnehmer gefunden.");

    Wk.Set("Teiln", A, {{"NCKen1", 1}}); // A1 has a punch
    AnswerNextBox("Ja");
    Click(window->btn_Undo);
    EXPECT_EQ(Legs(A, 3) + ", " + Legs(B, 3), "-/1 - -, - - -");
    EXPECT_EQ(XtraCode(xtra), 0);
}

// If the extra runner X were reset first, he would take over the record of runner A2, who would
// then stay marked as not started.
TEST_F(CorrectionRuns, TheRegularAndTheExtraRunnerOfALegAreBothReset) {
    Wk.Set("Kat", 1, {{"Xtra2", true}});
    Wk.Set("Teiln", A, {{"NCKen2", 1}});
    const int xtra = AddXtra(A, 201, "X", 4711);
    Wk.Set("TeilnSt", xtra, {{"NCKen", 1}});
    TCardTables db(Wk.Daten());
    EXPECT_THAT(SetNotStartedAndListSkipped(db, std::vector{xtra, Runner("A2")}, false), IsEmpty());
    EXPECT_EQ(Legs(A, 3), "- - -");
    EXPECT_EQ(Wk.Find("TeilnSt", "NCKen", 1), -1);
}

// An official has decided that the finish of B1 doesn't count.
TEST_F(CorrectionRuns, AWholeTeamIsResetExceptARunnerWithAFinish) {
    Wk.Set("Teiln", A, {{"NCKen1", 1}, {"NCKen2", 1}, {"NCKen3", 1}});
    Wk.Set("Teiln", B, {{"NCKen1", 1}, {"Ziel1", RaceTime("30")}});
    TCardTables db(Wk.Daten());
    const std::vector runners{Runner("A1"), Runner("A2"), Runner("A3"), Runner("B1")};
    EXPECT_THAT(SetNotStartedAndListSkipped(db, runners, false), ElementsAre(Runner("B1")));
    EXPECT_EQ(Legs(A, 3) + ", " + Legs(B, 3), "- - -, -/1 - -");
}

TEST_F(CorrectionRuns, ACardWithSeveralRecordsCountsOnce) {
    PutCard("A1", QString("31=10:05 ").repeated(70).trimmed());
    PutCard("A2", "31=10:05");
    const int again = AddXtra(A, 201, "A2", 8000012);
    Wk.Add("Chip", {{"IdNr", again}, {"TbNr", 1}, {"ChipCnt", 1}, {"ChipNr", 8000099}});
    PutStationPunch(99, 10, "0");

    auto* const window = Open<TNotStartedForm>();
    AnswerNextBox("Nein");
    Click(window->btn_Start);
    EXPECT_THAT(Lines(window), testing::Contains("Anzahl eingelesene Chips: 2"));
}

TEST_F(CorrectionRuns, ARunnerWhoOnlyTestedHisCardIsMarkedAsNotStarted) {
    const auto readAt = [](QTime time) {
        return [time](TChipSatz& card) { card.LeseZeit = {QDate(2024, 5, 12), time}; };
    };
    PutCard("A1", "", readAt(QTime(9, 30)));
    PutCard("B1", "31=10:05 32=10:10 33=10:15 finish=10:30", readAt(QTime(10, 31)));
    PutStationPunch(99, 10, "0");
    AnswerNextBox("Ja");
    Click(Open<TNotStartedForm>()->btn_Start);
    EXPECT_EQ(Legs(A, 3) + ", " + Legs(B, 3), "-/1 -/1 -/1, - -/1 -/1");
}

// A runner who is wrongly marked as not started would no longer be listed as missing.
TEST_F(CorrectionRuns, NobodyIsMarkedWithoutStationDataOrDespiteAPunch) {
    auto* const window = Open<TNotStartedForm>();
    Click(window->btn_Start);
    EXPECT_THAT(Lines(window).back(), testing::StartsWith("+++ Niemand wurde markiert"));
    EXPECT_EQ(Listed(window), "");

    PutStationPunch(99, 10, "0");
    Wk.Add("SpPunch", {{"StIdNr", A}, {"LNr", 1}, {"CodeNr", 47}, {"WKZeit", RaceTime("20")}});
    Wk.Set("SIPunch", 1, {{"Boardnumber", 4711}});
    const QDateTime raceDay(QDate(2024, 5, 12), QTime(12, 0)); // A2's punch is from a Wednesday
    Wk.Add("SIStation", {{"SILesezeit", raceDay}});
    Wk.Add("SIPunch", {{"ChipNr", 8000012},
                       {"ModeId", 10},
                       {"ChipStempelTag", 3},
                       {"ChipStempel", 10 * Zeit::Stunde}});
    Wk.Set("TeilnSt", Runner("B1"), {{"ChipNr", 0}});
    AnswerNextBox("Enter"); // Enter means "Nein"
    Click(window->btn_Start);
    EXPECT_THAT(ShownBoxes().join(' ').toStdString(),
                testing::AllOf(HasSubstr("4 Teilnehmer haben keinen"),
                               HasSubstr("1 davon haben keine Chipnummer")));
    EXPECT_EQ(Legs(A, 3) + ", " + Legs(B, 3), "- - -, - - -");
    EXPECT_EQ(Listed(window), "A3 B1 B2 B3 A2"); // A2 is listed separately
    EXPECT_THAT(Lines(window),
                Contains(HasSubstr("(4711): 1 Stempel, davon 0 von einem anderen Tag")));
    EXPECT_THAT(Lines(window), Contains(HasSubstr("Nicht markiert, weil ein Stempel")));
}

TEST_F(CorrectionRuns, ARunnerWhoFinishesDuringTheQuestionIsNotMarked) {
    PutStationPunch(99, 10, "0");
    auto* const window = Open<TNotStartedForm>();
    InNextDialog([&](TZNForm* box) {
        PutCard("A1", "31=10:05");
        Wk.Set("Teiln", B, {RaceField("Ziel1=30"), {"NCKen2", 2}});
        Click(box->findChild<QAbstractButton*>("btn_Yes"));
    });
    Click(window->btn_Start);
    EXPECT_EQ(Legs(A, 3) + ", " + Legs(B, 3), "- -/1 -/1, 30 -/2 -/1");
    EXPECT_THAT(Listed(window).toStdString(), testing::EndsWith("B3 A1 B1 B2"));
}

TEST_F(CorrectionRuns, RequiresPunchesAndRunners) {
    auto* const window = Open<TNotStartedForm>();
    SelectLeg(window, 0);
    AnswerNextBox("Enter");
    Click(window->btn_Start);
    Click(window->fld_CheckStempel);
    Click(window->fld_StartStempel);
    AnswerNextBox("Enter");
    Click(window->btn_Undo);
    EXPECT_THAT(ShownBoxes(),
                ElementsAre("Keine Teilnehmer ausgewaehlt", "Keine Stempel ausgewaehlt"));
    EXPECT_THAT(Lines(window), IsEmpty());
}

} // namespace
