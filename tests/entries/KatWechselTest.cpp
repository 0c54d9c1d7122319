// Which starts a team has when it gets another class during or after the race.
#include "entries/rules/KatLaeufer.h"

#include "startlists/rules/Notstart.h"
#include "support/data/Race.h"

#include <gtest/gtest.h>

namespace {

constexpr char Race[] = R"(
    Restart AnzL=3 NotStartZ13=100 RestartZ3=90 RestartL3=90000
        First    30 58 110 Start3=90
        Chased   30 60 120 Start3=92
        Waiting  30 60 -   Start3=92
        Late     30 80 M120
        Behind   30 80 M-
        Fixed    30 60 M120
    Mass AnzL=3 NotStartZ13=110
        Marked   30 60 M120
        Ready    30 60 M-
        Relayed  30 60 120
        Handed   30 60 -
    Free AnzL=3
    Later AnzL=3 NotStartZ13=130 RestartZ3=95 RestartL3=90000
        Leader   30 57 125 Start3=95
    Planned AnzL=3 NotStartZ13=130 RestartZ3=95
    Chase AnzL=3 RestartZ3=95 RestartL3=90000
        Hunter   30 57 125 Start3=95
)";

// What the calculation gave the team in its class.
int BerechnetOf(const QString& team) {
    if (team == "Late" || team == "Behind") return Zeit::Notstart;
    const std::map<QString, const char*> starts{
        {"First", "90"}, {"Chased", "92"}, {"Waiting", "92"}, {"Leader", "95"}, {"Hunter", "95"}};
    const auto start = starts.find(team);
    return start == starts.end() ? Zeit::Keine : RaceTime(start->second);
}

class KatWechsel : public testing::Test {
protected:
    KatWechsel() {
        AddRace(Wk, Race);
        Kats.Open();
        for (int team = 1; team <= Wk.Count("Teiln"); ++team) {
            GoTo(team);
            Staffeln.TeilnSt.SetValues(Staffeln.TeilnSt.FieldList("Start"),
                                       {BerechnetOf(Wk.Value("Teiln", team, "StBez").toString())});
        }
    }

    // The start of leg 3 after the team has been in these classes.
    QString StartIn(const char* team, const QString& kats) {
        const int idNr = Wk.Find("Teiln", "StBez", team);
        for (const QString& kat : kats.split(' ')) {
            GoTo(idNr);
            TOwnTable& teams = Staffeln.Teiln;
            const int former = teams.FieldByName("KatNr").AsInteger();
            teams.SetValues(teams.FieldList("KatNr"), {Wk.Find("Kat", "KatKurz", kat)});
            TStartWechsel(Staffeln, Kats).TakeOver(former);
        }
        const int start = Wk.Value("Teiln", idNr, "Start3").toInt();
        return start == Zeit::Notstart ? "M" : RaceText(start);
    }
    void GoTo(int team) {
        Staffeln.Teiln.Locate("IdNr", team);
        Staffeln.TeilnSt.Locate("StIdNr;LNr", QVariantList{team, 3});
    }

    const Competition Wk = Competition::With();
    TKarteiTable Kats = Wk.Table("Kat");
    TStaffelTables Staffeln{Wk.Verz()};
};

} // namespace

TEST_F(KatWechsel, TheStartFollowsFromTheClassAndComesBackWithIt) {
    const struct {
        const char *Team, *Class, *There, *Back;
    } cases[]{
        {"Chased", "Mass", "60", "92"},
        {"Chased", "Free", "60", "92"},
        {"Chased", "Later", "92", "92"}, // by that he has gone
        {"Chased", "Free Later", "92", "92"},
        {"Waiting", "Free", "60", "92"},
        {"Waiting", "Later", "98", "92"},
        {"Waiting", "Planned", "-", "92"}, // until that is calculated
        {"Waiting", "Free Later", "98", "92"},
        {"Late", "Mass", "80", "M"},
        {"Late", "Free", "80", "M"},
        {"Late", "Later", "M", "M"},
        {"Behind", "Free", "80", "M"},
        {"Behind", "Later", "M", "M"},
        {"Fixed", "Mass", "M", "M"},
        {"Marked", "Later", "M", "M"},
        {"Fixed", "Free", "60", "M"},
        {"Marked", "Free", "60", "M"},
        {"Marked", "Free Planned", "M", "M"},
        {"Ready", "Chase", "98", "M"},
        {"Relayed", "Free", "60", "60"},
        {"Relayed", "Later", "60", "60"},
        {"Handed", "Later", "98", "60"},
    };
    for (const auto& c : cases) {
        const QString own = QString("Marked Ready Relayed Handed").contains(c.Team) ? "Mass" : "Restart";
        EXPECT_EQ(StartIn(c.Team, c.Class), c.There) << c.Team << " in " << c.Class;
        EXPECT_EQ(StartIn(c.Team, own), c.Back) << c.Team << " back from " << c.Class;
    }
}

TEST_F(KatWechsel, TheCardsAsTheyAreCheckedThereDecideWhoRestarts) {
    const auto forget = qScopeGuard([] { TLaterStarts::NewCheck = nullptr; });
    TLaterStarts::NewCheck = [this] {
        return [this](int team, const TFormerLegs&) { Wk.Set("Teiln", team, {{"NCKen1", 0}}); };
    };
    const int team = Wk.Find("Teiln", "StBez", "Waiting");
    StartIn("Waiting", "Free");
    Wk.Set("Teiln", team, {{"NCKen1", Wertung::Fehlstempel}}); // on the course there
    const TKatStartChange cards(Staffeln.Teiln, {team});
    EXPECT_EQ(StartIn("Waiting", "Restart"), "M");
    CheckKatWechsel(cards, Kats, {team});
    EXPECT_EQ(RaceText(Wk.Value("Teiln", team, "Start3").toInt()), "92");
}

TEST_F(KatWechsel, WhoIsPutIntoAMassStartThereIsInItByAPersonsWord) {
    StartIn("Behind", "Mass");
    const int team = Wk.Find("Teiln", "StBez", "Behind");
    TNotstartFixer(Staffeln.Teiln, Kats).SetFixed(team, 3, true);
    const std::vector<TFixedStart> starts =
        FixedStartsOf(Staffeln.Teiln, Wk.Find("Kat", "KatKurz", "Mass"));
    const auto own = std::ranges::find(starts, team, &TFixedStart::StIdNr);
    ASSERT_NE(own, starts.end());
    EXPECT_FALSE(own->IsBerechnet); // removing the mass start releases him
}
