#include "finish/recovery/CardInsertion.h"
#include "finish/cards/CardCorrections.h"
#include "finish/cards/CardQueue.h"
#include "finish/timing/log/FinishLog.h"
#include "support/finish/Relay.h"

using enum TInsertMode;

namespace {

class CardInsertion : public RelayTest {
protected:
    // Returns the result and the runner: "neu eingetragen>2". readAt is in minutes.
    QString Insert(const QString& text, const TInsertOptions& options = {}, int logIdNr = -1,
                   int readAt = 0) {
        TChipSatz card = ToChipSatz(Wk.Daten(), Card(text));
        card.IdNr = logIdNr;
        card.LeseZeit = QDateTime(QDate(2024, 5, 12), QTime(13, readAt));
        TCardTables db(Wk.Daten());
        const QString before = Dump();
        const TInsertedCard inserted = InsertLoggedCard(db, card, options);
        Remarks = inserted.Stored.Remarks().join('\n');
        if (inserted.Rejection.isEmpty()) {
            return inserted.Stored.Text() + '>' + QString::number(inserted.Stored.IdNr);
        }
        EXPECT_EQ(Dump(), before) << inserted.Rejection.toStdString();
        return inserted.Rejection;
    }
    QString Dump() const {
        QString text;
        for (const char* name : {"Teiln", "TeilnSt", "Chip"}) {
            TKarteiTable table = Wk.Table(name);
            for (table.Open(); !table.Eof(); table.Next()) {
                for (int i = 0; i < table.FieldCount(); ++i) {
                    text += table.Fields(i).Value().toString() + ';';
                }
            }
        }
        return text;
    }
    int ChipNrOf(int runner) const { return Wk.Value("TeilnSt", runner, "ChipNr").toInt(); }

    QString Remarks;
};

const QString There = "!!! Chip ist schon vorhanden",
              NotThere = "!!! Chip ist noch nicht vorhanden",
              NotLater = "!!! Vorhandener Chip wurde nicht ueberschrieben";
const QString Reserve = "eingefuegt in Reserveplatz";

struct TModeCase {
    TInsertMode Mode;
    QString Known, Stored, StoredEarlier, Unknown, SecondLeg, Xtra;
};

class CardInsertionModes : public CardInsertion, public testing::WithParamInterface<TModeCase> {};

TEST_P(CardInsertionModes, DetermineWhatIsStored) {
    const TModeCase& expected = GetParam();
    const TInsertOptions options{.Mode = expected.Mode};
    Wk.Set("Kat", 1, {{"Xtra2", true}});
    Wk.Set("TeilnSt", 6, {{"ChipNr", 8000021}});
    AddXtra(A, 201, "X", 8000077);
    Insert("21 31 32 33 @32");

    EXPECT_EQ(Insert("99 31 @20", options), expected.Unknown);
    EXPECT_EQ(Insert("11 31 32 33 @30", options), expected.Known);
    EXPECT_EQ(Insert("21 31 32 33 @32", options), expected.Stored);
    EXPECT_EQ(Insert("21 31 32 33 @32", options, -1, 1), expected.StoredEarlier);
    EXPECT_EQ(Insert("21 31 32 33 @95", options), expected.SecondLeg);
    EXPECT_EQ(Insert("77 31 42 33 @60", options), expected.Xtra);
    EXPECT_EQ(Legs(B, 1), "32");
    EXPECT_EQ(Legs(A, 2), expected.Known == "neu eingetragen>1" ? "30 60" : "- -");
}

INSTANTIATE_TEST_SUITE_P(
    All, CardInsertionModes,
    testing::Values(TModeCase{InsertUpdate, "neu eingetragen>1", "erneut gelesen>4",
                              "erneut gelesen>4", Reserve + ">8", "neu eingetragen>6",
                              "neu eingetragen>7"},
                    TModeCase{InsertOnly, "neu eingetragen>1", There, There, Reserve + ">8",
                              "neu eingetragen>6", "neu eingetragen>7"},
                    TModeCase{UpdateOnly, NotThere, "erneut gelesen>4", "erneut gelesen>4",
                              NotThere, NotThere, NotThere},
                    TModeCase{UpdateIfNewer, NotThere, NotLater, "erneut gelesen>4", NotThere,
                              NotThere, NotThere},
                    TModeCase{AllToReserve, Reserve + ">9", Reserve + ">10", Reserve + ">11",
                              Reserve + ">8", Reserve + ">12", Reserve + ">13"}),
    [](const auto& info) { return std::to_string(info.index); });

TEST_F(CardInsertion, AnUnknownCardGetsOneReserveTeamOrNone) {
    EXPECT_EQ(Insert("99 31 @20", {.IgnoresUnknown = true}), "!!! Eigentuemer nicht gefunden");
    Insert("99 31 @20");
    EXPECT_EQ(Insert("99 31 @20"), "erneut gelesen>7");
    EXPECT_EQ(Insert("99 31 @20", {.Mode = InsertOnly}), There);
    EXPECT_EQ(ReserveTeams(), 1);

    Wk.Set("TeilnSt", 2, {{"StIdNr", 77}});
    EXPECT_EQ(Insert("12 31 @20"), "Datenbank inkonsistent");
}

TEST_F(CardInsertion, EnteringTheCardNumberMovesTheRunFromTheReserveToTheRunner) {
    const TInsertOptions usual{.Mode = InsertOnly, .KeepsAssignment = true};
    EXPECT_EQ(Insert("99 31 32 33 @30", usual), Reserve + ">7");
    EXPECT_EQ(Insert("99 31 32 33 @30", usual, 7), There);
    Wk.Set("TeilnSt", 1, {{"ChipNr", 8000099}});
    EXPECT_EQ(Insert("99 31 32 33 @30", usual, 7), "neu eingetragen>1");
    EXPECT_EQ(ReserveTeams(), 0);
}

TEST_F(CardInsertion, ATestedCardIsNotARun) {
    Wk.Set("Kat", 1, {{"StartZ1", RaceTime("240")}}); // an hour after the readout
    const TInsertOptions all{.KeepsAssignment = true};
    EXPECT_EQ(Insert("11 31 @-5-", all, 1), "!!! Vor dem Lauf gelesen");
    Wk.Set("Kat", 1, {{"StartZ1", 0}});
    Insert("11 31 32 33 @30", all, 1);
    EXPECT_EQ(Insert("11 @20-", all, 1), There); // the same card, cleared by mistake
    for (const char* card : {"12 31 @-20-", "12 @20-", "11 31 @-20-"}) {
        EXPECT_TRUE(Insert(card, {.IsReaderMemory = true}).startsWith("!!!")) << card;
        EXPECT_TRUE(Insert(card, all, LogIdNr::Nobody).startsWith("!!!")) << card;
    }
    EXPECT_EQ(ReserveTeams(), 0);

    // The reserve class gets a run that the same card had last Wednesday. If the card is then
    // cleared and read again, the empty card doesn't replace this run.
    TBaseControlCard old = SimCard("8000011 day=3 31=18:30 finish=19:12");
    old.LeseZeit = QDateTime(QDate(2024, 5, 12), QTime(13, 0));
    TCardTables db(Wk.Daten());
    EXPECT_EQ(InsertLoggedCard(db, ToChipSatz(Wk.Daten(), old), all).Stored.Text(), Reserve);
    EXPECT_EQ(Insert("11 @20-", all, 1), There);
}

// In logs of other PCs or after restoring a backup, the logged number may mean another runner.
TEST_F(CardInsertion, TheLoggedRunnerIsKeptUnlessAnotherHasTheCard) {
    const TInsertOptions keep{.KeepsAssignment = true};
    EXPECT_EQ(Insert("11 31 32 33 @30", keep, 4), "neu eingetragen>1");
    EXPECT_EQ(Insert("77 31 32 33 @30", keep, 4), "neu eingetragen>4");
    EXPECT_EQ(Insert("12 31 42 33 @60", {}, 5), "neu eingetragen>2");
    EXPECT_EQ(Insert("13 31 32 33 @90", keep, 55), "neu eingetragen>3");
    Insert("98 31 @20");
    EXPECT_EQ(Insert("99 31 @21", keep, 7), Reserve + ">8");
    EXPECT_EQ(CardOf(7), "8000098: 31");
}

TEST_F(CardInsertion, AnExtraRunnerWhoCountsKeepsTheLeg) {
    Wk.Set("Kat", 1, {{"Xtra1", true}});
    const int xtra = AddXtra(A, 101, "X", 8000077);
    for (int run = 0; run < 2; ++run) {
        Insert("11 31 32 33 @35", {.KeepsAssignment = true}, 1);
        EXPECT_EQ(Legs(A, 1), run == 0 ? "35" : "30");
        Insert("77 31 32 33 @30", {.KeepsAssignment = true}, xtra);
        EXPECT_EQ(Wk.Value("TeilnSt", 1, "Name").toString() + CardOf(1), "X8000077: 31 32 33");
        EXPECT_EQ(CardOf(Wk.Find("TeilnSt", "Name", "A1")), "8000011: 31 32 33");
    }
}

TEST_F(CardInsertion, ALoggedAdditionalCardDoesNotReplaceTheFirst) {
    Wk.Set("TeilnSt", 1, {{"ChipNrBck", 8000055}});
    Insert("11 31 33 @30");
    EXPECT_EQ(Insert("55 32 @30", {.KeepsAssignment = true}, 1), "Zusatzchip>1");
    EXPECT_EQ(CardOf(1) + ' ' + Legs(A, 1), "8000011: 31 32 33 30");
    EXPECT_EQ(Insert("55 32 @30", {.Mode = InsertOnly}), There);
}

TEST_F(CardInsertion, ATypedFinishIsKeptIfTheLoggedCardHasNone) {
    Insert("11 31 32 33 @30-");
    TCardTables db(Wk.Daten());
    db.Refresh();
    CorrectCardAndGetRunnerIdNr(db, *db.LocateAndLoadCard(1), {.Ziel = RaceTime("31")});
    EXPECT_EQ(Insert("11 31 32 33 @30-"), "erneut gelesen>1");
    EXPECT_EQ(Legs(A, 1) + ' ' + StartOf(A, 2), "31 31");
}

// A disqualification stays, even if the card's finish replaces the measured time.
TEST_F(CardInsertion, TheFinishOfARunnersFirstCardReplacesAMeasuredFinish) {
    const QDateTime moment(QDate(2024, 5, 12), QTime(11, 0));
    for (const int startNr : {1, 2}) {
        TFinishLog(Wk.Daten())
            .AppendFinishLog({RaceTime("29"), LogFlag::PCUhr, startNr, 1, moment});
    }
    EXPECT_EQ(Legs(A, 1) + ", " + Legs(B, 1), "29, 29");
    Judge(4, Wertung::Disqu);
    Insert("11 31 32 33 @30");
    Insert("21 31 32 33 @32");
    EXPECT_EQ(Legs(A, 1) + ", " + Legs(B, 1), "30, 32/4");
}

TEST_F(CardInsertion, CardsOfTheEmergencyModeIgnoreTheModeAndKeepCorrections) {
    const auto insert = [this](TInsertMode mode) {
        return Insert("11 31 32 33 @30", {.Mode = mode}, LogIdNr::Notfall);
    };
    EXPECT_EQ(insert(AllToReserve), "neu eingetragen>1");
    Judge(1, Wertung::Disqu);
    EXPECT_EQ(insert(InsertOnly), "erneut gelesen>1");
    EXPECT_EQ(Legs(A, 1), "30/4");
}

TEST_F(CardInsertion, ACardThatFitsATeammatesCourseIsAssignedToHim) {
    const QString ofLeg1 = "12 31 32 33 @30";
    Wk.Set("TeilnSt", 1, {{"MietChip", true}});
    EXPECT_EQ(Insert(ofLeg1, {.Mode = UpdateOnly, .GuessesRunner = true}), NotThere);
    EXPECT_EQ(Insert(ofLeg1, {.GuessesRunner = true}), "neu eingetragen>1");
    EXPECT_THAT(Remarks.toStdString(), testing::HasSubstr("automatisch ermittelt"));
    EXPECT_EQ(std::pair(ChipNrOf(1), ChipNrOf(2)), std::pair(8000012, 8000011));
    EXPECT_FALSE(Wk.Value("TeilnSt", 1, "MietChip").toBool());
    EXPECT_TRUE(Wk.Value("TeilnSt", 2, "MietChip").toBool());
    EXPECT_EQ(Insert("11 31 42 33 @60", {.GuessesRunner = true}), "neu eingetragen>2");
    EXPECT_EQ(Legs(A, 2), "30 60");

    // Runner 21 took the map of the runner who starts after him.
    EXPECT_EQ(Insert("21 31 42 33 @30", {.GuessesRunner = true}), "neu eingetragen>4");
    EXPECT_EQ(Insert("23 31 42 33 @60"), "neu eingetragen>6");
    EXPECT_EQ(Legs(B, 3), "30/3 - 60/3");
}

} // namespace
