#include "chips/card/ChipSatz.h"

#include "support/chips/Devices.h"
#include "support/data/Competition.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

constexpr int Sunday = 0, Monday = 1, Saturday = 6;

TChipSatz Empty(int zeroDay = Sunday, const char* nullzeit = "10:00", TChipOptions options = {}) {
    return TChipSatz(1, MMMSS, SSMMSS, QDate(2024, 5, 12 + zeroDay), SimTime(nullzeit), false,
                     options);
}

// Punches are a minute apart, with "!" a second. "31c" is credited, "31n" has no time.
TChipSatz Checked(const QString& course, const QString& punches, int version = ChipTyp::SIAC) {
    TChipSatz chip = Empty();
    chip.ChipVersion = version;
    chip.ReservePosten.AddObject(32, 132);
    for (const QString& code : course.split(' ', Qt::SkipEmptyParts))
        chip.Sollposten += code.toInt();
    int zeit = 0;
    for (QString code : punches.split(' ', Qt::SkipEmptyParts)) {
        const QChar mark = code.back();
        if (!mark.isDigit()) code.chop(1);
        zeit += mark == '!' ? Zeit::Sekunde : Zeit::Minute;
        chip.Stempel.Add(0, code.toInt(),
                         mark == 'c'   ? Zeit::Credited
                         : mark == 'n' ? Zeit::NotRecorded
                                       : zeit);
    }
    chip.CheckCode();
    return chip;
}

// Returns a text such as "1(31) 40 2(32)-": control 1 has the code 31, 40 is an additional punch,
// and the punch of control 2 (code 32) is missing.
QString Text(const TTeilnStempelList& list) {
    TChipSatz chip = Empty();
    chip.Stempel = list;
    QStringList words;
    for (int i = 0; i < list.Count(); ++i)
        words += chip.CodeNrStrPNr(i) + (list[i].IsPlaceholder() ? "-" : "");
    return words.join(' ');
}

} // namespace

// --- Times ---

TEST(CardTimes, CountFromTheZeroTime) {
    const struct {
        int ZeroDay, Dauer, Day;
        const char* Time;
        int Minutes;
    } cases[] = {
        {Sunday, 0, Sunday, "22:30", 30},
        {Sunday, 0, Sunday, "21:55", -5},
        {Sunday, 0, Monday, "00:30", 150},
        {Saturday, 0, Sunday, "00:30", 150},
        {Saturday, 0, 3, "22:30", 30}, // station with a wrong weekday
        {Saturday, 0, -1, "22:30", 30},
        {Saturday, 0, -1, "00:30", 150},
        {Saturday, 24, Sunday, "23:00", 25 * 60},
        {Saturday, 24, Saturday, "21:55", -5},
        {Saturday, 24, -1, "22:30", 30},
        {Saturday, 24, -1, "00:30", 150},
        {3, 24, -1, "22:30", 30},
    };
    for (const auto& c : cases) {
        const TChipSatz chip = Empty(c.ZeroDay, "22:00", {.WKDauerSI = c.Dauer});
        EXPECT_EQ(chip.GetWKZeitsc6(c.Day, SimTime(c.Time)), c.Minutes * Zeit::Minute)
            << c.ZeroDay << ' ' << c.Dauer << ' ' << c.Day << ' ' << c.Time;
    }
    const TChipSatz chip = Empty(Saturday, "22:00", {.WKDauerSI = 24});
    EXPECT_EQ(chip.GetWKZeitsc6(3, Zeit::Credited), Zeit::Credited);
    EXPECT_EQ(chip.GetWKZeitsc6(INT_MAX, 0), -1);
    int day = 0, time = 0;
    chip.GetAbsStempelZeitsc6(3 * Zeit::Stunde, day, time);
    EXPECT_EQ(std::pair(day, time), std::pair(7, Zeit::Stunde));
    chip.GetAbsStempelZeitsc6(Zeit::Keine, day, time);
    EXPECT_EQ(std::pair(day, time), std::pair(-1, Zeit::Keine));
}

TEST(CardTimes, TheCardsFinishCountsOnlyIfTheOptionsSaySo) {
    const auto finish = [](TChipOptions options, const char* card) {
        TChipSatz chip = Empty(Sunday, "10:00", options);
        chip.ReadFromSIKarte(SimCard(card));
        chip.SetStartZiel(100, 900);
        int start = 0, ziel = 0;
        chip.GetIstStartZiel(start, ziel);
        EXPECT_EQ(start, 100);
        return ziel;
    };
    const char* card = "1 day=0 start=10:00:03 finish=10:00:07";
    EXPECT_EQ(finish({}, card), 700);
    EXPECT_EQ(finish({}, "1"), Zeit::Keine);
    EXPECT_EQ(finish({.ZielpostenTyp = 1}, card), 900);
    EXPECT_EQ(finish({.PunchZielzeit = false}, card), 900);
}

TEST(CardTimes, TimeOfACheckPunchIsMovedNearTheStart) {
    TChipSatz chip = Empty();
    chip.SetStartZiel(0, Zeit::Keine);
    for (const auto [version, hours, moved] : {std::tuple(ChipTyp::SI5, 11, -1),
                                               {ChipTyp::SI5, -13, -1},
                                               {ChipTyp::SI6, 23, -1},
                                               {ChipTyp::SI6, 5, 5},
                                               {ChipTyp::Daze, 23, 23}}) {
        chip.ChipVersion = version;
        EXPECT_EQ(chip.adjustCheckPunch(hours * Zeit::Stunde), moved * Zeit::Stunde) << version;
    }
}

TEST(CardTimes, TheLastFinishCodeOfADazeCardIsItsFinish) {
    TChipSatz chip = Empty(Sunday, "10:00", {.DazeZielCodeNr = {100, 101, -1}});
    chip.ReadFromECard(SimCard("77 day=-1 100=10:10 31=10:20 101=10:30 248=10:31 250=10:32"));
    EXPECT_EQ(chip.ZielStempel.CodeNr, 248);
    EXPECT_TRUE(chip.CheckDazeZielStempel());
    EXPECT_EQ(chip.ZielStempel.CodeZeit, 30 * Zeit::Minute);
    EXPECT_FALSE(chip.CheckDazeZielStempel());
}

// --- The check ---

TEST(CardCheck, NamesMissingAndAdditionalPunches) {
    const struct {
        const char *Course, *Punches, *Result, *Additional;
    } cases[] = {
        {"31 32 33", "31 32 33", "1(31) 2(32) 3(33)", ""},
        {"31 32 33", "31 40 33", "1(31) 40 2(32)- 3(33)", "40"},
        {"31 32 33", "31 33 32", "1(31) 2(32)- 3(33) 32", "32"},
        {"31 32 33", "33 31 32 33", "33 1(31) 2(32) 3(33)", "33"},
        {"31 32 33", "33 31 32", "33 1(31) 2(32) 3(33)-", "33"},
        {"31 32 33", "31 31 32 33", "1(31) 31 2(32) 3(33)", ""},
        {"31 40 32 40 33", "31 32 40 33", "1(31) 2(40)- 3(32) 4(40) 5(33)", ""},
        {"31 32 33", "31 132 33", "1(31) 2(132) 3(33)", ""},
        {"31 132", "31 32", "1(31) 32 2(132)-", "32"},
        {"31 32 33", "31 32c 33n", "1(31) 2(32) 3(33)", ""},
        {"31 32 33", "31 33 32c", "1(31) 2(32) 3(33)", ""}, // 32 is credited
        {"41 42 33 36", "41 33c 42 36", "1(41) 2(42) 3(33) 4(36)", ""},
        {"45 33", "33 45 33c", "33 1(45) 2(33)", "33"},
        {"40 31 40 32", "40c 31 32", "1(40) 2(31) 3(40)- 4(32)", ""},
        {"", "31", "31", "31"},
        {"31 32", "", "1(31)- 2(32)-", ""},
    };
    for (const auto& c : cases) {
        TChipSatz chip = Checked(c.Course, c.Punches);
        EXPECT_EQ(chip.IsFehlstempel, QString(c.Result).contains('-')) << c.Punches;
        EXPECT_EQ(Text(chip.GetExtraStempel()), c.Additional) << c.Punches;
        chip.InsertFehlendeCodes();
        EXPECT_EQ(Text(chip.Stempel), c.Result);
        EXPECT_EQ(chip.CheckCode(), !QString(c.Result).contains('-')) << "placeholders don't count";
        EXPECT_EQ(Text(chip.Stempel), c.Result);
    }
}

// Punches have only a weekday, so the check guesses which are from an earlier run.
TEST(CardCheck, ASlowStationClockIsNotMistakenForAnEarlierRun) {
    const auto old = [](const char* text) {
        TBaseControlCard card = SimCard(text);
        card.LeseZeit = QDateTime(QDate(2024, 5, 12), QTime(10, 50));
        TChipSatz chip = Empty();
        chip.ReadFromSIKarte(card);
        chip.Check({.Sollposten = {31, 32, 33, 34}, .Start = 0});
        std::erase_if(chip.Stempel,
                      [](const TTeilnStempel& punch) { return !punch.IsFromEarlierRun; });
        return Text(chip.Stempel);
    };
    EXPECT_EQ(old("8123456 day=0 31=10:05 32=10:15 33=10:35 34=9:45 finish=10:47"), "");
    EXPECT_EQ(old("8123456 day=0 40=16:05 32=16:15 31=10:05 33=10:35 34=10:45 finish=10:47"),
              "40 32"); // from last Sunday
}

TEST(CardCheck, CanBeSwitchedOff) {
    TChipSatz chip = Checked("31 32", "31");
    chip.ChipOptions.IsNoCodeChecking = true;
    EXPECT_TRUE(chip.CheckCode());
}

TEST(CardCheck, DazeMarksAreNotControls) {
    TChipSatz chip = Checked("31 32 33", "31 99! 31 32 99 250", ChipTyp::Daze);
    chip.CheckDaze99(false);
    EXPECT_EQ(Text(chip.Stempel99), "1(31)");
    chip.InsertFehlendeCodes();
    EXPECT_EQ(Text(chip.Stempel), "1(31) 99 31 2(32) 99 3(33)- 250");
    chip.CalcErgStempel();
    EXPECT_EQ(Text(chip.Stempel), "1(31) 2(32) 3(33)-");
    EXPECT_EQ(Text(chip.FehlendeStempel), "99");
}

TEST(CardCheck, FormatsPunchesAndExportsSplitTimes) {
    TChipSatz chip = Checked("31 32 33 34", "34 31 33c 34n");
    EXPECT_EQ(chip.GetCodeNrZeit(31), 2 * Zeit::Minute);
    EXPECT_EQ(chip.GetCodeNrZeit(34), Zeit::NotRecorded);
    chip.CalcErgStempel();
    EXPECT_THAT((QStringList{chip.CodeZeitStr(0), chip.CodeZeitStr(1), chip.CodeZeitStr(2),
                             chip.CodeZeitStr(3), chip.FehlCodeNrStr(0), chip.FehlZeitStr(0)}),
                ElementsAre("2:00", "", "Stempel_gewertet", "-----", "34", "1:00"));
    chip.Stempel.resize(3);
    chip.SetStartZiel(30 * Zeit::Sekunde, Zeit::Keine);
    EXPECT_EQ(chip.LoadExportXMLV3().remove("\r\n"),
              "<SplitTime><ControlCode>31</ControlCode><Time>90</Time></SplitTime>"
              "<SplitTime status=\"Missing\"><ControlCode>32</ControlCode></SplitTime>"
              "<SplitTime><ControlCode>33</ControlCode></SplitTime>");
}

// --- Tables ---

namespace {

class StoredCard : public testing::Test {
protected:
    StoredCard() { ChipDB.Open(); }

    static TBaseControlCard Card(int punches) {
        TBaseControlCard card = SimCard("8000001 day=0 clear=9:50 check=9:58 finish=12:30:01.25");
        for (int i = 0; i < punches; ++i)
            card.Stempel.push_back({31 + i, 0, SimTime("10:05") + i * 1000});
        return card;
    }
    TChipSatz Taken(const TBaseControlCard& card, int idNr = 7) {
        TChipSatz chip(Wk.Daten(), idNr);
        chip.ReadFromSIKarte(card);
        return chip;
    }
    TChipSatz Loaded(TKarteiTable& table, int idNr = 7) {
        TChipSatz chip(Wk.Daten(), idNr);
        EXPECT_TRUE(chip.ReadFromDB(table));
        return chip;
    }

    Competition Wk = Competition::With();
    TKarteiTable ChipDB = Wk.Table("Chip");
};

} // namespace

TEST_F(StoredCard, IsReadAsStoredAndReplacesTheFormerCard) {
    Taken(Card(70), 8).WriteToDB(ChipDB, false);
    EXPECT_FALSE(IsChipRead(7, ChipDB));
    int stored = 0;
    for (const auto [punches, records] :
         {std::pair(0, 1), {64, 1}, {65, 2}, {192, 3}, {70, 2}, {3, 1}}) {
        const TChipSatz chip = Taken(Card(punches));
        chip.WriteToDB(ChipDB, false);
        EXPECT_EQ(Wk.Count("Chip"), 2 + records) << punches;
        const TChipSatz loaded = Loaded(ChipDB);
        EXPECT_EQ(ChipDB.FieldByName("TbNr").AsInteger(), 1);
        EXPECT_EQ(ChipDB.FieldByName("ChipCnt").AsInteger(), ++stored);
        EXPECT_EQ(loaded.Stempel, chip.Stempel);
        EXPECT_EQ(loaded.ClearStempel, chip.ClearStempel);
        EXPECT_EQ(loaded.LeseZeit, chip.LeseZeit);
        EXPECT_TRUE(loaded.IsEqual(chip));
        EXPECT_FALSE(loaded.IsEqual(Taken(Card(punches + 1))));
    }
    EXPECT_TRUE(IsChipRead(7, ChipDB));
    EXPECT_EQ(Loaded(ChipDB, 8).Stempel.Count(), 70);
}

TEST_F(StoredCard, FollowsAChangedZeroTimeAndDay) {
    Wk.Daten().NzDatum = Wk.Daten().NzDatum.addDays(-3); // a wrong date during readout
    Taken(Card(1)).WriteToDB(ChipDB, false);
    Wk.Daten().NzDatum = Wk.Daten().NzDatum.addDays(3);
    Wk.Daten().NullZeit = SimTime("9:00");
    Wk.Daten().ChipOptions.WKDauerSI = WKDauerUeber24h;
    EXPECT_EQ(Loaded(ChipDB).Stempel.at(0).CodeZeit, 65 * Zeit::Minute);
    EXPECT_TRUE(Loaded(ChipDB).IsEqual(Taken(Card(1))));
}

TEST_F(StoredCard, KeepsCreditedPunchesAndTypedTimesButNoPlaceholders) {
    Wk.Daten().ChipOptions.WKDauerSI = WKDauerUeber24h;
    TChipSatz chip = Taken(Card(1));
    chip.Stempel.Add(2, 50, Zeit::Keine);
    chip.Stempel.Add(3, 51, Zeit::Credited);
    chip.WriteToDB(ChipDB, false);
    EXPECT_EQ(Text(Loaded(ChipDB).Stempel), "31 51");
    EXPECT_TRUE(Loaded(ChipDB).IsEqual(Taken(Card(1))));

    for (const int zeit : {30 * Zeit::Stunde, -Zeit::Minute}) {
        chip.Stempel[1].CodeZeit = zeit;
        chip.WriteToDB(ChipDB, false);
        EXPECT_EQ(Loaded(ChipDB).Stempel.at(1).CodeZeit, zeit);
        EXPECT_TRUE(Loaded(ChipDB).IsEqual(chip));
    }
}

TEST_F(StoredCard, IsAppendedToALog) {
    CreateChipLogDB(Wk.Verz(), "Log");
    TKarteiTable log = Wk.Table("Log");
    log.Open();
    Taken(Card(65)).WriteToDB(log, true);
    Taken(Card(2)).WriteToDB(log, true);
    EXPECT_EQ(Loaded(log, 1).Stempel.Count(), 65);
    EXPECT_EQ(Loaded(log, 2).Stempel.Count(), 2);
    EXPECT_EQ(log.FieldByName("IdNr").AsInteger(), 7);
}

TEST_F(StoredCard, IsKeptIfStoringTheNewOneFails) {
    Taken(Card(3)).WriteToDB(ChipDB, false);
    ChipDB.BeforeInsert = [](TDataSet&) { throw EError("disk full"); };
    EXPECT_THROW(Taken(Card(65)).WriteToDB(ChipDB, false), EError);
    EXPECT_TRUE(Loaded(ChipDB).IsEqual(Taken(Card(3))));
}

TEST_F(StoredCard, IsCheckedByItsVariantAndSpareControls) {
    TKarteiTable teile = Wk.Table("BahnTeil"), reserve = Wk.Table("PosReserv");
    teile.Open();
    for (const auto& [tbNr, var, codes] :
         {std::tuple(1, "A", QList{31, 32}), {1, "B", QList{41}}, {2, "A", QList{50, 51}}}) {
        teile.Locate("IdNr", Wk.Add("BahnTeil", {{"BahnNr", 5}, {"TbNr", tbNr}, {"Var", var}}));
        TChipSatz::WriteQVBahnPostenToDB(teile, {1, 2, 3});
        TChipSatz::WriteQVBahnPostenToDB(teile, codes);
    }
    TChipSatz chip = Taken(SimCard("1 41=10:01 150=10:02 51=10:03"));
    const auto course = [&](int bahnNr, const char* kombi, int simpleTbNr) {
        chip.BerechneQVSollPosten(bahnNr, kombi, simpleTbNr, teile);
        return chip.Sollposten;
    };
    EXPECT_THAT(course(5, "", 2), ElementsAre()); // this course is forked
    EXPECT_THAT(course(5, "AB", -1), ElementsAre());
    EXPECT_THAT(course(5, "B", -1), ElementsAre()); // this course has two parts
    EXPECT_THAT(course(6, "AA", -1), ElementsAre());
    EXPECT_THAT(course(5, "BA", -1), ElementsAre(41, 50, 51));
    // Course 7 has two parts. Course 8 is in simple mode, so it has two variants instead.
    for (const bool isSimple : {false, true}) {
        const int bahnNr = Wk.Add("Bahnen", {{"Bez", isSimple ? "Einfach" : "Eine"},
                                             {"BahnNr", 7 + isSimple},
                                             {"SimpleModus", isSimple}});
        for (const int tbNr : {1, 2}) {
            teile.Locate("IdNr", Wk.Add("BahnTeil", {{"BahnNr", bahnNr}, {"TbNr", tbNr}}));
            TChipSatz::WriteQVBahnPostenToDB(teile, {60 + tbNr});
        }
    }
    EXPECT_THAT(course(7, "", -1), ElementsAre(61, 62));
    EXPECT_THAT(course(8, "", -1), ElementsAre());
    EXPECT_THAT(course(8, "A", 2), ElementsAre(62));
    chip.Sollposten = {41, 50, 51};
    EXPECT_FALSE(chip.CheckCode());
    Wk.Add("PosReserv", {{"CodeNr", 50}, {"ReserveCodeNr", 150}});
    reserve.Open();
    chip.AddReservePosten(reserve);
    EXPECT_TRUE(chip.CheckCode());
}
