// What people type before, beside and after a card, and what stands then.
#include "finish/cards/CardCorrections.h"
#include "finish/cards/CardIntake.h"
#include "finish/checks/BatchCorrections.h"
#include "finish/manual/QVZielZeitnahmeManuell.h"
#include "finish/timing/log/FinishLog.h"
#include "support/finish/Relay.h"

namespace {

struct TCase {
    const char* Steps;
    const char* Leg; // finish and result code
};

// "10,29" is a time alone and "=4" a result code alone, both in "Zeiten eingeben". A card begins
// with its chip, "~29" is a time that was taken by hand, "check" is "Code-Kontrolle", "++32" is
// "Posten werten" and "+32" the same in "Chips auswerten", and "!" gives him another run's card.
const TCase Cases[]{
    {"=4|11 31 32 33 @30", "30/4"},
    {"=2|11 31 33 @30", "30/2"},
    {"=3|11 31 32 33 @30", "30/3"},
    {"=3|11 31 32 33 @30|check|11 31 32 33 @30", "30/3"},
    {"=1|11 31 32 33 @30", "30"},
    {"=1|10,29", "29"},
    {"=4|10,29", "29/4"},

    {"10,29|11 31 32 33 @30", "30"},
    {"10,29|11 31 32 33 @30-", "29"},
    {"10,29|11 31 33 @30-", "29/3"},
    {"=4|10,29|11 31 32 33 @30-", "29/4"},
    {"=4|11 31 32 33 @30-|10,29", "29/4"}, // although the card gives that too

    {"11 31 32 33 @30-", "-/4"},
    {"11 31 32 33 @30-|10,29", "29"},
    {"11 31 32 33 @30-|10,29|11 31 32 33 @30-", "29"},
    {"11 31 32 33 @30-|=0", "-"},
    {"11 31 32 33 @30-|=0|11 31 32 33 @30-", "-"},
    {"11 31 32 33 @30-|=0|11 31 32 33 @30", "30"}, // he has gone back to the finish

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

    // Credited for all who miss the control, or by a look at his card. Nobody can tell whether the
    // "Disqu" beside that is a person's word.
    {"11 31 33 @30-|++32", "-/4"},
    {"11 31 33 @30-|++32|10,29", "29"},
    {"11 31 33 @30-|++32|~29", "29"},
    {"11 31 33 @30-|++32|11 31 33 @30", "30"},
    {"11 31 33 @30-|+32|10,29", "29/4"},
    {"11 31 33 @30-|10,29|+32", "29"},
    // An earlier card decides nothing, but what was said beside it does.
    {"11 31 33 @30|!11 31 32 33 @90", "90"},
    {"11 31 32 33 @30-|!11 31 32 33 @90", "90"},
    {"11 31 33 @30|=4|!11 31 32 33 @90", "90/4"},
    {"11 31 33 @30|=0|!11 31 33 @90", "90/3"},
};

class Decisions : public RelayTest {
protected:
    void Do(const QString& step) {
        if (step == "check") {
            TCardTables db(Wk.Daten());
            RecheckCards(db, std::vector{1});
        } else if (step.startsWith("++")) {
            TCardTables db(Wk.Daten());
            CreditCards(db, std::vector{1}, step.mid(2).toInt());
        } else if (step.startsWith('+')) {
            TCardTables db(Wk.Daten());
            db.Refresh();
            const TChipSatz seen = *db.LoadCard(1);
            TChipSatz card = seen;
            db.GoTo(1);
            db.Check(card);
            CreditControl(card, step.mid(1).toInt());
            CorrectCard(db, seen, {.Stempel = card.Stempel});
        } else if (step.startsWith('~')) {
            TFinishLog log(Wk.Daten());
            log.AppendFinishLog({step.mid(1).toInt() * Zeit::Minute, LogFlag::PCUhr, 1, 1});
        } else if (step.startsWith('=')) {
            Press(Window, "1", "Enter", "1", "Enter", "+", step.mid(1), "Enter");
        } else if (step.startsWith("10,")) {
            Press(Window, "1", "Enter", "1", "Enter", step + ",00", "Enter");
        } else {
            TCardTables db(Wk.Daten());
            db.Refresh();
            const bool isOther = step.startsWith('!');
            const TChipSatz card = ToChipSatz(Wk.Daten(), Card(step.mid(isOther)));
            TCardTables::TTransaction transaction(db);
            isOther ? StoreCard(db, 1, card) : TakeCard(db, card, {});
            transaction.Commit();
        }
    }
    void Forget() {
        TKarteiTable chipDB = Wk.Table("Chip");
        chipDB.Open();
        DeleteChip(1, chipDB);
        Wk.Set("Teiln", A, {{"Ziel1", Zeit::Keine}, {"NCKen1", 0}, {"Start2", Zeit::Keine}});
    }

    TQVZielZeitnahmeManuellForm* Window = nullptr;
};

} // namespace

TEST_F(Decisions, WhatStandsThen) {
    Window = Open<TQVZielZeitnahmeManuellForm>();
    for (const TCase& c : Cases) {
        Forget();
        for (const QString& step : QString(c.Steps).split('|')) Do(step);
        EXPECT_EQ(Legs(A, 1), c.Leg) << c.Steps;
    }
}
