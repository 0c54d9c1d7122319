#include "reports/output/PrintDispatch.h"
#include "reports/output/WebDispatch.h"
#include "startlists/lists/QVRptStlBahnen.h"
#include "startlists/lists/QVRptStlClubs.h"
#include "startlists/lists/QVRptStlKategorien.h"
#include "startlists/lists/QVRptStlStartzeiten.h"
#include "startlists/lists/QVRptStlTeilnehmer.h"
#include "startlists/massrestart/QVRptStlNotstart.h"
#include "startlists/massrestart/QVRptStlNotstartListe.h"
#include "startlists/restart/QVRptStlRestartClubs.h"
#include "startlists/restart/QVRptStlRestartKategorien.h"
#include "startlists/restart/QVRptStlRestartStartzeiten.h"
#include "startlists/restart/QVRptStlRestartTeilnehmer.h"
#include "support/data/Exports.h"
#include "support/data/Race.h"
#include "support/startlists/Reports.h"

#include <QProcess>
#include <QStandardPaths>

using testing::ElementsAre;

namespace {

class TSampleLabels : public ILabelPrint {
public:
    std::vector<QHash<int, QString>> Labels;

    void WriteNewHeader(int) override {}
    void WriteNewLabel() override { Labels.emplace_back(); }
    void WriteFeld(const QString& text, int feldId, int) override { Labels.back()[feldId] += text; }
    void WriteFeldtextAll(const QString&) override {}
    void WriteDaze(const QString&) override {}
    void DeleteFields(int feldId) override { Labels.back().remove(feldId); }
};

// H21 restarts leg 2 at 11:00. Team a has an extra runner there, b is out of competition and starts
// in the mass restart, v is a vacant team, and r holds an additional card.
class StartLists : public StartReportTest {
protected:
    StartLists() {
        InstallPublishAndExportOutputs();
        wk.Add(Club::Table, {{Club::Abk, "OLG"}, {Club::Ort, "Uri"}, {Club::Nat, "SUI"}});
        wk.Add(Club::Table, {{Club::Ort, "Bern"}});
        wk.Add(Club::Table, {{Club::Ort, "Leer"}});
        wk.Add(Club::Table, {{Club::ClubNr, VakantClubNr}, {Club::Ort, "Vakant"}});
        wk.Add(Club::Table, {{Club::ClubNr, BckClubNr}, {Club::Ort, "Reserve"}});
        for (const char* bez : {"Lang", "Kurz"}) wk.Add(Bahnen::Table, {{Bahnen::Bez, bez}});
        AddRace(wk, R"(
            H21 AnzL=2 KatLang=Herren KatTx=Elite BahnNr1=1 BahnNr2=1 RestartZ2=60 NotStartZ12=80
                a 33 -  StartNr=3 ClubNr=1 Start2=63 Num1=0
                b 55 M- StartNr=1 ClubNr=2 AKKen=true
                c 30 -  StartNr=2 ClubNr=1 Start2=60
                v -  -  StartNr=4 ClubNr=0
            D21 AnzL=3 KatLang=Damen StartZ1=10 BahnNr1=1 BahnNr2=2 BahnNr3=1
                d - - - StartNr=0 ClubNr=1
            H14 AnzL=2 KatLang=Knaben StartZ1=20 BahnNr1=2 BahnNr2=2
            R AnzL=1 KatNr=11000 BahnNr1=1
                r -     StartNr=3 ClubNr=1000000)");
        for (const auto& [team, lNr, name] :
             {std::tuple{1, 201, "ax"}, {1, 202, "N.N."}, {4, 201, "N.N."}}) {
            wk.Add(TeilnSt::Table, {{TeilnSt::StIdNr, team},
                                    {TeilnSt::LNr, lNr},
                                    {TeilnSt::Xtra, true},
                                    {TeilnSt::Name, name}});
        }
        wk.Set(TeilnSt::Table, 1, {{TeilnSt::ChipNr, 4711}, {TeilnSt::Jgg, 2005}});
    }

    // Opens a list of teams without their runners.
    template <class Form>
    Form* OpenTeams() {
        Form* const form = Open<Form>();
        if (form->fld_MitNamen->isChecked()) Click(form->fld_MitNamen);
        Press(window, "F5");
        return form;
    }
    template <class... Keys>
    void Choose(QWidget* box, const Keys&... keys) {
        box->setFocus();
        Press(window, keys...);
    }
    QStringList Starts() const { return Lines({Feld::Startzeit, Feld::LNr, Feld::Nachname}); }

    QStringList Labels(const std::vector<int>& feldIds) {
        TSampleLabels sample;
        const QScopedValueRollback<ILabelPrint*> printing(window->LabelPrintout, &sample);
        window->OpenTables();
        window->WriteLabels();
        window->CloseTables();
        QStringList labels;
        for (const auto& label : sample.Labels) {
            QStringList texts;
            for (const int id : feldIds) texts += label.value(id);
            labels += texts.join('|');
        }
        return labels;
    }
    QString Export(TExportTyp typ) {
        window->ReportWriter.ExportTyp = typ;
        window->ReportWriter.CSVFilename = window->ReportWriter.XMLFilename =
            Out.filePath("export");
        window->WriteExportFile();
        return QString::fromUtf8(ReadWholeFile(window->LastExportDateiName));
    }
    // Returns the CSV file's first field, and then each team's bib number: "QV0009_V12 1 2 3".
    QString CSVTeams() {
        const QStringList lines = Export(TExportTyp::CSV).split("\r\n", Qt::SkipEmptyParts);
        QStringList texts{ReadColumns(lines[0])[0]};
        for (const QString& line : lines.mid(1)) texts += ReadColumns(line).value(1);
        return texts.join(' ').trimmed();
    }
    QString XMLTeams() {
        const QString xml = Export(TExportTyp::XML3);
        QStringList numbers;
        for (const auto& match : QRegularExpression("<BibNumber>(\\d+)").globalMatch(xml)) {
            numbers += match.captured(1);
        }
        return numbers.join(' ');
    }

    ExportSettings Settings;
    QTemporaryDir Out;
};

// --- Lists of teams ---

TEST_F(StartLists, ByClassListsTeamsWithTheirRunners) {
    auto* list = Open<TQVRptStlKategorienForm>();
    EXPECT_THAT(Lines({Feld::KatTx, Feld::LfdNr, Feld::StartNr, Feld::Staffel, Feld::KatKurz,
                       Feld::Anzahl, Feld::Nat, Feld::Num1, Feld::Startzeit, Feld::LNr,
                       Feld::Nachname, Feld::Jgg, Feld::ChipNr}),
                ElementsAre("# H21  (4)|Start: 10:00:00", "Elite",                   //
                            "1|1|AK_notclass Bern b|H21|4|10:00:00", "1|b1", "2|b2", //
                            "2|2|OLG Uri c|H21|4|SUI|10:00:00", "1|c1", "2|c2",      //
                            "3|3|OLG Uri a|H21|4|SUI|0|10:00:00", "1|a1|05|4711", "2|a2", "*2|ax",
                            "4|4|Vakant v|H21|4|10:00:00", "1|v1", "2|v2", //
                            "# D21  (1)|Start: 10:10:00",                  //
                            "1|0|OLG Uri d|D21|1|SUI|10:10:00", "1|d1", "2|d2", "3|d3"));
    EXPECT_EQ(CSVTeams(), "QV0009_V12 1 2 3 4");
    EXPECT_EQ(XMLTeams(), "1 2 3 4");

    Click(list->fld_MitNamen);
    Choose(list->fld_RptSubIndex, "Down", "F5");
    EXPECT_THAT(Lines({Feld::StBez, Feld::Nachname}), ElementsAre("v", "a", "c", "b", "d"));
    EXPECT_FALSE(window->ReportWriter.RptLabelListe[2].HeaderAusgeben);
    window->close();
    Settle();
    EXPECT_FALSE(Open<TQVRptStlKategorienForm>()->fld_MitNamen->isChecked());
}

TEST_F(StartLists, CanBeSortedByClubTeamOrStartTime) {
    OpenTeams<TQVRptStlClubsForm>();
    EXPECT_THAT(Lines({Feld::ClubNr, Feld::Verein, Feld::LfdNr, Feld::StBez}),
                ElementsAre("# 0|Vakant  (1)", "Vakant|1|v", "# 1|OLG Uri  (3)", "OLG Uri|1|d",
                            "OLG Uri|2|c", "OLG Uri|3|a", "# 2|Bern  (1)", "Bern|1|b"));
    OpenTeams<TQVRptStlTeilnehmerForm>();
    EXPECT_THAT(Lines({Feld::LfdNr, Feld::StBez}), ElementsAre("b", "a", "c", "d", "v"));
    OpenTeams<TQVRptStlStartzeitenForm>();
    EXPECT_THAT(Lines({Feld::Startzeit, Feld::StBez}),
                ElementsAre("# Startzeit: 10:00:00  (4)", "10:00:00|b", "10:00:00|c", "10:00:00|a",
                            "10:00:00|v", "# Startzeit: 10:10:00  (1)", "10:10:00|d"));
}

TEST_F(StartLists, ByCourseListsClassesThatRunItOnAllLegs) {
    OpenTeams<TQVRptStlBahnenForm>();
    const std::vector<int> fields{Feld::BahnBez, Feld::StBez};
    const QStringList herren{"# Lang  (4)", "b", "c", "a", "v"};
    EXPECT_EQ(Lines(fields), herren);
    EXPECT_EQ(Lines({Feld::Startzeit})[0], "# Start: 10:00:00");
    // Imported courses have one variant, one for each leg, or all combinations of their forks.
    for (const int anzVar : {1, 2, 27}) {
        wk.Set(Bahnen::Table, 1, {{Bahnen::SimpleModus, true}, {Bahnen::AnzVar, anzVar}});
        Press(window, "F5");
        EXPECT_EQ(Lines(fields), herren) << anzVar;
    }
}

TEST_F(StartLists, LabelsAreForTheSelectedLegs) {
    auto* list = Open<TQVRptStlKategorienForm>();
    const auto names = [&] { return Labels({Feld::Nachname}).join(' '); };
    // The team that takes the vacant place may have an extra runner, who needs a map.
    const QString all = "b1 b2 c1 c2 a1 a2 ax v1 v2 N.N. d1 d2 d3";
    EXPECT_EQ(names(), all);
    const QStringList labels =
        Labels({Feld::Wettkampf, Feld::Staffel, Feld::Verein, Feld::BahnBez, Feld::Startzeit});
    EXPECT_EQ(labels[1], "Pokal|AK_notclass Bern b|Bern|Lang|11:20:00");
    EXPECT_EQ(labels[11], "Pokal|OLG Uri d|OLG Uri|Kurz|");

    Choose(list->fld_SelectLNr, "F4", "Home", "Down", "Down", "Space", "Down", "Space", "Enter");
    EXPECT_EQ(names(), "b2 c2 a2 ax v2 N.N. d2 d3");
    Choose(list->fld_SelectLNr, "F4", "Home", "Down", "Down", "Space", "Enter");
    EXPECT_EQ(names(), "d3");
    Choose(list->fld_SelectLNr, "F4", "Home", "Down", "Down", "Down", "Space", "Enter");
    EXPECT_EQ(names(), all);
}

TEST_F(StartLists, ClubFilesArePassedToTheMailWindow) {
    struct : TBoardMainForm {
        void HandleMessage(TZNMessage& message) override {
            if (auto* mails = message.As<TSendMailsMsg>()) Reports.push_back(mails->Code);
        }
    } main;
    InstallPrintOutputs();
    Open<TQVRptStlClubsForm>()->ReportWriter.PdfFileName = Out.filePath("Start.pdf");
    SetMainForm(&main);
    InNextDialog([](TZNForm* dialog) { Click(dialog->findChild<QWidget*>("btn_OK")); });
    Click(window->miSendEMails);
    Click(window->miSendEMailsPDF);
    EXPECT_THAT(main.Reports, ElementsAre(4090202));
    SetMainForm(&Main);
}

// The lists are published, and runners mustn't see others' forks.
TEST_F(StartLists, XMLContainsCoursesWithoutForks) {
    Open<TQVRptStlKategorienForm>();
    wk.Set(TeilnSt::Table, 1, {{"Var", "A"}});
    for (const char* var : {"A", "B"}) {
        wk.Add(BahnTeil::Table,
               {{"BahnNr", 1}, {"TbNr", 1}, {"Var", var}, {"BahnKm", 4.25}, {"CodeNr1", 31}});
        Press(window, "F5");
        EXPECT_EQ(Export(TExportTyp::XML3).contains("<Length>4250</Length>"), *var == 'A');
        EXPECT_EQ(Export(TExportTyp::XML).contains(">4250</CourseLength>"), *var == 'A');
    }
}

TEST_F(StartLists, XMLIsValid) {
    const QString iof = qEnvironmentVariable("QV_OUTSIDE") + "/iof/";
    if (!QFile::exists(iof) || QStandardPaths::findExecutable("xmllint").isEmpty()) {
        GTEST_SKIP() << "needs the schemas in QV_OUTSIDE, and xmllint";
    }
    const auto faults = [&](const QString& option, const QString& schema) {
        QProcess lint;
        lint.start("xmllint",
                   {"--noout", "--nonet", option, iof + schema, window->LastExportDateiName});
        lint.waitForFinished(-1);
        return lint.exitCode() == 0 ? "" : lint.readAllStandardError().toStdString();
    };
    const auto check = [&](TBaseReportForm* list) {
        SCOPED_TRACE(list->ReportWriter.ReportId);
        EXPECT_TRUE(Export(TExportTyp::XML3).contains("<TeamMemberStart>"));
        EXPECT_EQ(faults("--schema", "3.0/IOF.xsd"), "");
        // The order of runners on a leg isn't part of the standard.
        const QString xml = Export(TExportTyp::XML).remove(QRegularExpression("<TeamOrder>.*"));
        EXPECT_TRUE(xml.contains("<PersonStart>"));
        ReplaceFile(list->LastExportDateiName, xml.toUtf8());
        EXPECT_EQ(faults("--dtdvalid", "2.0.3/IOFdata.dtd"), "");
    };
    check(Open<TQVRptStlKategorienForm>());
    check(Open<TQVRptStlBahnenForm>());
    check(Open<TQVRptStlRestartKategorienForm>());
}

// --- Restarts ---

TEST_F(StartLists, RestartByClassHasALineForEachRunner) {
    auto* list = Open<TQVRptStlRestartKategorienForm>();
    EXPECT_THAT(Lines({Feld::LfdNr, Feld::KatKurz, Feld::Startzeit, Feld::LNr, Feld::Nachname}),
                ElementsAre("# H21  QV_Strecke 2  (3)|Start: 11:00:00", "1|H21|11:00:00|2|c2",
                            "2|H21|11:03:00|2|a2", "3|H21|11:03:00|*2|ax", "4|H21|11:20:00|2|b2"));
    EXPECT_THAT(Labels({Feld::Staffel, Feld::Nachname, Feld::Startzeit}),
                ElementsAre("OLG Uri c|c2|11:00:00", "OLG Uri a|a2|11:03:00",
                            "OLG Uri a|ax|11:03:00", "AK_notclass Bern b|b2|11:20:00"));
    EXPECT_EQ(CSVTeams(), "QV0009_V12 2 3 3 1");
    EXPECT_EQ(XMLTeams(), "2 3 3 1");
    const QString xml = Export(TExportTyp::XML3);
    for (const char* start : {"T10:00:00", "T11:00:00", "T11:03:00", "T11:20:00"}) {
        EXPECT_TRUE(xml.contains(QRegularExpression(QString("<StartTime>.*") + start))) << start;
    }

    Click(list->rb_ZeitenNotstart);
    Press(window, "F5");
    EXPECT_THAT(Lines({Feld::Nachname}), ElementsAre("b2"));
    Click(list->rb_ZeitenNormal);
    Choose(list->fld_RptSubIndex, "Down", "F5"); // by number, including runners without a start
    EXPECT_THAT(Starts().mid(1),
                ElementsAre("11:00:00|2|c2", "11:03:00|2|a2", "11:03:00|*2|ax", "2|v2"));
}

TEST_F(StartLists, RestartCanBeSortedByClubRunnerOrTime) {
    Open<TQVRptStlRestartClubsForm>();
    EXPECT_THAT(Lines({Feld::Verein, Feld::Nachname}),
                ElementsAre("# Vakant  (1)", "Vakant|v2", "# OLG Uri  (3)", "OLG Uri|c2",
                            "OLG Uri|a2", "OLG Uri|ax", "# Bern  (1)", "Bern|b2"));
    const QString c = "11:00:00|2|c2", a = "11:03:00|2|a2", x = "11:03:00|*2|ax",
                  b = "11:20:00|2|b2";
    Open<TQVRptStlRestartTeilnehmerForm>();
    EXPECT_THAT(Starts(), ElementsAre(b, c, a, x));

    auto* list = Open<TQVRptStlRestartStartzeitenForm>();
    EXPECT_THAT(Starts(), ElementsAre(c, a, x, b));
    Click(list->fld_StartZVon);
    Press(window, "11:03:00");
    EXPECT_TRUE(list->RebuildForOutput()); // as each output does, without "Aktualisieren"
    EXPECT_THAT(Starts(), ElementsAre(a, x, b));
    Click(list->fld_StartZbis);
    Press(window, "11:0");
    EXPECT_FALSE(list->RebuildForOutput());
    Press(window, "3:00", "F5");
    window->close();
    Settle();
    Open<TQVRptStlRestartStartzeitenForm>();
    EXPECT_THAT(Starts(), ElementsAre(a, x));

    // On the second day of a long race.
    wk.Daten().ChipOptions.WKDauerSI = WKDauerUeber24h;
    wk.Daten().WriteWKCfg(0);
    wk.Set(Kat::Table, 1, {RaceField("RestartZ2=1500"), RaceField("NotStartZ12=1520")});
    wk.Set(Teiln::Table, 1, {RaceField("Start2=1503")});
    wk.Set(Teiln::Table, 3, {RaceField("Start2=1500")});
    Press(window, "F5");
    EXPECT_THAT(Starts(), ElementsAre(a, x));

    window->close();
    Settle();
    wk.Daten().NzDatum = wk.Daten().NzDatum.addDays(7); // another competition
    wk.Daten().WriteWKCfg(0);
    EXPECT_TRUE(Open<TQVRptStlRestartStartzeitenForm>()->fld_StartZVon->IsNull());
}

TEST_F(StartLists, RestartNamesRunnersWithoutAStart) {
    wk.Set(Kat::Table, 1, {RaceField("NotStartZ12=-")});
    wk.Set(Teiln::Table, 1, {RaceField("Start2=-")}); // finished after the calculation
    const auto check = [&] {
        EXPECT_THAT(Starts().last(3), ElementsAre("2|b2", "2|a2", "*2|ax"));
        EXPECT_THAT(Remarks(), ElementsAre("*** Ohne Startzeit, denn die Strecke hat keinen "
                                           "Notstart (Fenster \"Notstart\"): 1",
                                           "*** Ohne Startzeit, denn sie ist noch nicht berechnet "
                                           "(Fenster \"Neustart\"): 2"));
    };
    Open<TQVRptStlRestartKategorienForm>();
    check();
    Open<TQVRptStlRestartStartzeitenForm>();
    check();
}

// --- Mass restarts ---

TEST_F(StartLists, MassRestartOverviewCombinesLegs) {
    wk.Set(Kat::Table, 2, {RaceField("NotStartZ12=80"), RaceField("NotStartZ13=80")});
    wk.Set(Kat::Table, 3, {RaceField("NotStartZ12=70")});
    Open<TQVRptStlNotstartForm>();
    EXPECT_THAT(Lines({Feld::Notstart, Feld::KatKurz, Feld::LNr, Feld::Startzeit}),
                ElementsAre("11:10:00|H14|2|10:20:00", "11:20:00|H21|2|10:00:00",
                            "11:20:00|D21|2,3|10:10:00"));
}

TEST_F(StartLists, MassRestartListOmitsRunnersWithAnEarlierHandover) {
    wk.Set(Kat::Table, 2, {RaceField("NotStartZ12=50")});
    Open<TQVRptStlNotstartListeForm>();
    const std::vector<int> fields{Feld::Notstart, Feld::KatKurz, Feld::LNr, Feld::Nachname};
    const QStringList fixed{"# Notstart-Zeit: 11:20:00  (1)", "AK_notclass H21|2#|b2"};
    const QStringList both = QStringList{"# Notstart-Zeit: 10:50:00  (1)", "D21|2|d2"} + fixed;
    const struct {
        const char* Leg1;
        bool IsListed;
    } cases[] = {{"-", true}, {"49", false}, {"50", true}, {"51", true}, {"-/1", true}};
    for (const auto& [leg1, isListed] : cases) {
        Competition::TValues team;
        AddRaceLeg(team, 1, leg1);
        wk.Set(Teiln::Table, wk.Find(Teiln::Table, Teiln::StBez, "d"), team);
        Press(window, "F5");
        EXPECT_EQ(Lines(fields), isListed ? both : fixed) << leg1;
    }
}

} // namespace
