// What a portal has as paid comes with its list again each day, and the desk takes money meanwhile.
#include "data/rules/StaffelTables.h"
#include "entries/import/QVRptMldImport.h"
#include "entries/import/runners/QVRptMldImportStrecken.h"
#include "entries/rules/Rechnung.h"
#include "entries/rules/XtraLaeufer.h"
#include "support/imports/ImportRun.h"

namespace {

struct TDay {
    const char* Kat;     // in the list
    double Paid;         // none below 0
    const char* Account; // what the club owes and has paid then, with the team's mark
    bool IsClicked =
        false; // the desk has set or taken the mark before: the club's sum is right at once
};

class ListPayments : public ImportTest {
protected:
    ListPayments() {
        for (const auto& [kat, fee] : Fees) {
            WK.Add("Kat", {{"KatKurz", kat}, {"AnzL", 2}, {"Startgeld", fee}});
        }
    }

    static QString Entry(int id, const char* kat, double paid) {
        const QString amount =
            paid < 0 ? QString() : QString("<PaidAmount>%1</PaidAmount>").arg(paid);
        return QString("<TeamEntry><Id>%1</Id><Organisation><Id>%1</Id><Name>Club %1</Name>"
                       "</Organisation><TeamEntryPerson><Person><Name><Family>Meier %1</Family>"
                       "<Given>Anna</Given></Name></Person><Leg>1</Leg></TeamEntryPerson><Class>"
                       "<Name>%2</Name></Class><AssignedFee><Fee><Amount>%3</Amount></Fee>%4"
                       "</AssignedFee></TeamEntry>")
            .arg(id)
            .arg(kat)
            .arg(Fees.at(kat))
            .arg(amount);
    }
    void Import(const QString& entries, int action = iaAddUpdate) {
        TImportHandler settings = Settings(2010015, File(entries));
        settings.ImportAction = action;
        settings.ImportIdentField = "EntryIdNr";
        IniFile ini(settings.IniFilename);
        ini.WriteBool("Import", "ClubNew", ClubNew);
        ini.WriteBool("Import", "UseSurcharge", UseSurcharge);
        ini.Save();
        Run<TQVRptMldImportForm>(settings);
    }
    void ImportNames(const QString& entries) {
        TImportHandler settings = Settings(2150001, File(entries));
        settings.ImportIdentField = "EntryIdNr";
        Run<TQVRptMldImportStreckenForm>(settings);
    }
    QString File(const QString& entries) {
        return XML(("<EntryList iofVersion='3.0'>" + entries + "</EntryList>").toUtf8());
    }
    // The team 1 in the layout of our own lists.
    void ImportOwn(const char* kat, const char* mark, int action = iaAddUpdate,
                   const char* clubNr = "1", const char* club = "Club 1",
                   const QByteArray& katNr = "") {
        QByteArrayList fields(31);
        const QByteArray fee = QByteArray::number(Fees.at(katNr.isEmpty() ? kat : "H21"));
        for (const auto& [field, text] : std::map<int, QByteArray>{{3, "1"},
                                                                   {14, clubNr},
                                                                   {16, club},
                                                                   {20, katNr},
                                                                   {21, kat},
                                                                   {30, fee},
                                                                   {31, mark}}) {
            fields[field - 1] = text;
        }
        TImportHandler settings =
            Settings(2010015, CSV("QV0001_V12;\r\n" + fields.join(';') + ";\r\n"), "QV0001_V12");
        settings.ImportAction = action;
        settings.ImportIdentField = "EntryIdNr";
        IniFile ini(settings.IniFilename);
        ini.WriteBool("Import", "UseSurcharge", UseSurcharge);
        ini.Save();
        Run<TQVRptMldImportForm>(settings);
    }
    void ClickPaid(int team) {
        WK.Set("Teiln", team, {{"Bezahlt", !WK.Value("Teiln", team, "Bezahlt").toBool()}});
        NoteMarks(WK.Daten(), team);
    }
    QString Account(int clubNr) {
        TKarteiTable kats = WK.Table("Kat"), clubs = WK.Table("Club"), teams = WK.Table("Teiln");
        for (TKarteiTable* table : {&kats, &clubs, &teams}) table->Open();
        const TMeldungen meldungen(kats, clubs, teams, nullptr, WK.Daten().aktWKVerz);
        const TMldClub& club = *meldungen.FindClub(clubNr);
        const TRechnung bill = ClubRechnung(club, WK.Daten());
        return QString("%1 %2%3")
            .arg(FromCents(bill.Summe()))
            .arg(FromCents(bill.Bezahlt))
            .arg(club.Staffeln.front()->Bezahlt ? " X" : "");
    }

    inline static const std::map<QString, int> Fees{{"H35", 60}, {"H21", 36}, {"D21", 30}};
    bool ClubNew = false, UseSurcharge = false;
};

} // namespace

TEST_F(ListPayments, OnlyTheNewsAreBooked) {
    const std::vector<std::pair<const char*, std::vector<TDay>>> cases{
        {"in parts", {{"H21", 10, "36 10"}, {"H21", 25, "36 25"}, {"H21", 36, "36 36 X"}}},
        {"with the first list", {{"H21", 36, "36 36 X"}}},
        {"too much", {{"H21", 40, "36 40 X"}, {"H21", 36, "36 36 X"}}},
        {"the rest for a dearer class",
         {{"D21", 30, "30 30 X"}, {"H21", 30, "36 30 X"}, {"H21", 36, "36 36 X"}}},
        {"at once with the dearer class", {{"D21", 30, "30 30 X"}, {"H21", 36, "36 36 X"}}},
        {"for a class that is cheaper now, and some of it back",
         {{"H21", 36, "36 36 X"}, {"D21", 36, "30 36 X"}, {"D21", 30, "30 30 X"}}},
        {"a part that is enough in a cheaper class",
         {{"H21", 30, "36 30"}, {"D21", 30, "30 30 X"}, {"H21", 36, "36 36 X"}}},
        {"the rest at the desk",
         {{"H21", 10, "36 10"}, {"H21", 10, "36 36 X", true}, {"H21", 36, "36 36 X"}}},
        {"the rest at the desk, by mistake",
         {{"H21", 10, "36 10"}, {"H21", 10, "36 36 X", true}, {"H21", 10, "36 10", true}}},
        {"at the desk, and the portal hears of it",
         {{"H21", 0, "36 0"}, {"H21", 0, "36 36 X", true}, {"H21", 36, "36 36 X"}}},
        {"at the desk, and the rest for a dearer class in the portal",
         {{"D21", 0, "30 0"},
          {"D21", 0, "30 30 X", true},
          {"H21", 0, "36 30 X"},
          {"H21", 6, "36 36 X"}}},
        {"at the desk, and the portal hears of it, but not of the dearer class's rest",
         {{"D21", 0, "30 0"},
          {"D21", 0, "30 30 X", true},
          {"H21", 30, "36 30 X"},
          {"H21", 36, "36 36 X"}}},
        {"the same for a class that is twice as dear",
         {{"D21", 0, "30 0"},
          {"D21", 0, "30 30 X", true},
          {"H35", 30, "60 30 X"},
          {"H35", 50, "60 50 X"}}},
        {"at the desk, and the portal has an older part of it",
         {{"D21", 0, "30 0"},
          {"D21", 0, "30 30 X", true},
          {"H21", 10, "36 30 X"},
          {"H21", 36, "36 36 X"}}},
        {"in the portal, which the desk denies",
         {{"H21", 36, "36 36 X"}, {"H21", 36, "36 0", true}, {"H21", 36, "36 0"}}},
        {"not all for a dearer class, so that the desk takes the mark",
         {{"D21", 30, "30 30 X"},
          {"H21", 30, "36 30 X"},
          {"H21", 30, "36 30", true},
          {"H21", 36, "36 36 X"}}},
        {"and then the portal has only other payments",
         {{"H21", 10, "36 10"}, {"H21", -1, "36 0"}}},
        {"in the portal, which gives it back", {{"H21", 36, "36 36 X"}, {"H21", 0, "36 0"}}},
        {"the rest at the desk, and the portal gives its part back",
         {{"H21", 10, "36 10"}, {"H21", 10, "36 36 X", true}, {"H21", 0, "36 26"}}},
        {"at the desk, and the portal hears of it and takes that back",
         {{"H21", 0, "36 0"},
          {"H21", 0, "36 36 X", true},
          {"H21", 36, "36 36 X"},
          {"H21", 0, "36 36 X"}}},
    };
    const int teams = static_cast<int>(cases.size());
    for (std::size_t day = 0; day < 4; ++day) {
        const auto of = [&](int team) {
            const std::vector<TDay>& days = cases[team - 1].second;
            return days[std::min(day, days.size() - 1)];
        };
        QString entries;
        for (int team = 1; team <= teams; ++team) {
            const TDay today = of(team);
            entries += Entry(team, today.Kat, today.Paid);
            if (!today.IsClicked || day >= cases[team - 1].second.size()) continue;
            ClickPaid(team);
            EXPECT_EQ(Account(team), today.Account) << cases[team - 1].first << ", at the desk";
        }
        for (const char* time : {"first", "second"}) {
            Import(entries);
            for (int team = 1; team <= teams; ++team) {
                EXPECT_EQ(Account(team), of(team).Account)
                    << cases[team - 1].first << ", day " << day << ", the " << time << " time";
            }
        }
    }
}

// The list knows neither late fees nor when somebody has entered.
TEST_F(ListPayments, InAnotherClassATeamStaysLateOrInTime) {
    WK.Daten().StgAdd = 50;
    WK.Daten().WriteWKCfg(0);
    for (const bool useSurcharge : {false, true}) {
        UseSurcharge = false;
        Import(Entry(1, "H21", -1) + Entry(2, "H21", -1), iaNeu);
        WK.Set("Teiln", WK.Find("Teiln", "EntryIdNr", "2"), {{"IstStartgeld", 54}});
        UseSurcharge = useSurcharge;
        const QString entries = Entry(1, "D21", -1) + Entry(2, "D21", -1);
        Import(useSurcharge ? entries : QString(entries).replace("Amount", "Unknown"));
        EXPECT_THAT(Records("Teiln", {"IstStartgeld"}), testing::ElementsAre("30", "45"))
            << useSurcharge;
    }
}

// Somebody has typed names and class over a line of a team in H21.
TEST_F(ListPayments, ANewTeamPaysForItsOwnClassAndEntersLate) {
    WK.Daten().StgAdd = 50;
    WK.Daten().WriteWKCfg(0);
    const QByteArray katNr =
        WK.Value("Kat", WK.Find("Kat", "KatKurz", "H21"), "KatNr").toByteArray();
    for (const auto& [kat, account] :
         std::map<const char*, const char*>{{"D21", "45 0"}, {"H21", "54 0"}}) {
        UseSurcharge = true;
        ImportOwn(kat, "0", iaNeu, "1", "Club 1", katNr);
        EXPECT_EQ(Account(1), account);
    }
}

TEST_F(ListPayments, APartIsNoFee) {
    WK.Add("Kat", {{"KatKurz", "K"}, {"AnzL", 2}});
    for (const auto& [paid, accounts] :
         {std::pair(0, "36 0, 0 0"), {10, "36 10, 10 10 X"}, {36, "36 36 X, 36 36 X"}}) {
        QString list = Entry(1, "H21", paid) + Entry(2, "H21", paid).replace("H21", "K");
        list.replace("<Amount>36</Amount>", "");
        for (const int action : {iaAddUpdate, iaNeu}) {
            Import(list, action);
            EXPECT_EQ(Account(1) + ", " + Account(2), accounts);
        }
    }
}

// The same in the layout of our own lists, which have only the mark.
TEST_F(ListPayments, AMarkThatComesLaterPaysTheRest) {
    const auto import = [this](const char* kat, const char* mark) {
        ImportOwn(kat, mark);
        return Account(1);
    };
    for (int i = 0; i < 2; ++i) EXPECT_EQ(import("D21", "X"), "30 30 X");
    for (int i = 0; i < 2; ++i) EXPECT_EQ(import("H21", "0"), "36 30 X");
    for (int i = 0; i < 2; ++i) EXPECT_EQ(import("D21", "X"), "30 30 X");
    for (int i = 0; i < 2; ++i) EXPECT_EQ(import("H21", "X"), "36 36 X");
    for (int i = 0; i < 2; ++i) EXPECT_EQ(import("D21", "X"), "30 36 X");
    for (int i = 0; i < 2; ++i) EXPECT_EQ(import("H21", "X"), "36 36 X"); // and no more
}

// The desk has agreed another one, or the team came late.
TEST_F(ListPayments, AMarkPaysTheFeeThatItsListNames) {
    for (const auto& [fee, account] : {std::pair(54, "54 36"), {25, "25 36 X"}}) {
        ImportOwn("H21", "0", iaNeu);
        WK.Set("Teiln", WK.Find("Teiln", "EntryIdNr", 1), {{"IstStartgeld", fee}});
        for (int i = 0; i < 2; ++i) {
            ImportOwn("H21", "X");
            EXPECT_EQ(Account(1), account);
        }
    }
}

// The class has become dearer since it was written.
TEST_F(ListPayments, TheQuestionNamesFeesThatOurOwnListBringsBack) {
    ImportOwn("H21", "X", iaNeu);
    WK.Set("Kat", WK.Find("Kat", "KatKurz", "H21"), {{"Startgeld", 45}});
    WK.Set("Teiln", WK.Find("Teiln", "EntryIdNr", 1), {{"IstStartgeld", 45}});
    ImportOwn("H21", "X");
    EXPECT_TRUE(ShownBoxes().last().contains("1 Startgeld."));
    EXPECT_EQ(Account(1), "36 36 X");
}

// It was exported with the mark of a team that owes more since.
TEST_F(ListPayments, OurOwnListPaysNothing) {
    ImportOwn("D21", "0");
    Import(Entry(1, "D21", 30));
    Import(Entry(1, "H21", 30));
    EXPECT_EQ(Account(1), "36 30 X");
    ImportOwn("H21", "X");
    EXPECT_EQ(Account(1), "36 30 X");
    for (const char* account : {"36 30", "36 36 X"}) {
        ClickPaid(1);
        EXPECT_EQ(Account(1), account);
    }
}

// The desk has given the team a dearer class, and taken the difference or not.
TEST_F(ListPayments, ThePortalHearsOfADifferenceLater) {
    for (const bool isPaid : {true, false}) {
        Import(Entry(1, "D21", 30), iaNeu);
        const int team = WK.Find("Teiln", "EntryIdNr", 1);
        const TStaffelSummen before = NoteMarks(WK.Daten(), team);
        WK.Set("Teiln", team, {{"KatNr", WK.Find("Kat", "KatKurz", "H21")}, {"IstStartgeld", 36}});
        const TStaffelSummen unpaid = NewlyOpen(WK.Daten(), before, team);
        if (isPaid) BezahleRest(WK.Daten(), unpaid);
        EXPECT_EQ(Account(1), isPaid ? "36 36 X" : "36 30 X");
        Import(Entry(1, "H21", 36));
        EXPECT_EQ(Account(1), "36 36 X");
    }
}

// Two desks: one imports, and the other one is just asked.
TEST_F(ListPayments, WhatIsTakenDuringAnImportIsPaid) {
    struct TQuiet : IImportProtokoll {
        void WriteErrorLine(const QString&, const QString&) override {}
        void TellLoss(const QString&, const QString&) override {}
        void TellRenaming(const QString&, const QString&, const QString&) override {}
        void TellChange(const QString&, const char*, const QString&) override {}
    } protocol;
    Import(Entry(1, "D21", 30));
    const TStaffelSummen before = NoteMarks(WK.Daten());
    WK.Set("Teiln", 1, {{"IstStartgeld", 36}});
    const TStaffelSummen unpaid = NewlyOpen(WK.Daten(), before);
    TImportBezahlt import;
    import.Begin(WK.Daten());
    import.AddTeam(1, 1, false);
    import.SayAmount(1, 30);
    EXPECT_EQ(Account(1), "36 30 X");
    BezahleRest(WK.Daten(), unpaid);
    TKarteiTable teams = WK.Table("Teiln");
    teams.Open();
    import.Book(WK.Daten(), teams, protocol);
    EXPECT_EQ(Account(1), "36 36 X");
}

TEST_F(ListPayments, TheFirstFeesAreThoseOfTheClassThatATeamHasHere) {
    const QString list = Entry(1, "H21", -1);
    Import(QString(list).replace("<Amount>36</Amount>", ""));
    WK.Set("Teiln", 1, {{"KatNr", WK.Find("Kat", "KatKurz", "D21")}, {"IstStartgeld", 30}});
    Import(list);
    EXPECT_EQ(Account(1), "30 0");
}

TEST_F(ListPayments, AnAgreedFeeStaysWhenTheListNamesThatOfTheClass) {
    Import(Entry(1, "H21", -1).replace("<Amount>36</Amount>", ""));
    WK.Set("Teiln", 1, {{"IstStartgeld", 25}});
    Import(Entry(1, "H21", 20));
    EXPECT_EQ(Account(1), "25 20");
}

TEST_F(ListPayments, MoneyGoesWithItsTeam) {
    Import(Entry(1, "H21", 10) + Entry(2, "H21", 36));
    EXPECT_EQ(Account(1), "36 10");
    Import(Entry(1, "H21", 10) + Entry(2, "H21", 36), iaNeu);
    EXPECT_EQ(Account(1), "36 10");
    EXPECT_EQ(Account(2), "36 36 X");
    Import(Entry(1, "H21", 10) + Entry(2, "H21", 36), iaUpdate);
    EXPECT_EQ(Account(1), "36 10");
    WK.Set("Teiln", WK.Find("Teiln", "EntryIdNr", 1), {{"ClubNr", 2}});
    Import(Entry(1, "H21", 10) + Entry(2, "H21", 36));
    EXPECT_EQ(Account(2), "72 46");
    EXPECT_EQ(WK.Value("Club", 1, "SG1"), 0.0);
}

TEST_F(ListPayments, NobodyHasPaidForACardThatComesWithTheList) {
    WK.Daten().MietChipPreis = 3.5;
    WK.Daten().WriteWKCfg(0);
    const auto withMia = [](QString entry) {
        return entry.replace("<Class>",
                             "<TeamEntryPerson><Person><Name><Family>Huber</Family><Given>Mia"
                             "</Given></Name></Person><Leg>2</Leg></TeamEntryPerson><Class>");
    };
    for (const auto& [paid, account] : {std::pair(0, "36 0"), {36, "36 36 X"}}) {
        Import(Entry(1, "H21", 36) + withMia(Entry(2, "H21", 0)), iaNeu);
        WK.Set("TeilnSt", WK.Find("TeilnSt", "Name", "Huber"), {{"MietChip", true}});
        Import(withMia(Entry(1, "H21", paid)) + Entry(2, "H21", 0));
        EXPECT_EQ(Account(1), account);
    }
}

TEST_F(ListPayments, MoneyComesBackWithClubsThatAreMadeAnew) {
    Import(Entry(1, "H21", 10) + Entry(2, "H21", 36) + Entry(3, "H21", 10));
    ClubNew = true;
    for (int i = 0; i < 2; ++i) {
        Import(Entry(1, "H21", 10) + Entry(2, "H21", 20), iaNeu);
        EXPECT_EQ(Account(1) + ", " + Account(2), "36 10, 36 20");
    }
    ImportOwn("H21", "0", iaNeu);
    EXPECT_EQ(Account(1), "36 10");
}

TEST_F(ListPayments, WhoHasWithdrawnTakesItAlong) {
    Import(Entry(1, "H21", 10));
    {
        TStaffelTables staffeln(WK.Daten());
        TKarteiTable kats = WK.Table("Kat");
        kats.Open();
        staffeln.Teiln.Locate("IdNr", 1);
        SetVakant(staffeln, kats);
    }
    for (const int action : {iaAddUpdate, iaNeu}) {
        ImportOwn("D21", "0", action, "0", "Vakant");
        Import(Entry(1, "H21", 10));
        EXPECT_EQ(Records("Teiln", {"ClubNr"}), QStringList("0"));
        EXPECT_EQ(StaffelVerluste(WK.Daten(), [](int) { return true; })[TVerluste::Zahlungen], 0);
        EXPECT_THAT(Protokoll(), testing::Contains("     Vakant (Club 1)"));
    }
    Import(Entry(1, "H21", 36));
    EXPECT_THAT(Protokoll(), testing::Contains("     Vakant (Club 1, Bezahlt 26,00)"));
}

// It may have been given back there.
TEST_F(ListPayments, APaymentThatThePortalNoLongerNamesIsTold) {
    Import(Entry(1, "H21", 36));
    Import(Entry(1, "H21", -1));
    EXPECT_EQ(Account(1), "36 36 X");
    EXPECT_FALSE(Protokoll().filter("fehlt jetzt dort").isEmpty());
    Import(Entry(1, "H21", -1) + Entry(2, "D21", 30)); // other amounts are named
    EXPECT_EQ(Account(1) + ", " + Account(2), "36 0, 30 30 X");
}

TEST_F(ListPayments, WhoIsEnteredAnewHasPaidOnce) {
    for (const QString place : {"gone", "vacant", "taken by another team"}) {
        for (const char* table : {"Teiln", "TeilnSt", "Club"}) WK.Table(table).EmptyTable();
        Import(Entry(1, "H21", 10), iaNeu);
        {
            TStaffelTables staffeln(WK.Daten());
            TKarteiTable kats = WK.Table("Kat");
            kats.Open();
            staffeln.Teiln.Locate("IdNr", 1);
            place == "gone" ? staffeln.DeleteStaffel() : SetVakant(staffeln, kats);
        }
        QString list = Entry(1, "H21", 10);
        if (place.startsWith("taken")) {
            WK.Set("Teiln", 1, {{"ClubNr", WK.Add("Club", {{"Ort", "Club 2"}})}});
            WK.Set("TeilnSt", WK.Find("TeilnSt", "StIdNr", 1), {{"Name", "Meier 2 Anna"}});
            list.prepend(Entry(2, "H21", 5));
        }
        WK.Set("Teiln", WK.AddTeam("H21", "", {"Meier 1 Anna"}),
               {{"ClubNr", 1}, {"IstStartgeld", 36}});
        for (int i = 0; i < 2; ++i) {
            ImportNames(Entry(1, "H21", 10));
            Import(list);
            EXPECT_EQ(Account(1), "36 10") << place.toStdString();
        }
        EXPECT_EQ(WK.Count("Teiln"), place == "gone" ? 1 : 2);
    }
}

// The same list makes them anew, or one of ours and then the next from the portal.
TEST_F(ListPayments, TeamsThatAreMadeAnewHavePaidOnce) {
    const auto import = [this](int action) {
        Import(Entry(1, "H21", 10) + Entry(2, "H21", 30) + Entry(3, "D21", 36), action);
        EXPECT_EQ(Account(1) + ", " + Account(2) + ", " + Account(3), "36 10, 36 30 X, 30 36 X");
    };
    Import(Entry(1, "H21", 10) + Entry(2, "D21", 30) + Entry(3, "H21", 36));
    import(iaAddUpdate);
    Import(Entry(1, "H21", 10) + Entry(2, "H21", 30) + Entry(3, "D21", 36), iaNeu);
    EXPECT_EQ(Account(1) + ", " + Account(2) + ", " + Account(3), "36 10, 36 30, 30 36 X");
    EXPECT_EQ(WK.Count("Zahlung"), 3);
    ImportOwn("H21", "0", iaNeu);
    EXPECT_EQ(Account(1), "36 10");
    Import(Entry(1, "H21", 10));
    EXPECT_EQ(Account(1), "36 10");
    Import(Entry(1, "H21", 36));
    EXPECT_EQ(Account(1), "36 36 X");
}
