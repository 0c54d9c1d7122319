// Fees and payments in entry lists. A portal's list repeats all earlier payments each day.
#include "entries/import/QVRptMldImport.h"
#include "entries/rules/Rechnung.h"
#include "support/imports/ImportRun.h"

namespace {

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
        ini.WriteBool("Import", "UseSurcharge", UseSurcharge);
        ini.Save();
        Run<TQVRptMldImportForm>(settings);
    }
    QString File(const QString& entries) {
        return XML(("<EntryList iofVersion='3.0'>" + entries + "</EntryList>").toUtf8());
    }
    // Imports team 1 in the layout of the program's own lists.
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
    QString Account(int clubNr) {
        const TMeldungen meldungen = ReadMeldungen(WK.Daten());
        const TMldClub& club = *meldungen.FindClub(clubNr);
        const TRechnung bill = ClubRechnung(club, WK.Daten());
        return QString("%1 %2%3")
            .arg(FromCents(bill.Summe()))
            .arg(FromCents(bill.Bezahlt))
            .arg(club.Staffeln.front()->Bezahlt ? " X" : "");
    }

    inline static const std::map<QString, int> Fees{{"H35", 60}, {"H21", 36}, {"D21", 30}};
    bool UseSurcharge = false;
};

} // namespace

// The desk may have received money that the list doesn't know.
TEST_F(ListPayments, AFullPaymentMarksTheTeamAndNoListRemovesTheMark) {
    const struct {
        const char* Kat;
        double Paid;
        const char* Account;
        const char* Told = ""; // report in the protocol
    } days[] = {
        {"D21", -1, "30 0"}, // without a payment
        {"D21", 0, "30 0"},
        {"D21", 10, "30 0", "10,00 von 30,00"},
        {"D21", 30, "30 30 X"}, // the whole fee
        {"D21", 0, "30 30 X"},  // the payment is withdrawn
        {"H21", 30, "36 36 X", "30,00 von 36,00"},
        {"H21", 40, "36 36 X"}, // includes a rented card
        {"H21", -1, "36 36 X"},
    };
    for (const auto& [kat, paid, account, told] : days) {
        Import(Entry(1, kat, paid));
        EXPECT_EQ(Account(1), account);
        EXPECT_EQ(Protokoll().filter(" von ").join('|').section(": ", 1), told) << paid;
    }
    ImportOwn("H21", "0");
    EXPECT_EQ(Account(1), "36 36 X");
    WK.Set("Teiln", 1, {{"Bezahlt", false}});
    ImportOwn("H21", "X");
    EXPECT_EQ(Account(1), "36 36 X");
}

// A payment stored for the club may be the first part of the team's payment.
TEST_F(ListPayments, ProtocolNamesNewlyPaidTeamsAndPaidTeamsWithRaisedFees) {
    Import(Entry(1, "D21", 15));
    WK.Set("Club", 1, {{"SG1", 15}});
    Import(Entry(1, "D21", 30));
    EXPECT_THAT(Protokoll(),
                testing::IsSupersetOf({"Staffeln: jetzt als bezahlt angekreuzt|1||",
                                       "     Club 1 (D21): 30,00, beim Verein dazu 15,00"}));
    Import(Entry(1, "D21", 30));
    EXPECT_THAT(Protokoll().filter("angekreuzt"), testing::IsEmpty());
    Import(Entry(1, "H21", 30));
    EXPECT_THAT(Protokoll(),
                testing::IsSupersetOf({"Staffeln: als bezahlt angekreuzt, aber jetzt teurer|1||",
                                       "     Club 1 (D21): 6,00"}));
}

TEST_F(ListPayments, AMarkRemovedAtTheDeskReturnsWithANewPayment) {
    Import(Entry(1, "D21", 30));
    WK.Set("Teiln", 1, {{"Bezahlt", false}});
    const auto withMia = [](QString entry) {
        return entry.replace("<Class>",
                             "<TeamEntryPerson><Person><Name><Family>Huber</Family><Given>Mia"
                             "</Given></Name></Person><Leg>2</Leg></TeamEntryPerson><Class>");
    };
    Import(withMia(Entry(1, "D21", 30)));
    EXPECT_EQ(WK.Count("TeilnSt"), 2);
    EXPECT_THAT(Records("TeilnSt", {"Name"}), testing::Contains("Huber"));
    EXPECT_EQ(Account(1), "30 0");
    Import(withMia(Entry(1, "D21", 40)));
    EXPECT_EQ(Account(1), "30 30 X");
}

// The club's bill no longer contains the team.
TEST_F(ListPayments, PaymentsOfWithdrawnTeamsAreNamed) {
    Import(Entry(1, "H21", 10) + Entry(2, "H21", -1));
    WK.Set("Teiln", 1, {{"ClubNr", 0}});
    Import(Entry(1, "H21", 36) + Entry(2, "H21", -1));
    EXPECT_THAT(Protokoll(), testing::Contains("     Club 1 H21 (Bezahlt 26,00)"));
}

// The list contains neither late fees nor entry times.
TEST_F(ListPayments, ALateTeamStaysLateInAnotherClass) {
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

// The desk has rented a card to a runner, so the portal's fee doesn't include the rent. A team that
// has paid the portal's fee counts as fully paid all the same.
TEST_F(ListPayments, ATeamThatHasPaidTheFeeIsMarkedDespiteARentedCard) {
    WK.Daten().MietChipPreis = 3;
    WK.Daten().WriteWKCfg(0);
    Import(Entry(1, "H21", 0));
    WK.Set("TeilnSt", 1, {{"ChipNr", 900}, {"MietChip", true}});
    Import(Entry(1, "H21", 36));
    EXPECT_EQ(Account(1), "39 39 X");
}

TEST_F(ListPayments, APaymentDoesNotChangeTheFee) {
    WK.Add("Kat", {{"KatKurz", "K"}, {"AnzL", 2}});
    for (const auto& [paid, accounts] :
         {std::pair(0, "36 0, 0 0"), {10, "36 0, 0 0 X"}, {36, "36 36 X, 0 0 X"}}) {
        QString list = Entry(1, "H21", paid) + Entry(2, "H21", paid).replace("H21", "K");
        list.replace("<Amount>36</Amount>", "");
        for (const int action : {iaAddUpdate, iaNeu}) {
            Import(list, action);
            EXPECT_EQ(Account(1) + ", " + Account(2), accounts);
        }
    }
}

// The class's fee has been raised since the export.
TEST_F(ListPayments, TheQuestionNamesFeesThatAnOwnListResets) {
    ImportOwn("H21", "X", iaNeu);
    WK.Set("Kat", WK.Find("Kat", "KatKurz", "H21"), {{"Startgeld", 45}});
    WK.Set("Teiln", WK.Find("Teiln", "EntryIdNr", 1), {{"IstStartgeld", 45}});
    ImportOwn("H21", "X");
    EXPECT_TRUE(ShownBoxes().last().contains("1 Startgeld."));
    EXPECT_EQ(Account(1), "36 36 X");
}

TEST_F(ListPayments, AnAgreedFeeIsNotReplacedByTheClasssFee) {
    Import(Entry(1, "H21", -1).replace("<Amount>36</Amount>", ""));
    WK.Set("Teiln", 1, {{"IstStartgeld", 25}});
    Import(Entry(1, "H21", 20));
    EXPECT_EQ(Account(1), "25 0");
}
