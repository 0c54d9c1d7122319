#include "entries/rules/FormerPayments.h"
#include "data/schema/QVUpgrade.h"
#include "data/schema/TableLayout.h"
#include "entries/rules/Rechnung.h"
#include "support/data/Competition.h"
#include "support/framework/Windows.h"

#include <gmock/gmock.h>

namespace {

// A card costs 2, and every club has paid 5 by itself.
TEST(FormerPayments, StayInTheBillsOfTheClubs) {
    const Competition wk = Competition::With("H21 2 legs");
    wk.Daten().MietChipPreis = 2;
    wk.Daten().WriteWKCfg(0);
    const TTableLayout layout{
        {{"StIdNr", ftInteger}, {"Bezahlt", ftBoolean}, {"Gezahlt", ftCurrency}},
        {{"", "StIdNr", TIndexOptions(ixPrimary) | ixUnique}}};
    CreateLayoutTable(wk.Verz(), "Zahlung", layout);
    const struct {
        const char* Team;
        bool HasMark, HadMark;
        double Paid;
        QString Bill; // what its club owes and has paid
        int ClubNr = -1;
    } teams[] = {
        {"has paid all", true, true, 38, "38 43"},
        {"has rented the card later", true, true, 36, "38 41"},
        {"gets some back", true, true, 45.5, "38 50.5"},
        {"has paid a part", false, false, 20.1, "38 25.1"},
        {"was marked by another program", true, false, 0, "38 43"},
        {"has left a vacant place", false, false, 20, "", VakantClubNr},
        {"has no club", false, false, 20, "", BckClubNr - 1},
    };
    std::vector<int> clubs;
    for (const auto& [name, hasMark, hadMark, paid, bill, clubNr] : teams) {
        const int team = wk.AddTeam("H21", name, {"A", "B"});
        clubs.push_back(clubNr == -1 ? wk.Add("Club", {{"Ort", name}, {"SG1", 5.0}}) : clubNr);
        wk.Set("Teiln", team,
               {{"ClubNr", clubs.back()}, {"IstStartgeld", 36.0}, {"Bezahlt", hasMark}});
        wk.Set("TeilnSt", wk.Find("TeilnSt", "StIdNr", team), {{"MietChip", true}});
        wk.Add("Zahlung", {{"StIdNr", team}, {"Bezahlt", hadMark}, {"Gezahlt", paid}});
    }
    InstallFormerPayments();
    AnswerNextBox("Enter");
    for (int opening = 0; opening < 2; ++opening) {
        TQVWKDaten().Create(wk.Verz());
        const TMeldungen meldungen = ReadMeldungen(wk.Daten());
        for (std::size_t i = 0; i < std::size(teams); ++i) {
            if (teams[i].Bill.isEmpty()) continue;
            const TRechnung bill = ClubRechnung(*meldungen.FindClub(clubs[i]), wk.Daten());
            EXPECT_EQ(QString("%1 %2").arg(FromCents(bill.Summe())).arg(FromCents(bill.Bezahlt)),
                      teams[i].Bill)
                << teams[i].Team;
        }
    }
    BookFormerPayments = nullptr;
    EXPECT_FALSE(wk.Table("Zahlung").Exists());
    const QStringList boxes = ShownBoxes();
    ASSERT_EQ(boxes.size(), 1);
    EXPECT_TRUE(boxes[0].endsWith("\nhas no club  H21  20,00 €")) << boxes[0].toStdString();
}

TEST(FormerPayments, ADamagedTableIsToldOnce) {
    const Competition wk = Competition::With("H21 2 legs");
    QFile file(wk.Verz() + "/Zahlung.dat");
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write("nothing of a table");
    file.close();
    InstallFormerPayments();
    AnswerNextBox("Enter");
    for (int opening = 0; opening < 2; ++opening) TQVWKDaten().Create(wk.Verz());
    BookFormerPayments = nullptr;
    EXPECT_EQ(ShownBoxes().size(), 1);
    EXPECT_TRUE(QFile::exists(wk.Verz() + "/Zahlung.dat.defekt"));
}

} // namespace
