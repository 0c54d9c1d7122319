#include "chips/settings/ChipSettings.h"
#include "data/rules/times/LegResult.h"
#include "finish/cards/CardCorrections.h"
#include "finish/cards/CardList.h"
#include "finish/cards/CardRecheck.h"
#include "finish/checks/BatchCorrections.h"
#include "finish/checks/FinishCheck.h"
#include "finish/timing/log/FinishLog.h"
#include "support/finish/Relay.h"

using testing::HasSubstr;

namespace {

class Intake : public RelayTest {
protected:
    TStoredCard Read(const QString& text, const TReadCardOptions& options = {}) {
        return Read(Card(text), options);
    }
    TStoredCard Read(const TBaseControlCard& card, const TReadCardOptions& options = {}) {
        TChipSatz chip(Wk.Daten());
        card.ChipVersion == ChipTyp::Daze ? chip.ReadFromECard(card) : chip.ReadFromSIKarte(card);
        return ProcessReadCard(Db, chip, options);
    }
    void AllowXtra(const QString& name, int chipNr) {
        Wk.Set("Kat", 1, {{"Xtra1", true}});
        Wk.Set("TeilnSt", AddXtra(A, 101, name, chipNr), {{"Var", "A"}});
    }
    TTeilnStempelList With32() {
        TTeilnStempelList punches = Db.LocateAndLoadCard(1)->Stempel;
        punches.Insert(1, 0, 32, Zeit::Credited);
        return punches;
    }

    TCardTables Db{Wk.Daten()};
};

struct TCase {
    const char* Name;
    const char* Before; // "Teiln.NCKen1=2" of the first record, "2.ChipNr=Null" of a runner
    const char* Cards;
    const char* Legs; // results of team A
    const char* Start2;
    int Owner; // who gets the last card; 7 is a new runner
    const char* Text;
    const char* Remark = "";
};

const TCase Cases[]{
    {"Known", "", "11 31 32 33 @30", "30 - -", "30", 1, "neu eingetragen"},
    {"Forked", "", "12 31 32 33 @60", "- 60/3 -", "-", 2, "neu eingetragen", "Posten: 2(42)"},
    {"NobodyGivesUp", "", "11 @30", "30/3 - -", "30", 1, "neu eingetragen", "1(31) 2(32) 3(33)"},
    {"NoFinish", "", "11 31 32 33 @30-", "-/4 - -", "-", 1, "neu eingetragen", "Zielstempel"},
    {"NoCourse", "Kat.BahnNr1=Null", "11 @30", "30 - -", "30", 1, "neu eingetragen", "Keine Bahn"},
    {"Unknown", "", "99 31 @30", "- - -", "-", 7, "eingefuegt in Reserveplatz"},
    {"UnknownTwice", "", "99 31 @30,99 31 @30", "- - -", "-", 7, "erneut gelesen"},
    {"UnknownOnTwoLegs", "", "99 31 @30,99 31 @90", "- - -", "-", 8, "eingefuegt in Reserveplatz"},
    {"Additional", "1.ChipNrBck=8000077", "77 31 32 33 @30", "30 - -", "30", 1, "neu eingetragen"},
    {"AdditionalFillsTheGap", "1.ChipNrBck=8000077", "11 31 33 @30,77 31 32 @30", "30 - -", "30", 1,
     "Zusatzchip"},
    {"AdditionalComesFirst", "1.ChipNrBck=8000077", "77 31 @30-,11 32 33 @30", "30 - -", "30", 1,
     "Zusatzchip"},
    {"MergedIsReadAgain", "1.ChipNrBck=8000077", "11 31 33 @30,77 32 @30,77 32 @30,11 31 33 @30",
     "30 - -", "30", 1, "erneut gelesen"},
    {"Twice", "2.ChipNr=Null", "11 31 32 33 @30,11 31 32 33 @30", "30 - -", "30", 1,
     "erneut gelesen"},
    {"FinishPunchedLater", "2.ChipNr=Null", "11 31 32 33 @30-,11 31 32 33 @30", "30 - -", "30", 1,
     "ueberschrieben"},
    {"LegsOneAndThree", "3.ChipNr=8000011 2.ChipNr=Null", "11 31 32 33 @30,11 31 32 33 @90",
     "30 - 90", "30", 3, "neu eingetragen", "mehrfach"},
    {"LegThreeAgain", "3.ChipNr=8000011", "11 31 32 33 @30,11 31 33 @90,11 31 33 @90", "30 - 90/3",
     "30", 3, "erneut gelesen", "mehrfach"},
    {"LegWithoutNumber", "3.ChipNr=Null", "11 31 32 33 @30,11 31 32 33 @90", "30 - 90", "30", 3,
     "neu eingetragen", "mehrfach"},
    {"NoLegLeft", "", "11 31 32 33 @30,11 31 32 33 @90", "30 - -", "30", 7,
     "eingefuegt in Reserveplatz"},
    {"NoLegLeftTwice", "", "11 31 32 33 @30,11 31 32 33 @90,11 31 32 33 @90", "30 - -", "30", 7,
     "erneut gelesen"},
    {"BeforeItsStart", "", "11 31 32 33 @30,12 31 42 33 @29", "30 29 -", "30", 2, "neu eingetragen",
     "frueher als Startzeit"},
    {"RentedTwice", "6.ChipNr=8000011", "11 31 32 33 @30,11 31 32 33 @90", "30 - -", "30", 6,
     "neu eingetragen"},
    {"HadGivenUp", "Teiln.NCKen1=2 1.Gesagt=2", "11 31 32 33 @30", "30/2 - -", "30", 1,
     "neu eingetragen"},
    {"HadNotStarted", "Teiln.NCKen1=1", "11 31 32 33 @30", "30 - -", "30", 1, "neu eingetragen"},
    {"RestartNext", "Kat.RestartZ2=70 Teiln.Start2=75", "11 31 32 33 @30", "30 - -", "75", 1,
     "neu eingetragen"},
};

class IntakeCases : public Intake, public testing::WithParamInterface<TCase> {};

} // namespace

TEST_P(IntakeCases, Cards) {
    const TCase& testCase = GetParam();
    for (const QString& change : QString(testCase.Before).split(' ', Qt::SkipEmptyParts)) {
        const QString where = change.section('.', 0, 0);
        const int runner = where.toInt();
        Wk.Set(runner ? "TeilnSt" : where, runner ? runner : 1,
               {RaceField(change.section('.', 1))});
    }
    TStoredCard last;
    for (const QString& card : QString(testCase.Cards).split(',')) last = Read(card);
    EXPECT_EQ(Legs(A, 3), testCase.Legs);
    EXPECT_EQ(StartOf(A, 2), testCase.Start2);
    EXPECT_EQ(last.IdNr, testCase.Owner);
    EXPECT_EQ(last.Text(), testCase.Text);
    EXPECT_NE(CardOf(testCase.Owner), "");
    const std::string remarks = last.Remarks().join('\n').toStdString();
    if (*testCase.Remark) {
        EXPECT_THAT(remarks, HasSubstr(testCase.Remark));
    } else if (!last.IsReserve) {
        EXPECT_EQ(remarks, "");
    }
}

INSTANTIATE_TEST_SUITE_P(Intake, IntakeCases, testing::ValuesIn(Cases),
                         [](const auto& info) { return info.param.Name; });

TEST_F(Intake, ARaceWithoutCoursesReportsNoMissingCourse) {
    Wk.Set("Kat", 1, {{"BahnNr1", {}}});
    TKarteiTable parts = Wk.Table("BahnTeil");
    for (parts.Open(); !parts.IsEmpty();) parts.Delete();
    const TStoredCard card = Read("11 31 @30");
    EXPECT_TRUE(card.HasCourse);
    EXPECT_EQ(card.Remarks(), QStringList());
    EXPECT_EQ(Legs(A, 1), "30");
}

TEST_F(Intake, MassRestartOfTheNextLegIsKept) {
    Wk.Set("Teiln", A, {{"Start2", Zeit::Notstart}});
    Read("11 31 32 33 @30");
    EXPECT_EQ(Legs(A, 1), "30");
    EXPECT_EQ(StartOf(A, 2), "M");
}

TEST_F(Intake, MeasuredFinishIsKeptIfFinishPunchesDoNotCount) {
    Wk.Daten().ChipOptions.PunchZielzeit = false;
    Wk.Set("Teiln", A, {{"Ziel1", RaceTime("29")}});
    Read("11 31 33 @30");
    Read("12 31 42 33 @60-");
    EXPECT_EQ(Legs(A, 3), "29/3 - -");
}

TEST_F(Intake, ReadingAgainKeepsDisqualificationAndCorrections) {
    Wk.Set("TeilnSt", 2, {{"ChipNr", QVariant()}});
    Read("11 31 33 @30");
    Judge(1, Wertung::Disqu);
    Read("11 31 33 @30");
    EXPECT_EQ(Legs(A, 2), "30/4 -");

    CorrectCardAndGetRunnerIdNr(Db, *Db.LocateAndLoadCard(1),
                                {With32(), RaceTime("29"), Wertung::OK});
    Read("11 31 33 @30");
    EXPECT_EQ(Legs(A, 2), "29 -");
    EXPECT_EQ(CardOf(1), "8000011: 31 32 33");
}

TEST_F(Intake, TypedFinishIsKeptIfTheCardHasNone) {
    Wk.Set("Teiln", A, {{"Ziel1", RaceTime("29")}, {"Start2", RaceTime("29")}});
    Read("11 31 32 33 @30-");
    EXPECT_EQ(Legs(A, 1), "29");
    EXPECT_EQ(StartOf(A, 2), "29");

    Read("12 31 42 33 @60");
    Wk.Set("Teiln", A, {{"Ziel2", RaceTime("59")}});
    EXPECT_FALSE(Read("11 31 32 33 @30-").LacksZielStempel);
    Read("12 31 42 33 @60");
    EXPECT_EQ(Legs(A, 2), "29 59");

    UnassignCard(Db, {1, 8000011});
    EXPECT_EQ(Legs(A, 1), "29");
}

TEST_F(Intake, ATypedFinishIsKeptButTheCardReplacesAMeasuredOne) {
    Wk.Set("Teiln", A, {{"Ziel1", RaceTime("29")}, {"Start2", RaceTime("29")}});
    Read("11 31 32 33 @30");
    EXPECT_EQ(Legs(A, 1) + ' ' + StartOf(A, 2), "29 29");

    const QDateTime moment = Card("12 31 42 33 @60").LeseZeit;
    TFinishLog(Wk.Daten()).AppendFinishLog({RaceTime("59"), LogFlag::PCUhr, 1, 2, moment});
    EXPECT_EQ(Legs(A, 2), "29 59");
    Read("12 31 42 33 @60");
    EXPECT_EQ(Legs(A, 2), "29 60");
}

// Typed data stay with the runner, data of the card go with it.
TEST_F(Intake, RemovingACardRemovesOnlyItsOwnData) {
    const struct {
        const char *Card, *Typed, *Without, *Again;
        std::optional<int> Said = {};
    } cases[] = {
        {"11 31 32 33 @30", "", "-/4", "30/4", Wertung::Disqu},
        {"11 31 33 @30", "", "-", "30", Wertung::OK},
        {"11 31 32 33 @30", "", "-", "30/3", Wertung::Fehlstempel},
        {"11 31 32 33 @30", "Ziel1=29 Start2=29", "29", "29"},
        {"11 31 33 @30", "", "-", "30/3"},
        {"11 31 32 33 @30-", "", "-", "-/4"},
        {"11 31 32 33 @30-", "Ziel1=29 NCKen1=0 Start2=29", "29", "29"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.Card) + " " + c.Typed);
        Wk.Set("TeilnSt", 1, {{"ChipNr", 8000011}, {"MietChip", true}});
        Read(c.Card);
        for (const QString& typed : QString(c.Typed).split(' ', Qt::SkipEmptyParts)) {
            Wk.Set("Teiln", A, {RaceField(typed)});
        }
        if (c.Said) Judge(1, *c.Said);
        const int reserve = UnassignCard(Db, {1, 8000011}).IdNr;
        EXPECT_EQ(Legs(A, 1), c.Without);
        EXPECT_EQ(StartOf(A, 2), QString(c.Without).section('/', 0, 0));
        EXPECT_FALSE(Wk.Value("TeilnSt", 1, "MietChip").toBool());
        AssignCard(Db, {reserve, 8000011}, {1, 0});
        EXPECT_EQ(Legs(A, 1), c.Again);
        EXPECT_TRUE(Wk.Value("TeilnSt", 1, "MietChip").toBool());
        UnassignCard(Db, {1, 8000011});
        Judge(1, Wertung::OK);
        Wk.Set("Teiln", A, {{"Ziel1", Zeit::Keine}, {"Start2", Zeit::Keine}});
    }
}

TEST_F(Intake, ADisqualificationIsKeptWhenCardsAreReplaced) {
    Read("11 31 32 33 @30");
    Judge(1, Wertung::Disqu);
    AssignCard(Db, {Read("99 31 32 33 @31").IdNr, 8000099}, {1, 8000011});
    EXPECT_EQ(Legs(A, 1), "31/4");
    Wk.Set("Teiln", A, {{"Ziel1", RaceTime("29")}});
    AssignCard(Db, {Read("98 31 32 33 @32").IdNr, 8000098}, {1, 8000099});
    EXPECT_EQ(Legs(A, 1), "29/4");
}

TEST_F(Intake, ACardStoredLateDoesNotReplaceALaterReadout) {
    TBaseControlCard early = Card("11 31 32 33 @30-");
    early.LeseZeit = early.LeseZeit.addSecs(-60);
    Read("11 31 32 33 @30");
    EXPECT_TRUE(Read(early, {.OnlyIfNewer = true}).IsOutdated);
    EXPECT_EQ(Legs(A, 1), "30");
}

TEST_F(Intake, EnteringTheCardNumberRemovesTheReserveTeam) {
    Read("99 31 32 33 @30");
    Wk.Set("TeilnSt", 1, {{"ChipNr", 8000099}});
    EXPECT_EQ(Read("99 31 32 33 @30").IdNr, 1);
    EXPECT_EQ(ReserveTeams(), 0);
    EXPECT_EQ(Wk.Count("Chip"), 1);
}

TEST_F(Intake, DazetagIsFoundByItsSecondNumber) {
    Wk.Set("TeilnSt", 1, {{"Num2", 8000055}});
    TBaseControlCard card = Card("55 31 32 33 248 @30-");
    card.ChipVersion = ChipTyp::Daze;
    EXPECT_TRUE(Read(card).IsReserve);
    EXPECT_EQ(Read(card, {.IsDazetag = true}).IdNr, 1);
    EXPECT_EQ(Legs(A, 1), "28");
    EXPECT_EQ(Wk.Value("TeilnSt", 1, "ChipNr"), 8000011);
}

// --- Cards that weren't cleared ---

namespace {

// Cards read on Sunday, 12.05.2024: "11 Wed 31=18:10 Sun 32=10:10 finish=10:20 read=10:25".
class Uncleared : public Intake {
protected:
    Uncleared() {
        InstallCardRecheck();
        Wk.Set("TeilnSt", 3, {{"ChipNr", 8000011}});
    }

    TStoredCard ReadDay(QString text) {
        text.replace("Wed", "day=3").replace("Sat", "day=6").replace("Sun", "day=0");
        TBaseControlCard card = SimCard("80000" + text.section(" read=", 0, 0));
        card.LeseZeit =
            QDateTime(QDate(2024, 5, 12), QTime::fromString(text.section(" read=", 1), "h:mm"));
        return Read(card);
    }
    // Reads `card` five times, and returns the warnings of TClockCheck.
    QString WarningsAfterFiveReadings(const QString& card) {
        TClockCheck clocks;
        QStringList warnings;
        for (int i = 0; i < 5; ++i) warnings += clocks.CheckNextCard(ReadDay(card));
        return warnings.join('|');
    }
    void SetKatStart(const char* start) {
        TTableCursor kats(Wk.Table("Kat"));
        kats.StoreValues({&kats.FieldByName("StartZ1")}, {RaceTime(start)});
        RecheckKatCardsAfterCommit(kats);
    }
    void ForgetRuns() {
        for (TTableCursor* table : {&Db.Teiln, &Db.TeilnSt, &Db.Chip}) table->Refresh();
        while (!Db.Chip.IsEmpty()) Db.Chip.Delete();
        while (Db.Teiln.Locate("KatNr", ReserveKatNr)) Db.Teiln.Delete();
        for (int leg = 1; leg <= 3; ++leg) {
            Wk.Set("Teiln", A,
                   {{Teiln::Ziel(leg), Zeit::Keine},
                    {Teiln::NCKen(leg), 0},
                    {Teiln::Start(leg + 1), Zeit::Keine}});
            Wk.Set("TeilnSt", leg, {{"Gesagt", QVariant()}});
        }
    }
    void UnassignIfRead(int runner) {
        if (const std::optional<TChipSatz> card = Db.LocateAndLoadCard(runner)) {
            UnassignCard(Db, {runner, card->ChipNr});
            Wk.Set("TeilnSt", runner, {{"ChipNr", card->ChipNr}});
        }
    }
};

constexpr char FirstLeg[] = "11 Sun 31=10:05 32=10:10 33=10:15 finish=10:20 read=10:25";
constexpr char SecondLeg[] = "12 Sun 31=10:25 42=10:30 33=10:55 finish=11:00 read=11:05";

} // namespace

// A runner's forking changes after his card was read.
TEST_F(Uncleared, CardsAreCheckedAgainWithTheNewForking) {
    Read("11 31 32 33 @30");
    Read("21 31 32 33 @30");
    CorrectCardAndGetRunnerIdNr(Db, *Db.LocateAndLoadCard(4), {.NCKen = Wertung::Disqu});
    const auto setVar = [&](const char* var) {
        for (const int runner : {1, 4}) Wk.Set("TeilnSt", runner, {{"Var", var}});
        RecheckTeamCardsAfterCommit(*Db.Teiln.Database(), {A, B});
    };
    setVar("B");
    EXPECT_EQ(Legs(A, 1), "30/3");
    EXPECT_EQ(Legs(B, 1), "30/4"); // set by a person
    setVar("");
    EXPECT_EQ(Legs(A, 1), "30/3"); // without a forking, the card can't be checked
    EXPECT_TRUE(Db.LocateAndLoadCard(1)->Sollposten.isEmpty());
}

// Runners 1 and 3 use the same card.
TEST_F(Uncleared, EachRunGoesToItsRunner) {
    const char leg1[] = "11 Sun 31=10:05 32=10:10 33=10:15 finish=10:20 read=10:25";
    const char without32[] = "11 Sun 31=10:05 33=10:15 finish=10:20 read=10:25";
    const char goneBack[] = "11 Sun 31=10:05 33=10:15 32=10:30 33=10:33 finish=10:35 read=10:36";
    const char leg3[] = "11 Sun 31=11:05 32=11:10 33=11:15 finish=11:20 read=11:25";
    const char onTop[] = "11 Sun 31=10:05 33=10:15 31=11:05 32=11:10 33=11:15 finish=11:20 "
                         "read=11:25";
    const char tried[] = "11 Sun 31=9:40 read=9:45";
    const struct {
        const char* Name;
        std::vector<const char*> Cards;
        const char* Legs;
        std::vector<int> WithoutNumber = {};
        int Reserve = 0;
    } cases[] = {
        {"cleared", {leg1, SecondLeg, leg3}, "20 60 80"},
        {"cleared, leg 2 last", {leg1, leg3, SecondLeg}, "20 60 80"},
        {"not cleared", {without32, SecondLeg, onTop}, "20/3 60 80"},
        {"not cleared, leg 2 last", {without32, onTop, SecondLeg}, "20/3 60 80"},
        {"not cleared, leg 1 unread", {SecondLeg, onTop}, "- 60 80"},
        {"gone back", {without32, goneBack}, "35 - -"},
        {"gone back, leg 2 is in", {without32, goneBack, SecondLeg, leg3}, "35 60 80"},
        {"gone back, mates without number", {without32, goneBack}, "35 - -", {2, 3}},
        {"punched on his way home",
         {leg1, "11 Sun 31=10:05 32=10:10 33=10:15 31=10:22 finish=10:20 read=10:26"},
         "20 - -",
         {2, 3}},
        {"mate without number", {without32, leg3}, "20/3 - 80", {3}},
        {"tried", {tried, leg1, SecondLeg, leg3}, "20 60 80"},
        {"tried while others run",
         {"13 Sun 31=10:06 finish=10:07 read=10:08", leg1, SecondLeg,
          "13 Sun 31=11:05 32=11:10 33=11:15 finish=11:22 read=11:25"},
         "20 60 82",
         {-3}},
        {"tried twice", {tried, "11 read=9:50", leg1}, "20 - -"},
        {"cleared by mistake", {leg1, "11 read=10:30"}, "20 - -", {2, 3}, 1},
        {"run of somebody else",
         {leg1, leg3, "11 Sun 31=11:35 finish=11:40 read=11:45"},
         "20 - 80",
         {},
         1},
        {"lent before his leg",
         {"13 Sun 31=10:06 42=10:12 finish=10:21 read=10:26", leg1, SecondLeg,
          "13 Sun 31=11:05 32=11:10 33=11:15 finish=11:22 read=11:25"},
         "20 60 82",
         {-3},
         1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.Name);
        ForgetRuns();
        Wk.Set("TeilnSt", 1, {{"ChipNr", 8000011}});
        Wk.Set("TeilnSt", 2, {{"ChipNr", 8000012}});
        Wk.Set("TeilnSt", 3, {{"ChipNr", 8000011}});
        for (const int runner : c.WithoutNumber) {
            Wk.Set("TeilnSt", std::abs(runner),
                   {{"ChipNr", runner < 0 ? QVariant(8000013) : QVariant()}});
        }
        for (const char* card : c.Cards) ReadDay(card);
        EXPECT_EQ(Legs(A, 3), c.Legs);
        EXPECT_EQ(ReserveTeams(), c.Reserve);
    }
}

TEST_F(Uncleared, ATestedCardGivesNoResultCode) {
    Wk.Set("TeilnSt", 3, {{"ChipNr", 8000013}});
    ReadDay("13 Sun 31=9:40 read=9:45");
    EXPECT_EQ(Legs(A, 3), "- - -");
    CorrectResultsFromCards(Db, std::vector{3});
    EXPECT_EQ(Legs(A, 3), "- - -");
    ReadDay("13 Sun 31=10:06 finish=10:07 read=10:08"); // he still waits for his handover
    EXPECT_EQ(Legs(A, 3), "- - -");
    ReadDay("11 Sun 31=10:05 32=10:10 33=10:15 finish=10:20 read=10:25");
    ReadDay(SecondLeg);
    EXPECT_EQ(Legs(A, 3), "20 60 -");
    ReadDay("13 Sun 31=11:05 33=11:15 finish=11:22 read=11:25");
    EXPECT_EQ(Legs(A, 3), "20 60 82/3");
}

// Last week's race had partly the same controls.
TEST_F(Uncleared, LastSundaysRunIsIgnored) {
    const char lastWeek[] = "21 Sun 44=10:20 31=10:40 33=11:05 finish=11:12 read=";
    for (const char* readAt : {"9:20", "9:58"}) ReadDay(lastWeek + QString(readAt));
    EXPECT_EQ(Legs(B, 3), "- - -");
    ReadDay("21 Sun 31=10:05 32=10:10 33=10:15 finish=10:20 read=10:25");
    EXPECT_EQ(Legs(B, 3), "20 - -");
    EXPECT_EQ(ReserveTeams(), 0);
}

// The start may have been postponed, and the new time isn't entered yet.
TEST_F(Uncleared, ShortRunsAfterTheStartAreNotCounted) {
    ReadDay("21 Sun 31=9:58 read=10:10");
    EXPECT_EQ(Legs(B, 1), "-");
    ReadDay("21 Sun 31=10:05 33=10:10 finish=10:12 read=10:13");
    EXPECT_EQ(Legs(B, 1), "12/3");
    ReadDay("22 Sun check=9:50 read=10:14"); // while a teammate finished, by a fast clock
    EXPECT_EQ(Legs(B, 2), "12/3 -");
}

TEST_F(Uncleared, LastSundaysFinishDoesNotReplaceAMissingOne) {
    ReadDay("21 Sun 51=14:50 52=15:20 31=10:05 32=10:10 33=10:15 finish=15:30 read=10:25");
    EXPECT_EQ(Legs(B, 1), "-/4");
    ReadDay("11 Sun 31=10:05 32=10:10 33=10:15 finish=11:07 read=10:25"); // slow station
    EXPECT_EQ(Legs(A, 1), "67");
}

TEST_F(Uncleared, ACreditedControlStaysCreditedAfterAnotherReadout) {
    ReadDay("11 Sun 31=10:05 finish=10:20 read=10:25");
    CreditControlForRunners(Db, std::vector{1}, 32);
    EXPECT_EQ(Legs(A, 1), "20/3");
    ReadDay("11 Sun 31=10:05 33=10:33 finish=10:35 read=10:36");
    EXPECT_EQ(Legs(A, 1), "35");
}

TEST_F(Uncleared, ASlowPCIsReportedAndItsCardsCountWhenReadAgain) {
    EXPECT_EQ(
        WarningsAfterFiveReadings("21 Sun 31=11:00 32=11:05 33=11:10 finish=11:11 read=10:15"),
        "Stimmt die Uhr dieses PCs?|Wenn nicht, stellen "
        "Sie sie, und lesen Sie noch einmal, was \"Vor dem Lauf gelesen\" ist.");
    const QString otherFork = "11 Sun 51=10:05 52=10:10 53=10:15 finish=10:20 read=";
    ReadDay(otherFork + "9:22");
    EXPECT_EQ(Legs(A, 1), "-");
    ReadDay(otherFork + "10:27");
    EXPECT_EQ(Legs(A, 1), "20/3");
}

// In the night when summer time begins or ends, the PC's clock changes, but the stations' clocks
// don't.
TEST_F(Uncleared, TheNightOfTheClockChangeCausesNoWarnings) {
    const ::TTimeZone zone("CET-1CEST,M3.5.0,M10.5.0/3");
    Wk.Set("Kat", 1, {{"StartZ1", RaceTime("360")}});
    for (const auto& [saturday, read] : {std::pair(QDate(2024, 3, 30), QTime(5, 25)),
                                         std::pair(QDate(2024, 10, 26), QTime(3, 25))}) {
        Wk.Daten().NzDatum = saturday.startOfDay();
        Wk.Daten().NullZeit = 22 * Zeit::Stunde;
        Wk.Daten().WriteWKCfg(0);
        ForgetRuns();
        TBaseControlCard card =
            SimCard("8000021 day=0 check=3:50 31=4:05 51=4:10 52=4:12 33=4:15 finish=4:20");
        card.LeseZeit = QDateTime(saturday.addDays(1), read);
        TClockCheck clocks;
        for (int i = 0; i < 5; ++i) EXPECT_EQ(clocks.CheckNextCard(Read(card)).join('|'), "");
        EXPECT_EQ(Legs(B, 1), "380/3");
        Wk.Set("Teiln", B, {{"Ziel1", Zeit::Keine}, {"NCKen1", 0}, {"Start2", Zeit::Keine}});
    }
}

TEST_F(Uncleared, TheRaceIsNotOverBeforeAChasingStart) {
    const auto isOver = [this](int day) {
        return IsRaceOver(Wk.Daten(), QDateTime(QDate(2024, 5, day), QTime(9, 0)));
    };
    EXPECT_FALSE(isOver(12));
    EXPECT_TRUE(isOver(13));
    Wk.Set("Kat", 1, {{"RestartZ3", RaceTime("1410")}}); // Monday, 9:30
    EXPECT_FALSE(isOver(13));
    EXPECT_TRUE(isOver(14));
}

// If the PC's clock is an hour fast, a card that was read as a test before the start looks like a
// run without controls.
TEST_F(Uncleared, AFastPCIsReportedAndTestedCardsAreCorrectedWhenReadAgain) {
    ReadDay("21 Sun check=9:28 read=10:30");
    EXPECT_EQ(Legs(B, 1), "-/3");
    EXPECT_EQ(
        WarningsAfterFiveReadings("11 Sun 31=10:05 32=10:10 33=10:15 finish=10:20 read=11:21"),
        "Stimmt die Uhr dieses PCs?|Wenn nicht, stellen "
        "Sie sie, und lesen Sie noch einmal, was \"Vor dem Lauf gelesen\" ist.");
    ReadDay("21 Sun check=9:28 read=9:35");
    EXPECT_EQ(Legs(B, 1), "-");

    TClockCheck atLunch; // the first cards are read when all have finished
    for (const char* read : {"11:18", "11:19", "11:20", "11:40", "11:41", "11:42", "11:43"}) {
        const QString run = "11 Sun 31=10:05 32=10:10 33=10:15 finish=10:20 read=";
        EXPECT_THAT(atLunch.CheckNextCard(ReadDay(run + read)), testing::IsEmpty());
    }
}

// Only a punch at a control of the course can show that the PC's clock is wrong. If no courses are
// entered, there is no such punch.
TEST_F(Uncleared, WithoutCoursesThereAreNoWarningsAboutClocks) {
    Wk.Set("Kat", 1, {{"BahnNr1", {}}});
    TKarteiTable parts = Wk.Table("BahnTeil");
    for (parts.Open(); !parts.IsEmpty();) parts.Delete();
    EXPECT_EQ(WarningsAfterFiveReadings("21 Sun check=9:50 31=10:20 finish=10:49 read=10:50"), "");
}

// Runners 1 and 3 have used the same card. It is read only after the race, when the finish times
// have already been typed.
TEST_F(Uncleared, ACardWithTwoRunsBelongsToTheLaterLeg) {
    const char both[] = "11 Sun 31=10:05 32=10:10 33=10:15 31=11:05 32=11:10 33=11:15 finish=11:20 "
                        "read=11:25";
    Wk.Set("Teiln", A,
           {{"Ziel1", RaceTime("20")},
            {"Start2", RaceTime("20")},
            {"Ziel2", RaceTime("60")},
            {"Start3", RaceTime("60")}});
    EXPECT_EQ(ReadDay(both).IdNr, 3);
    EXPECT_EQ(Legs(A, 3), "20 60 80");
}

// The card is used by teams in the morning and in the afternoon.
TEST_F(Uncleared, ARentedCardBelongsToTheClassThatHasStarted) {
    Wk.Set("Kat", 1, {{"StartZ1", RaceTime("240")}});
    AddRace(Wk, "D21 AnzL=1 BahnNr1=1\nM - StartNr=3");
    const int runner = Wk.Find("TeilnSt", "Name", "M1");
    Wk.Set("TeilnSt", runner, {{"ChipNr", 8000011}, {"Var", "A"}});
    EXPECT_EQ(ReadDay(FirstLeg).IdNr, runner);
    EXPECT_EQ(ReadDay("11 Sun 31=14:05 32=14:10 33=14:15 finish=14:20 read=14:25").IdNr, 1);
}

// The card was used in the morning and in the afternoon, but not read in between. So it contains
// both runs.
TEST_F(Uncleared, ACardWithTwoRunsBelongsToTheLaterClass) {
    AddRace(Wk, "D21 AnzL=1 BahnNr1=1 StartZ1=240\nM - StartNr=3");
    const int runner = Wk.Find("TeilnSt", "Name", "M1");
    Wk.Set("TeilnSt", runner, {{"ChipNr", 8000011}, {"Var", "A"}});
    EXPECT_EQ(ReadDay("11 Sun 31=10:05 32=10:10 33=10:15 31=14:05 32=14:10 33=14:15 finish=14:20 "
                      "read=14:25")
                  .IdNr,
              runner);
}

// The card is entered for two runners. One of them starts at 10:18, while the other is between his
// last control and the finish.
TEST_F(Uncleared, ARentedCardDoesNotBelongToARunnerWhoJustStarts) {
    AddRace(Wk, "D21 AnzL=1 BahnNr1=1 StartZ1=18\nM - StartNr=3");
    Wk.Set("TeilnSt", Wk.Find("TeilnSt", "Name", "M1"), {{"ChipNr", 8000011}, {"Var", "A"}});
    EXPECT_EQ(ReadDay(FirstLeg).IdNr, 1);
}

// The card is still assigned to a runner of the morning, who hasn't started.
TEST_F(Uncleared, ARentedCardDoesNotBelongToARunnerWhoDidNotStart) {
    AddRace(Wk, "D21 AnzL=2 BahnNr1=1 BahnNr2=1 StartZ1=240\nM - - StartNr=3");
    for (const char* status : {"0", "1"}) {
        SCOPED_TRACE(status);
        ForgetRuns();
        Wk.Set("Teiln", A, {{"NCKen1", status}, {"NCKen3", status}});
        const int leg = *status - '0' + 1; // no trace of the previous runner
        const int runner = Wk.Find("TeilnSt", "Name", QString("M%1").arg(leg));
        Wk.Set("TeilnSt", runner, {{"ChipNr", 8000011}, {"Var", "A"}});
        EXPECT_EQ(ReadDay("11 Sun 31=14:35 32=14:40 33=14:45 finish=14:50 read=14:55").IdNr,
                  runner);
        EXPECT_EQ(Legs(A, 1), *status == '0' ? "-" : "-/1");
        Wk.Set("TeilnSt", runner, {{"ChipNr", QVariant()}});
    }
}

TEST_F(Uncleared, OnlyTheLastRunCounts) {
    const struct {
        const char *Cards, *Legs, *Remark;
    } cases[] = {
        // On leg 3, a control of leg 1 is missing.
        {"11 Sun 31=10:05 32=10:10 33=10:15 31=11:05 33=11:15 finish=11:20 read=11:25",
         "20 60 80/3", "2(32)"},
        {"11 Sun 31=10:05 32=10:10 33=10:15 31=11:05 32=11:10 33=11:15 finish=11:20 read=11:25",
         "20 60 80", ""},
        // The finish punch is missing.
        {"11 Sun 31=10:05 32=10:10 33=10:15 31=11:05 32=11:10 33=11:15 finish=10:20 read=11:25",
         "20 60 -/4", "Zielstempel"},
    };
    for (const auto& c : cases) {
        for (const bool isLegTwoLast : {false, true}) {
            for (int runner = 1; runner <= 3; ++runner) UnassignIfRead(runner);
            ReadDay(FirstLeg);
            if (!isLegTwoLast) ReadDay(SecondLeg);
            const TStoredCard third = ReadDay(c.Cards);
            EXPECT_EQ(third.IdNr, 3);
            if (isLegTwoLast) {
                ReadDay(SecondLeg);
                CorrectResultsFromCards(Db, std::vector{3});
                // A finish before the start needs a decision.
                if (c.Legs == std::string("20 60 -/4")) continue;
            } else {
                EXPECT_THAT(third.Remarks().join('\n').toStdString(), HasSubstr(c.Remark));
            }
            EXPECT_EQ(Legs(A, 3), c.Legs) << c.Cards << isLegTwoLast;
        }
    }
}

TEST_F(Uncleared, LastWednesdaysPunchesDoNotCount) {
    ReadDay("11 Wed 31=18:10 32=18:20 33=18:30 Sun 31=10:05 33=10:15 finish=10:20 read=10:25");
    EXPECT_EQ(Legs(A, 1), "20/3");
    ReadDay("21 Sun 31=10:05 32=10:10 33=10:15 Wed finish=20:00 read=10:25");
    EXPECT_EQ(Legs(B, 1), "-/4");
    // On Sunday he only punched the finish.
    const TStoredCard card =
        ReadDay("22 Wed 31=18:10 42=18:20 33=18:30 Sun finish=10:40 read=10:45");
    EXPECT_EQ(Legs(B, 2), "-/4 40/3");
    EXPECT_THAT(card.Remarks().join('\n').toStdString(), HasSubstr("1(31) 2(42) 3(33)"));
}

TEST_F(Uncleared, ACardReadBeforeItsRunIsAssignedToNobody) {
    const TStoredCard old = ReadDay("21 Wed 31=18:10 32=18:20 33=18:30 finish=18:40 read=9:30");
    EXPECT_TRUE(old.IsReserve);
    EXPECT_THAT(old.Remarks().join('\n').toStdString(), HasSubstr("Nicht geloeschter Chip"));
    EXPECT_EQ(Legs(B, 1), "-");
    EXPECT_EQ(ReserveTeams(), 1);
    // All stations show yesterday's date.
    EXPECT_EQ(ReadDay("21 Sat 31=10:05 32=10:10 33=10:15 finish=10:20 read=10:25").IdNr, 4);
    EXPECT_EQ(Legs(B, 1), "20");
    EXPECT_EQ(ReserveTeams(), 0);
}

// The readout station's memory is read on Monday, and also contains Wednesday's training.
TEST_F(Uncleared, AnEarlierEventIsIgnoredAfterTheRace) {
    const auto readOnMonday = [this](const char* text) {
        TBaseControlCard card = SimCard(text);
        card.LeseZeit = QDateTime(QDate(2024, 5, 13), QTime(12, 30));
        return Read(card);
    };
    EXPECT_TRUE(readOnMonday("8000021 day=3 31=10:10 32=10:20 33=10:30 finish=10:40").IsReserve);
    EXPECT_EQ(Legs(B, 1), "-");
    EXPECT_EQ(readOnMonday("8000021 day=0 31=10:05 32=10:10 33=10:15 finish=10:20").IdNr, 4);
    EXPECT_EQ(Legs(B, 1), "20");
}

TEST_F(Uncleared, TestingACardIsNotAStart) {
    Wk.Set("Teiln", B, {{"NCKen1", 1}});
    Wk.Set("Kat", 1, {{"StartZ1", RaceTime("30")}});
    EXPECT_EQ(ReadDay("21 Sun 31=10:05 finish=10:06 read=10:07").NCKen, Wertung::NichtAngetreten);
    ReadDay("21 Sun 31=10:35 32=10:40 33=10:45 finish=10:50 read=10:55");
    EXPECT_EQ(Legs(B, 1), "50");
}

TEST_F(Uncleared, DecisionsOfPeopleAreKeptWhenTheStartChanges) {
    const char third[] =
        "11 Sun 31=10:05 32=10:10 33=10:15 31=11:05 33=11:15 finish=11:20 read=11:25";
    ReadDay(FirstLeg);
    ReadDay(third);
    CorrectCardAndGetRunnerIdNr(Db, *Db.LocateAndLoadCard(3), {.Ziel = RaceTime("79"), .NCKen = 5});
    ReadDay(SecondLeg);
    EXPECT_EQ(Legs(A, 3), "20 60 79/5");
}

TEST_F(Uncleared, CardsAreCheckedAgainWhenTheirClassGetsItsStart) {
    Wk.Set("Kat", 1, {{"StartZ1", Zeit::Keine}});
    ReadDay("11 Sun 31=9:05 32=9:10 33=9:15 31=10:05 33=10:15 finish=10:20 read=10:25");
    EXPECT_EQ(Legs(A, 1), "20");
    TTableCursor kats(Wk.Table("Kat"));
    const auto setStart = [&] {
        kats.StoreValues({&kats.FieldByName("StartZ1")}, {0});
        RecheckKatCardsAfterCommit(kats);
    };
    {
        const TTableTransaction isTakenBack(kats);
        setStart();
    }
    kats.Refresh();
    EXPECT_EQ(Legs(A, 1), "20");

    TTableTransaction transaction(kats);
    setStart();
    transaction.Commit();
    EXPECT_EQ(Legs(A, 1), "20/3");
}

// The start of the class or the handover is moved behind the run on leg 2, and then corrected.
TEST_F(Uncleared, MistypingAndCorrectingAStartChangesNoResult) {
    const struct {
        const char *Card, *Leg;
        TCardCorrection Correction = {}; // if controls are missing, 42 is credited
        const char* Typed = "";
        bool IsTypedFirst = false;
    } cases[] = {
        {"31=10:25 42=10:30 33=10:55 finish=11:00", "60"},
        {"31=10:25 33=10:55 finish=11:00", "60/3"},
        {"31=10:25 finish=11:00", "60/3", {.Stempel = TTeilnStempelList()}},
        {"31=10:25 33=10:55 finish=11:00", "60", {.NCKen = Wertung::OK}},
        {"31=10:25 42=10:30 33=10:55 finish=11:00", "59", {.Ziel = RaceTime("59")}},
        {"31=10:25 42=10:30 33=10:55 finish=11:00", "60/4", {.NCKen = Wertung::Disqu}},
        {"31=10:25 42=10:30 33=10:55 finish=11:00", "60/4", {}, "Disqu", true},
        {"31=10:25 42=10:30 33=10:55", "-/4"},
        {"31=10:25 42=10:30 33=10:55", "59", {}, "Ziel2=59", true},
    };
    const auto setHandover = [&](const char* ziel) {
        Db.Refresh();
        Db.LocateOrThrow(1);
        StoreRunnerResult(Db.Teiln, Db.TeilnSt, Db.Kat, {.Ziel = RaceTime(ziel)});
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.Card + std::string(" ") + c.Leg + c.Typed);
        ForgetRuns();
        const auto type = [&] {
            if (c.Typed == std::string("Disqu")) return Judge(2, Wertung::Disqu);
            if (*c.Typed) Wk.Set("Teiln", A, {RaceField(c.Typed)});
        };
        ReadDay(FirstLeg);
        if (c.IsTypedFirst) type();
        ReadDay(QString("12 Sun %1 read=11:05").arg(c.Card));
        if (!c.IsTypedFirst) type();
        if (c.Correction.Stempel) {
            TChipSatz card = *Db.LocateAndLoadCard(2);
            CreditControl(card, 42);
            CorrectCardAndGetRunnerIdNr(Db, *Db.LocateAndLoadCard(2), {.Stempel = card.Stempel});
        } else if (c.Correction.Ziel || c.Correction.NCKen) {
            CorrectCardAndGetRunnerIdNr(Db, *Db.LocateAndLoadCard(2), c.Correction);
        }
        const QString results = QString("20 %1 -").arg(c.Leg);
        ASSERT_EQ(Legs(A, 3), results);
        setHandover("144");
        setHandover("20");
        EXPECT_EQ(Legs(A, 3), results);
        SetKatStart("120");
        SetKatStart("0");
        EXPECT_EQ(Legs(A, 3), results);
        // A wrong date moves all punches to the day before the race.
        Wk.Daten().NzDatum = Wk.Daten().NzDatum.addDays(1);
        SetKatStart("10");
        SetKatStart("0");
        Wk.Daten().NzDatum = Wk.Daten().NzDatum.addDays(-1);
        EXPECT_EQ(Legs(A, 3), results);
    }
}

// Both finished together, so either may count.
TEST_F(Uncleared, CorrectingAMistypedStartRestoresOneOfTwoExtraRunners) {
    AllowXtra("X", 8000051);
    ReadDay(FirstLeg);
    ReadDay("51 Sun 31=10:05 32=10:10 33=10:15 finish=10:20 read=10:26");
    SetKatStart("120");
    EXPECT_EQ(Legs(A, 1), "20");
    SetKatStart("0");
    EXPECT_EQ(Legs(A, 1) + ' ' + StartOf(A, 2), "20 20");
}

// If the finish of one of these teammates were deleted, the team would have no total.
TEST_F(Uncleared, TeammatesWhoSwappedLegsKeepTheirFinishes) {
    Wk.Set("TeilnSt", 3, {{"ChipNr", 8000013}});
    ReadDay("12 Sun 31=10:05 42=10:10 33=10:15 finish=10:20 read=10:25");
    ReadDay("11 Sun 31=10:25 32=10:30 33=10:55 finish=11:00 read=11:05");
    EXPECT_TRUE(CorrectResultsFromCards(Db, std::vector{1, 2}).empty());
    SetKatStart("1");
    EXPECT_EQ(Legs(A, 2), "60 20");
}

// A runner's start is postponed. Before the new start time is entered, he tests his card at the
// finish. The card still has Wednesday's run.
TEST_F(Uncleared, ACardTestedBeforeAPostponedStartIsNotAFinish) {
    const auto mangelAt = [this](int runner, const char* minute) {
        const TZielSnapshot stand(Wk.Daten(), 0);
        const QDateTime now = TRaceDay(Wk.Daten()).MomentAt(RaceTime(minute));
        return TFinishCheck(Wk.Daten(), stand, now).IssueOf(*stand.FindLaeufer(runner));
    };
    ReadDay("11 Wed 31=18:10 32=18:20 33=18:30 Sun 31=10:16 finish=10:18 read=10:20");
    SetKatStart("30");
    EXPECT_EQ(mangelAt(1, "29"), TFinishIssue::NotStarted);
    EXPECT_EQ(mangelAt(1, "45"), TFinishIssue::Missing);
    ReadDay("11 Sun 31=10:35 32=10:40 33=10:45 finish=10:50 read=10:55");
    EXPECT_EQ(Legs(A, 1) + ' ' + StartOf(A, 2), "50 50");
    EXPECT_EQ(mangelAt(1, "56"), TFinishIssue::None);
}

// Somebody has typed a start time that is too late. So a card on which most controls are missing
// seems to have been read as a test.
TEST_F(Uncleared, CorrectingAMistypedStartRestoresTheMispunch) {
    const struct {
        const char *WrongStart, *Card;
        int Leg;
        bool IsTyped;
        const char *Meanwhile, *Legs;
    } cases[] = {
        {"14", "11 Sun 31=10:05 finish=10:20 read=10:25", 1, false, "19:55 - -", "19:55/3 - -"},
        {"14", "11 Sun 31=10:05 finish=10:20 read=10:25", 1, true, "19:55 - -", "19:55/3 - -"},
        // The finish of leg 1 at minute 20 is before the wrong start at minute 50. It counts only
        // after the start has been corrected.
        {"50", "12 Sun 31=10:25 finish=11:00 read=11:05", 2, false, "- 59:55 -", "20 59:55/3 -"},
    };
    const auto take = [&](const char* time, int leg) {
        const QDateTime moment(QDate(2024, 5, 12), QTime(11, 0));
        TFinishLog(Wk.Daten()).AppendFinishLog({RaceTime(time), LogFlag::PCUhr, 1, leg, moment});
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.Legs);
        ForgetRuns();
        SetKatStart(c.WrongStart);
        if (c.Leg == 2) take("20", 1);
        ReadDay(c.Card);
        if (c.IsTyped) {
            Wk.Set("Teiln", A, {RaceField("Ziel1=19:55"), RaceField("Start2=19:55")});
        } else {
            take(c.Leg == 1 ? "19:55" : "59:55", c.Leg);
        }
        EXPECT_EQ(Legs(A, 3), c.Meanwhile);
        SetKatStart("0");
        EXPECT_EQ(Legs(A, 3), c.Legs);
        TTableCursor log(Wk.Table("FinishLog"));
        while (!log.IsEmpty()) log.Delete();
    }
}

// Even if most controls are missing, the result is a mispunch, not "given up". The course may have
// been entered wrongly and be corrected later.
TEST_F(Uncleared, ManyMissingControlsAreAMispunch) {
    Competition::TValues course{{"BahnNr", 1}, {"TbNr", 1}, {"Var", "L"}};
    for (int i = 1; i <= 7; ++i) course.push_back({QString("CodeNr%1").arg(i), 30 + i});
    const int record = Wk.Add("BahnTeil", course);
    Wk.Set("TeilnSt", 1, {{"Var", "L"}});
    Wk.Set("Kat", 1, {{"StartZ1", Zeit::Keine}});
    ReadDay("11 Sun 31=9:05 32=9:10 33=9:15 34=9:20 35=9:25 36=9:30 37=9:35 31=10:05 finish=10:20 "
            "read=10:25");
    EXPECT_EQ(Legs(A, 1), "20");
    TTableCursor kats(Wk.Table("Kat"));
    kats.StoreValues({&kats.FieldByName("StartZ1")}, {0});
    RecheckKatCardsAfterCommit(kats);
    EXPECT_EQ(Legs(A, 1), "20/3");

    const TStoredCard second = ReadDay("99 Sun 32=10:10 read=10:26");
    MergeCards(Db, {second.IdNr, second.ChipNr}, {1, 8000011});
    EXPECT_EQ(Legs(A, 1), "20/3");

    for (int i = 3; i <= 7; ++i) Wk.Set("BahnTeil", record, {{QString("CodeNr%1").arg(i), {}}});
    Db.Refresh();
    EXPECT_EQ(CorrectResultsFromCards(Db, std::vector{1}).size(), 1u);
    EXPECT_EQ(Legs(A, 1), "20");
}

// Punches count the same whether they are on the first or on a merged card.
TEST_F(Uncleared, MergedCardsCountLikeASingleCard) {
    const struct {
        const char *First, *Second, *Leg;
    } cases[] = {
        {"31=10:05 33=10:15 finish=10:20", "Sun 32=10:10", "20"},
        {"31=10:05 33=10:15 finish=10:20", "Wed 31=18:10 32=18:20 33=18:30 Sun 31=10:06", "20/3"},
        {"31=10:05 33=10:15 finish=10:20", "Wed 31=18:10 32=18:20 33=18:30 finish=18:40", "20/3"},
        {"31=10:05 32=10:10 33=10:15", "Wed 31=18:10 32=18:20 33=18:30 finish=18:40", "-/4"},
        {"31=10:05 33=10:15", "Sun 32=10:10 Wed finish=18:40", "-/4"},
        {"31=10:05 33=10:15", "Wed 31=18:10 32=18:20 33=18:30 Sun 32=10:10 finish=10:20", "20"},
        {"31=10:05 32=10:10 33=10:15", "Wed 31=18:10 32=18:20 33=18:30 Sun finish=10:20", "20"},
        {"31=10:05 33=10:15", "Wed 31=18:10 32=18:20 33=18:30 Sun finish=10:20", "20/3"},
    };
    int second = 30; // a different card each time
    for (const bool isCleared : {true, false}) {
        const QString former = isCleared ? "" : "Wed 31=18:11 32=18:21 33=18:31 ";
        for (const auto& c : cases) {
            SCOPED_TRACE(c.First + std::string(" + ") + c.Second);
            UnassignIfRead(4);
            Wk.Set("TeilnSt", 4, {{"ChipNrBck", QVariant()}});
            const QString first = "21 " + former + "Sun " + c.First + " read=10:25";
            ReadDay(first);
            ++second;
            const TStoredCard reserve =
                ReadDay(QString("%1 %2 read=10:26").arg(second).arg(c.Second));
            try {
                MergeCards(Db, {reserve.IdNr, reserve.ChipNr}, {4, 8000021});
            } catch (const EError& error) {
                EXPECT_THAT(error.what(), HasSubstr("frueheren Tag"));
            }
            EXPECT_EQ(Legs(B, 1), c.Leg);
            EXPECT_EQ(NCKenFromCard(*Db.LocateAndLoadCard(4)),
                      QString(c.Leg).section('/', 1).toInt());
            EXPECT_EQ(Db.LocateAndLoadCard(4)->Ziel, RaceTime(QString(c.Leg).section('/', 0, 0)));
            ReadDay(first);
            EXPECT_EQ(Legs(B, 1), c.Leg);
        }
    }
}

// --- Extra runners ---

TEST_F(Intake, AFasterExtraRunnerReplacesTheOneWhoCounts) {
    AllowXtra("X", 8000051);
    Read("11 31 32 33 @40");
    EXPECT_EQ(Read("51 31 32 33 @30").Xtra, TXtraStatus::Counts);
    EXPECT_EQ(Legs(A, 1), "30");
    EXPECT_EQ(StartOf(A, 2), "30");
    EXPECT_EQ(Wk.Value("TeilnSt", 1, "Name"), "X");

    EXPECT_EQ(Read("11 31 32 33 @40").Xtra, TXtraStatus::DoesNotCount);
    EXPECT_EQ(Read("51 31 32 33 @30").IdNr, 1);
    EXPECT_EQ(Legs(A, 1), "30");
    QStringList withCards;
    for (const TCardRow& row : ReadRunnersAndCards(Db)) {
        if (row.ChipNr > 0) withCards += row.Name + ' ' + RaceText(row.Ziel);
    }
    EXPECT_EQ(withCards.join(", "), "X 30, A1 40");
}

TEST_F(Intake, AValidRunCountsInsteadOfAFasterMispunch) {
    AllowXtra("X", 8000051);
    Read("11 31 32 33 @40");
    EXPECT_EQ(Read("51 31 33 @30").Xtra, TXtraStatus::DoesNotCount);
    EXPECT_EQ(Legs(A, 1) + ' ' + StartOf(A, 2), "40 40");

    // The missing control is credited, then the credit is withdrawn.
    const int xtra = Wk.Find("TeilnSt", "LNr", 101);
    CreditControlForRunners(Db, std::vector{xtra}, 32);
    EXPECT_EQ(Legs(A, 1) + ' ' + StartOf(A, 2), "30 30");
    CorrectCardAndGetRunnerIdNr(Db, *Db.LocateAndLoadCard(1), {.NCKen = 3});
    EXPECT_EQ(Legs(A, 1) + ' ' + StartOf(A, 2), "40 40");
    EXPECT_EQ(Wk.Value("TeilnSt", 1, "Name"), "A1");
}

TEST_F(Intake, CorrectingATypingErrorRestoresTheExtraRunner) {
    AllowXtra("X", 8000051);
    Read("51 31 32 33 @40");
    Read("11 31 32 33 @30");
    const int elsewhere =
        CorrectCardAndGetRunnerIdNr(Db, *Db.LocateAndLoadCard(1), {.Ziel = RaceTime("50")});
    EXPECT_NE(elsewhere, 1);
    EXPECT_EQ(Legs(A, 1), "40");
    CorrectCardAndGetRunnerIdNr(Db, *Db.LocateAndLoadCard(elsewhere), {.Ziel = RaceTime("30")});
    EXPECT_EQ(Legs(A, 1) + ' ' + StartOf(A, 2), "30 30");
}

TEST_F(Intake, RemovingTheCountingRunnersCardLetsTheNextRunnerCount) {
    AllowXtra("X", 8000051);
    Read("11 31 32 33 @40");
    Read("51 31 32 33 @30");
    UnassignCard(Db, {1, 8000051});
    EXPECT_EQ(Legs(A, 1) + ' ' + StartOf(A, 2), "40 40");
    EXPECT_EQ(Wk.Value("TeilnSt", 1, "Name"), "A1");
}

TEST_F(Intake, ASlowerExtraRunnerOnlyGetsHisOwnResult) {
    AllowXtra("X", 8000051);
    Read("11 31 32 33 @30");
    EXPECT_EQ(Read("51 31 33 @40").Xtra, TXtraStatus::DoesNotCount);
    EXPECT_EQ(Legs(A, 1), "30");
    EXPECT_EQ(Wk.Value("TeilnSt", 7, "Ziel"), RaceTime("40"));
    EXPECT_EQ(Wk.Value("TeilnSt", 7, "NCKen"), 3);
}

TEST_F(Intake, TeamsWithoutAClubAreNotVacant) {
    Wk.Set("Teiln", A, {{"ClubNr", {}}, {"StBez", "Frei"}});
    EXPECT_EQ(ReadRunnersAndCards(Db).front().Staffel, "Frei");
}

// --- Corrections ---

TEST_F(Intake, CorrectedPunchesAreCheckedAgainAndOtherResultCodesAreKept) {
    Read("11 31 33 @30");
    const TChipSatz seen = *Db.LocateAndLoadCard(1);
    CorrectCardAndGetRunnerIdNr(Db, seen, {.Stempel = With32()});
    EXPECT_EQ(Legs(A, 1), "30");
    EXPECT_TRUE(Db.LocateAndLoadCard(1)->ManuellZeit.isValid());
    EXPECT_THROW(CorrectCardAndGetRunnerIdNr(Db, seen, {.NCKen = 1}), EError);

    CorrectCardAndGetRunnerIdNr(Db, *Db.LocateAndLoadCard(1), {.NCKen = 5});
    CorrectCardAndGetRunnerIdNr(Db, *Db.LocateAndLoadCard(1), {.Stempel = seen.Stempel});
    EXPECT_EQ(Legs(A, 1), "30/5");
}

TEST_F(Intake, TypedFinishCompletesACardWithoutOne) {
    Read("11 31 32 33 @30-");
    CorrectCardAndGetRunnerIdNr(Db, *Db.LocateAndLoadCard(1), {.Ziel = RaceTime("31")});
    EXPECT_EQ(Legs(A, 1), "31");
    EXPECT_EQ(StartOf(A, 2), "31");
}

// If a card has no finish, the result is "Disqu" until a finish is entered. A "Disqu" that people
// have set stays.
TEST_F(Intake, CorrectingTheFinishKeepsADisqualification) {
    Read("11 31 33 @30-");
    CorrectCardAndGetRunnerIdNr(Db, *Db.LocateAndLoadCard(1), {.Stempel = With32()});
    EXPECT_EQ(Legs(A, 1), "-/4");
    CorrectCardAndGetRunnerIdNr(Db, *Db.LocateAndLoadCard(1), {.Ziel = RaceTime("31")});
    EXPECT_EQ(Legs(A, 1), "31");

    Read("21 31 32 33 @30-");
    Wk.Set("Teiln", B, {{"Ziel1", RaceTime("29")}});
    Judge(4, Wertung::Disqu);
    CorrectCardAndGetRunnerIdNr(Db, *Db.LocateAndLoadCard(4), {.Ziel = RaceTime("28")});
    EXPECT_EQ(Legs(B, 1), "28/4");

    Judge(4, Wertung::OK);
    CorrectCardAndGetRunnerIdNr(Db, *Db.LocateAndLoadCard(4),
                                {.Ziel = Zeit::Keine, .NCKen = Wertung::Disqu});
    CorrectCardAndGetRunnerIdNr(Db, *Db.LocateAndLoadCard(4), {.Ziel = RaceTime("28")});
    EXPECT_EQ(Legs(B, 1), "28/4");
}

TEST_F(Intake, CorrectingACardKeepsDecisionsAboutTheRun) {
    Read("11 31 33 @30");
    CorrectCardAndGetRunnerIdNr(Db, *Db.LocateAndLoadCard(1), {.NCKen = Wertung::OK});
    CorrectCardAndGetRunnerIdNr(Db, *Db.LocateAndLoadCard(1), {.Ziel = RaceTime("29")});
    EXPECT_EQ(Legs(A, 1), "29");
    CorrectCardAndGetRunnerIdNr(Db, *Db.LocateAndLoadCard(1), {.Stempel = TTeilnStempelList()});
    EXPECT_EQ(Legs(A, 1), "29");
}

TEST_F(Intake, TeammatesWithSwappedCardsGetTheirOwnRuns) {
    Read("12 31 32 33 @30");
    Read("11 31 42 33 @60");
    EXPECT_EQ(Legs(A, 2), "60/3 30/3");
    const int reserve = UnassignCard(Db, {2, 8000012}).IdNr;
    EXPECT_EQ(Legs(A, 2), "60/3 -");
    EXPECT_EQ(StartOf(A, 3), "-");
    EXPECT_THROW(AssignCard(Db, {reserve, 8000012}, {1, 0}), EError);

    AssignCard(Db, {reserve, 8000012}, {1, 8000011});
    AssignCard(Db, {Wk.Find("TeilnSt", "ChipNr", 8000011), 8000011}, {2, 0});
    EXPECT_EQ(Legs(A, 2), "30 60");
    EXPECT_EQ(ReserveTeams(), 0);
    EXPECT_EQ(Wk.Count("Chip"), 2);
}

TEST_F(Intake, MergingKeepsADisqualificationAndBothCards) {
    for (const bool hasStartNr : {true, false}) {
        const int runner = hasStartNr ? 1 : 4, team = hasStartNr ? A : B;
        const int first = hasStartNr ? 11 : 21, second = hasStartNr ? 98 : 99;
        if (!hasStartNr) Wk.Set("Teiln", team, {{"StartNr", QVariant()}});
        Read(QString("%1 31 33 @30").arg(first));
        Judge(runner, Wertung::Disqu);
        const int reserve = Read(QString("%1 32 @30").arg(second)).IdNr;
        MergeCards(Db, {reserve, 8000000 + second}, {runner, 8000000 + first});
        EXPECT_EQ(CardOf(runner), QString("80000%1: 31 32 33").arg(first));
        EXPECT_EQ(Legs(team, 1), "30/4");
    }
    EXPECT_EQ(Wk.Count("Chip"), 4);
}
