#include "data/rules/Verluste.h"
#include "data/schema/FieldNames.h"
#include "support/data/RacePunches.h"

TEST(Verluste, CountsTeamsRunnersCardsResultsAndPayments) {
    const Competition wk = Competition::With();
    AddRace(wk, R"(
        H21 AnzL=3
            Altdorf 30 58 -
            Bern    31 -/2 -
    )");
    wk.Set("Teiln", 1, {{"Bezahlt", true}});
    wk.Set("TeilnSt", 6, {{"Name", "N.N."}});
    AddCard(wk, "Altdorf1");
    const auto all = [](int) { return true; };
    EXPECT_EQ(StaffelVerluste(wk.Daten(), all).Text(),
              "2 Staffeln, 5 Laeufer, 1 gelesener Chip, 4 Ergebnisse, 1 Zahlung");
    const auto third = [](int, int lNr) { return lNr == 3; };
    EXPECT_EQ(LaeuferVerluste(wk.Daten(), third).Text(), "1 Laeufer (Altdorf3)");
    const auto nobody = [](int team, int lNr) { return team == 2 && lNr == 3; };
    EXPECT_TRUE(LaeuferVerluste(wk.Daten(), nobody).IsEmpty());
}

TEST(Verluste, NamesTheRentedCardsOfATeam) {
    const Competition wk = Competition::With("H21 2 legs");
    for (const int team :
         {wk.AddTeam("H21", "Altdorf", {"A", "B"}), wk.AddTeam("H21", "Bern", {"C"})})
        wk.Set("TeilnSt", 2 * team - 1, {{"MietChip", true}, {"ChipNr", 800 + team}});
    const auto text = [&](int last) {
        return StaffelVerluste(wk.Daten(), [=](int team) { return team <= last; }).Text();
    };
    EXPECT_EQ(text(1), "1 Staffel, 2 Laeufer (A, B), 1 Leihchip (801)");
    EXPECT_EQ(text(2), "2 Staffeln, 3 Laeufer, 2 Leihchips");
}
