// A morning at the entry desk: what each customer does, and what his club owes and has paid then.
#include "data/rules/names/VakantClub.h"
#include "entries/rules/Rechnung.h"
#include "entries/rules/Zahlungen.h"
#include "entries/window/OLMldStgCfg.h"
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
        daten.StgAddAktiv = true;
        daten.WriteWKCfg(0);
        TKarteiTable clubDB = wk.Table("Club");
        clubDB.Open();
        CheckVakantClub(clubDB);
        AddTeam(36, false); // where the desk stands between two customers
        Tick("SetPaid");
    }

    // Of a club of its own, which has the number of the team but for the vacant one.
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
    // What the bill of the club says: "38 36".
    QString Account(int clubNr) {
        TKarteiTable kats = wk.Table("Kat"), clubs = wk.Table("Club"), teams = wk.Table("Teiln"),
                     runners = wk.Table("TeilnSt");
        for (TKarteiTable* table : {&kats, &clubs, &teams, &runners}) table->Open();
        const TMeldungen meldungen(kats, clubs, teams, &runners, AktWK()->aktWKVerz);
        const TRechnung bill = ClubRechnung(*meldungen.FindClub(clubNr), *AktWK());
        return QString("%1 %2").arg(FromCents(bill.Summe())).arg(FromCents(bill.Bezahlt));
    }
    // A portal has that of it.
    void Pay(int team, TCents cents) {
        ChangeZahlungen(*AktWK(), team,
                        [=](int, TStaffelSumme& its) { its.Gezahlt = its.Portal = cents; });
    }
    void RaiseMietChipPreis() { // at another desk
        TKarteiTable settings = wk.Table("WKCfg");
        settings.Open();
        settings.Edit();
        settings.FieldByName("WKMietChipPreis").SetValue(5.0);
        settings.Post();
    }
    void TypeRunner(const QString& column, const char* keys) {
        Type(*window->tvTeilnSt, column, keys, "Enter");
    }

    int H21;
};

TEST_F(Morning, EachCustomerOwesWhatHeGets) {
    const auto toD21 = [this] { Type("KatNr", "D", "Enter"); };
    const auto rentsCard = [this] { TypeRunner("MietChip", "Space"); };
    const struct {
        const char* Customer;
        QVariant Fee; // none: a vacant place
        bool IsPaid;
        std::function<void()> Does;
        const char* Answer; // to whether the difference is paid too
        const char* Account;
    } customers[] = {
        {"entered in time for the wrong class", 36, false, toD21, nullptr, "40 0"},
        {"came late and has paid", 54, true, toD21, "Nein", "60 54"},
        {"pays the difference", 54, true, toD21, "Ja", "60 60"},
        {"young team", 20, false, toD21, nullptr, "24 0"},
        {"late young team", 30, true, toD21, "Nein", "36 30"},
        {"agreed a fee", 10, true, toD21, "Nein", "14 10"},
        {"rents a card", 36, true, rentsCard, "Nein", "38 36"},
        {"rents a card and hasn't paid", 36, false, rentsCard, nullptr, "38 0"},
        {"pays everything together", 36, false,
         [&] {
             rentsCard();
             Type("Bezahlt", "Space", "Enter");
         },
         nullptr, "38 38"},
        {"takes his money back", 36, true, [this] { Type("Bezahlt", "Space", "Enter"); }, nullptr,
         "36 0"},
        {"rents a card and gives it back", 36, true,
         [&] {
             rentsCard(); // in his last field: the next runner follows
             Press(window, "Up");
             rentsCard();
         },
         nullptr, "36 36"},
        {"has an extra runner", 40, true,
         [&] {
             toD21();
             Type(*window->tvTeilnSt, "Name", "Down", "Down", "Huber", "Enter");
         },
         "Nein", "52 40"},
    };
    std::vector<int> teams;
    for (const auto& customer : customers) teams.push_back(AddTeam(customer.Fee, customer.IsPaid));
    Open();
    for (std::size_t i = 0; i < std::size(customers); ++i) {
        const auto& [name, fee, isPaid, does, answer, account] = customers[i];
        SCOPED_TRACE(name);
        View().FocusRecord(View().FindRecord("IdNr", teams[i]));
        Settle();
        does();
        EXPECT_THAT(ShownBoxes(), testing::IsEmpty());
        if (answer) AnswerNextBox(answer);
        View().FocusRow(0);
        Settle();
        EXPECT_EQ(Account(wk.Value("Teiln", teams[i], "ClubNr").toInt()), account);
        ShownBoxes();
    }
}

TEST_F(Morning, LateTeamInAVacantPlacePaysAsTheOthers) {
    const int team = AddTeam({}, false);
    Open();
    View().FocusRow(1);
    Type("ClubNr", "Club2", "Enter");
    View().FocusRow(0);
    Settle();
    EXPECT_EQ(wk.Value("Teiln", team, "Bezahlt"), true);
    EXPECT_EQ(Account(2), "54 54");
}

TEST_F(Morning, LateTeamIsNotAskedForTheCardOfTheOneBefore) {
    AddTeam(36, true);
    Open();
    View().FocusRow(1);
    TypeRunner("MietChip", "Space");
    AnswerNextBox("Ja");
    Click(window->miVakant);
    Type("ClubNr", "Club2", "Enter");
    ShownBoxes();
    View().FocusRow(0);
    Settle();
    EXPECT_THAT(ShownBoxes(), testing::IsEmpty());
    EXPECT_EQ(Account(2), "54 54");
}

// The team is stored and marked before anybody has a name, and pays all of it together. Later it
// comes back for another card.
TEST_F(Morning, RunnersAreTypedAfterTheMark) {
    Open();
    Press(window, "Ins");
    Type("StBez", "Neue", "Enter", "Esc");
    const int team = wk.Find("Teiln", "StBez", "Neue");
    const auto goToTeam = [&] { View().FocusRecord(View().FindRecord("IdNr", team)); };
    goToTeam();
    TypeRunner("MietChip", "Space");
    View().FocusRow(0);
    Settle();
    EXPECT_THAT(ShownBoxes(), testing::IsEmpty());
    EXPECT_EQ(Account(1), "92 56");
    EXPECT_TRUE(window->stf_Hint->Caption().contains("Neue  H21    Bezahlt: 56,00"));

    goToTeam();
    window->tvTeilnSt->FocusRow(1);
    TypeRunner("MietChip", "Space");
    AnswerNextBox("Enter"); // No is the usual answer
    Close();
    EXPECT_THAT(ShownBoxes().join(""), testing::Truly([](const QString& text) {
                    return text.contains("56,00") && text.contains("58,00");
                }));
    EXPECT_EQ(Account(1), "94 56");
    EXPECT_EQ(wk.Value("Club", 1, "SG1"), 0.0);
}

// Two come one after the other. Later a runner of the first one rents a card at the finish.
TEST_F(Morning, EachNewTeamHasPaidWhatItOwedThen) {
    Open();
    Press(window, "Ins");
    Type("StBez", "Neue", "Enter");
    Type("StBez", "Zweite", "Enter", "Esc");
    const int runner = wk.Find("TeilnSt", "StIdNr", wk.Find("Teiln", "StBez", "Neue"));
    wk.Set("TeilnSt", runner, {{"MietChip", true}});
    EXPECT_EQ(Account(1), "146 108");
}

TEST_F(Morning, NewPriceIsAskedForOnce) {
    for (const bool isPaid : {true, true, false}) {
        wk.Set("TeilnSt", 2 * AddTeam(36, isPaid), {{"MietChip", true}});
    }
    const TFormPtr dialog(CreateForm<TOLMldStgCfgForm>(&Main));
    InNextDialog([&](TZNForm* form) {
        for (TZNTextEdit* name : dialog->fld_SGName) name->setText("Bus");
        dialog->fld_MietChipPreis->SetValue(5);
        AnswerNextBox("Nein");
        Press(form, "Enter");
    });
    dialog->ShowModal();
    EXPECT_EQ(ShownBoxes().size(), 2); // the dialog and one question
    EXPECT_EQ((QStringList{Account(2), Account(3), Account(4)}),
              (QStringList{"41 38", "41 38", "41 0"}));
}

TEST_F(Morning, NewFeeForExtraRunnersIsAskedForOnce) {
    const int d21 = wk.Find("Kat", "KatKurz", "D21");
    for (int i = 0; i < 2; ++i) {
        const int team = AddTeam(40, true);
        wk.Set("Teiln", team, {{"KatNr", d21}});
        wk.Add("TeilnSt", {{"StIdNr", team}, {"LNr", 201}, {"Xtra", true}, {"Name", "Huber"}});
    }
    Open();
    GoTo(TQVMldTeilnehmerForm::vwKat);
    View().FocusRecord(View().FindRecord("KatNr", d21));
    AnswerNextBox("Nein");
    Type("StartgeldXtra", "9", "Enter");
    EXPECT_EQ(ShownBoxes().size(), 1);
    EXPECT_EQ(Account(2) + ", " + Account(3), "49 48, 49 48");
}

// Somebody has typed the fee too late. One that was agreed stays.
TEST_F(Morning, ANewFeeOfAClassCanBeForAll) {
    for (const auto& [fee, isPaid] : {std::pair(36, false), {54, true}, {10, false}}) {
        AddTeam(fee, isPaid);
    }
    Open();
    GoTo(TQVMldTeilnehmerForm::vwKat);
    View().FocusRecord(View().FindRecord("KatNr", H21));
    for (const char* answer : {"Ja", "Nein"}) AnswerNextBox(answer);
    Type("Startgeld", "40", "Enter");
    EXPECT_EQ(Account(2) + ", " + Account(3) + ", " + Account(4), "40 0, 60 54, 10 0");
    AnswerNextBox("Nein");
    Type("Startgeld", "50", "Enter");
    EXPECT_EQ(Account(2), "40 0");
}

// He asks there, and would have it booked twice. Cards that change hands at the finish ask nobody.
TEST_F(Morning, AnotherDeskAsksForItsOwnChanges) {
    const int team = AddTeam(36, true);
    Open();
    View().FocusRow(1);
    wk.Set("TeilnSt", 2 * team, {{"MietChip", true}});
    Press(window, "F5");
    View().FocusRow(0);
    Settle();
    EXPECT_THAT(ShownBoxes(), testing::IsEmpty());
    EXPECT_EQ(Account(2), "38 36");
}

// One has given it a dearer class, and the other one a card. Both questions name the whole sum.
TEST_F(Morning, OfTwoDesksThatTakeTheRestOfATeamNoneIsForgotten) {
    for (const bool isOlderFirst : {true, false}) {
        const int team = AddTeam(36, true);
        const TStaffelSummen before = NoteMarks(*AktWK(), team);
        wk.Set("Teiln", team, {{"IstStartgeld", 40}});
        const TStaffelSummen older = NewlyOpen(*AktWK(), before, team);
        wk.Set("TeilnSt", 2 * team, {{"MietChip", true}});
        const TStaffelSummen newer = NewlyOpen(*AktWK(), before, team);
        BezahleRest(*AktWK(), isOlderFirst ? older : newer);
        BezahleRest(*AktWK(), isOlderFirst ? newer : older);
        EXPECT_EQ(Account(team), "42 42");
    }
}

TEST_F(Morning, AMarkPaysThePriceThatAnotherDeskHasJustChanged) {
    wk.Set("TeilnSt", 2 * AddTeam(36, false), {{"MietChip", true}});
    Open();
    RaiseMietChipPreis();
    View().FocusRow(1);
    Type("Bezahlt", "Space", "Enter");
    EXPECT_EQ(Account(2), "41 41");
}

TEST_F(Morning, WhoTicksPaidSeesWhatHasToBeCollected) {
    wk.Set("TeilnSt", 2 * AddTeam(54, false), {{"MietChip", true}});
    AddTeam(54, false);
    Open();
    for (const char* hint : {"2  Club2  H21    Bezahlt: 56,00 € (Startgeld 54,00 €, Leihchips und "
                             "Xtra-Laeufer 2,00 €)",
                             "<F8>: Staffeln<->Laeufer"}) {
        View().FocusRow(View().FocusedRow() + 1);
        Type("Bezahlt", "Space", "Enter");
        EXPECT_EQ(window->stf_Hint->Caption(), hint);
    }
}

// A list may have paid the usual fee of a late team.
TEST_F(Morning, WhoTicksPaidSeesWhatHasBeenPaidBefore) {
    Pay(AddTeam(54, false), 3600);
    Open();
    View().FocusRow(View().FocusedRow() + 1);
    Type("Bezahlt", "Space", "Enter");
    EXPECT_TRUE(window->stf_Hint->Caption().endsWith(", davon vorher 36,00 €"));
    EXPECT_EQ(Account(2), "54 54");
}

TEST_F(Morning, ANewFeeIsPaidWithThePriceThatAnotherDeskHasJustChanged) {
    wk.Set("TeilnSt", 2 * AddTeam(36, true), {{"MietChip", true}});
    Open();
    RaiseMietChipPreis();
    GoTo(TQVMldTeilnehmerForm::vwKat);
    View().FocusRecord(View().FindRecord("KatNr", H21));
    for (const char* answer : {"Ja", "Ja"}) AnswerNextBox(answer);
    Type("Startgeld", "40", "Enter");
    EXPECT_EQ(Account(2), "45 45");
}

// A portal has a part of the fee. The rest is paid here.
TEST_F(Morning, AMarkPaysTheRestOfWhatAListHasBrought) {
    Pay(AddTeam(36, false), 1000);
    Open();
    View().FocusRow(1);
    EXPECT_EQ(Account(2), "36 10");
    for (const char* account : {"36 36", "36 10"}) {
        Type("Bezahlt", "Space", "Enter");
        View().FocusRow(1);
        EXPECT_EQ(Account(2), account);
    }
    // Together with another class.
    Type("KatNr", "D");
    for (const char* account : {"40 40", "40 10"}) {
        Type("Bezahlt", "Space", "Enter");
        EXPECT_EQ(Account(2), account);
    }
}

// A portal has all of the fee, and here the team gets a dearer class.
TEST_F(Morning, WhoSetsAMarkAgainHasGotTheRest) {
    Pay(AddTeam(36, true), 3600);
    Open();
    View().FocusRow(1);
    Type("KatNr", "D", "Enter");
    for (const char* account : {"40 36", "40 40"}) {
        Type("Bezahlt", "Space", "Enter");
        EXPECT_EQ(Account(2), account);
    }
    View().FocusRow(0);
    Settle();
    EXPECT_THAT(ShownBoxes(), testing::IsEmpty());
}

// A portal has the whole fee. The class is cheaper, and the desk gives the rest back.
TEST_F(Morning, AMarkThatIsTakenByMistakeBringsNoMoneyBack) {
    AddKat("H14", 2, {{"Startgeld", 18.5}});
    ChangeZahlungen(*AktWK(), AddTeam(36, true),
                    [](int, TStaffelSumme& its) { its.Gezahlt = its.Portal = its.Gebucht = 3600; });
    Open();
    View().FocusRow(1);
    Type("KatNr", "H14", "Enter");
    AnswerNextBox("Ja");
    View().FocusRow(0);
    Settle();
    EXPECT_EQ(Account(2), "18.5 18.5");
    View().FocusRow(1);
    for (const char* account : {"18.5 0", "18.5 18.5"}) {
        Type("Bezahlt", "Space", "Enter");
        EXPECT_EQ(Account(2), account);
    }
}

// A portal has 30 of the 36, and two of the teams are marked all the same. Another team of the club
// gets the place, and pays for itself.
TEST_F(Morning, ATeamThatLeavesOwesNothing) {
    for (const bool isMarked : {true, false, true}) Pay(AddTeam(36, isMarked), 3000);
    Open();
    View().FocusRow(3);
    AnswerNextBox("Ja");
    Click(window->miDelete);
    EXPECT_TRUE(ShownBoxes().last().contains("1 Zahlung (30,00")); // to be given back
    EXPECT_EQ(Account(4), "0 0");
    for (const int club : {2, 3}) {
        View().FocusRow(club - 1);
        AnswerNextBox("Ja");
        Click(window->miVakant);
        EXPECT_EQ(Account(club), "0 0");
        Type("ClubNr", qPrintable(QString("Club%1").arg(club)), "Enter");
        for (const int paid : {54, 0, 54}) {
            EXPECT_EQ(Account(club), QString("54 %1").arg(paid));
            Type("Bezahlt", "Space", "Enter");
        }
    }
}

TEST_F(Morning, ClubShowsWhatItsTeamsHavePaid) {
    const int team = AddTeam(36, true);
    wk.Set("TeilnSt", 2 * team, {{"MietChip", true}});
    wk.Set("Club", 2, {{"SG1", -2.0}});
    Open();
    EXPECT_EQ(window->GetClubBezahlt(2), 38);
    EXPECT_EQ(Account(2), "38 36");

    View().FocusRow(1);
    Type("KatNr", "D", "Enter");
    InNextDialog([this](TZNForm* box) {
        EXPECT_EQ(window->GetClubBezahlt(2), 38); // it is drawn behind the question
        for (auto* button : box->findChildren<QAbstractButton*>()) {
            if (button->text() == "Ja") return Click(button);
        }
    });
    GoTo(TQVMldTeilnehmerForm::vwClub);
    Settle();
    EXPECT_EQ(window->GetClubBezahlt(2), 42);
}

} // namespace
