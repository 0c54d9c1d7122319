// Decisions made at the desk about runs must survive all later imports and checks of cards.
#include "chips/settings/ChipSettings.h"
#include "finish/cards/CardCorrections.h"
#include "finish/cards/CardLog.h"
#include "finish/checks/BatchCorrections.h"
#include "finish/recovery/CardInsertion.h"
#include "support/finish/Relay.h"

namespace {

// One decision at the desk. Legs is the start of the text from Stand(): three legs for each team,
// "-" for no time, and "/4" for a classification.
struct TDecisionCase {
    const char* Name;
    std::vector<const char*> Cards; // read at the finish
    std::function<void(TCardTables&, const Competition&)> Decide;
    const char* Legs; // results of both teams
};

// Takes a card from its runner and returns the number of the reserve entry that holds it
// afterwards. Give() needs this number.
int Take(TCardTables& db, int runner, int chipNr) {
    return UnassignCard(db, {runner, 8000000 + chipNr}).IdNr;
}

// Moves a card from the reserve to a runner, whose 0 says that he has no card yet.
void Give(TCardTables& db, int reserve, int chipNr, int runner) {
    AssignCard(db, {reserve, 8000000 + chipNr}, {runner, 0});
}

const TDecisionCase Cases[]{
    {"Exchanged",
     {"12 31 32 33 @30", "11 31 42 33 @60"},
     [](TCardTables& db, auto&) {
         // Both cards are taken before either is given, so that both runners are free. Card 12
         // with 30 then goes to runner 1, and card 11 with 60 to runner 2.
         const int first = Take(db, 2, 12), second = Take(db, 1, 11);
         Give(db, first, 12, 1);
         Give(db, second, 11, 2);
     },
     "30 60 - | - - -"},
    {"Lent",
     {"13 31 32 33 @30"},
     [](TCardTables& db, const Competition& wk) {
         Give(db, Take(db, 3, 13), 13, 4);
         wk.Set("TeilnSt", 3, {{"ChipNr", 8000013}}); // runner 3 hasn't run yet
     },
     "- - - | 30 - -"},
    {"LentAndNumberedAnew",
     {"13 31 32 33 @30"},
     [](TCardTables& db, const Competition& wk) {
         Give(db, Take(db, 3, 13), 13, 4);
         wk.Set("TeilnSt", 3, {{"ChipNr", 8000013}});
         // Runner 4 now has another card number than the one he ran with. The run has to stay with
         // him all the same.
         wk.Set("TeilnSt", 4, {{"ChipNr", 8000021}});
     },
     "- - - | 30 - -"},
    {"TakenAway",
     {"13 31 32 33 @30"},
     [](TCardTables& db, auto&) { Take(db, 3, 13); },
     "- - - | - - -"},
    {"TakenAwayAndNumberedAnew",
     {"13 31 32 33 @30"},
     [](TCardTables& db, const Competition& wk) {
         // The run is in the reserve while runner 3 owns its card number again. An import that
         // looks just at numbers would give it back to him.
         Take(db, 3, 13);
         wk.Set("TeilnSt", 3, {{"ChipNr", 8000013}}); // runner 3 hasn't run yet
     },
     "- - - | - - -"},
    {"Disqualified",
     {"11 31 32 33 @30"},
     [](TCardTables& db, auto&) {
         // The card is taken away and given back after the disqualification, and the 4 has to
         // survive this too.
         CorrectCardAndGetRunnerIdNr(db, *db.LocateAndLoadCard(1), {.NCKen = Wertung::Disqu});
         Give(db, Take(db, 1, 11), 11, 1);
     },
     "30/4 - - | - - -"},
    {"Corrected",
     {"11 31 33 @30", "21 31 32 33 @31"},
     [](TCardTables& db, auto&) {
         // The card of runner 1 lacks control 32, and the finish of runner 4 moves from 31 to 32.
         // Storing the cards anew would undo both.
         CreditControlForRunners(db, std::vector{1}, 32);
         CorrectCardAndGetRunnerIdNr(db, *db.LocateAndLoadCard(4), {.Ziel = RaceTime("32")});
     },
     "30 - - | 32 - -"},
};

class RunsStay : public RelayTest, public testing::WithParamInterface<TDecisionCase> {
protected:
    // Returns an empty text for a runner without a card. The time reveals a card that was stored
    // again with a later readout.
    QString ReadAt(int runner) const {
        TKarteiTable chipDB = Wk.Table("Chip");
        chipDB.Open();
        if (!IsChipRead(runner, chipDB)) return {};
        return chipDB.FieldByName("ChipLesezeit").AsDateTime().toString(" HH:mm:ss");
    }
    // Returns results and cards, but not how often a card was read.
    QString Stand() const {
        // The number of reserve teams reveals a run that was wrongly put there as a new one.
        QString text = Legs(A, 3) + " | " + Legs(B, 3) + QString(" +%1").arg(ReserveTeams());
        for (int runner = 1; runner <= 6; ++runner) {
            text += ", " + Wk.Value("TeilnSt", runner, "ChipNr").toString() + ' ' + CardOf(runner) +
                    ReadAt(runner);
        }
        return text;
    }
};

} // namespace

TEST_P(RunsStay, WithTheRunnersChosenAtTheDesk) {
    const TDecisionCase& decision = GetParam();
    TCardTables db(Wk.Daten());
    std::vector<TChipSatz> log;
    for (const char* text : decision.Cards) {
        log.push_back(ToChipSatz(Wk.Daten(), Card(text)));
        // Keeps the runner found at the first readout, as the card log would.
        log.back().IdNr = ProcessReadCard(db, log.back(), {}).IdNr;
    }
    db.Refresh();
    decision.Decide(db, Wk);
    const QString results = Stand();
    EXPECT_TRUE(results.startsWith(decision.Legs)) << results.toStdString();

    for (const TInsertMode mode : {TInsertMode::InsertOnly, TInsertMode::InsertUpdate}) {
        // Works on a copy, because the changes below must not reach the second mode.
        for (TChipSatz card : log) {
            InsertLoggedCard(db, card,
                             {.Mode = mode, .KeepsAssignment = true, .GuessesRunner = true});
            EXPECT_EQ(Stand(), results) << "log " << int(mode);
            // The same card now comes from a reader's memory: without a runner and read an hour
            // later. It still has to be recognized as known.
            card.IdNr = LogIdNr::Nobody;
            card.LeseZeit = card.LeseZeit.addSecs(3600);
            InsertLoggedCard(db, card, {.Mode = mode, .IsReaderMemory = true});
            EXPECT_EQ(Stand(), results) << "memory " << int(mode);
        }
    }
    // The tables were changed by the imports, so they are loaded again before the batch check runs
    // over all six runners.
    db.Refresh();
    CorrectResultsFromCards(db, std::vector{1, 2, 3, 4, 5, 6});
    EXPECT_EQ(Stand(), results) << "Code-Kontrolle";
    // The check of the settings is called through a callback, which has to be registered first.
    RegisterChipCallbacks();
    TQVWKDaten::OnCheckStempelZeiten(Wk.Daten(), Wk.Daten().ChipOptions);
    EXPECT_EQ(Stand(), results) << "chip settings";
}

// The names become parts of the test names, so they must be unique and contain no spaces.
INSTANTIATE_TEST_SUITE_P(All, RunsStay, testing::ValuesIn(Cases),
                         [](const auto& info) { return info.param.Name; });
