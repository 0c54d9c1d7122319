#include "data/rules/cards/FormerCards.h"

#include "support/data/RacePunches.h"

TEST(FormerCards, AreCountedForEnteredRunnersOnceTheRaceHasStarted) {
    const Competition wk = Competition::With();
    AddRace(wk, R"(
        H21 AnzL=1
            Altdorf 30
            Bern    31
        Reserve AnzL=1 KatNr=11000
            R -)");
    const QDateTime today = QDateTime::currentDateTime();
    for (int runner = 1; runner <= 3; ++runner) {
        wk.Add("Chip", {{"IdNr", runner},
                        {"TbNr", 1},
                        {"ChipNr", runner},
                        {"ChipCnt", 1},
                        {"ChipLesezeit", runner == 2 ? today : today.addDays(-6)}});
    }
    EXPECT_EQ(CountCardsFromEarlierDays(wk.Daten()), 0); // the race is long over
    wk.Daten().NzDatum = today.date().startOfDay();
    wk.Daten().NullZeit = 0;
    EXPECT_EQ(CountCardsFromEarlierDays(wk.Daten()), 1);
    wk.Daten().NzDatum = wk.Daten().NzDatum.addDays(2); // rehearsal
    EXPECT_EQ(CountCardsFromEarlierDays(wk.Daten()), 0);
}
