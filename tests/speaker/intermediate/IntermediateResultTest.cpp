#include "results/ResultLists.h"
#include "speaker/intermediate/QVRptErgSpKategorien.h"
#include "support/data/RacePunches.h"
#include "support/framework/Has.h"

#include <QProcess>
#include <QStandardPaths>

using testing::Contains, testing::ElementsAre, testing::HasSubstr, testing::Not;

class IntermediateList : public ResultTest {
protected:
    static constexpr int Code = 6120001;

    IntermediateList() {
        QFile::remove(GetReportIniDateiName("006120001"));
        AddRace(WK, R"(
            H21 AnzL=3 NotStartZ12=45 Xtra2=True BahnNr2=1
                A  30   60   -
                B  31   60   -
                C  32   65   -
                D  28   55   -  AKKen=True
                E  33   62/3 -
                F  -/1  -    -
                G  34   -    -
                H  50   M55  -
                V  -    -    -  ClubNr=0
        )");
        const int katNr = WK.Find("Kat", "KatKurz", "H21");
        Leg2 = katNr * 100 + 2;
        Leg2Key = QString("%1;2").arg(katNr);
        AddRadioControls(WK, "H21", 2, {31, 32, 33});
        for (const auto& [team, time] : {std::pair("A", "42"),
                                         {"B", "41"},
                                         {"D", "38"},
                                         {"E", "39"},
                                         {"G", "44"},
                                         {"H", "48"}}) {
            AddPunch(WK, team, 2, 33, time, 7);
        }
    }
    ~IntermediateList() override {
        if (window) QFile::remove(window->GetReportIniDateiName());
    }

    void OpenList() {
        list = Open<TQVRptErgSpKategorienForm>(Code);
        list->fld_ZeitFormat->SetWKZeitFormat(MMMSS);
        Refresh();
    }
    void Refresh() { Click(list->miRefresh); }
    QString IniName() const { return QDir(WK.Verz()).filePath("SpResult.ini"); }
    void Choose(const QString& key, const QString& text) const {
        IniFile ini(IniName());
        ini.WriteString("Radio", key, text);
        ini.Save();
    }
    // Returns place, runner, total, and time and place of each column: "1|A2|60:00|42:00|2". "" is
    // a gap.
    QStringList Rows(int groupId, int columns) const {
        const TZNReportWriter& report = list->ReportWriter;
        QStringList rows;
        int group = 0;
        for (const TReportZeile& zeile : report.ZeilenListe) {
            if (zeile.zTyp == ztHeader) group = zeile.IdNr;
            if (group != groupId) continue;
            if (zeile.zTyp == ztLeer && !rows.isEmpty()) rows += "";
            if (zeile.zTyp != ztListe + 1 || zeile.IdNr < 0) continue;
            const auto text = [&](int feld, int index = 0) {
                return TrimField(
                    report.RptLabelListe[1].GetRptColumnText(zeile.Zeilentext, feld, index));
            };
            QStringList texts{text(Feld::Platz), text(Feld::Nachname), text(Feld::Zeit)};
            for (int i = 1; i <= columns; ++i) {
                texts << text(Feld::Stempel, i) << text(Feld::StempelPlatz, i);
            }
            rows += texts.join('|');
        }
        while (rows.endsWith("")) rows.removeLast();
        return rows;
    }
    QStringList Runners(int groupId) const {
        QStringList names = Rows(groupId, 0);
        for (QString& name : names) name = name.section('|', 1, 1);
        return names;
    }
    void ClickCell(int row, const QString& column) const {
        TZNAuswahlView* const view = list->tvReportAuswahl;
        ClickAt(view, view->CellRect(view->RecordAt(row), view->Column(column)).center());
    }

    int Leg2 = 0; // group of H21's second leg
    QString Leg2Key;
    TQVRptErgSpKategorienForm* list = nullptr;
};

TEST_F(IntermediateList, RanksByTheTotalOrByAControl) {
    Choose(Leg2Key, "1;0;3 (33);");
    OpenList();
    EXPECT_THAT(Rows(Leg2, 1),
                ElementsAre("1|A2|60:00|42:00|2", "1|B2|60:00|41:00|1", "1|H2|60:00|48:00|*4",
                            "4|C2|65:00||", "", MLText("AK_notclass") + "|D2|55:00|38:00|",
                            "|G2||44:00|3", Has("|E2|Fehlst|39:00|"), Has("|F2|N Ang")));
    EXPECT_THAT(Runners(Leg2 + 1), Not(Contains("G3"))) << "he hasn't started";
    EXPECT_THAT(Lines(), Contains(Has("H21 (7/8)")));

    Click(list->fld_NotstartAmEnde);
    Click(list->fld_KeineNAng);
    Refresh();
    EXPECT_THAT(Rows(Leg2, 0).mid(0, 4),
                ElementsAre("1|A2|60:00", "1|B2|60:00", "3|C2|65:00", "4|H2|60:00"));
    EXPECT_THAT(Runners(Leg2), Not(Contains("F2")));

    Close();
    Choose(Leg2Key, "1;1;3 (33);");
    OpenList();
    EXPECT_THAT(Runners(Leg2), ElementsAre("B2", "A2", "G2", "H2", "", "D2", "E2", "C2"));
}

TEST_F(IntermediateList, AFinishPunchShowsTheTeamsTotal) {
    AddRace(WK, "D21 AnzL=2 NotStartZ12=45\nJ 40 -\nK 50 -");
    AddRadioControls(WK, "D21", 2, {999});
    AddPunch(WK, "J", 2, 999, "66");
    AddPunch(WK, "K", 2, 999, "65");
    OpenList();
    EXPECT_THAT(Rows(WK.Find("Kat", "KatKurz", "D21") * 100 + 2, 1),
                ElementsAre("|J2||66:00|1", "|K2||70:00|2"));
}

TEST_F(IntermediateList, ShowsOnlyClassifiedRunnersOrOnlyTheFirst) {
    OpenList();
    Click(list->rb_Gewertete);
    Refresh();
    EXPECT_THAT(Runners(Leg2), ElementsAre("A2", "B2", "H2", "C2", "", "G2"));
    Click(list->rb_Erste);
    list->fld_ErgAnz->setFocus();
    Press(list->fld_ErgAnz, "Ctrl+A", "2", "F5");
    EXPECT_THAT(Runners(Leg2), ElementsAre("A2", "B2", "H2"));
    Close();
    OpenList();
    EXPECT_THAT(Runners(Leg2), ElementsAre("A2", "B2", "H2"));
}

TEST_F(IntermediateList, RunnersFurtherAheadAreListedFirst) {
    AddRace(WK, "D21 AnzL=1\nJ -\nK -\nL -\nM -");
    AddRadioControls(WK, "D21", 1, {31, 32});
    const int katNr = WK.Find("Kat", "KatKurz", "D21");
    WK.Add("SpKat", {{"KatNr", katNr}, {"LNr", 1}, {"PNr", 1}, {"CodeNr", 33}}); // a fork of 31
    AddPunch(WK, "K", 1, 31, "12");
    AddPunch(WK, "M", 1, 33, "14");
    AddPunch(WK, "L", 1, 31, "13");
    AddPunch(WK, "L", 1, 32, "20");
    OpenList();
    EXPECT_THAT(Runners(katNr * 100 + 1), ElementsAre("L1", "K1", "M1", "J1"));
}

TEST_F(IntermediateList, PunchOfTheLegsOwnRunnerCountsBeforeAnExtraRunners) {
    WK.Set("TeilnSt", Runner("A2"), {{"ChipNr", 8}});
    AddPunch(WK, "A", 2, 33, "43", 8);
    Choose(Leg2Key, "1;0;3 (33);");
    OpenList();
    EXPECT_EQ(Rows(Leg2, 1).value(0), "1|A2|60:00|43:00|2");
}

TEST_F(IntermediateList, AfterARestartTimesCountFromTheLeaderAndSplitsFromTheRunner) {
    AddRace(WK, "D21 AnzL=2 RestartZ2=100\nJ 35 - Start2=100\nK 37 - Start2=102");
    AddRadioControls(WK, "D21", 2, {31});
    AddPunch(WK, "K", 2, 31, "110");
    OpenList();
    EXPECT_THAT(Rows(WK.Find("Kat", "KatKurz", "D21") * 100 + 2, 1), Contains("|K2||45:00|1"));
    const QString xml = Export(TExportTyp::XML3).remove("\r\n");
    EXPECT_TRUE(xml.contains("<ControlCode>31</ControlCode><Time>480</Time>"));
}

TEST_F(IntermediateList, SelectedColumnsAreRestored) {
    OpenList();
    ClickCell(1, "Funkposten");
    ASSERT_TRUE(list->ControlsPanel->isVisible());
    EXPECT_EQ(list->ControlsPanel->Caption(), "H21 / 2");
    Press(list->fld_FunkPosten, "Home", "Down", "Space");
    list->fld_SortIndex->setFocus();
    Press(list->fld_SortIndex, "End", "Enter");
    EXPECT_FALSE(list->ControlsPanel->isVisible());
    EXPECT_EQ(list->tvReportAuswahl->SelectedCount(), 3);
    ClickCell(1, "KatKurz");
    Refresh();
    EXPECT_EQ(IniFile(IniName()).ReadString("Radio", Leg2Key), "0;2;1 (31);3 (33);");
    Close();

    OpenList();
    EXPECT_EQ(list->tvReportAuswahl->SelectedCount(), 2);
    ClickCell(1, "Funkposten");
    EXPECT_EQ(list->fld_SortIndex->currentText(), "3 (33)");
    EXPECT_FALSE(list->fld_FunkPosten->IsChecked(1));
    Press(list->fld_FunkPosten, "End", "Space");
    Click(list->btn_CancelFunkPosten);
    Refresh();
    EXPECT_EQ(IniFile(IniName()).ReadString("Radio", Leg2Key), "0;2;1 (31);3 (33);");

    Choose(Leg2Key, "1;0;2 (32);"); // on another PC
    Refresh();
    EXPECT_EQ(IniFile(IniName()).ReadString("Radio", Leg2Key), "1;0;2 (32);");
}

TEST_F(IntermediateList, ChangingALegKeepsAnotherPCsChangesToOtherLegs) {
    AddRadioControls(WK, "H21", 1, {41});
    OpenList();
    Choose(Leg2Key, "1;1;2 (32);"); // on the other PC
    ClickCell(0, "KatKurz");
    Refresh();
    const QString leg1Key = RadioColumnsKey(Leg2 / 100, 1);
    EXPECT_EQ(IniFile(IniName()).ReadString("Radio", leg1Key), "0;0;1 (41);");
    EXPECT_EQ(IniFile(IniName()).ReadString("Radio", Leg2Key), "1;1;2 (32);");
}

TEST_F(IntermediateList, ALegSelectedWithoutControlsIsRestored) {
    OpenList();
    ClickCell(0, "KatKurz");
    ClickCell(1, "Funkposten");
    Press(list->fld_FunkPosten, "Home", "Space", "Down", "Space", "Down", "Space", "Enter");
    Refresh();
    Close();

    AddRadioControls(WK, "H21", 1, {41});
    OpenList();
    EXPECT_THAT(Runners(Leg2 - 1), testing::IsEmpty());
    EXPECT_THAT(Rows(Leg2, 3), Contains("1|A2|60:00||||||"));
    ClickCell(0, "Funkposten");
    EXPECT_TRUE(list->fld_FunkPosten->IsChecked(0)) << "nobody has declined the new control";

    ClickCell(0, "KatKurz");
    Refresh();
    EXPECT_THAT(Runners(Leg2 - 1), Contains("A1"));
}

TEST_F(IntermediateList, AutomaticRefreshShowsNewPunches) {
    Choose(Leg2Key, "1;1;3 (33);");
    OpenList();
    AddPunch(WK, "C", 2, 33, "40");
    list->btn_AutoStart->setFocus();
    Press(list->btn_AutoStart, "Space");
    EXPECT_TRUE(list->IsAutoReport);
    EXPECT_EQ(Runners(Leg2).value(0), "C2");
}

TEST_F(IntermediateList, ANewClassIsIncluded) {
    OpenList();
    AddRace(WK, "D21 AnzL=1\n    Z  30");
    Refresh();
    EXPECT_THAT(Runners(WK.Find("Kat", "KatKurz", "D21") * 100 + 1), ElementsAre("Z1"));
}

TEST_F(IntermediateList, AnUnreadableTableIsReportedAndTheNextReportIsComplete) {
    OpenList();
    const QStringList before = Rows(Leg2, 3);
    const QDir folder(WK.Verz());
    const QStringList files = folder.entryList({"SpPunch.*"});
    for (const QString& file : files)
        QFile::rename(folder.filePath(file), folder.filePath('x' + file));
    AnswerNextBox("OK");
    Refresh();
    EXPECT_EQ(ShownBoxes().size(), 1);
    EXPECT_THAT(Lines(), ElementsAre(Has("Datenbank-Fehler")));
    for (const QString& file : files)
        QFile::rename(folder.filePath('x' + file), folder.filePath(file));
    Refresh();
    EXPECT_EQ(Rows(Leg2, 3), before);
}

TEST_F(IntermediateList, XMLNamesTheControlsInTheirLeg) {
    Choose(Leg2Key, "1;0;1 (31);3 (33);");
    WK.Set("Teiln", Team("G"), {{"NCKen2", Wertung::Disqu}});
    AddCard("G2", "33=44"); // the finish is missing
    OpenList();
    const QString xml = Export(TExportTyp::XML3).remove("\r\n");
    EXPECT_FALSE(xml.contains("$$$") || xml.contains("%%%"));
    EXPECT_EQ(xml.count("SplitTimeControls"), 1);
    const QString leg2 = xml.section("<ClassResult>", 2, 2).section("</ClassResult>", 0, 0);
    EXPECT_TRUE(leg2.contains("<Leg/><Leg maxNumberOfCompetitors=\"9\">"
                              "<!-- SplitTimeControls: 31,33 --></Leg><Leg/>"));
    const auto resultOf = [&](const QString& runner) {
        return ReadXML(leg2)
            .join(',')
            .section("Family " + runner, 1)
            .section("TeamResult", 0, 0)
            .toStdString();
    };
    EXPECT_THAT(resultOf("A2"), HasSubstr("OverallResult,Time 3600,Position 1,Status OK,"));
    EXPECT_THAT(resultOf("A2"), HasSubstr("SplitTime status=Missing,ControlCode 31,"
                                          "SplitTime,ControlCode 33,Time 720"));
    EXPECT_THAT(resultOf("D2"), HasSubstr("OverallResult,Time 3300,Status NotCompeting"));
    EXPECT_THAT(resultOf("G2"), Not(HasSubstr("OverallResult")));
    EXPECT_THAT(resultOf("G2"), HasSubstr("Status Active"));
    WK.Daten().NzDatum = QDateTime::currentDateTime().addDays(1);
    WK.Daten().WriteWKCfg(0);
    Refresh();
    EXPECT_FALSE(Export(TExportTyp::XML3).contains("<Status>Active</Status>")) << "not started yet";

    const QString schema = qEnvironmentVariable("QV_OUTSIDE") + "/iof/3.0/IOF.xsd";
    if (!QFile::exists(schema) || QStandardPaths::findExecutable("xmllint").isEmpty()) {
        GTEST_SKIP() << "needs the schemas in QV_OUTSIDE, and xmllint";
    }
    EXPECT_EQ(QProcess::execute(
                  "xmllint", {"--noout", "--nonet", "--schema", schema, list->LastExportDateiName}),
              0);
}

TEST_F(IntermediateList, CSVHasFourColumnsForEachControl) {
    WK.Add("Bahnen", {{"BahnNr", 1}, {"Bez", "Lang"}});
    WK.Add("BahnTeil",
           {{"BahnNr", 1}, {"TbNr", 1}, {"Var", "A"}, {"BahnKm", 4.2}, {"CodeNr1", 31}});
    WK.Set("TeilnSt", Runner("A2"), {{"Var", "A"}});
    AddRadioControls(WK, "H21", 1, {41, 42, 43, 44, 45, 46, 47, 48, 49, 50, 51});
    OpenList();
    const QStringList lines = Export(TExportTyp::CSV).split("\r\n", Qt::SkipEmptyParts);
    const QStringList heads = ReadColumns(lines.value(0));
    EXPECT_EQ(heads.size(), 74);
    EXPECT_EQ(lines.size(), 1 + 8 + 8 + 7);
    EXPECT_EQ(ReadColumns(lines.filter("\"A1\"").value(0)).size(), 74);
    const QStringList line = ReadColumns(lines.filter("\"A2\"").value(0));
    EXPECT_EQ(line.size(), 74 - 7 * 4);
    EXPECT_EQ(line.mid(heads.indexOf("Bahnnummer")).join('|').toStdString(),
              "1|Lang|4,2||1|A|60:00|0|1|1|31|||2|32|||3|33|42:00|2");
}
