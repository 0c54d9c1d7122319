#include "chips/card/MergeChips.h"

#include "data/rules/ReserveTeiln.h"
#include "support/chips/Devices.h"
#include "support/data/Competition.h"

namespace {

constexpr int Meier = 1, Huber = 2, Altdorf = 1;

// Huber ran leg 2 with the cards 100 and 200.
class MergeChips : public testing::Test {
protected:
    MergeChips() {
        Wk.AddTeam("H21", "Altdorf", {"Meier", "Huber"});
        Wk.Set("Teiln", Altdorf, {{"StartNr", 5}});
        for (TKarteiTable* table : {&TeilnDB, &TeilnStDB, &ChipDB, &KatDB}) table->Open();
        CheckReserveKat(KatDB);
        ChipTeam = CheckMergeChipTeam(TeilnDB, TeilnStDB);
        Parked = TeilnStDB.Lookup("StIdNr;LNr", QVariantList{ChipTeam, 2}, "IdNr").toInt();
        Main = Stored(Huber, "100 31=10:01 34=10:04 finish=10:30");
        Main.Sollposten = {31, 32, 33, 34};
    }
    TChipSatz Stored(int runner, const char* card) {
        TChipSatz chip(Wk.Daten(), runner);
        chip.ReadFromSIKarte(
            SimCard(QString(card).replace(QRegularExpression("^\\d+\\K"), " day=0")));
        chip.WriteToDB(ChipDB, false);
        Wk.Set("TeilnSt", runner, {{"ChipNr", chip.ChipNr}});
        return chip;
    }
    int NewReserve() {
        CreateReserveTeiln(TeilnDB, TeilnStDB);
        return TeilnStDB.FieldByName("IdNr").AsInteger();
    }
    bool Merge(TChipSatz& second, bool doSave = false) {
        return DoMergeChips(Wk.Daten(), doSave, ChipTeam, Main, second);
    }
    // The card with its codes: "100: 31 34".
    QString CardOf(int runner) {
        ChipDB.Refresh();
        TChipSatz chip(Wk.Daten(), runner);
        if (!chip.ReadFromDB(ChipDB)) return {};
        QString text = QString::number(chip.ChipNr) + ':';
        for (int i = 0; i < chip.Stempel.Count(); ++i) text += ' ' + chip.CodeNrStr(i);
        return text;
    }

    Competition Wk = Competition::With("H21 2 legs");
    TKarteiTable TeilnDB = Wk.Table("Teiln"), TeilnStDB = Wk.Table("TeilnSt");
    TKarteiTable ChipDB = Wk.Table("Chip"), KatDB = Wk.Table("Kat");
    TChipSatz Main{Wk.Daten()};
    int ChipTeam, Parked;
};

} // namespace

TEST_F(MergeChips, AddsMissingPunchesParksTheCardAndDeletesItsReserveTeam) {
    const int reserve = NewReserve();
    TChipSatz second = Stored(reserve, "200 32=10:02 33=10:03 34=10:09");
    EXPECT_TRUE(Merge(second));
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(CardOf(Huber), "100: 31 32 33 34");
        EXPECT_EQ(Main.GetCodeNrZeit(32), 2 * Zeit::Minute);
        EXPECT_EQ(Main.GetCodeNrZeit(34), 4 * Zeit::Minute);
        EXPECT_EQ(Wk.Value("TeilnSt", Huber, "MergeText"), "Eingefuegt 200: 2(32) 3(33)");
        EXPECT_EQ(Wk.Value("TeilnSt", Huber, "ChipNrBck"), 200);
        EXPECT_EQ(CardOf(Parked), "200: 32 33 34");
        EXPECT_EQ(Wk.Value("TeilnSt", Parked, "ChipNr"), 200);
        EXPECT_EQ(Wk.Value("TeilnSt", Parked, "MergeText"), "Gemischt mit Chipnr 100");
        EXPECT_EQ(Wk.Count("Teiln"), 2);
        EXPECT_EQ(Wk.Count("Chip"), 2);
        EXPECT_EQ(Wk.Find("TeilnSt", "IdNr", reserve), -1);
        EXPECT_FALSE(Merge(second, true)); // merging again changes nothing
    }
    EXPECT_EQ(Wk.Find("Club", "ClubNr", BckClubNr), BckClubNr);
}

TEST_F(MergeChips, TheCardNumberIsRemovedFromItsFormerHolder) {
    TChipSatz second = Stored(Meier, "200 32=10:02");
    EXPECT_TRUE(Merge(second));
    EXPECT_TRUE(Wk.Value("TeilnSt", Meier, "ChipNr").isNull());
    EXPECT_EQ(CardOf(Meier), "");
    EXPECT_EQ(CardOf(Huber), "100: 31 32 34");
}

TEST_F(MergeChips, ACardWithoutNewPunchesIsStoredOnlyOnRequest) {
    const int reserve = NewReserve();
    TChipSatz second = Stored(reserve, "200 31=10:00");
    Main.Sollposten = {31, 34, 41, 42, 43, 44, 45};
    EXPECT_FALSE(Merge(second));
    EXPECT_EQ(CardOf(reserve), "200: 31");

    EXPECT_FALSE(Merge(second, true));
    EXPECT_EQ(CardOf(Parked), "200: 31");
    EXPECT_EQ(Wk.Value("TeilnSt", Huber, "MergeText").toString(), "");
}

TEST_F(MergeChips, TheRunnersFirstCardIsKeptWhenASecondIsRead) {
    TChipSatz second(Wk.Daten(), Huber);
    second.ReadFromSIKarte(SimCard("200 day=0 33=10:03"));
    EXPECT_TRUE(Merge(second));
    EXPECT_EQ(CardOf(Huber), "100: 31 33 34");
    EXPECT_EQ(Wk.Value("TeilnSt", Huber, "ChipNr"), 100);
    EXPECT_EQ(CardOf(Parked), "200: 33");
}

TEST_F(MergeChips, ChangesNothingWhenItsLastStepFails) {
    TChipSatz second = Stored(Meier, "200 32=10:02 33=10:03");
    TeilnStDB.Locate("IdNr", Meier);
    TeilnStDB.Edit();
    EXPECT_THROW(Merge(second), EDatabaseError);
    TeilnStDB.Cancel();
    EXPECT_EQ(CardOf(Huber), "100: 31 34");
    EXPECT_EQ(CardOf(Meier), "200: 32 33");
    EXPECT_EQ(Main.Stempel.Count(), 2);
    EXPECT_EQ(second.IdNr, Meier);
}
