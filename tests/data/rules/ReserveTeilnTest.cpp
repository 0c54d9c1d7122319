/*
 * Creates teams in the reserve class, either with a single placeholder runner or with copies of
 * the runners of an existing team. The functions under test work with the two cursors of the
 * fixture, which each test opens itself. Runners reads the outcome through a table of its own, so
 * filters on these cursors do not affect it.
 */
#include "data/rules/ReserveTeiln.h"

#include "support/data/Race.h"

#include <gmock/gmock.h>

namespace {

class ReserveTeiln : public testing::Test {
protected:
    // Returns leg, name and card: "1 Meier 17, 2 Huber".
    QString Runners(int team) {
        TKarteiTable table = Wk.Table("TeilnSt");
        table.SetIndexName("StLNr");
        QStringList runners;
        for (table.Open(); !table.Eof(); table.Next()) {
            if (table.FieldByName("StIdNr").AsInteger() != team) continue;
            runners += table.FieldByName("LNr").AsString() + " " +
                       table.FieldByName("Name").AsString() + " " +
                       table.FieldByName("ChipNr").AsString();
        }
        // A missing card leaves a blank after the name. Only the last one is trimmed, hence "1
        // Altdorf1 , 2 Altdorf2" below.
        return runners.join(", ").trimmed();
    }

    Competition Wk = Competition::With();
    TKarteiTable Teiln = Wk.Table("Teiln");
    TKarteiTable TeilnSt = Wk.Table("TeilnSt");
};

} // namespace

TEST_F(ReserveTeiln, CreatesATeamForACard) {
    Teiln.Open();
    TeilnSt.Open();
    CreateReserveTeiln(Teiln, TeilnSt);
    // The second call must add another team and leave TeilnSt on its runner.
    CreateReserveTeiln(Teiln, TeilnSt);
    EXPECT_EQ(Teiln.FieldByName("KatNr").AsInteger(), ReserveKatNr);
    EXPECT_EQ(TeilnSt.FieldByName("StIdNr").AsInteger(), 2);
    EXPECT_EQ(Runners(2), "1 Reserve");
}

TEST_F(ReserveTeiln, CreatesATeamForAdditionalCards) {
    AddRace(Wk, R"(
        H21 AnzL=2
            Altdorf  30 60 StartNr=17
            Bern     31 61
    )");
    Wk.Set("TeilnSt", 1, {{"ChipNr", 11}});
    Teiln.Open();
    TeilnSt.Open();
    // The filter hides the runners of Altdorf, who must be copied nevertheless. Card 11 stays with
    // the original runner.
    TeilnSt.SetFilter("StIdNr=2");
    TeilnSt.SetFiltered(true);
    const int team = CheckMergeChipTeam(Teiln, TeilnSt);
    EXPECT_EQ(Runners(team), "1 Altdorf1 , 2 Altdorf2");
    EXPECT_EQ(Wk.Value("Teiln", team, "ClubNr"), BckClubNr);
    EXPECT_EQ(Wk.Value("Teiln", team, "KatNr"), ReserveKatNr);

    // The second call copies the runners of the original team again: runner 1 has a new name, and
    // runner 2 has left. The card numbers of the reserve team stay.
    Wk.Set("TeilnSt", Wk.Find("TeilnSt", "StIdNr", team), {{"ChipNr", 99}});
    Wk.Set("TeilnSt", 1, {{"Name", "Meier"}});
    Wk.Set("TeilnSt", 2, {{"StIdNr", 2}});
    // No Locate comes between the two calls, so the first one must leave Teiln where the second
    // still finds the same reserve team.
    EXPECT_EQ(CheckMergeChipTeam(Teiln, TeilnSt), team);
    EXPECT_EQ(Runners(team), "1 Meier 99");

    Teiln.Locate("StBez", "Bern");
    EXPECT_EQ(CheckMergeChipTeam(Teiln, TeilnSt), -1);
}
