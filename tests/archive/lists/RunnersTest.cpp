/*
 * Opens the three lists of an archive's runners (by club, by class and one by one) and compares
 * what they show, print and export with the runners that the base fixture provides. A test opens a
 * form, may change the stored data or the selection, and presses F5 to build the list again before
 * it reads the lines. Outline reads the report's own line list, so it also sees headers, blank
 * lines and page-keeping marks, while Lines gives the runners' lines only. The later tests send
 * the same lists to labels, CSV and XML.
 */
#include "ArchiveLists.h"
#include "archive/lists/OLRptArchivTeilnGruppen.h"
#include "archive/lists/OLRptArchivTeilnehmer.h"

#include <QProcess>
#include <QStandardPaths>

class ArchiveRunners : public ArchiveLists {
protected:
    // Returns a text for each line of the list, except the first and the last one. For a header
    // line, this is the text in the column `headerFeld`.
    QStringList Outline(int headerFeld) const {
        const TZNReportWriter& report = window->ReportWriter;
        QStringList lines;
        for (const auto& [zTyp, idNr, text] : report.ZeilenListe) {
            if (zTyp == ztHeader) {
                lines += report.GetHeaderColumnText(text, headerFeld);
            } else if (zTyp == ztCondFF) {
                // A mark looks like "keep 5". In these tests, the number is the header, the blank
                // line after it and up to three runners: 5 for a club with three runners, 3 for a
                // club with one, and still 5 for a club with twelve.
                lines += "keep " + text;
            } else if (zTyp == ztLeer) {
                lines += QString();
            } else {
                lines += report.GetRptColumnText(1, text, Feld::LfdNr) + ' ' +
                         report.GetRptColumnText(1, text, Feld::Nachname);
            }
        }
        return lines.mid(1, lines.size() - 2);
    }
    // Choosing the order alone is not relied on to change the list; F5 builds it again. The result
    // holds the names of all groups in one string.
    QString SortedBy(const QString& order) {
        window->fld_RptSubIndex->setCurrentText(order);
        Press(window, "F5");
        return Lines({Feld::Nachname}).join(' ');
    }
};

// --- In groups ---

TEST_F(ArchiveRunners, AreGroupedByClub) {
    auto* form = Open<TOLRptArchivTeilnClubsForm>();
    EXPECT_THAT(Outline(Feld::Verein),
                ElementsAre("keep 5", "OLG Altdorf  (3)", "", "1 Zeller", "2 amrein", "3 Bucher",
                            "", "", "keep 3", "Bern  (1)", "", "1 Keller", "", ""));
    EXPECT_EQ(Lines({1, 2, 3, 15, 48, 52, 25, 152, 150, 151, 62, 47})[0],
              "Kim Zeller|OLG Altdorf|Offen|OK|07|W_Female|200||0|1234,500|X|K7");
    // Sorting works within a club, so Keller of Bern stays last in every order. The lower-case
    // amrein comes before Bucher, so case is ignored.
    EXPECT_EQ(SortedBy("Name"), "amrein Bucher Zeller Keller");
    EXPECT_EQ(SortedBy("Kategorie"), "Bucher Zeller amrein Keller");
    EXPECT_EQ(SortedBy("Chipnr"), "Bucher Zeller amrein Keller");

    Archiv.AddMany("ArTeiln", 11, [&](int) { return Archive::TValues{{"ClubNr", Bern}}; });
    // The click leaves no club selected, which gives an empty list and no error. Selecting row 1
    // then gives Bern alone, with the 11 new runners and Keller.
    Click(form->btn_Alles);
    Press(form, "F5");
    EXPECT_THAT(Lines({1}), ElementsAre());
    ClickRow(1);
    Press(form, "F5");
    EXPECT_THAT(Outline(Feld::Verein).first(2), ElementsAre("keep 5", "Bern  (12)"));
    EXPECT_EQ(Lines({1}).size(), 12);
}

TEST_F(ArchiveRunners, AreGroupedByClass) {
    Archiv.Set("ArTeiln", Amrein, {{"ClubNr", 99}});
    Open<TOLRptArchivTeilnKategorienForm>();
    EXPECT_THAT(Row(0), ElementsAre("1", "H18", "Herren 18", "Jugend"));
    EXPECT_THAT(Outline(Feld::KatLang),
                ElementsAre("keep 4", "Herren 18  (2)", "", "1 Moser", "2 Bucher", "", "", "keep 4",
                            "Offen  (2)", "", "1 Zeller", "2 amrein", "", ""));
    EXPECT_EQ(Outline(Feld::KatKurz)[1], "H18  (2)");
    EXPECT_THAT(Lines({2}), ElementsAre("", "OLG Altdorf", "OLG Altdorf", "???"));

    // With SV, the shown name "SV Altdorf" would come after "Bern". Bucher is still listed before
    // Moser, so the order follows the place and not the abbreviation.
    Archiv.Set("ArClub", Altdorf, {{"Abk", "SV"}});
    Archiv.Set("ArTeiln", Moser, {{"ClubNr", Bern}});
    EXPECT_EQ(SortedBy("Verein"), "Bucher Moser Zeller amrein");
    EXPECT_EQ(Lines({2})[0], "SV Altdorf");
}

// --- One by one ---

TEST_F(ArchiveRunners, FollowTheSelection) {
    auto* form = Open<TOLRptArchivTeilnehmerForm>();
    EXPECT_THAT(Lines({131, 144, 8}),
                ElementsAre("amrein||", "Bucher||", "Keller||", "Moser||", "Zeller|Huber|Zug"));
    EXPECT_THAT(Row(4), ElementsAre("1", "Zeller", "Kim", "Altdorf, OLG", "OK", "200", "0", "K7",
                                    "", "0", testing::_, "12345", "Zug", ""));
    // Only the end of this column is compared, so the test does not depend on how the digits
    // before it are written.
    EXPECT_TRUE(Row(4)[10].endsWith("234,500"));

    // The list takes over the order of the table. Weber has the highest chip number and must come
    // last after F5, and the deleted Keller must be gone.
    ClickHead("ChipNr");
    TKarteiTable runners = Archiv.Table("ArTeiln");
    runners.Open();
    ASSERT_TRUE(runners.Locate("IdNr", Keller));
    runners.Delete();
    Archiv.Add("ArTeiln", {{"Name", "Weber"}, {"ChipNr", 999999}});
    Press(form, "F5");
    EXPECT_THAT(Lines({131}), ElementsAre("Moser", "Bucher", "Zeller", "amrein", "Weber"));

    Click(form->btn_SelectAdressen);
    Press(form, "F5");
    // One runner of five is selected, since only Zeller has an address.
    EXPECT_EQ(form->fld_Anz->Caption(), "1/5");
    EXPECT_THAT(Lines({131}), ElementsAre("Zeller"));
}

TEST_F(ArchiveRunners, AskBeforeCreatingALongList) {
    Archiv.AddMany("ArTeiln", 10000, [&](int) { return Archive::TValues{{"ClubNr", Cham}}; });
    // The question comes up while the form opens, so its answer must be waiting before that. After
    // this answer the list stays empty.
    AnswerNextBox("Ja");
    Open<TOLRptArchivTeilnClubsForm>();
    EXPECT_THAT(Lines({1}), ElementsAre());
}

// --- Outputs ---

TEST_F(ArchiveRunners, CanBePrintedOnLabels) {
    Archiv.Set("ArTeiln", Zeller, {{"IOFIdNr", "I7"}});
    Open<TOLRptArchivTeilnClubsForm>();
    EXPECT_THAT(Label(Zeller), IsSupersetOf({"12=Kader", "1=Kim Zeller", "15=OK", "62=X", "25=200",
                                             "144=Huber", "8=Zug", "2=OLG Altdorf", "192=I7"}));
    // A label for an unknown runner keeps the text that does not come from a runner, and the other
    // fields are left out.
    EXPECT_THAT(Label(99), ElementsAre("12=Kader"));
}

TEST_F(ArchiveRunners, AreExportedAsCSV) {
    // The list must also work when no competition is open.
    SetAktWK(nullptr);
    Open<TOLRptArchivTeilnehmerForm>();
    const QStringList csv = ExportCSV();
    ASSERT_EQ(csv.size(), 6);
    const QStringList heads = ReadColumns(csv[0]), zeller = ReadColumns(csv[5]);
    EXPECT_EQ(heads[0], "AM0009a");
    QStringList texts;
    for (const char* head : {"Chipnr SI", "Nachname", "Ort", "Kurz", "Adr. Ort", "Gemietet"}) {
        texts += zeller[heads.indexOf(head)];
    }
    EXPECT_THAT(texts, ElementsAre("200", "Zeller", "Altdorf", "OK", "Zug", "X"));
}

TEST_F(ArchiveRunners, AreExportedAsAFlatListOfCompetitors) {
    Open<TOLRptArchivTeilnKategorienForm>();
    const QString newer = ExportFile(TExportTyp::XML3);
    // Keller has no class and is missing here. Of the four others, one has no chip and gets no
    // card element.
    EXPECT_EQ(newer.count("<Competitor>"), 4);
    EXPECT_EQ(newer.count("<ControlCard>"), 3);
    EXPECT_FALSE(newer.contains("<Event>"));

    window->ReportWriter.ExportTyp = TExportTyp::XML; // the dialog offers only the newer version
    window->WriteExportFile();
    const QString older = Exported();
    EXPECT_TRUE(older.contains("<!DOCTYPE CompetitorList"));
    EXPECT_EQ(older.count("<Competitor>"), 4);
    EXPECT_EQ(older.count("<CCard>"), 3);
}

TEST_F(ArchiveRunners, XMLIsValid) {
    const QString schema = qEnvironmentVariable("QV_OUTSIDE") + "/iof/3.0/IOF.xsd";
    if (!QFile::exists(schema) || QStandardPaths::findExecutable("xmllint").isEmpty()) {
        GTEST_SKIP() << "needs the schemas in QV_OUTSIDE, and xmllint";
    }
    Open<TOLRptArchivTeilnehmerForm>();
    ExportFile(TExportTyp::XML3);
    // The call waits for xmllint and returns its exit code. A program that crashes or cannot be
    // started gives a negative number, which fails the test too.
    EXPECT_EQ(QProcess::execute("xmllint", {"--noout", "--nonet", "--schema", schema,
                                            window->LastExportDateiName}),
              0);
}
