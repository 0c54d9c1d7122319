#include "data/race/RaceReader.h"
#include "data/rules/names/StaffelTexte.h"

#include "support/data/Race.h"

#include <gmock/gmock.h>

namespace {

class Zeiten : public testing::Test {
protected:
    void Open() {
        for (TDataSet* table : std::initializer_list<TDataSet*>{&Kat, &Teiln, &TeilnSt}) {
            table->Open();
        }
    }
    void GoTo(const QString& team) {
        ASSERT_TRUE(Teiln.Locate("StBez", team)) << team.toStdString();
    }
    // Returns the times of the legs and the total: "30 28 37 95".
    QString Result(const QString& team) {
        GoTo(team);
        const TRaceLegs legs = ReadLegsOfTeam(Teiln, Kat);
        const int anzL = Kat.Lookup("KatNr", Teiln.FieldByName("KatNr").Value(), "AnzL").toInt();
        const auto text = [](const TRaceZeit& zeit) {
            return RaceText(zeit.Wert) + (zeit.NCKen ? "/" + QString::number(zeit.NCKen) : "");
        };
        QStringList result;
        for (int lNr = 1; lNr <= anzL; ++lNr) result += text(legs[lNr].Einzel);
        result += text(legs.Last().Gesamt);
        return result.join(' ');
    }

    Competition Wk = Competition::With();
    TKarteiTable Kat = Wk.Table("Kat");
    TKarteiTable Teiln = Wk.Table("Teiln");
    TKarteiTable TeilnSt = Wk.Table("TeilnSt");
};

} // namespace

// Behind "=>" are the expected leg times and total.
TEST_F(Zeiten, Rules) {
    const QString race = R"(
        Normal AnzL=3
            First     30 58 95                   => 30 28 37 95
            Same      31 60 95                   => 31 29 35 95
            Third     32 62 95:30                => 32 30 33:30 95:30
            Running   20 40 -                    => 20 20 - -
            Missing   30 58/3 95                 => 30 28/3 37 -/3
            NoStart   -/1 -/1 -/1                => -/1 -/1 -/1 -/1
            GaveUp    30 -/1 -/1                 => 30 -/1 -/1 -/2
            OutOf     20 40 60 AKKen=True           => 20 20 20 60
            Penalty   30 58 95 StrafZeit=2       => 30 28 37 97
            Credit    30 58 95 GutZeit=96        => 30 28 37 -1
            Late      30 58 90 Start2=Null       => 30 - 32 -
        Mass AnzL=3 NotStartZ12=40 NotStartZ13=70
            Quick     39 68 98                   => 39 29 30 98
            JustSo    40 70 99                   => 40 30 29 99
            Waited    41 69 97                   => 41 29 28 98
            Marked    45 M69 M96                 => 45 29 26 100
            Absent    -/1 69 97                  => -/1 29 28 -/1
            BothAway  -/1 -/1 97                 => -/1 -/1 27 -/1
            Injured   -/2 69 97                  => -/2 29 28 -/2
            LostCard  -/4 69 97                  => -/4 - 28 -/4
        LastMass AnzL=3 NotStartZ13=70
            Dropped   -/2 - 97                   => -/2 - 27 -/2
            NoFinish  -/3 - 97                   => -/3 - - -/3
            InForest  30 - 97                    => 30 - - -
        Restart AnzL=3 RestartZ3=90
            Paused    30 60 120 Start3=90        => 30 30 30 90
            Longer    40 80 119 Start3=90        => 40 40 29 109
        Both AnzL=3 NotStartZ12=40 RestartZ3=90
            Twice     50 80 120 Start3=90        => 50 40 30 120
        Res AnzL=1 KatNr=11000
            Reserve   30                         => 30 -
        NoMass AnzL=2
            Strange   30 M60                     => 30 - -
        Odd AnzL=2 StartZ1=Null
            NoClass   30 60                      => - 30 -
        Late AnzL=2 StartZ1=15
            Later     45 70 Start1=3             => 30 25 55
            Before    10 70                      => - 60 55
        Exchanged AnzL=3
            Swapped   30 90 60                   => 30 60 - -
            Turned    90 30 60                   => 90 - 30 -
            FirstTwo  60 30 90                   => 60 - 60 90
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
    for (const auto& [team, result] : expected) {
        EXPECT_EQ(Result(team), result) << team.toStdString();
    }
}

TEST_F(Zeiten, TotalsOfTheFirstLegs) {
    AddRace(Wk, R"(
        H21 AnzL=3 NotStartZ12=40
            Altdorf  45 70 - StrafZeit=10
            Bern     30 60 90 StrafZeit=10
            JustSo   40 70 90
    )");
    Open();
    struct TPart {
        const char* Team;
        int LNr;
        const char* Gesamt;
        bool Notstart;
    };
    const TPart parts[] = {
        {"JustSo", 2, "70", false}, // handover exactly at the mass restart
        {"Altdorf", 1, "45", false}, {"Altdorf", 2, "75", true}, {"Altdorf", 3, "-", true},
        {"Bern", 2, "60", false},    {"Bern", 3, "100", false},  {"Bern", 0, "-", false},
    };
    for (const TPart& part : parts) {
        GoTo(part.Team);
        const TRaceLeg leg = ReadLegsOfTeam(Teiln, Kat)[part.LNr];
        EXPECT_EQ(RaceText(leg.Gesamt.Wert), part.Gesamt) << part.Team << part.LNr;
        EXPECT_EQ(leg.UsedNotstart, part.Notstart) << part.Team << part.LNr;
    }
    EXPECT_EQ(ReadLegsOfTeam(Teiln, Kat)[4].Start, Zeit::Keine);
    EXPECT_FALSE(ReadLegsOfTeam(Teiln, Kat)[2].ImNotstart);
    GoTo("Altdorf");
    EXPECT_TRUE(ReadLegsOfTeam(Teiln, Kat)[2].ImNotstart);
    EXPECT_FALSE(ReadLegsOfTeam(Teiln, Kat)[1].ImNotstart);
}

// An extra runner starts with the leg's regular runner, but has his own finish.
TEST_F(Zeiten, AnExtraRunnerHasTheStartOfTheLeg) {
    AddRace(Wk, R"(
        H21 AnzL=2 Xtra2=True
            Altdorf  30 60
    )");
    const int xtra = Wk.Add(
        "TeilnSt",
        {{"StIdNr", 1}, {"LNr", 201}, {"Xtra", true}, {"Ziel", 55 * Zeit::Minute}, {"NCKen", 3}});
    Open();
    TeilnSt.Locate("IdNr", xtra);
    const TRaceLauf lauf = ReadLauf(TeilnSt, Teiln, Kat);
    EXPECT_EQ(lauf.Einzel, (TRaceZeit{25 * Zeit::Minute, 3}));
    EXPECT_EQ(lauf.Ziel.Wert, 55 * Zeit::Minute);
}

TEST_F(Zeiten, ElapsedTimeAtAControl) {
    AddRace(Wk, R"(
        H21 AnzL=3 StartZ1=10 RestartZ2=100
            Altdorf  60 130 -
    )");
    Open();
    const TRaceKat kat = ReadKatOfTeam(Teiln, Kat);
    struct TPunch {
        int LNr;
        const char* Leader;
        const char* Zeit;
    };
    const TPunch punches[] = {{1, "50", "110"}, {2, "50", "70"}, {3, "50", "70"}, {2, "-", "110"}};
    for (const TPunch& punch : punches) {
        const TRestart restart{kat.LastRestartLNr(punch.LNr), RaceTime(punch.Leader)};
        const int zeit = kat.ElapsedGesamtzeit(120 * Zeit::Minute, restart);
        EXPECT_EQ(RaceText(zeit), punch.Zeit) << punch.LNr << punch.Leader;
    }
    EXPECT_TRUE(kat.HatRestart());
}

// Punches as leg/code=time, with code 999 for a finish. Then the time that counts for leg 2 at
// control 41.
TEST(RacePunches, TheFirstPunchAfterTheHandoverCounts) {
    const std::pair<const char*, const char*> rules[] = {
        {"2/41=40 2/41=22", "22"},
        {"1/31=20 2/41=22 2/41=40", "22"},
        {"1/31=20 1/32=25 2/41=22 2/41=40", "40"}, // last punch of the previous runner: 25
        {"1/32=25 1/31=20 2/41=22 2/41=40", "40"},
        {"1/31=20 1/999=30 2/41=28 2/41=40", "40"},
        {"1/31=20 1/999=18 2/41=19 2/41=40", "19"},
        {"1/31=20 2/41=15", "15"},
    };
    for (const auto& [punches, time] : rules) {
        TRaceTeam team;
        for (const QString& word : QString(punches).split(' ')) {
            const int codeNr = word.section('/', 1).section('=', 0, 0).toInt();
            team.Punches.push_back({.LNr = word.section('/', 0, 0).toInt(),
                                    .opTyp = codeNr == ZielCodeNr ? OpTyp::Finish : OpTyp::Control,
                                    .CodeNr = codeNr,
                                    .WKZeit = RaceTime(word.section('=', 1))});
        }
        const TRacePunch* const counts = team.CountedPunch(2, 41);
        ASSERT_TRUE(counts) << punches;
        EXPECT_EQ(RaceText(counts->WKZeit), time) << punches;
    }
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

TEST_F(Zeiten, ATeamThatCannotBeReadAgainIsKept) {
    AddRace(Wk, "H21 AnzL=2\nA 30 60");
    TKarteiTable club = Wk.Table("Club");
    club.Open();
    Open();
    const TRaceSources tables{Teiln, TeilnSt, Kat, club};
    TRace race = ReadRace(tables, {});
    TeilnSt.Close();
    EXPECT_ANY_THROW(RefreshCurrentTeam(race, tables, {}));
    EXPECT_EQ(race.Team(1)->ZielOf(2), 60 * Zeit::Minute);
}
