#include "entries/rules/Startgeld.h"

#include "support/data/Competition.h"

TEST(Startgeld, SurchargeIsRoundedToWholeCents) {
    const TZuschlag none;
    const struct {
        double Fee;
        TZuschlag Zuschlag;
        double Sum;
    } cases[] = {
        {25, {10}, 27.5},     {12, {5}, 12.6},        {20, {5, true}, 25}, {20, none, 20},
        {12.5, {5}, 13.12},   {37.5, {5}, 39.38}, // half cents are rounded to even
        {12.6, {2.5}, 12.92}, {20, {-30, true}, -10}, {20, {-100}, 0},     {20, {-150}, -10},
    };
    for (const auto& [fee, zuschlag, sum] : cases) {
        const TKatStartgelder kat{fee, 0, zuschlag};
        EXPECT_EQ(kat.FeeFor({.WithZuschlag = true}), sum) << fee << " and " << zuschlag.Amount;
    }
}

TEST(Startgeld, IsReplacedByTheSameTypeOfFeeWhenTheClassChanges) {
    Competition wk = Competition::With("H21 3 legs, D21 3 legs, H12 3 legs");
    wk.Set("Kat", 1, {{"Startgeld", 36.0}, {"Startgeld2", 20.0}});
    wk.Set("Kat", 2, {{"Startgeld", 40.0}, {"Startgeld2", 24.0}});
    wk.Set("Kat", 3, {{"Startgeld", 18.0}});
    TKarteiTable katDB = wk.Table("Kat");
    katDB.Open();
    const struct {
        double Fee;
        int Nach;
        double Sum;
    } cases[] = {
        {36, 2, 40}, {20, 2, 24}, {54, 2, 60}, {30, 2, 36}, {25, 2, 29},
        {36, 3, 18}, {54, 3, 27}, {20, 3, 18}, {12, 3, -6}, // the class has no second fee
    };
    const auto feesOf = [&](int katNr) { return KatStartgelder(katNr, katDB, {50}); };
    for (const auto& [fee, nach, sum] : cases) {
        EXPECT_EQ(StartgeldAfterKatChange(fee, feesOf(1), feesOf(nach), false), sum)
            << fee << " to " << nach;
    }
    EXPECT_EQ(StartgeldAfterKatChange(0, feesOf(3), feesOf(1), false), 0) << "who pays nothing";
    EXPECT_EQ(StartgeldAfterKatChange(0, {0, 0, {50}}, {36, 20, {50}}, true), 54)
        << "from a free class";
    EXPECT_EQ(StartgeldAfterKatChange(36, {}, {36, 20, {50}}, false), 36) << "a list has said it";
}

TEST(Startgeld, DependsOnTheClassTheFeeTypeAndTheSurcharge) {
    Competition wk = Competition::With("H21 3 legs, D21 3 legs");
    wk.Set("Kat", 1, {{"Startgeld", 20.0}, {"Startgeld2", 12.5}});
    wk.Set("Kat", 2, {{"Startgeld", 18.0}});
    TKarteiTable katDB = wk.Table("Kat");
    katDB.Open();
    const struct {
        QVariant KatNr;
        double Erstes, Zweites, Spaet;
    } cases[] = {{1, 20, 12.5, 25}, {2, 18, 18, 23}, {3, 0, 0, 0}, {{}, 0, 0, 0}};
    for (const auto& [katNr, erstes, zweites, spaet] : cases) {
        const TKatStartgelder kat = KatStartgelder(katNr, katDB, {5, true});
        EXPECT_EQ(kat.FeeFor({}), erstes) << katNr.toInt();
        EXPECT_EQ(kat.FeeFor({.IsSecond = true}), zweites) << katNr.toInt();
        EXPECT_EQ(kat.FeeFor({.WithZuschlag = true}), spaet) << katNr.toInt();
    }
}
