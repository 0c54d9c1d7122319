// Tests that radio punches move with a card that gets another runner.
#include "finish/cards/CardCorrections.h"
#include "finish/cards/MeasuredTime.h"
#include "online/server/PunchIntake.h"
#include "support/finish/Relay.h"

namespace {

// Code 21 is the finish. Its radio punches are the official finish times.
class MovedCards : public RelayTest {
protected:
    MovedCards() {
        Wk.Add("SpKat", {{"KatNr", 1}, {"LNr", 1}, {"PNr", 9}, {"CodeNr", 33}});
        Wk.Add("SpKat", {{"KatNr", -1}, {"PNr", 9}, {"CodeNr", 21}});
        Wk.Daten().ChipOptions.ZielpostenTyp = 1;
        Wk.Daten().WriteWKCfg(0);
        RunAndReassignRadioPunches = [this](const auto& cards, const auto& command) {
            Punches.RunAndReassignRadioPunches(cards, command);
        };
    }
    ~MovedCards() override { RunAndReassignRadioPunches = former_; }

    // The runner passes control 33 and finishes.
    void Finish(const QString& text) {
        const TBaseControlCard card = Card(text);
        const int ziel = 10 * Zeit::Stunde + RaceTime(text.section('@', 1).toLatin1());
        Punches.Store(std::vector<TOnlineStempelRec>{
            {"PC", OpTyp::Control, 33, card.ChipNr, 0, ziel - 7 * Zeit::Minute},
            {"PC", OpTyp::Finish, 21, card.ChipNr, 0, ziel}});
    }
    TStoredCard Read(const QString& text) {
        TChipSatz chip(Wk.Daten());
        chip.ReadFromSIKarte(Card(text));
        return ProcessReadCard(Db, chip, {});
    }
    TListedCard Run(const QString& text) {
        Finish(text);
        const TStoredCard stored = Read(text);
        return {stored.IdNr, stored.ChipNr};
    }
    TListedCard Unassign(const TListedCard& card) {
        const TStoredCard stored = UnassignCard(Db, card);
        return {stored.IdNr, stored.ChipNr};
    }
    // Returns team, leg, code and time of each radio punch: "1-1:33@23 …".
    QString Rows() const {
        TKarteiTable table = Wk.Table("SpPunch");
        QStringList rows;
        for (table.Open(); !table.Eof(); table.Next()) {
            const auto value = [&](const char* f) { return table.FieldByName(f).AsInteger(); };
            rows += QString("%1-%2:%3@%4")
                        .arg(value("StIdNr"))
                        .arg(value("LNr"))
                        .arg(value("CodeNr"))
                        .arg(RaceText(value("WKZeit")));
        }
        rows.sort();
        return rows.join(' ');
    }

    TCardTables Db{Wk.Daten()};
    TPunchIntake Punches{Wk.Daten()};

private:
    const std::function<TRunAndReassignRadioPunches> former_ = RunAndReassignRadioPunches;
};

} // namespace

TEST_F(MovedCards, FinishesFollowCardsSwappedBetweenTeams) {
    const TListedCard ofA = Run("11 31 32 33 @30"), ofB = Run("21 31 32 33 @34");
    EXPECT_EQ(Legs(A, 1) + ' ' + Legs(B, 1), "30 34");
    const TListedCard first = Unassign(ofA), second = Unassign(ofB);
    EXPECT_EQ(Legs(A, 1) + ' ' + Legs(B, 1), "- -");
    EXPECT_TRUE(Wk.Value("Chip", first.IdNr, "ChipManzeit").isNull());
    EXPECT_EQ(Wk.Count("Kat"), 2);
    AssignCard(Db, first, {ofB.IdNr, 0});
    AssignCard(Db, second, {ofA.IdNr, 0});
    EXPECT_EQ(Legs(A, 1) + ' ' + Legs(B, 1), "34 30");
    EXPECT_EQ(StartOf(A, 2) + ' ' + StartOf(B, 2), "34 30");
    EXPECT_EQ(Rows(), "1-1:21@34 1-1:33@27 2-1:21@30 2-1:33@23");
}

// The first correction moves only the cards. The second one must also move the radio punches.
TEST_F(MovedCards, PunchesFollowEvenIfAnEarlierCorrectionLeftThem) {
    TListedCard ofA = Run("11 31 32 33 @30"), ofB = Run("21 31 32 33 @34");
    const auto withPunches =
        std::exchange(RunAndReassignRadioPunches, [](auto&, auto& command) { command(); });
    ofA = Unassign(ofA);
    ofB = Unassign(ofB);
    AssignCard(Db, ofA, {4, 0});
    AssignCard(Db, ofB, {1, 0});
    RunAndReassignRadioPunches = withPunches;
    EXPECT_EQ(Legs(A, 1) + ' ' + Legs(B, 1), "30 34");
    ofA = Unassign({4, ofA.ChipNr});
    ofB = Unassign({1, ofB.ChipNr});
    AssignCard(Db, ofA, {4, 0});
    AssignCard(Db, ofB, {1, 0});
    EXPECT_EQ(Legs(A, 1) + ' ' + Legs(B, 1), "34 30");
}

TEST_F(MovedCards, FinishesAreExchangedIfTeammatesSwappedTheirLegs) {
    const TListedCard second = Run("12 31 32 33 @30"), first = Run("11 31 42 33 @60");
    Run("13 31 32 33 @90");
    SwapCards(Db, first, second);
    EXPECT_EQ(Legs(A, 3), "30 60 90");
    EXPECT_EQ(StartOf(A, 2) + ' ' + StartOf(A, 3), "30 60");
    EXPECT_EQ(Rows(), "1-1:21@30 1-1:33@23 1-2:21@60 1-2:33@53 1-3:21@90 1-3:33@83");
}

TEST_F(MovedCards, AssigningAnUnknownCardStoresItsFinish) {
    const TListedCard rented = Run("99 31 32 33 @30");
    Run("99 31 32 33 @30"); // sent and read again
    EXPECT_EQ(Legs(A, 1), "-");
    AssignCard(Db, rented, {1, 0});
    EXPECT_EQ(Legs(A, 1) + ' ' + StartOf(A, 2), "30 30");
    EXPECT_EQ(Rows(), "1-1:21@30 1-1:33@23");
}

// The runner's own card failed during the run.
TEST_F(MovedCards, ASecondCardIsMerged) {
    const TStoredCard first = Read("11 31 32 @30-");
    const TListedCard second = Run("99 33 @30");
    MergeCards(Db, second, {first.IdNr, first.ChipNr});
    EXPECT_EQ(Legs(A, 1) + ' ' + StartOf(A, 2), "30 30");
    EXPECT_EQ(Rows(), "1-1:21@30 1-1:33@23");
}

TEST_F(MovedCards, ReadingACardEnteredAfterTheFinishStoresItsFinish) {
    Finish("99 31 32 33 @30");
    Wk.Set("TeilnSt", 1, {{"ChipNr", 8000099}});
    const TStoredCard stored = Read("99 31 32 33 @30");
    EXPECT_EQ(Legs(A, 1), "-");
    AssignMeasuredTime(Db, stored);
    EXPECT_EQ(Legs(A, 1) + ' ' + StartOf(A, 2), "30 30");
}

TEST_F(MovedCards, ReadingTheCardStoresAFinishRejectedByAWrongStart) {
    Wk.Set("Kat", 1, {{"StartZ1", RaceTime("60")}});
    Finish("11 31 32 33 @30");
    AssignMeasuredTime(Db, Read("11 31 32 33 @30"));
    EXPECT_EQ(Legs(A, 1), "-");
    Wk.Set("Kat", 1, {{"StartZ1", 0}});
    AssignMeasuredTime(Db, Read("11 31 32 33 @30"));
    EXPECT_EQ(Legs(A, 1) + ' ' + StartOf(A, 2), "30 30");
}

// The reserve team that had the card is deleted.
TEST_F(MovedCards, PunchesMoveToTheRunnerWhoGetsTheCardLater) {
    Unassign(Run("11 31 32 33 @30"));
    EXPECT_EQ(Rows(), "0-0:21@30 0-0:33@23");
    Wk.Set("TeilnSt", 4, {{"ChipNr", 8000011}});
    AssignMeasuredTime(Db, Read("11 31 32 33 @30"));
    EXPECT_EQ(Legs(A, 1) + ' ' + Legs(B, 1), "- 30");
    EXPECT_EQ(Rows(), "2-1:21@30 2-1:33@23");
}

// The runners of legs 2 and 3 have swapped their cards. Leg 2 gets the right card number before the
// card of leg 3 is read.
TEST_F(MovedCards, EachTeammateGetsHisFinishWhenHisCardIsCorrected) {
    Run("11 31 32 33 @20");
    const TListedCard second = Run("13 31 42 33 @40");
    Finish("12 31 32 33 @70");
    const TListedCard taken = Unassign(second);
    const TStoredCard stored = AssignCard(Db, taken, {2, 0});
    AssignMeasuredTime(Db, stored);
    EXPECT_EQ(Legs(A, 3), "20 40 -");
    EXPECT_EQ(Rows(), "0-0:21@70 0-0:33@63 1-1:21@20 1-1:33@13 1-2:21@40 1-2:33@33");
    Wk.Set("TeilnSt", 3, {{"ChipNr", 8000012}});
    AssignMeasuredTime(Db, Read("12 31 32 33 @70"));
    EXPECT_EQ(Legs(A, 3), "20 40 70");
}

// The typed finish is kept, and the punch remains available for another runner.
TEST_F(MovedCards, ATypedFinishCounts) {
    const TListedCard rented = Run("99 31 32 33 @30");
    Wk.Set("Teiln", 1, {{"Ziel1", RaceTime("29")}});
    AssignCard(Db, rented, {1, 0});
    EXPECT_EQ(Legs(A, 1), "29");
    const TListedCard taken = Unassign({1, rented.ChipNr});
    EXPECT_EQ(Legs(A, 1), "29");
    AssignCard(Db, taken, {4, 0});
    EXPECT_EQ(Legs(B, 1), "30");
}
