#include "entries/lists/Entries.h"
#include "entries/lists/QVRptMldStartgeld.h"
#include "entries/lists/QVRptMldStartgeldClubs.h"
#include "entries/lists/QVRptMldStartgeldTeilnehmer.h"
#include "entries/reports/EntryReports.h"
#include "framework/dialogs/ZNNummernDlg.h"
#include "framework/formats/RptFontStyle.h"

using testing::ElementsAre;
using testing::IsSupersetOf;

namespace {

class TSampleLabels : public TSampleLabel {
public:
    std::vector<QStringList> Before; // the finished labels

    void WriteNewLabel() override { Before.push_back(std::exchange(Felder, {})); }
    void WriteFeldtextAll(const QString& text) override { Felder += "all=" + text.left(4); }
};

class Fees : public EntryReportTest {
protected:
    Fees() {
        AddEntries(WK);
        SetReportOutput(roLabels, [this](TBaseReportForm& report) {
            Labels = {};
            Titel = report.ReportWriter.ListTitel;
            report.LabelPrintout = &Labels;
            report.OpenTables();
            report.WriteLabels();
            report.CloseTables();
            report.LabelPrintout = nullptr;
        });
    }
    ~Fees() override { SetReportOutput(roLabels, formerOutput_); }

    static QStringList Plain(QStringList texts) { // removes the currency
        const QString currency = BetragText(0).remove("0,00");
        return texts.replaceInStrings(currency, "").replaceInStrings(RptMark::Bold, "*");
    }
    QStringList Amounts(const std::vector<int>& feldIds) const { return Plain(Lines(feldIds)); }

    TSampleLabels Labels;
    QString Titel;

private:
    const TReportOutputHandler formerOutput_ = GetReportOutput(roLabels);
};

} // namespace

TEST_F(Fees, OverviewHasOneLineForEachClub) {
    const TZNReportWriter& report = Open<TQVRptMldStartgeldForm>()->ReportWriter;
    EXPECT_THAT(Amounts({2, 62, 60, 13, 17, 18, 63, 73}),
                ElementsAre("OLG Altdorf|3|3|36,60|55,65|92,25|39,65|52,60",
                            "Bern|0|0|0,00|30,10|30,10|20,00|10,10",
                            "Cham|0|0|0,00|0,00|0,00|0,00|0,00", "|3|3|||||",
                            "*Gesamt|*6,30|*0,30|*36,60|*85,75|*122,35|*59,65|*62,70"));
    EXPECT_EQ(report.RptLabelListe[1].GetRptColumnHeader(60, 2), "Essen");
    const TRptLabelListe& prices = report.RptLabelListe[2];
    EXPECT_THAT(Plain({prices.GetRptColumnHeader(62), prices.GetRptColumnHeader(60, 2),
                       prices.GetRptColumnHeader(17)}),
                ElementsAre("á_per 2,10", "á_per 15,00", ""));
    EXPECT_TRUE(prices.HeaderAusgeben);
}

TEST_F(Fees, StatementsAddUpToTheOverview) {
    auto* form = Open<TQVRptMldStartgeldClubsForm>();
    Press(form, "F5");                                 // totals start from 0 again
    EXPECT_EQ(form->tvReportAuswahl->FocusedRow(), 0); // users go from club to club
    EXPECT_THAT(Amounts({82, 1, 17, 168, 62}).mid(0, 14),
                ElementsAre("OLG Altdorf 1||30,10|5,35|4,20",
                            "AK_notclass OLG Altdorf 2||20,20||2,10", "Startgeld||55,65||",
                            "3 x Leihgebuehr fuer Chips||6,30||", "|3 x Bus|0,30||",
                            "|2 x Essen|30,00||", "Summe||92,25||", "Bezahlt||39,65||",
                            "Offener Betrag||52,60||", "Bern 1||30,10||", "Startgeld||30,10||",
                            "Summe||30,10||", "Bezahlt||20,00||", "Offener Betrag||10,10||"));
    EXPECT_THAT(Amounts({61, 14, 18}).mid(14),
                ElementsAre("+|*Zusammenfassung|", "+|Startgeld|85,75",
                            "+|Leihgebuehr fuer Chips|6,30", "+1|Bus|0,30", "+2|Essen|30,00",
                            "+|Summe|122,35", "+|Bezahlt|59,65", "+|Offener Betrag|62,70"));

    const auto csv = Export({1, 99});
    EXPECT_EQ(csv[0].mid(7, 6).join('|'), "Startgeld|Bezahlt|Anz|Leihgebuehr fuer Chips|Anz|Bus");
    EXPECT_EQ(csv[1].mid(7, 8).join('|'), "55,65|39,65|3|6,30|3|0,30|2|30,00");
    EXPECT_EQ(csv[0].size(), csv[1].size());
    EXPECT_THAT(csv[2], ElementsAre("???"));

    Click(form->miLabel);
    ASSERT_EQ(Labels.Before.size(), 2);
    EXPECT_THAT(Plain(Labels.Before[1]),
                IsSupersetOf({"2=OLG Altdorf", "144=Büro", "13.1=6,30", "14.3=Essen", "13.3=30,00",
                              "17=55,65", "18=92,25", "63=39,65", "73=52,60"}));
}

TEST_F(Fees, AWithdrawnClubGetsItsPaymentBack) {
    WK.Set("Club", 3, {{"SG1", 87}});
    Open<TQVRptMldStartgeldClubsForm>();
    EXPECT_THAT(Amounts({82, 17}), IsSupersetOf({"Bezahlt|87,00", "Offener Betrag|-87,00"}));
}

TEST_F(Fees, ReceiptsAreForTheSelectedClubs) {
    auto* form = Open<TQVRptMldStartgeldClubsForm>();
    ClickRow(0); // deselects the row
    Click(form->miLabel);
    EXPECT_EQ(Labels.Before.size(), 1);
    EXPECT_THAT(Labels.Felder, testing::Contains("2=Bern"));
}

// Special fees (30,30) and the payment of Bern (20,00) belong to the clubs.
TEST_F(Fees, TeamsOweOnlyEntryFeesAndCardRentals) {
    Open<TQVRptMldStartgeldTeilnehmerForm>();
    EXPECT_THAT(Amounts({82, 17, 62}).mid(2),
                ElementsAre("Bern 1|30,10|", "Startgeld|85,75|", "3 x Leihgebuehr fuer Chips|6,30|",
                            "Summe|92,05|", "Bezahlt|39,65|", "Offener Betrag|52,40|"));
    EXPECT_THAT(Plain(Label(1)), IsSupersetOf({"17=35,45", "13=4,20"}));
    const auto csv = Export({1});
    EXPECT_EQ(csv[0].join('|'),
              "QV0007|Stnr|Staffel|Kategorie|Startgeld|Bezahlt|Leihgebuehr fuer Chips");
    EXPECT_EQ(csv[1].join('|'), "|12|OLG Altdorf 1|Herren|30,10|X|4,20");
}

TEST_F(Fees, BlankReceiptsListAllFeesWithAPrice) {
    auto* form = Open<TQVRptMldStartgeldClubsForm>();
    InNextDialog([](TZNForm* dialog) { Press(dialog, "3", "Enter"); });
    Click(form->Quittungen.miQuittungLeer);
    EXPECT_EQ(Labels.Before.size(), 3);
    EXPECT_THAT(Labels.Felder, // special fees without a price are omitted
                ElementsAre("all=. . ", "12=Pokal", "14.1=Leihgebuehr fuer Chips", "14.2=Bus",
                            "14.3=Essen"));
    EXPECT_EQ(Titel, "Leere Quittungen");

    InNextDialog([](TZNForm* dialog) {
        EXPECT_EQ(static_cast<TZNNummernForm*>(dialog)->fld_Nummer->text(), "3");
        Press(dialog, "Esc");
    });
    Click(form->Quittungen.miQuittungLeer);
    Click(form->miLabel);
    EXPECT_EQ(Labels.Before.size(), 2);
    EXPECT_EQ(Titel, "Startgelder nach Vereinen");
}
