// Cards that are lent on the day, and whose numbers the next competition has.
#include "data/backup/WKKopie.h"
#include "finish/cards/CardCorrections.h"
#include "finish/recovery/CardInsertion.h"
#include "support/finish/Relay.h"

namespace {

class LentCards : public RelayTest {
protected:
    TSeenCard Read(const QString& text) {
        TChipSatz chip(Wk.Daten());
        chip.ReadFromSIKarte(Card(text));
        const TStoredCard stored = TakeCard(Db, chip, {});
        return {stored.IdNr, stored.ChipNr};
    }
    TSeenCard CardOf(int runner) {
        const std::optional<TChipSatz> card = Db.LoadCard(runner);
        return {runner, card ? card->ChipNr : 0};
    }
    // "11 12 13 21 22+55 -": the cards of the six runners after a copy without results.
    std::string Copied(int days) {
        const QString verz = Wk.Verz() + QString::number(days);
        CopyWK({.QuellVerz = Wk.Verz(),
                .ZielVerz = verz,
                .Bez = "Kopie",
                .Datum = Wk.Daten().NzDatum.date().addDays(days),
                .IsNew = true,
                .Alles = false,
                .Club = true,
                .Kat = true,
                .Bahnen = true,
                .Teiln = true,
                .TeilnClearZiel = true});
        TKarteiTable runners(verz, "TeilnSt");
        QStringList cards;
        for (runners.Open(); !runners.Eof(); runners.Next()) {
            QStringList his;
            for (const char* name : {"ChipNr", "ChipNrBck"}) {
                const int number = runners.FieldByName(name).AsInteger();
                if (number > 0) his += QString::number(number - 8000000);
            }
            cards += his.isEmpty() ? "-" : his.join('+');
        }
        return cards.join(' ').toStdString();
    }
    // Of the same date.
    std::vector<int> RentedInCopy() {
        TKarteiTable runners(Wk.Verz() + '0', "TeilnSt");
        std::vector<int> rented;
        for (runners.Open(); !runners.Eof(); runners.Next()) {
            if (!runners.FieldByName("MietChip").AsBoolean()) continue;
            rented.push_back(runners.FieldByName("IdNr").AsInteger());
        }
        return rented;
    }

    TCardTables Db{Wk.Daten()};
};

} // namespace

TEST_F(LentCards, AreNobodysAfterwards) {
    Wk.Set("TeilnSt", 3, {{"ChipNr", QVariant()}});
    Wk.Set("TeilnSt", 5, {{"ChipNrBck", 8000055}, {"MietChip", true}});
    Wk.Set("TeilnSt", 6, {{"ChipNr", 8000056}, {"MietChip", true}});
    AssignCard(Db, Read("51 31 32 33 @30"), CardOf(1));
    Read("12 31 42 @60");
    MergeCards(Db, Read("52 33 @60"), CardOf(2));
    AssignCard(Db, Read("53 31 32 33 @90"), CardOf(3));
    AssignCard(Db, Read("54 31 32 33 @31"), CardOf(4));
    MergeCards(Db, Read("21 31 @31"), CardOf(4)); // which brings nothing
    Read("55 31 42 33 @61");
    Read("22 31 @61");
    Read("56 31 32 33 @91");
    EXPECT_EQ(ReserveTeams(), 2); // with the cards that were merged
    EXPECT_EQ(Copied(0), "11 12 - 21 22+55 56");
    EXPECT_EQ(Copied(364), "11 12 - 21 22 -");
}

// Two have exchanged their cards, or the entries have: nobody knows whose they are.
TEST_F(LentCards, ExchangedOnesAreNobodys) {
    Read("11 31 32 33 @30");
    const TStoredCard of4 = [&] {
        Read("21 31 32 33 @31");
        return UnassignCard(Db, CardOf(4));
    }();
    const int former = CardOf(1).ChipNr;
    AssignCard(Db, {of4.IdNr, of4.ChipNr}, CardOf(1));
    Db.Refresh();
    int reserve = -1;
    for (int i = 7; i < 12 && reserve < 0; ++i) {
        if (Db.Locate(i) && CardOf(i).ChipNr == former) reserve = i;
    }
    AssignCard(Db, CardOf(reserve), CardOf(4));
    EXPECT_EQ(Copied(364), "- 12 13 - 22 23");
}

// The office has exchanged their cards and then their names, as the program says.
TEST_F(LentCards, MatesWhoRanInAnotherOrderKeepTheirOwn) {
    Read("11 31 32 33 @60");
    Read("12 31 42 33 @30");
    ExchangeCards(Db, CardOf(1), CardOf(2));
    TKarteiTable runners = Wk.Table("TeilnSt");
    runners.Open();
    CopyTeilnStRec(runners, 1, 2, true, false);
    EXPECT_EQ(Copied(1), "12 11 13 21 22 23");
}

// The cards of a log are given to whom their courses fit.
TEST_F(LentCards, MixedUpOnesAreNobodys) {
    TChipSatz chip(Wk.Daten());
    chip.ReadFromSIKarte(Card("12 31 32 33 @30"));
    EXPECT_EQ(InsertLoggedCard(Db, chip, {.Guesses = true}).Stored.IdNr, 1);
    EXPECT_EQ(Copied(364), "- - 13 21 22 23");
}

// Taken away by mistake, and given back.
TEST_F(LentCards, ACorrectionLeavesNoTrace) {
    Read("11 31 32 33 @30");
    const TStoredCard taken = UnassignCard(Db, CardOf(1));
    AssignCard(Db, {taken.IdNr, taken.ChipNr}, CardOf(1));
    EXPECT_TRUE(Wk.Value("TeilnSt", 1, "Text1").isNull());
    EXPECT_EQ(Copied(364), "11 12 13 21 22 23");
}

// Who was lent a rented card has his own again, and who had rented it still pays for one.
TEST_F(LentCards, RentedIsWhatPeopleWereEnteredWith) {
    Wk.Set("TeilnSt", 1, {{"MietChip", true}});
    Wk.Set("TeilnSt", 2, {{"ChipNr", QVariant()}, {"MietChip", true}}); // he gets one on the day
    Read("11 31 32 33 @30");
    const TStoredCard taken = UnassignCard(Db, CardOf(1));
    AssignCard(Db, {taken.IdNr, taken.ChipNr}, CardOf(4));
    AssignCard(Db, Read("51 31 32 33 @32"), CardOf(1));
    AssignCard(Db, Read("52 31 42 33 @60"), CardOf(2));
    EXPECT_EQ(Copied(0), "- - 13 21 22 23");
    EXPECT_EQ(RentedInCopy(), (std::vector{1, 2}));
}

TEST_F(LentCards, AMateHasNoRentedOneAfterwards) {
    Wk.Set("TeilnSt", 2, {{"MietChip", true}});
    TChipSatz chip(Wk.Daten());
    chip.ReadFromSIKarte(Card("12 31 32 33 @30"));
    InsertLoggedCard(Db, chip, {.Guesses = true});
    EXPECT_TRUE(Wk.Value("TeilnSt", 1, "MietChip").toBool());
    EXPECT_FALSE(Wk.Value("TeilnSt", 2, "MietChip").toBool());
    Copied(0);
    EXPECT_EQ(RentedInCopy(), (std::vector{2}));
}

// Who has no name has those of his mates, too.
TEST_F(LentCards, OneOfSeveralWithoutNamesCostsTheOthersNothing) {
    for (int runner = 1; runner <= 3; ++runner) {
        Wk.Set("TeilnSt", runner, {{"Name", "N.N."}, {"Vorname", QVariant()}});
    }
    Db.Refresh();
    AssignCard(Db, Read("51 31 32 33 @30"), CardOf(1));
    EXPECT_EQ(Copied(364), "11 12 13 21 22 23");
    Wk.Set("TeilnSt", 1, {{"Name", "Meier"}}); // typed since
    EXPECT_EQ(Copied(365), "- 12 13 21 22 23");
}
