/*
 * Stores single results with StoreRunnerResult and checks what they change in the records of the
 * team and of an extra runner. Each race is written as a short text, and Write puts the cursor on
 * the runner before it stores. Stored prints just the fields that the expected text names, so one
 * text serves as both question and answer.
 */
#include "data/rules/times/LegResult.h"

#include "support/data/Race.h"
#include "support/data/RelayTables.h"

namespace {

// Returns the fields of team 1 that `like` names, with their stored values. Both texts have the
// form "Ziel2=60 Start3=-".
QString Stored(const Competition& wk, const QString& like) {
    QStringList values;
    for (const QString& word : like.split(' ')) {
        const QString field = word.section('=', 0, 0);
        const int value = wk.Value("Teiln", 1, field).toInt();
        values += field + '=' +
                  (field.startsWith("NCKen") ? QString::number(value)
                   : value == Zeit::Notstart ? "M"
                                             : RaceText(value));
    }
    return values.join(' ');
}

void Write(const Competition& wk, int lNr, const TLegResult& result) {
    RelayTables t(wk);
    // The leg number alone is enough to find the runner, because each race here has a single team.
    ASSERT_TRUE(t.TeilnSt.Locate("LNr", lNr));
    StoreRunnerResult(t.Teiln, t.TeilnSt, t.Kat, result);
}

constexpr int Ziel = 55 * Zeit::Minute;

} // namespace

TEST(LegResult, AFinishIsTheHandover) {
    // An omitted Ziel leaves the stored finish alone, while Zeit::Keine deletes it together with
    // the handover. A mass start or restart of the next leg is not overwritten. In the last case
    // leg 3 has a mass start at 90, so its runner did not wait for leg 1 and keeps his code.
    const struct {
        const char* Race;
        int LNr;
        TLegResult Result;
        const char* Expected;
    } cases[]{
        {"H AnzL=2\nA -/3 -", 1, {Ziel}, "Ziel1=55 Start2=55 NCKen1=3"},
        {"H AnzL=2\nA 30 -", 1, {Ziel, 4}, "Ziel1=55 Start2=55 NCKen1=4"},
        {"H AnzL=2\nA 30 -", 1, {.NCKen = 2}, "Ziel1=30 Start2=30 NCKen1=2"},
        {"H AnzL=2\nA 30 -", 1, {Zeit::Keine}, "Ziel1=- Start2=-"},
        {"H AnzL=2\nA - M-", 1, {Ziel}, "Ziel1=55 Start2=M"},
        {"H AnzL=2 RestartZ2=600\nA 30 - Start2=610", 1, {Ziel}, "Ziel1=55 Start2=610"},
        {"H AnzL=2 RestartZ2=600\nA 30 - Start2=610", 1, {Zeit::Keine}, "Ziel1=- Start2=610"},
        {"H AnzL=10\nA 1 2 3 4 5 6 7 8 9 -", 10, {Ziel}, "Ziel10=55 Start10=9"},
        // "/1" means "not started". If the first runner gets a finish, this code is removed from
        // him, and from the runners of later legs who waited for him.
        {"H AnzL=3\nA -/1 -/1 -/1", 1, {Ziel}, "Ziel1=55 NCKen1=0 NCKen2=0 NCKen3=0"},
        {"H AnzL=3\nA -/1 -/2 -/1", 1, {Ziel}, "NCKen1=0 NCKen2=2 NCKen3=1"},
        {"H AnzL=3 NotStartZ13=90\nA -/1 -/1 -/1", 1, {Ziel}, "NCKen1=0 NCKen2=0 NCKen3=1"},
    };
    for (const auto& c : cases) {
        const Competition wk = Competition::With();
        // A class without teams comes first, so that using its settings instead of those of the
        // team's class can be noticed.
        AddRace(wk, QString("Other AnzL=2\n") + c.Race);
        Write(wk, c.LNr, c.Result);
        EXPECT_EQ(Stored(wk, c.Expected), c.Expected) << c.Race;
    }
}

TEST(LegResult, AnExtraRunnerCountsOnlyIfTheLegsRecordHasHisName) {
    // The regular runner is called A1, and 101 is the extra runner of leg 1. If the names match,
    // ignoring case, a result stored for one also goes to the other. With Huber it stays where it
    // was stored.
    const struct {
        const char* XtraName;
        int LNr;
        const char* Team;
        const char* Xtra;
    } cases[]{
        {"Huber", 101, "Ziel1=- Start2=-", "55"},
        {"a1", 101, "Ziel1=55 Start2=55", "55"},
        {"Huber", 1, "Ziel1=55 Start2=55", "-"},
        {"A1", 1, "Ziel1=55 Start2=55", "55"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.XtraName << " " << c.LNr);
        const Competition wk = Competition::With();
        AddRace(wk, "H AnzL=2 Xtra1=True\nA - -");
        const int xtra =
            wk.Add("TeilnSt", {{"StIdNr", 1}, {"LNr", 101}, {"Xtra", true}, {"Name", c.XtraName}});
        Write(wk, c.LNr, {Ziel});
        EXPECT_EQ(Stored(wk, c.Team), c.Team);
        EXPECT_EQ(RaceText(wk.Value("TeilnSt", xtra, "Ziel").toInt()), c.Xtra);
    }
}

TEST(LegResult, KeepsChangesOfOtherPCs) {
    const Competition wk = Competition::With();
    AddRace(wk, "H AnzL=2\nA - -");
    RelayTables t(wk);
    // The tables are already open, so the cursor may still hold the record without this mass
    // start. If it were not read again, Start2 would become 55.
    wk.Set("Teiln", 1, {{"Start2", Zeit::Notstart}});
    StoreRunnerResult(t.Teiln, t.TeilnSt, t.Kat, {Ziel});
    EXPECT_EQ(Stored(wk, "Ziel1 Start2"), "Ziel1=55 Start2=M");
    EXPECT_EQ(t.Teiln.FieldByName("Ziel1").AsInteger(), Ziel);
}
