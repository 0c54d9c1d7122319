#include "results/ResultLists.h"
#include "results/lists/QVRptErgBahnen.h"
#include "results/lists/QVRptErgClubs.h"

#include <QProcess>
#include <QStandardPaths>

using testing::ElementsAre;

class ResultExport : public ResultsOfRace {
protected:
    // Returns the validator's error messages.
    std::string Faults(const QString& option, const QString& schema) const {
        QProcess lint;
        lint.start("xmllint", {"--noout", "--nonet", option, schema, window->LastExportDateiName});
        lint.waitForFinished(-1);
        return lint.exitCode() == 0 ? "" : lint.readAllStandardError().toStdString();
    }
    // Returns these columns of the line that contains the text.
    static QString Columns(const QString& csv, const QString& text, const QStringList& heads) {
        const QStringList lines = csv.split("\r\n");
        const QStringList line = ReadColumns(lines.filter(text).value(0));
        QStringList values;
        for (const QString& head : heads) values += line.value(ReadColumns(lines[0]).indexOf(head));
        return values.join('|');
    }
};

TEST_F(ResultExport, IOF3MatchesTheStoredFile) {
    Open(ErgCode::Kat);
    const QString xml = Export(TExportTyp::XML3).remove('\r');
    EXPECT_FALSE(xml.contains("$$$") || xml.contains("%%%"));
    // Leaves out the header, which contains the time of the export. Begins a new line for each
    // class, team and runner.
    QString compact = xml.mid(xml.indexOf("<ClassResult>")).remove('\n');
    compact.replace(QRegularExpression("<(ClassResult|TeamResult|TeamMemberResult)>"), "\n<\\1>");
    ExpectStored("classes.xml", compact.mid(1) + '\n');
}

TEST_F(ResultExport, FilesAreValidDuringTheRace) {
    const QString iof = qEnvironmentVariable("QV_OUTSIDE") + "/iof/";
    if (!QFile::exists(iof) || QStandardPaths::findExecutable("xmllint").isEmpty()) {
        GTEST_SKIP() << "needs the schemas in QV_OUTSIDE, and xmllint";
    }
    const auto check = [&](TBaseReportForm* list) {
        SCOPED_TRACE(list->ReportWriter.ReportId);
        Export(TExportTyp::XML3);
        EXPECT_EQ(Faults("--schema", iof + "3.0/IOF.xsd"), "");
        if (!list->ReportWriter.AllowXML) return;
        // The order of runners on a leg isn't part of the standard.
        const QString xml = Export(TExportTyp::XML).remove(QRegularExpression("<TeamOrder>.*"));
        ReplaceFile(list->LastExportDateiName, xml.toUtf8());
        EXPECT_EQ(Faults("--dtdvalid", iof + "2.0.3/IOFdata.dtd"), "");
    };
    check(Open(ErgCode::Kat));
    check(Open(ErgCode::KatStrecken));
    check(Open<TQVRptErgBahnenForm>(ErgCode::Bahnen));
    check(Open<TQVRptErgClubsForm>(ErgCode::Clubs));
}

TEST_F(ResultExport, ClubsAreExportedByClass) {
    const auto classes = [&] {
        const QString xml = Export(TExportTyp::XML3);
        return xml.mid(xml.indexOf("<ClassResult>"));
    };
    Open(ErgCode::Kat);
    const QString ofClassList = classes();
    Open<TQVRptErgClubsForm>(ErgCode::Clubs);
    EXPECT_EQ(classes(), ofClassList);
}

TEST_F(ResultExport, IOF2ContainsThePlaces) {
    Open(ErgCode::Kat);
    const QString xml = Export(TExportTyp::XML);
    const qsizetype begin = xml.indexOf("<ClassResult>");
    const QStringList elements = ReadXML(xml.mid(begin, xml.indexOf("</ResultList>") - begin));
    EXPECT_THAT(elements.filter(QRegularExpression("^(TeamName|ResultPosition)")).mid(0, 6),
                ElementsAre("TeamName OLG Uri Cham", "ResultPosition 1", "TeamName OLG Uri Altdorf",
                            "ResultPosition 2", "TeamName Linz & Co Bern", "ResultPosition 2"));
}

// Others may store data while the dialog is open, or between the outputs of an automatic report.
TEST_F(ResultExport, ContainsTheSameDataAsTheList) {
    const auto files = [&] {
        QStringList texts;
        for (const TExportTyp typ : {TExportTyp::CSV, TExportTyp::XML3}) {
            const QString text = Export(typ, false);
            texts += text.mid(std::max<qsizetype>(0, text.indexOf("<ClassResult>")));
        }
        return texts;
    };
    for (const int code : {ErgCode::Kat, ErgCode::KatSplit, ErgCode::KatStrecken}) {
        SCOPED_TRACE(code);
        Open(code);
        const QStringList ofList = files();
        const int cham = Team("Cham");
        WK.Set("Teiln", cham, {{"NCKen3", 4}});
        WK.Set("TeilnSt", Runner("Altdorf1"), {{"Name", "Ersatz"}, {"Ziel", RaceTime("29")}});
        EXPECT_EQ(files(), ofList);
        Press(window, "F5");
        EXPECT_NE(files(), ofList);
        WK.Set("Teiln", cham, {{"NCKen3", 0}});
        WK.Set("TeilnSt", Runner("Ersatz"), {{"Name", "Altdorf1"}});
        Close();
    }
}

TEST_F(ResultExport, CSVColumnsMatchTheirHeaders) {
    Open(ErgCode::Kat);
    EXPECT_EQ(Columns(Export(TExportTyp::CSV), "Altdorf1",
                      {"Stnr", "Zeit", "Pl_Place", "Nachname3", "Zeit3", "Platz"}),
              "1|1:35:00|2|Gast|0:27:00|2");
    Open(ErgCode::KatSplit);
    EXPECT_EQ(
        Columns(Export(TExportTyp::CSV), "Davos2",
                {"Wertung", "Staffel", "Platz", "Stempel1", "Posten2", "Stempel2", "Posten4"}),
        "3|Linz & Co Davos||0:06:00|32|-----|");
    Open(ErgCode::KatStrecken);
    EXPECT_EQ(
        Columns(Export(TExportTyp::CSV), "Frick2", {"Zeit", "Platz", "Gesamtzeit", "Gesamtplatz"}),
        "0:30:00|3|1:02:00|3");
}

TEST_F(ResultExport, PreliminaryListsDisqualifyNobodyForAMissingFinish) {
    WK.Set("Teiln", Team("Genf"), {{"NCKen2", Wertung::Disqu}});
    for (const auto& [code, wertung] :
         {std::pair(ErgCode::KatVorl, "0|0"), {ErgCode::Kat, "4|4"}}) {
        Open(code);
        EXPECT_EQ(Columns(Export(TExportTyp::CSV), "Genf1", {"Wertung", "Wertung2"}), wertung);
    }
}
