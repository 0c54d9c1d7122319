#include "entries/lists/Entries.h"
#include "entries/lists/QVRptMldMeldungenClubs.h"
#include "entries/lists/QVRptMldMeldungenKategorien.h"
#include "entries/lists/QVRptMldMeldungenTeilnehmer.h"
#include "entries/reports/EntryReports.h"
#include "entries/reports/QVRptMldTeilnehmerzahlen.h"
#include "reports/export/ZNExportDlg.h"
#include "reports/publish/OutputFolder.h"

#include <QProcess>

using testing::ElementsAre;
using testing::IsSupersetOf;

class EntryLists : public EntryReportTest {
protected:
    EntryLists() { AddEntries(WK); }

    // Returns a field of the headers, or the whole text of other lines.
    QStringList Texts(int zTyp, int feldId = 0) const {
        const TZNReportWriter& report = window->ReportWriter;
        QStringList texts;
        for (const TReportZeile& zeile : report.ZeilenListe) {
            if (zeile.zTyp != zTyp) continue;
            texts +=
                feldId ? report.GetHeaderColumnText(zeile.Zeilentext, feldId) : zeile.Zeilentext;
        }
        return texts;
    }

    OutputFolder Out;
};

TEST_F(EntryLists, ClassListShowsRunnersOnlyIfSelected) {
    auto* form = Open<TQVRptMldMeldungenKategorienForm>();
    EXPECT_THAT(Texts(ztHeader, 3), ElementsAre("Herren  (2)", "Damen  (1)"));
    EXPECT_THAT(Lines({61, 82, 30, 1, 48, 25, 62}),
                ElementsAre("1|OLG Altdorf 1|||||", "+||1|Jan Meier|05|501|X", "+||2|Huber|||",
                            "+||*2|Kunz||503|X", "2|Bern 1|||||", "+||1|Graf|||", "+||2|Frei|||",
                            "1|AK_notclass OLG Altdorf 2|||||", "+||1|Moser|||",
                            "+||2|Roth||502|X"));
    EXPECT_TRUE(form->ReportWriter.RptLabelListe[2].HeaderAusgeben);

    Click(form->fld_MitNamen);
    form->fld_RptSubIndex->setFocus();
    Press(form, "Down");
    form = Reopen<TQVRptMldMeldungenKategorienForm>();
    EXPECT_THAT(Lines({5, 60, 4, 46, 63}),
                ElementsAre("11|2|10:00:00||", "12|2|10:00:00|SUI|X", "21|1|10:10:00|SUI|"));
    EXPECT_FALSE(form->ReportWriter.RptLabelListe[2].HeaderAusgeben);
    EXPECT_FALSE(form->miExportLegs->isEnabled());
}

TEST_F(EntryLists, TeamsWithoutClassOrClubAreListed) {
    WK.Set("Teiln", 1, {{"KatNr", 77}, {"ClubNr", 77}});
    WK.Set("Teiln", 2, {{"KatNr", ReserveKatNr}});
    WK.Set("Teiln", 3, {{"ClubNr", {}}});
    auto* form = Open<TQVRptMldMeldungenTeilnehmerForm>();
    EXPECT_THAT(Row(0), ElementsAre("1", "12", "???", "1", "???", ""));
    Click(form->fld_MitNamen);
    Press(form, "F5");
    EXPECT_THAT(Lines({61, 2, 15, 4, 60, 168}), ElementsAre("|???|???||0|", "||H21|10:00:00|1|"));
}

TEST_F(EntryLists, RentedCardsHaveTheirOwnReport) {
    auto* form = Open<TQVRptMldMeldungenClubsForm>();
    Click(form->fld_Rented);
    Click(form->fld_Rented);
    Press(form, "F5");
    EXPECT_EQ(form->ReportWriter.ReportId, 2010003);

    Click(form->fld_Rented);
    EXPECT_FALSE(form->fld_MitNamen->isEnabled());
    EXPECT_EQ(Export({})[0][0], "QV0001_V12");
    // Resetting the layout creates the report anew, like the key F5.
    AnswerNextBox(MLText("Ja"));
    Click(form->miResetToDefault);
    EXPECT_EQ(form->ReportWriter.ReportId, 2010017);
    EXPECT_EQ(form->ReportWriter.ListTitel, "Meldungen nach Vereinen - Gemietete Chips");
    EXPECT_THAT(Texts(ztHeader, 2), ElementsAre("OLG Altdorf  (2)"));
    EXPECT_THAT(Lines({5, 82, 15, 30, 1, 25}),
                ElementsAre("12|OLG Altdorf 1|H21|1|Jan Meier|501",
                            "12|OLG Altdorf 1|H21|*2|Kunz|503", "21|OLG Altdorf 2|D21|2|Roth|502"));
    EXPECT_THAT(Texts(ztLog), ElementsAre("Anzahl Chips: 3"));
    EXPECT_FALSE(form->miLabel->isEnabled() || form->ReportWriter.AllowXML3);
    const auto csv = Export({4});
    EXPECT_EQ(csv[0][0], "QV0018_V12");
    EXPECT_EQ(csv[1].mid(0, 7).join('|'), "|21|121|0|2|1|Roth");
    EXPECT_EQ(csv[0].size(), csv[1].size());

    Click(form->fld_Rented);
    Press(form, "F5");
    EXPECT_EQ(Lines({}).size(), 10);
    EXPECT_TRUE(form->miLabel->isEnabled() && form->ReportWriter.AllowXML3);
}

TEST_F(EntryLists, LabelContainsTheWholeTeam) {
    WK.Set("Kat", 1, {{"BahnNr2", WK.Add("Bahnen", {{"Bez", "Lang"}})}});
    Open<TQVRptMldMeldungenTeilnehmerForm>();
    EXPECT_THAT(Label(1),
                IsSupersetOf<QString>({"12=Pokal", "5=12", "46=SUI", "1.1=Jan Meier", "1.3=Kunz",
                                       "27.3=Lang", "17=" + BetragText(3545), "63=X"}));
    EXPECT_EQ(Label(2).last(), "82=AK_notclass OLG Altdorf 2");
}

TEST_F(EntryLists, LegExportContainsTheRunnersAddresses) {
    auto* form = Open<TQVRptMldMeldungenKategorienForm>();
    ExportList(*form, form->miExportLegs, TExportTyp::CSV, Out / "legs.csv");
    QStringList places;
    for (const QString& line : Out.Text("legs.csv").split("\r\n", Qt::SkipEmptyParts)) {
        places += ReadColumns(line).value(6) + ':' + ReadColumns(line).value(23);
    }
    EXPECT_THAT(places, ElementsAre("Nachname:Adr. Ort", "Meier:", "Huber:", "Kunz:", "Graf:",
                                    "Frei:", "Moser:", "Roth:Zug"));

    for (TZNMenuItem* item : {form->miExportLegs, form->miExportStandardFormat}) {
        Click(form->miExport);
        InNextDialog([&](TZNForm* dialog) {
            EXPECT_EQ(static_cast<TZNExportForm*>(dialog)->rb_XML3Neu->isEnabled(),
                      item != form->miExportLegs);
            Press(dialog, "Esc");
        });
        Click(item);
    }
    EXPECT_EQ(Export({})[0][0], "QV0001_V12");
}

TEST_F(EntryLists, XMLIsValid) {
    const QString iof = qEnvironmentVariable("QV_OUTSIDE") + "/iof/";
    if (!QFile::exists(iof) || QStandardPaths::findExecutable("xmllint").isEmpty()) {
        GTEST_SKIP() << "needs the schemas in QV_OUTSIDE, and xmllint";
    }
    const QString file = Out / "entries.xml";
    const auto lint = [&](const QString& option, const QString& schema) {
        return QProcess::execute("xmllint", {"--noout", "--nonet", option, iof + schema, file});
    };
    auto* form = Open<TQVRptMldMeldungenClubsForm>();
    ExportList(*form, form->miExportStandardFormat, TExportTyp::XML3, file);
    EXPECT_EQ(Out.Text("entries.xml").count("<TeamEntry>"), 3);
    EXPECT_EQ(lint("--schema", "3.0/IOF.xsd"), 0);

    form->ReportWriter.ExportTyp = TExportTyp::XML; // the dialog offers only the newer version
    form->WriteExportFile();
    EXPECT_EQ(Out.Text("entries.xml").count("<ClubEntry>"), 2);
}

TEST_F(EntryLists, CountsTeamsAndRunners) {
    WK.Add("Club", {{"ClubNr", BckClubNr}, {"Ort", "Zusatzchips"}});
    Open<TQVRptMldTeilnehmerzahlenClubForm>();
    EXPECT_THAT(Lines({2, 60, 81}), ElementsAre("OLG Altdorf|2|5", "Bern|1|2", "Cham|0|0",
                                                "Gesamt|3|7", "Anzahl Vereine|3/4|"));
    auto* form = Reopen<TQVRptMldTeilnehmerzahlenKatForm>();
    ClickRow(1); // deselects the row
    Press(form, "F5");
    EXPECT_THAT(Lines({9, 3, 60, 81}),
                ElementsAre("1|Herren|2|5", "3||0|0", "|Gesamt|2|5", "|Anzahl Kategorien|2/3|"));
}
