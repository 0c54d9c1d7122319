/*
 * Checks how punches from stations are stored without duplicates, how their race times depend on
 * the zero time, and who holds a card number. The storing tests write through Store(), which puts
 * a station and its punches into the tables, and then read the tables back.
 */
#include "finish/stations/StationPunches.h"
#include "finish/protocol/ChipHolders.h"
#include "support/finish/Relay.h"

namespace {

class StationPunches : public RelayTest {
protected:
    // Takes pairs of card number and minutes after 10:00. Negative minutes are allowed, so -5
    // means 9:55.
    TStoredPunches Store(int boardnumber, const std::vector<std::pair<int, int>>& chipsAndMinutes) {
        TPostenDaten station;
        station.Boardnumber = boardnumber;
        station.wPeriod.CodeNr = 31;
        std::vector<TBaseOnlineStempel> punches(chipsAndMinutes.size());
        for (std::size_t i = 0; i < punches.size(); ++i) {
            punches[i].ChipNr = chipsAndMinutes[i].first;
            punches[i].CodeTag = 0;
            punches[i].CodeZeit = 10 * Zeit::Stunde + chipsAndMinutes[i].second * Zeit::Minute;
        }
        return StoreStationAndPunches(Wk.Table("SIPunch"), Wk.Table("SIStation"), station, punches,
                                      [](int) {});
    }
};

TEST_F(StationPunches, EachIsStoredOnceForItsStation) {
    std::vector<std::pair<int, int>> memory;
    for (int i = 1; i <= 300; ++i) memory.emplace_back(i, 5);
    EXPECT_EQ(Store(700, memory).Inserted, 300);
    memory.emplace_back(1, 6);
    // The 300 known punches are updated, and just the new one of card 1 at minute 6 is inserted.
    const TStoredPunches again = Store(700, memory);
    EXPECT_EQ(std::pair(again.Inserted, again.Updated), std::pair(1, 300));
    // The same card and time at another station is a punch of its own. It gets number 302, after
    // 300 and 1.
    EXPECT_EQ(Store(701, {{1, 5}}).Inserted, 1);
    EXPECT_EQ(ReadStationPunches(Wk.Daten()).back().IdNr, 302);
    // Each of the three calls adds a station record, even though 700 was read twice.
    EXPECT_EQ(Wk.Count("SIStation"), 3);
}

TEST_F(StationPunches, TimesFollowTheZeroTime) {
    Store(700, {{11, 20}, {11, -5}});
    UpdateWKZeiten(Wk.Daten());
    EXPECT_EQ(Wk.Value("SIPunch", 1, "WKZeit"), 20 * Zeit::Minute);
    // The stored times still refer to 10:00. Reading works them out anew, so 10:20 becomes 80
    // minutes and 9:55 becomes 55.
    Wk.Daten().NullZeit = 9 * Zeit::Stunde;
    const TStationPunches punches = ReadStationPunches(Wk.Daten());
    ASSERT_EQ(punches.size(), 2u);
    EXPECT_EQ(punches[0].WKZeit, 80 * Zeit::Minute);
    EXPECT_EQ(punches[1].WKZeit, 55 * Zeit::Minute);
}

TEST_F(StationPunches, ASharedCardBelongsToItsFirstRunner) {
    // Card 12 now belongs to runner 2 of team A and to the last runner of team B. The search has
    // to return the first.
    Wk.Set("TeilnSt", 6, {{"ChipNr", 8000012}});
    Wk.Set("Teiln", A, {{"Start2", 3000}, {"Ziel1", 3000}, {"Ziel2", 9000}});
    const TChipHolders holders(Wk.Daten());
    const std::optional<TRaceTeamRunner> holder = holders.FindByChipNr(8000012);
    ASSERT_TRUE(holder);
    const auto& [team, runner] = *holder;
    EXPECT_EQ(runner->Nachname + team->KatKurz(), "A2H21");
    EXPECT_EQ(std::pair(team->Leg(2).Start, runner->Ziel), std::pair(3000, 9000));
    // The number 0 stands for no card and must not find a holder.
    EXPECT_FALSE(holders.FindByChipNr(0));
}

} // namespace
