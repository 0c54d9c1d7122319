// Combines manual entries with readouts in different orders, and checks the results.
#include "finish/cards/CardCorrections.h"
#include "finish/cards/CardIntake.h"
#include "finish/cards/CardRecheck.h"
#include "finish/checks/BatchCorrections.h"
#include "finish/manual/QVZielZeitnahmeManuell.h"
#include "finish/timing/log/FinishLog.h"
#include "support/finish/Relay.h"

namespace {

struct TCase {
    const char* Steps;
    const char* Leg; // finish and result code
};

// Steps:
// - "10,29" and "=4" type a finish time or a result code in "Zeiten eingeben".
// - "11 31 @30" reads a card, "!" assigns another one.
// - "~29" is a time taken by hand, "~" unassigns it.
// - "check" is "Code-Kontrolle", "++32" is "Posten werten".
// - "+32" credits, "-32" deletes and "32>47" changes a punch in "Chips auswerten". "z29" and "c4"
//   set its finish and result code.
// - "^4" is a result code from an older program, which doesn't store who decided it.
const TCase Cases[]{
    {"=4|11 31 32 33 @30", "30/4"},
    {"=2|11 31 33 @30", "30/2"},
    {"=3|11 31 32 33 @30", "30/3"},
    {"=3|11 31 32 33 @30|check|11 31 32 33 @30", "30/3"},
    {"=1|11 31 32 33 @30", "30"},
    {"=1|10,29", "29"},
    {"=4|10,29", "29/4"},

    {"10,29|11 31 32 33 @30", "29"},
    {"10,29|11 31 32 33 @30-", "29"},
    {"10,29|11 31 33 @30-", "29/3"},
    {"=4|10,29|11 31 32 33 @30-", "29/4"},
    {"=4|11 31 32 33 @30-|10,29", "29/4"}, // the card gives "Disqu", too

    {"11 31 32 33 @30-", "-/4"},
    {"11 31 32 33 @30-|10,29", "29"},
    {"11 31 32 33 @30-|10,29|11 31 32 33 @30-", "29"},
    {"11 31 32 33 @30-|=0", "-"},
    {"11 31 32 33 @30-|=0|11 31 32 33 @30-", "-"},
    {"11 31 32 33 @30-|=0|11 31 32 33 @30", "30"}, // he has punched the finish since

    {"11 31 32 33 @30-|~29", "29"},
    {"11 31 33 @30|~29", "30/3"},
    {"=4|~29", "29/4"},
    {"=1|~29", "29"},

    {"11 31 33 @30|10,29", "29/3"},
    {"11 31 33 @30|=0", "30"},
    {"11 31 33 @30|=0|check|11 31 33 @30", "30"},
    {"11 31 33 @30|=0|10,29|check", "29"},
    {"11 31 32 33 @30|=4|10,31|check|11 31 32 33 @30", "31/4"},
    {"11 31 32 33 @30|=3|check|11 31 32 33 @30", "30/3"},
    {"11 31 32 33 @30|10,29|11 31 32 33 @30", "29"},

    // Control 32 is credited to all runners, or to this one in "Chips auswerten".
    {"11 31 33 @30-|++32", "-/4"},
    {"11 31 33 @30-|++32|10,29", "29"},
    {"11 31 33 @30-|++32|~29", "29"},
    {"11 31 33 @30-|++32|11 31 33 @30", "30"},
    {"11 31 33 @30-|+32|10,29", "29"},
    {"11 31 33 @30-|+32|11 31 33 @30", "30"}, // he went back to control 32
    {"11 31 @30-|+32|11 31 33 @30", "30"},
    {"=4|11 31 33 @30-|+32|11 31 33 @30", "30/4"},
    {"=4|11 31 33 @30-|++32|11 31 33 @30", "30/4"},
    {"11 31 33 @30-|10,29|+32", "29"},
    // An official types "Fehlst" (3). If a control is missing on the card anyway, crediting this
    // control removes "Fehlst". If the card was complete, "Fehlst" stays.
    {"=3|11 31 33 @30|+32", "30"},
    {"=3|11 31 33 @30|++32", "30"},
    {"=3|=4|11 31 33 @30|=3|+32", "30"},
    {"11 31 32 33 @30|=3|-32|+32", "30/3"},
    // Results of an earlier card don't count, but decisions do.
    {"11 31 33 @30|!11 31 32 33 @90", "90"},
    {"11 31 32 33 @30-|!11 31 32 33 @90", "90"},
    {"11 31 33 @30|=4|!11 31 32 33 @90", "90/4"},
    {"11 31 33 @30|=0|!11 31 33 @90", "90/3"},

    {"~29|=1|=0", "29"},
    {"~29|=1|=4", "29/4"},
    {"~29|~28|=1|11 31 33 @30-|=1|=0", "28/3"},
    {"11 31 33 @30-|~29|=1|=0", "29/3"},
    {"~29|11 31 33 @30|=1|=0", "30/3"},
    // The result code 1 ("N Ang", not started) hides the finish time, but doesn't delete it.
    {"10,29|=1|=0", "29"},
    {"~29|10,28|=1|=0", "28"},
    {"10,29|=1|11 31 32 33 @30-", "29"},
    {"11 31 32 33 @30-|10,29|=1|=0", "29"},
    {"11 31 32 33 @30|c1", "-/1"},
    {"11 31 32 33 @30|c1|z29", "29"},     // he has finished after all
    {"11 31 33 @30|=0|=4|=1|=0", "30/4"}, // replacing "N Ang" only means that he has started

    {"11 31 33 @30|=0|^3|check|11 31 33 @30", "30/3"},
    {"11 31 32 33 @30|^4|check|11 31 32 33 @30", "30/4"},
    {"11 31 33 @30|=0|^2|++32|10,29", "29/2"},
};

// The first steps create a result. The others change it and undo the change.
const std::pair<const char*, const char*> TakenBack[]{
    {"11 31 32 33 @30", "=4|=0"},
    {"11 31 33 @30", "=1|=0"},
    {"11 31 33 @30|=0", "=3|=0"},
    {"11 31 32 33 @30", "c4|c0"},
    {"11 31 33 @30", "c1|c0"},
    {"11 31 32 33 @30|10,29", "c1|c0"},
    {"11 31 32 33 @30", "32>47|47>32"},
    {"11 31 33 @30", "+32|-32"},
    {"11 31 33 @30|=0", "33>47|47>33"}, // an official has decided on OK
    {"11 31 33 @30|+32", "33>47|47>33"},
    {"11 31 32 33 @30", "z29|z30"},
    {"11 31 32 33 @30", "z|z30"},
    {"11 31 32 33 @30|=4", "z|z30"},
    {"=4|11 31 32 33 @30", "z|z30"},
    {"11 31 32 33 @30|10,29", "z31|z29"},
    {"11 31 32 33 @30|=4", "=1|=4"},
    // The finish isn't on the card.
    {"11 31 32 33 @30|10,29", "=1|=0"},
    {"11 31 32 33 @30-|~29", "=1|=0"},
    {"~29", "=1|=0"}, // the card isn't read yet
    {"11 31 33 @30|=0", "=1|=0"},
    {"11 31 33 @30-|+32|=4", "=2|=4"}, // the card gives "Disqu", too
    {"11 31 33 @30-|=0", "+32|-32"},
    {"11 31 32 33 @30-|=2", "z31|z"},
    {"11 31 33 @30-", "+32|-32"},
    // The time from the finish log belonged to another runner.
    {"11 31 32 33 @30-", "~29|~"},
    {"11 31 33 @30-", "~29|~"},
    {"11 31 32 33 @30-|=0", "~29|~"},
    {"11 31 32 33 @30-|=4", "~29|~"},
    {"=1", "~29|~"},
};

class Decisions : public RelayTest {
protected:
    QString Result() const {
        const QString said = Wk.Value("TeilnSt", 1, "Gesagt").toString();
        return Legs(A, 1) + ' ' + StartOf(A, 2) + (said.isEmpty() ? "" : ", said " + said);
    }
    void Correct(const std::function<void(TCardCorrection& correction, TChipSatz& card)>& change) {
        TCardTables db(Wk.Daten());
        db.Refresh();
        const TChipSatz seen = db.LocateAndLoadCard(1).value();
        TChipSatz card = seen;
        TCardCorrection correction;
        change(correction, card);
        if (card.Stempel != seen.Stempel) correction.Stempel = card.Stempel;
        CorrectCardAndGetRunnerIdNr(db, seen, correction);
    }
    void ChangePunch(int from, int to) { // 0 deletes the punch
        Correct([=](auto&, TChipSatz& card) {
            const auto found = std::ranges::find(card.Stempel, from, &TTeilnStempel::CodeNr);
            if (to == 0) {
                card.Stempel.erase(found);
            } else {
                found->CodeNr = to;
                found->CodeTag = -1;
            }
        });
    }

    void Do(const QString& step) {
        if (step == "check") {
            TCardTables db(Wk.Daten());
            CorrectResultsFromCards(db, std::vector{1});
        } else if (step.startsWith('^')) {
            Wk.Set("Teiln", A, {{"NCKen1", step.mid(1).toInt()}});
        } else if (step.startsWith("++")) {
            TCardTables db(Wk.Daten());
            CreditControlForRunners(db, std::vector{1}, step.mid(2).toInt());
        } else if (step.startsWith('+')) {
            Correct([&](auto&, TChipSatz& card) { CreditControl(card, step.mid(1).toInt()); });
        } else if (step.startsWith('-')) {
            ChangePunch(step.mid(1).toInt(), 0);
        } else if (step.contains('>')) {
            ChangePunch(step.section('>', 0, 0).toInt(), step.section('>', 1).toInt());
        } else if (step.startsWith('z')) {
            Correct([&](TCardCorrection& correction, auto&) {
                correction.Ziel = step == "z" ? Zeit::Keine : RaceTime(step.mid(1));
            });
        } else if (step.startsWith('c')) {
            Correct([&](TCardCorrection& correction, auto&) {
                correction.NCKen = step.mid(1).toInt();
            });
        } else if (step == "~") {
            TFinishLog log(Wk.Daten());
            log.Reload();
            EXPECT_TRUE(log.UnassignOrDelete(log.Rows().rbegin()->second));
        } else if (step.startsWith('~')) {
            TFinishLog log(Wk.Daten());
            log.AppendFinishLog({step.mid(1).toInt() * Zeit::Minute, LogFlag::PCUhr, 1, 1});
        } else if (step.startsWith('=')) {
            const bool losesZiel = step == "=1" && !Legs(A, 1).startsWith('-');
            if (losesZiel) AnswerNextBox("Ja");
            Press(Window, "1", "Enter", "1", "Enter", "+", step.mid(1), "Enter");
        } else if (step.startsWith("10,")) {
            Press(Window, "1", "Enter", "1", "Enter", step + ",00", "Enter");
        } else {
            TCardTables db(Wk.Daten());
            db.Refresh();
            const bool isOther = step.startsWith('!');
            const TChipSatz card = ToChipSatz(Wk.Daten(), Card(step.mid(isOther)));
            TCardTables::TTransaction transaction(db);
            isOther ? StoreCard(db, 1, card) : ProcessReadCard(db, card, {});
            transaction.Commit();
        }
    }
    void Type(int leg, int ncKen) {
        if (ncKen == Wertung::NichtAngetreten && !Legs(A, leg).endsWith('-')) AnswerNextBox("Ja");
        Press(Window, "1", "Enter", QString::number(leg), "Enter", "+", QString::number(ncKen),
              "Enter");
    }
    void Forget() {
        TKarteiTable chipDB = Wk.Table("Chip");
        chipDB.Open();
        DeleteChipOfLaeufer(1, chipDB);
        Wk.Set("Teiln", A, {{"Ziel1", Zeit::Keine}, {"NCKen1", 0}, {"Start2", Zeit::Keine}});
        Wk.Set("TeilnSt", 1, {{"Gesagt", QVariant()}});
        TKarteiTable log = Wk.Table("FinishLog");
        for (log.Open(); !log.IsEmpty();) log.Delete();
    }

    TQVZielZeitnahmeManuellForm* Window = nullptr;
};

} // namespace

TEST_F(Decisions, GiveTheExpectedResult) {
    Window = Open<TQVZielZeitnahmeManuellForm>();
    for (const TCase& c : Cases) {
        Forget();
        for (const QString& step : QString(c.Steps).split('|')) Do(step);
        EXPECT_EQ(Legs(A, 1), c.Leg) << c.Steps;
        EXPECT_EQ(StartOf(A, 2), QString(c.Leg).section('/', 0, 0)) << c.Steps;
    }
}

TEST_F(Decisions, UndoingAChangeRestoresTheResult) {
    Window = Open<TQVZielZeitnahmeManuellForm>();
    for (const auto& [before, steps] : TakenBack) {
        SCOPED_TRACE(before + std::string(" then ") + steps);
        Forget();
        for (const QString& step : QString(before).split('|')) Do(step);
        const QString result = Result();
        for (const QString& step : QString(steps).split('|')) Do(step);
        EXPECT_EQ(Result(), result);
    }
}

// Decisions about the first runner don't restore the hidden finish of the second one.
TEST_F(Decisions, AHiddenFinishStaysHiddenWhenTheTeammateHasStarted) {
    InstallCardRecheck();
    Window = Open<TQVZielZeitnahmeManuellForm>();
    for (const char* card : {"11 31 32 33 @30", "12 31 33 @60"}) Do(card);
    ASSERT_EQ(Legs(A, 2), "30 60/3");
    Type(2, Wertung::NichtAngetreten);
    Type(1, Wertung::NichtAngetreten);
    EXPECT_EQ(Legs(A, 2), "-/1 -/1");
    Type(1, Wertung::OK);
    EXPECT_EQ(Legs(A, 2), "30 -/1");
    Type(2, Wertung::OK);
    EXPECT_EQ(Legs(A, 2), "30 60/3");
}
