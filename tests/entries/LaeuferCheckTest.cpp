// The checks before a runner is saved.
#include "entries/rules/LaeuferCheck.h"

#include "finish/cards/CardCorrections.h"
#include "support/data/Competition.h"
#include "support/entries/Answers.h"
#include "support/finish/Relay.h"

namespace {

// Two teams of two runners with the numbers 1 to 4. Runner 3 has card 500. Runner 1 has card 400,
// which was read.
class LaeuferCheck : public testing::Test {
protected:
    LaeuferCheck() : TeilnStDB(wk.Table("TeilnSt")), ChipDB(wk.Table("Chip")) {
        for (const char* name : {"Altdorf", "Bern"}) wk.AddTeam("H21", name, {"Meier", "Huber"});
        wk.Set("TeilnSt", 3, {{"ChipNr", 500}});
        wk.Set("TeilnSt", 1, {{"ChipNr", 400}});
        wk.Add("Chip", {{"IdNr", 1}, {"TbNr", 1}, {"ChipNr", 400}, {"ChipCnt", 12}});
        ChipDB.Open();
    }
    // Returns the messages when the runner is saved with these values.
    QString Told(int runner, const Competition::TValues& values, TAnswers answers = TAnswers(),
                 const TChipReading& lesung = {}) {
        TeilnStDB.Open();
        TeilnStDB.Cancel();
        TeilnStDB.Locate("IdNr", runner);
        TeilnStDB.Edit();
        for (const auto& [field, value] : values) TeilnStDB.FieldByName(field).SetValue(value);
        return answers.To([&] {
            Folge = CheckAndConfirmLaeufer(answers, TeilnStDB, ChipDB, {true, true}, lesung);
        });
    }
    QVariant ChipNr() { return TeilnStDB.FieldByName("ChipNr").Value(); }

    Competition wk = Competition::With("H21 2 legs");
    TKarteiTable TeilnStDB, ChipDB;
    TChipRecordAction Folge = caKeep;
};

// Returns the text of the last question when the runner gets this card number.
std::string QuestionAbout(TKarteiTable& teilnStDB, const TKarteiTable& chipDB, int runner,
                          int chipNr) {
    struct TTexts : TAnswers {
        bool Confirm(const QString&, const QString& text, bool) override {
            Text = text;
            return true;
        }
        QString Text;
    } answers;
    teilnStDB.Open();
    teilnStDB.Cancel();
    teilnStDB.Locate("IdNr", runner);
    teilnStDB.Edit();
    teilnStDB.FieldByName("ChipNr").SetValue(chipNr);
    CheckAndConfirmLaeufer(answers, teilnStDB, chipDB);
    return answers.Text.toStdString();
}

const char* const Jgg = "Jgg: Jahrgang unzulaessig, bitte im Format JJJJ eingeben, aborted";

} // namespace

TEST_F(LaeuferCheck, InvalidInputIsMarked) {
    const struct {
        Competition::TValues Values;
        QString Told;
    } cases[] = {
        {{{"Name", "Moser"}}, ""},
        {{{"Name", {}}, {"Maennlich", {}}},
         "Name: Eingabe fehlt. Fuer Unbekannte steht \"N.N.\"., Maennlich: Eingabe fehlt, aborted"},
        {{{"Jgg", 1899}}, Jgg},
        {{{"Jgg", 1900}}, ""},
        {{{"Jgg", 2100}}, ""},
        {{{"Jgg", 2101}}, Jgg},
        {{{"ChipNr", 0}}, "ChipNr: Fehlerhafte Chipnr., aborted"},
        {{{"ChipNr", 400}}, "? Doppelte Chipnummer: 400"}, // card of the other team
        {{{"ChipNr", 500}}, ""},                           // card of the same team
        {{{"Xtra", true}, {"ChipNrBck", 7}},
         "ChipNrBck: Zusatz-Chips fuer Xtra-Strecken sind nicht moeglich., aborted"},
    };
    for (const auto& [values, told] : cases) EXPECT_EQ(Told(4, values), told);
    EXPECT_EQ(Told(2, {{"ChipNr", 500}}, TAnswers(false)),
              "? Doppelte Chipnummer: 500, ChipNr: Chip schon vorhanden, aborted");
}

// Runners of a team may share a card on different legs.
TEST_F(LaeuferCheck, RunnersOfTheSameLegCannotShareACard) {
    const int other = wk.Add("TeilnSt", {{"StIdNr", 2},
                                         {"LNr", 101},
                                         {"Xtra", true},
                                         {"Name", "Frei"},
                                         {"Maennlich", true},
                                         {"ChipNr", 600}});
    wk.Set("TeilnSt", 4, {{"ChipNr", 500}}); // shares the card of leg 1
    EXPECT_EQ(Told(other, {{"ChipNr", 500}}), "? Doppelte Chipnummer: 500");
    EXPECT_EQ(Told(3, {{"ChipNr", 600}}), "? Doppelte Chipnummer: 600");
    EXPECT_EQ(Told(4, {{"ChipNr", 600}}), "");
}

TEST_F(LaeuferCheck, CorrectingANameAsksNothingAboutTheCard) {
    wk.Set("TeilnSt", 4, {{"ChipNr", 400}}); // card of the other team
    EXPECT_EQ(Told(4, {{"Name", "Hubermann"}}), "");
    EXPECT_EQ(Told(4, {{"Jgg", 1990}}), "");
    EXPECT_EQ(Told(4, {{"Name", "Frei"}}), "? Doppelte Chipnummer: 400");
}

TEST_F(LaeuferCheck, ARunKeepsItsCardNumberAndIsDeletedWithTheRunnersCard) {
    const QString deletes = "? Dieser Teilnehmer hatte den Chip bereits ausgelesen.\\\\nDie "
                            "zugehoerigen Stempeldaten werden jetzt geloescht.";
    const QString changes = "Die Chipnummer wird geaendert.\nSein Lauf bleibt bei ihm, bis \"Chips "
                            "zuordnen\" ihn verschiebt.";
    TTableCursor cards(ChipDB);
    EXPECT_EQ(Told(1, {{"Name", "Moser"}}), "");
    EXPECT_EQ(Folge, caKeep);

    EXPECT_EQ(Told(1, {{"ChipNr", 401}}, TAnswers(false)),
              "? " + changes + ", ChipNr: Die Chipnummer wird geaendert., aborted");
    EXPECT_EQ(ChipNr(), 400);
    EXPECT_EQ(Told(1, {{"ChipNr", 401}}), "? " + changes);
    ApplyChipRecordAction(Folge, TeilnStDB, cards);
    EXPECT_EQ(wk.Value("Chip", 1, "ChipNr"), 400);
    TeilnStDB.Post();
    EXPECT_EQ(Told(1, {{"Name", "Moser"}}), "");

    EXPECT_EQ(Told(1, {{"ChipNr", {}}}, TAnswers(false)), deletes + ", at ChipNr, aborted");
    EXPECT_EQ(Told(1, {{"ChipNr", {}}}), deletes);
    EXPECT_EQ(wk.Count("Chip"), 1); // the check itself stores nothing
    ApplyChipRecordAction(Folge, TeilnStDB, cards);
    EXPECT_EQ(wk.Count("Chip"), 0);
}

// Runners often test their cards before a wrong number is noticed.
TEST_F(LaeuferCheck, ChangingTheNumberOfATestedCardAsksNothing) {
    const QVariant morning = QDateTime(QDate(2024, 5, 12), QTime(9, 30));
    wk.Set("Chip", 1, {{"ChipLesezeit", morning}});
    EXPECT_EQ(Told(1, {{"ChipNr", 401}}), "");
    EXPECT_EQ(Folge, caUpdateChipNr);

    wk.Add("Kat", {{"KatNr", ReserveKatNr}, {"KatKurz", "Res"}, {"AnzL", 1}});
    wk.AddTeam("Res", "Reserve", {"Reserve"});
    wk.Set("TeilnSt", 5, {{"ChipNr", 600}});
    wk.Add("Chip",
           {{"IdNr", 5}, {"TbNr", 1}, {"ChipNr", 600}, {"ChipCnt", 1}, {"ChipLesezeit", morning}});
    EXPECT_EQ(Told(2, {{"ChipNr", 600}}), "");
}

// The user types the number of a card that was already read for another runner. The run read from
// this card stays with that other runner.
TEST_F(LaeuferCheck, TheQuestionSaysWhoKeepsTheRun) {
    wk.Add("Kat", {{"KatNr", ReserveKatNr}, {"KatKurz", "Res"}, {"AnzL", 1}});
    wk.AddTeam("Res", "Reserve", {"Reserve"});
    wk.Set("TeilnSt", 5, {{"ChipNr", 600}});
    wk.Add("Chip", {{"IdNr", 5}, {"TbNr", 1}, {"ChipNr", 600}, {"ChipCnt", 1}});
    wk.Add("Chip", {{"IdNr", 4}, {"TbNr", 1}, {"ChipNr", 700}, {"ChipCnt", 1}});
    const auto text = [&](int runner, int chipNr) {
        return QuestionAbout(TeilnStDB, ChipDB, runner, chipNr);
    };
    EXPECT_THAT(text(2, 600), testing::HasSubstr("bleibt auf seinem Reserveplatz"));
    EXPECT_THAT(text(2, 700), testing::HasSubstr("bleibt bei Huber, Bern"));
    EXPECT_THAT(text(3, 700), testing::HasSubstr("bleibt bei Huber")); // same team, next leg
    EXPECT_EQ(text(2, 400), "");                                       // shared within the team
    EXPECT_EQ(text(2, 800), "");
}

// Two runners of a team swapped their cards, and have different forks. The second one hasn't
// started yet.
TEST_F(RelayTest, TheQuestionNamesTheTeammateWhoKeepsTheRun) {
    TKarteiTable runners = Wk.Table("TeilnSt"), cards = Wk.Table("Chip");
    const auto read = [this](const char* text, QTime time) {
        TCardTables db(Wk.Daten());
        TBaseControlCard card = Card(text);
        card.LeseZeit = QDateTime(QDate(2024, 5, 12), time);
        return ProcessReadCard(db, ToChipSatz(Wk.Daten(), card), {}).IdNr;
    };
    EXPECT_EQ(read("12 31 @12", QTime(10, 13)), 2);
    cards.Open();
    EXPECT_EQ(QuestionAbout(runners, cards, 1, 8000012), ""); // only a test
    EXPECT_EQ(read("12 31 32 33 @30", QTime(10, 31)), 2);
    cards.Refresh();
    EXPECT_THAT(QuestionAbout(runners, cards, 1, 8000012), testing::HasSubstr("bleibt bei A2"));
}

// A1 ran with A2's card. The user first corrects the card numbers and then moves the run.
class NumbersOfMates : public RelayTest, public testing::WithParamInterface<int> {};
INSTANTIATE_TEST_SUITE_P(CorrectedFirst, NumbersOfMates, testing::Values(1, 2));

TEST_P(NumbersOfMates, ARunCanBeMovedAfterCorrectingTheCardNumbers) {
    TCardTables db(Wk.Daten());
    ASSERT_EQ(ProcessReadCard(db, ToChipSatz(Wk.Daten(), Card("12 31 32 33 @30")), {}).IdNr, 2);
    TKarteiTable runners = Wk.Table("TeilnSt");
    runners.Open();
    TAnswers yes;
    for (const int runner : {GetParam(), 3 - GetParam()}) {
        runners.Locate("IdNr", runner);
        runners.Edit();
        runners.FieldByName("ChipNr").SetValue(8000013 - runner);
        const TChipRecordAction action = CheckAndConfirmLaeufer(yes, runners, db.Chip);
        runners.Post();
        ApplyChipRecordAction(action, runners, db.Chip);
    }
    const TStoredCard taken = UnassignCard(db, {2, 8000012});
    AssignCard(db, {taken.IdNr, taken.ChipNr}, {1, 0});
    EXPECT_EQ(Wk.Value("TeilnSt", 1, "ChipNr"), 8000012);
    EXPECT_EQ(Wk.Value("TeilnSt", 2, "ChipNr"), 8000011);
}

// The reader has replaced card 400 by 500, which belongs to team 2.
TEST_F(LaeuferCheck, RefusingACardFromTheReaderRestoresTheOldNumber) {
    EXPECT_NE(Told(1, {{"ChipNr", 500}}, TAnswers(false), {500, 400}), "");
    EXPECT_EQ(ChipNr(), 400);
}
