// Checks for each action at the entry desk what the club owes and has paid afterwards.
#include "data/rules/names/VakantClub.h"
#include "entries/rules/Rechnung.h"
#include "support/entries/EntryWindow.h"

#include <gmock/gmock.h>

namespace {

class Morning : public EntryTest {
protected:
    Morning() {
        H21 = AddKat("H21", 2, {{"Startgeld", 36.0}, {"Startgeld2", 20.0}});
        AddKat(
            "D21", 2,
            {{"Startgeld", 40.0}, {"Startgeld2", 24.0}, {"StartgeldXtra", 8.0}, {"Xtra2", true}});
        TQVWKDaten& daten = wk.Daten();
        daten.MietChipPreis = 2;
        daten.StgAdd = 50; // percent
        daten.WriteWKCfg(0);
        TKarteiTable clubDB = wk.Table("Club");
        clubDB.Open();
        EnsureVakantClub(clubDB);
        AddTeam(36, false); // the team selected between two customers
        Tick("SetPaid");
        Tick("UseSurCharge");
    }

    // Adds a team with its own club, which has the same number. Without a fee the place is vacant.
    int AddTeam(const QVariant& fee, bool isPaid) {
        const int club = AddClub("Club" + QString::number(wk.Count("Club")));
        const int team = wk.Add("Teiln", {{"StartNr", club},
                                          {"KatNr", H21},
                                          {"ClubNr", fee.isNull() ? 0 : club},
                                          {"IstStartgeld", fee},
                                          {"Bezahlt", isPaid}});
        for (const int lNr : {1, 2}) {
            wk.Add("TeilnSt", {{"StIdNr", team}, {"LNr", lNr}, {"Name", "Meier"}});
        }
        return team;
    }
    // Returns what the club owes and has paid: "38 36".
    QString Account(int clubNr) {
        const TMeldungen meldungen = ReadMeldungen(*AktWK());
        const TRechnung bill = ClubRechnung(*meldungen.FindClub(clubNr), *AktWK());
        return QString("%1 %2").arg(FromCents(bill.Summe())).arg(FromCents(bill.Bezahlt));
    }
    void TypeRunner(const QString& column, const char* keys) {
        Type(*window->tvTeilnSt, column, keys, "Enter");
    }

    int H21;
};

TEST_F(Morning, ChangesAtTheDeskUpdateFeesAndPayments) {
    const auto toD21 = [this] { Type("KatNr", "D", "Enter"); };
    const auto rentsCard = [this] { TypeRunner("MietChip", "Space"); };
    const struct {
        const char* Customer;
        double Fee;
        bool IsPaid;
        std::function<void()> Does;
        const char* Account;
        const char* Told = ""; // shown if the paid sum changes
    } customers[] = {
        {"entered in time for the wrong class", 36, false, toD21, "40 0"},
        {"came late and has paid", 54, true, toD21, "60 60",
         "60,00 €, vorher 54,00 €: 6,00 € kassieren"},
        {"young team", 20, false, toD21, "24 0"},
        {"late young team", 30, true, toD21, "36 36", "36,00 €, vorher 30,00 €: 6,00 € kassieren"},
        {"agreed a fee", 10, true, toD21, "14 14", "14,00 €, vorher 10,00 €: 4,00 € kassieren"},
        {"rents a card", 36, true, rentsCard, "38 38", "38,00 €, vorher 36,00 €: 2,00 € kassieren"},
        {"rents a card and hasn't paid", 36, false, rentsCard, "38 0"},
        {"pays everything together", 36, false,
         [&] {
             rentsCard();
             Type("Bezahlt", "Space", "Enter");
         },
         "38 38",
         "38,00 € (Startgeld 36,00 €, Leihchips und Xtra-Laeufer 2,00 €), beim Verein dazu 0,00 €"},
        {"takes his money back", 36, true, [this] { Type("Bezahlt", "Space", "Enter"); }, "36 0"},
        {"rents a card and gives it back", 36, true,
         [&] {
             rentsCard(); // in the last field, so that the next runner gets the focus
             Press(window, "Up");
             rentsCard();
         },
         "36 36"},
        {"has an extra runner", 40, true,
         [&] {
             toD21();
             Type(*window->tvTeilnSt, "Name", "Down", "Down", "Huber", "Enter");
         },
         "52 52", "52,00 €, vorher 40,00 €: 12,00 € kassieren"},
        {"deletes his extra runner", 40, true,
         [&] {
             toD21();
             Type(*window->tvTeilnSt, "Name", "Down", "Down", "Huber", "Enter");
             AnswerNextBox("Ja");
             Click(FindPart<TZNGraphicButton>(window, "btn_XtraDelete"));
         },
         "44 44", "44,00 €, vorher 40,00 €: 4,00 € kassieren"},
    };
    Open();
    for (const auto& [name, fee, isPaid, does, account, told] : customers) {
        SCOPED_TRACE(name);
        const int team = AddTeam(fee, isPaid);
        Press(window, "F5");
        View().FocusRecord(View().FindRecord("IdNr", team));
        does();
        Settle();
        EXPECT_EQ(Account(wk.Value("Teiln", team, "ClubNr").toInt()), account);
        EXPECT_EQ(window->stf_Hint->Caption().section("Bezahlt: ", 1), told);
    }
    EXPECT_EQ(ShownBoxes().size(), 1); // only the question before the extra runner is deleted
}

TEST_F(Morning, ALateTeamInAVacantPlacePaysTheSurcharge) {
    const int team = AddTeam({}, false);
    Open();
    View().FocusRow(1);
    Type("ClubNr", "Club2", "Enter");
    View().FocusRow(0);
    Settle();
    EXPECT_EQ(wk.Value("Teiln", team, "Bezahlt"), true);
    EXPECT_EQ(Account(2), "54 54");
}

TEST_F(Morning, TickingPaidShowsTheSumToCollect) {
    wk.Set("TeilnSt", 2 * AddTeam(54, false), {{"MietChip", true}});
    AddTeam(54, false);
    Open();
    for (const char* hint : {"Bezahlt: 56,00 € (Startgeld 54,00 €, Leihchips und Xtra-Laeufer "
                             "2,00 €), beim Verein dazu 0,00 €",
                             "<F8>: Staffeln<->Laeufer"}) {
        const TGridRecord next = View().RecordAt(View().FocusedRow() + 1);
        ClickAt(&View(), View().CellRect(next, View().Column("Bezahlt")).center());
        Settle();
        EXPECT_EQ(window->stf_Hint->Caption(), hint);
    }
    EXPECT_EQ(Stored("Teiln", "Bezahlt"), "False, True, True");
}

// The list is longer than the window, so the rows move when the runners are shown again.
TEST_F(Morning, ATeamIsTickedAsPaidWhileAnEmptyNewRowIsOpen) {
    for (int i = 0; i < 40; ++i) AddTeam(36, false);
    Open();
    for (const int above : {1, 9}) {
        SCOPED_TRACE(above);
        Press(window, "Ins");
        Settle();
        const TGridRecord row = View().RecordAt(View().FocusedRow() - above);
        const int team = View().Value(row, "IdNr").toInt();
        ClickAt(&View(), View().CellRect(row, View().Column("Bezahlt")).center());
        EXPECT_EQ(wk.Value("Teiln", team, "Bezahlt"), true);
    }
    EXPECT_EQ(Stored("Teiln", "Bezahlt").count("True"), 2);
}

// The class's fee was typed too late. Teams that have paid or agreed on a fee keep theirs.
TEST_F(Morning, ANewFeeOfAClassCanApplyToItsTeams) {
    // The last team entered late. Its fee of 46 contains a surcharge of 10, which must stay.
    for (const auto& [fee, isPaid] : {std::pair(36, false), {54, true}, {10, false}, {46, false}}) {
        AddTeam(fee, isPaid);
    }
    Open();
    GoTo(TQVMldTeilnehmerForm::vwKat);
    View().FocusRecord(View().FindRecord("KatNr", H21));
    for (const char* answer : {"Ja", "Nein"}) {
        AnswerNextBox(answer);
        Type("Startgeld", answer == QString("Ja") ? "40" : "50", "Enter");
        EXPECT_EQ(Account(2) + ", " + Account(3) + ", " + Account(4), "40 0, 54 54, 10 0");
        EXPECT_EQ(Account(5), "50 0");
    }
}

TEST_F(Morning, TheTabOfClubsShowsWhatAnotherPCHasEntered) {
    const int paying = AddClub("Altdorf");
    Open();
    GoTo(TQVMldTeilnehmerForm::vwKat);
    const int clubs = wk.Count("Club");
    wk.Set("Club", paying, {{"SG1", 20.0}});
    AddClub("Neudorf");
    GoTo(TQVMldTeilnehmerForm::vwClub);
    EXPECT_EQ(View().Value(View().FindRecord("ClubNr", paying), "SG1"), 20);
    EXPECT_EQ(View().RowCount(), clubs + 1);
}

TEST_F(Morning, ClubShowsThePaymentsOfItsTeams) {
    wk.Set("TeilnSt", 2 * AddTeam(36, true), {{"MietChip", true}});
    wk.Set("Club", 2, {{"SG1", 20.0}});
    Open();
    EXPECT_EQ(window->GetClubBezahlt(2), 38);
    EXPECT_EQ(Account(2), "38 58");
    View().FocusRow(1);
    Type("KatNr", "D", "Enter");
    GoTo(TQVMldTeilnehmerForm::vwClub);
    EXPECT_EQ(window->GetClubBezahlt(2), 42);

    // A second payment replaces the first one.
    Type("SG1", "30", "Enter");
    EXPECT_EQ(window->stf_Hint->Caption(), "Bezahlt: 30,00 €, vorher 20,00 €");
}

} // namespace
