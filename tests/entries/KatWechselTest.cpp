// Which starts a team has when it gets another class after the race.
#include "entries/rules/KatLaeufer.h"

#include "support/data/Race.h"

#include <gtest/gtest.h>

namespace {

constexpr char Race[] = R"(
    Restart AnzL=3 NotStartZ13=100 RestartZ3=90
        Chased   30 60 120 Start3=92
        Waiting  30 60 -   Start3=92
        Late     30 80 M120
        Fixed    30 60 M120
    Mass AnzL=3 NotStartZ13=110
        Marked   30 60 M120
        Relayed  30 60 120
    Free AnzL=3
    Other AnzL=3 NotStartZ13=130 RestartZ3=95
)";

struct TCase {
    const char *Team, *Mass, *Free, *Other; // the start of leg 3 there
};
const TCase Cases[]{
    {"Chased", "60", "60", "92"}, // by that he has gone
    {"Waiting", "60", "60", "-"}, // until it is calculated
    {"Late", "80", "80", "M"},    {"Fixed", "M", "60", "M"},
    {"Marked", "M", "60", "M"},   {"Relayed", "60", "60", "60"},
};

} // namespace

TEST(KatWechsel, CalculatedStartsStayWithTheClassAndHandoversCountAgain) {
    const Competition wk = Competition::With();
    AddRace(wk, Race);
    const TKarteiTable katDB = wk.Table("Kat");
    TStaffelTables staffeln(wk.Verz());
    TOwnTable &teams = staffeln.Teiln, &runners = staffeln.TeilnSt;
    const auto start = [&](const TCase& c, int berechnet, const char* kat) {
        const int team = wk.Find("Teiln", "StBez", c.Team);
        teams.Refresh();
        teams.Locate("IdNr", team);
        TField& field = teams.FieldByName("Start3");
        const QVariant before = field.Value();
        runners.Locate("StIdNr;LNr", QVariantList{team, 3});
        runners.SetValues(runners.FieldList("Start"), {berechnet});
        TakeOverStarts(staffeln, *FindKat(teams.FieldByName("KatNr").Value(), katDB),
                       *FindKat(wk.Find("Kat", "KatKurz", kat), katDB));
        const int now = field.AsInteger();
        teams.SetValues({&field}, {before});
        return now == Zeit::Notstart ? "M" : RaceText(now);
    };
    for (const TCase& c : Cases) {
        const QString name = c.Team;
        const int berechnet = name == "Chased" || name == "Waiting" ? RaceTime("92")
                              : name == "Late"                      ? Zeit::Notstart
                                                                    : Zeit::Keine;
        EXPECT_EQ(start(c, berechnet, "Mass"), c.Mass) << c.Team;
        EXPECT_EQ(start(c, berechnet, "Free"), c.Free) << c.Team;
        EXPECT_EQ(start(c, berechnet, "Other"), c.Other) << c.Team;
    }
}
