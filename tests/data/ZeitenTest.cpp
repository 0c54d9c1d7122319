#include "data/rules/QVZeiten.h"

#include "data/rules/Ranking.h"
#include "support/data/Race.h"
#include "tables/memory/MemTable.h"

#include <gmock/gmock.h>

#include <chrono>

namespace {

class Zeiten : public testing::Test {
protected:
    void Open() {
        for (TDataSet* table : std::initializer_list<TDataSet*>{&Kat, &Teiln, &TeilnSt, &Plaetze}) {
            table->Open();
        }
    }
    void GoTo(const QString& team) {
        ASSERT_TRUE(Teiln.Locate("StBez", team)) << team.toStdString();
    }
    QString Place(const QString& team) {
        GoTo(team);
        return Plaetze.Lookup("IdNr", Teiln.FieldByName("IdNr").Value(), "Pl").toString();
    }
    // Times of the legs, total, place: "30 28 37 95 1."
    QString Result(const QString& team) {
        GoTo(team);
        TQVZeiten zeiten(0, Teiln, Kat);
        const int anzL = Kat.Lookup("KatNr", Teiln.FieldByName("KatNr").Value(), "AnzL").toInt();
        const auto text = [](const TWKZeit& zeit) {
            return RaceText(zeit.Wert) + (zeit.ncKen ? "/" + QString::number(zeit.ncKen) : "");
        };
        QStringList result;
        for (int lNr = 1; lNr <= anzL; ++lNr) result += text(zeiten.CalcEinzelzeit(lNr, SSMMSS));
        bool notstart = false;
        result += text(zeiten.CalcGesamtzeit(anzL, notstart, SSMMSS));
        const QString place = Place(team);
        return result.join(' ') + (place.isEmpty() ? "" : " " + place + ".");
    }

    Competition Wk = Competition::With();
    TKarteiTable Kat = Wk.Table("Kat");
    TKarteiTable Teiln = Wk.Table("Teiln");
    TKarteiTable TeilnSt = Wk.Table("TeilnSt");
    TMemTable Plaetze{"Plaetze", {{"IdNr", ftInteger}, {"Pl", ftInteger}}};
};

} // namespace

// Behind "=>" stands what is to come out: the legs' times, the total, the place.
TEST_F(Zeiten, Rules) {
    const QString race = R"(
        Normal AnzL=3
            First     30 58 95                   => 30 28 37 95 2.
            Same      31 60 95                   => 31 29 35 95 2.
            Third     32 62 95:30                => 32 30 33:30 95:30 4.
            Running   20 40 -                    => 20 20 - -
            Missing   30 58/3 95                 => 30 28/3 37 -/3
            NoStart   -/1 -/1 -/1                => -/1 -/1 -/1 -/1
            GaveUp    30 -/1 -/1                 => 30 -/1 -/1 -/2
            OutOf     20 40 60 AKKen=True           => 20 20 20 60
            Penalty   30 58 95 StrafZeit=2       => 30 28 37 97 5.
            Credit    30 58 95 GutZeit=96        => 30 28 37 -1 1.
            Late      30 58 90 Start2=Null       => 30 - 32 -
        Mass AnzL=3 NotStartZ12=40 NotStartZ13=70
            Quick     39 68 98                   => 39 29 30 98 1.
            JustSo    40 70 99                   => 40 30 29 99 3.
            Waited    41 69 97                   => 41 29 28 98 1.
            Marked    45 M69 M96                 => 45 29 26 100 4.
        Restart AnzL=3 RestartZ3=90
            Paused    30 60 120 Start3=90        => 30 30 30 90 1.
            Longer    40 80 119 Start3=90        => 40 40 29 109 2.
        Both AnzL=3 NotStartZ12=40 RestartZ3=90
            Twice     50 80 120 Start3=90        => 50 40 30 120 1.
        Res AnzL=1 KatNr=11000
            Reserve   30                         => 30 -
        NoMass AnzL=2
            Strange   30 M60                     => 30 - -
        Odd AnzL=2 StartZ1=Null
            NoClass   30 60                      => - 30 -
        Late AnzL=2 StartZ1=15
            Later     45 70 Start1=3             => 30 25 55 1.
            Before    10 70                      => - 60 55 1.
    )";
    QString table;
    std::vector<std::pair<QString, QString>> expected;
    for (const QString& line : race.split('\n')) {
        const QStringList sides = line.split("=>");
        table += sides[0] + "\n";
        if (sides.size() > 1) {
            expected.push_back({sides[0].simplified().section(' ', 0, 0), sides[1].simplified()});
        }
    }
    AddRace(Wk, table);
    Open();
    RechneErgebnisse(Kat, Teiln, Plaetze, false);
    for (const auto& [team, result] : expected) {
        EXPECT_EQ(Result(team), result) << team.toStdString();
    }
}

TEST_F(Zeiten, MassStartTeamsAtTheEnd) {
    AddRace(Wk, R"(
        H21 AnzL=2 NotStartZ12=40
            Last      39 99
            First     38 90
            Running   35 -
            Waited    50 70
            Marked    60 M90
            GaveUp    30 60/2
        D21 AnzL=2 NotStartZ12=40
            Next      50 90
            Equal     50 89
            InTime    39 99
    )");
    Open();
    RechneErgebnisse(Kat, Teiln, Plaetze, true);
    const std::pair<const char*, const char*> places[] = {
        {"First", "1"}, {"Last", "2"},   {"Waited", "3"}, {"Marked", "4"}, {"Running", ""},
        {"GaveUp", ""}, {"InTime", "1"}, {"Equal", "1"},  {"Next", "3"},
    };
    for (const auto& [team, place] : places) EXPECT_EQ(Place(team), place) << team;
}

// 2,000 teams with 10 legs each, as result windows rank them at every tick of their timer.
TEST_F(Zeiten, AreRankedQuickly) {
    AddRace(Wk, "H21 AnzL=10 NotStartZ15=120\nD21 AnzL=10 RestartZ4=90");
    Open();
    const std::vector<int> classes{Wk.Find("Kat", "KatKurz", "H21"),
                                   Wk.Find("Kat", "KatKurz", "D21")};
    for (int team = 1; team <= 2000; ++team) {
        Teiln.Append();
        InitTeilnRec(Teiln);
        Teiln.FieldByName("IdNr").SetValue(team);
        Teiln.FieldByName("KatNr").SetValue(classes[team % 2]);
        for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
            const int ziel = lNr * 30 * Zeit::Minute + team % 500 * Zeit::Sekunde;
            Teiln.FieldByName(Teiln::Ziel(lNr)).SetValue(ziel);
            if (lNr < MaxLegs) Teiln.FieldByName(Teiln::Start(lNr + 1)).SetValue(ziel);
        }
        Teiln.Post();
    }
    const auto start = std::chrono::steady_clock::now();
    RechneErgebnisse(Kat, Teiln, Plaetze, true);
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(1));
    EXPECT_EQ(Plaetze.Lookup("IdNr", 1999, "Pl"), 997);
}

TEST_F(Zeiten, TeamThatChangesItsClassDuringTheRankingHasOnePlace) {
    AddRace(Wk, R"(
        H21 AnzL=1
            Altdorf  30
            Bern     31
        H35 AnzL=1
            Cham     40
    )");
    Open();
    Kat.AfterScroll = [this](TDataSet&) {
        Wk.Set("Teiln", 2, {{"KatNr", Kat.FieldByName("KatNr").Value()}});
        Teiln.Refresh();
    };
    for (int tick = 0; tick < 2; ++tick) { // with no places yet, and with those of the tick before
        RechneErgebnisse(Kat, Teiln, Plaetze, false);
        EXPECT_EQ(Plaetze.RecordCount(), 3);
        EXPECT_EQ(Plaetze.Lookup("IdNr", 2, "Pl"), 1);
    }
}

TEST_F(Zeiten, PlacesFollowTheResults) {
    AddRace(Wk, R"(
        H21 AnzL=1
            Altdorf  30
            Bern     31
            Cham     32
    )");
    Open();
    Teiln.SetFilter("StBez='Bern'");
    Teiln.SetFiltered(true);
    RechneErgebnisse(Kat, Teiln, Plaetze, false);
    EXPECT_EQ(Teiln.RecordCount(), 1);
    EXPECT_EQ(Teiln.FieldByName("StBez").AsString(), "Bern");
    Teiln.SetFiltered(false);
    EXPECT_EQ(Place("Bern"), "2");

    // Another window, or another PC.
    Wk.Set("Teiln", Wk.Find("Teiln", "StBez", "Altdorf"), {{"NCKen1", 4}});
    Wk.Set("Teiln", Wk.Find("Teiln", "StBez", "Cham"), {{"Ziel1", 29 * Zeit::Minute}});
    RechneErgebnisse(Kat, Teiln, Plaetze, false);
    EXPECT_EQ(Place("Altdorf") + Place("Bern") + Place("Cham"), "21");
    EXPECT_EQ(Plaetze.RecordCount(), 3);
}

TEST_F(Zeiten, PartsOfTheTeam) {
    AddRace(Wk, R"(
        H21 AnzL=3 NotStartZ12=40
            Altdorf  45 70 - StrafZeit=10
            Bern     30 60 90 StrafZeit=10
    )");
    Open();
    TQVZeiten zeiten(0, Teiln, Kat);
    struct TPart {
        const char* Team;
        int LNr;
        const char* Gesamt;
        bool Notstart;
    };
    const TPart parts[] = {
        {"Altdorf", 1, "45", false}, {"Altdorf", 2, "75", true}, {"Altdorf", 3, "-", true},
        {"Bern", 2, "60", false},    {"Bern", 9, "100", false},  {"Bern", 0, "-", false},
    };
    for (const TPart& part : parts) {
        GoTo(part.Team);
        bool notstart = false;
        const TWKZeit gesamt = zeiten.CalcGesamtzeit(part.LNr, notstart, SSMMSS);
        EXPECT_EQ(RaceText(gesamt.Wert), part.Gesamt) << part.Team << part.LNr;
        EXPECT_EQ(notstart, part.Notstart) << part.Team << part.LNr;
    }
    EXPECT_EQ(zeiten.CalcStartzeit(4), Zeit::Keine);
    EXPECT_FALSE(zeiten.IsImNotstart(2));
    GoTo("Altdorf");
    EXPECT_TRUE(zeiten.IsImNotstart(2));
    EXPECT_FALSE(zeiten.IsImNotstart(1));
}

// He starts with the runner of his leg and has a finish of his own.
TEST_F(Zeiten, ExtraRunner) {
    AddRace(Wk, R"(
        H21 AnzL=2 Xtra2=True
            Altdorf  30 60
    )");
    const int xtra = Wk.Add(
        "TeilnSt",
        {{"StIdNr", 1}, {"LNr", 201}, {"Xtra", true}, {"Ziel", 55 * Zeit::Minute}, {"NCKen", 3}});
    Open();
    TeilnSt.Locate("IdNr", xtra);
    TQVZeiten zeiten(10 * Zeit::Stunde, Teiln, Kat, &TeilnSt);
    const TWKZeit zeit = zeiten.CalcEinzelzeit(201, SSMMSS);
    EXPECT_EQ(zeit.Wert, 25 * Zeit::Minute);
    EXPECT_EQ(zeit.ncKen, 3);
    EXPECT_EQ(zeiten.CalcZielzeit(201, true, SSMMSS).GetTime(), QTime(10, 55));
}

TEST_F(Zeiten, AtAControl) {
    AddRace(Wk, R"(
        H21 AnzL=3 StartZ1=10 RestartZ2=100
            Altdorf  60 130 -
    )");
    Open();
    TQVZeiten zeiten(0, Teiln, Kat);
    struct TPunch {
        int LNr;
        int LastRestart;
        const char* Leader;
        const char* Zeit;
    };
    const TPunch punches[] = {
        {1, -1, "-", "110"}, {1, 2, "50", "110"}, {2, 2, "50", "70"},
        {3, 2, "50", "70"},  {2, 2, "-", "110"},  {3, 3, "50", "110"},
    };
    for (const TPunch& punch : punches) {
        const int zeit = zeiten.CalcSpKatZeit(120 * Zeit::Minute, punch.LNr, punch.LastRestart,
                                              RaceTime(punch.Leader));
        EXPECT_EQ(RaceText(zeit), punch.Zeit) << punch.LNr << punch.LastRestart << punch.Leader;
    }
    EXPECT_TRUE(zeiten.HatRestart());
}

TEST(ZielstempelText, NamesPlaceAndCode) {
    struct TControl {
        const char* Text;
        int Pos;
        int Code;
    };
    const TControl controls[] = {{"3 (47)", 3, 47}, {"47", 0, 47}, {"Zielstempel", 999, 999}};
    for (const TControl& control : controls) {
        EXPECT_EQ(GetZielstempelText(control.Pos, control.Code), control.Text);
    }
    const TControl texts[] = {{" 3 ( 47 ", 3, 47}, {"x (y)", 0, -1}, {"", 0, -1}};
    for (const TControl& text :
         {controls[0], controls[1], controls[2], texts[0], texts[1], texts[2]}) {
        int pos = 7;
        int code = 7;
        ParseZielstempelText(text.Text, pos, code);
        EXPECT_EQ(std::pair(pos, code), std::pair(text.Pos, text.Code)) << text.Text;
    }
}
