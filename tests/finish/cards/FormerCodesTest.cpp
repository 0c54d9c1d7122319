#include "finish/cards/FormerCodes.h"
#include "data/schema/QVUpgrade.h"
#include "finish/cards/CardIntake.h"
#include "support/finish/Relay.h"

namespace {

using FormerCodes = RelayTest;

TEST_F(FormerCodes, TheUpgradeKeepsWhatPeopleHadDecided) {
    const struct {
        const char* Card;
        bool IsMarked;
        int NCKen;
        const char* Gesagt;
    } cases[]{
        {"", false, Wertung::Aufgegeben, "2"},
        {"", false, Wertung::NichtAngetreten, ""},
        {"11 31 32 33 @30", false, Wertung::OK, ""},
        {"11 31 32 33 @30", false, Wertung::Disqu, "4"},
        {"11 31 32 33 @30", true, Wertung::Fehlstempel, "3"},
        {"11 31 32 33 @30-", false, Wertung::Disqu, ""}, // for the missing finish
        {"11 31 32 33 @30-", true, Wertung::Disqu, "4"},
        {"11 31 33 @30", false, Wertung::Fehlstempel, ""},
        {"11 31 33 @30", true, Wertung::Fehlstempel, ""}, // only its punches were corrected
        {"11 31 33 @30", true, Wertung::OK, "0"},
    };
    InstallFormerCodes();
    for (const auto& c : cases) {
        SCOPED_TRACE(c.Card + std::string("/") + std::to_string(c.NCKen));
        if (*c.Card) {
            TCardTables db(Wk.Daten());
            TakeCard(db, ToChipSatz(Wk.Daten(), Card(c.Card)), {});
            if (c.IsMarked) Wk.Set("Chip", 1, {{"ChipManzeit", QDateTime::currentDateTime()}});
        }
        Wk.Set("Teiln", A, {{"NCKen1", c.NCKen}});
        UpgradeStep(Wk.Verz(), "V120AE");
        EXPECT_EQ(Wk.Value("TeilnSt", 1, "Gesagt").toString(), c.Gesagt);

        Wk.Set("Teiln", A, {{"Ziel1", Zeit::Keine}, {"NCKen1", 0}});
        Wk.Set("TeilnSt", 1, {{"Gesagt", QVariant()}});
        TKarteiTable cards = Wk.Table("Chip");
        for (cards.Open(); !cards.IsEmpty();) cards.Delete();
    }
    GuessGesagt = nullptr;
}

} // namespace
