// Tests the text files and HTML pages of reports. The tests write the lines of these reports
// themselves, without a report window.
#include "data/export/FeldIds.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/config/ProgTexts.h"
#include "reports/publish/HTMLGroups.h"
#include "reports/publish/OutputFolder.h"
#include "reports/publish/ZNReportHTML.h"
#include "reports/publish/ZNReportTxt.h"
#include "support/framework/Windows.h"
#include "support/reports/LayoutFolders.h"
#include "tables/dataset/AnsiText.h"

namespace {

const QString Hostile = R"(A & B <i>"x"</i>)";

class Published : public testing::Test {
protected:
    Published() {
        Report.ListTitel = "Startliste";
        Report.HTMLFileName = Out / "Liste.html";
        Report.TXTFilename = Out / "Liste.txt";
        Report.ZoomFaktor = 100;
        Report.DefaultFont.Size = 10;
        // The name is written first, but on the page the number is to the left of it.
        Report.WriteLabel(1, "Name", true, 254, 508, pmLeft, Feld::Name);
        Report.WriteLabel(1, "Nr", true, 0, 254, pmRight, Feld::StartNr);
        Report.WriteLabel(1, "Chip", false, 762, 254, pmLeft, Feld::ChipNr);
        Report.ShowRptLabel(1);
    }
    void GroupBy(TTeilnReportTyp typ, int captionFeld, int keyFeld) {
        Report.TeilnReportTyp = typ;
        TZNFont font = CreateArialFont();
        font.Bold = true;
        font.Color = QColor(0x12, 0xAB, 0x00);
        Report.WriteHeaderLabel("Gruppe", true, 0, 762, pmLeft, captionFeld, &font);
        Report.WriteHeaderLabel("Kurz", true, 762, 254, pmCenter, keyFeld);
    }
    void Header(const QString& caption, const QString& key) {
        Report.WriteHeader(caption + '\t' + key + '\t', ++idNr_);
    }
    void Line(const QString& name, const QString& nr = "1") {
        Report.WriteList(1, name + '\t' + nr + "\tsecret\t", ++idNr_);
    }
    void Clubs(int count) {
        Report.ClearReport();
        for (int i = 1; i <= count; ++i) {
            Header(i == 1 ? Hostile + " (1)" : "Altdorf (1)", QString::number(i));
            Line("Meier");
        }
    }
    void WriteHTML() {
        Report.CalcSizes();
        TZNReportHTML(Report, Head).Print();
    }
    QStringList WriteText() {
        TZNReportTxt(Report, Head).Print();
        return FromAnsi(Out.Bytes("Liste.txt").toStdString()).split("\r\n");
    }
    QString Uploads() const {
        QStringList files;
        for (const TUploadFile& file : Report.UploadFiles) {
            files += QFileInfo(file.FileName).fileName() +
                     (file.HeaderIndex < 0 ? "" : ':' + QString::number(file.HeaderIndex));
        }
        return files.join(' ');
    }
    // Compares the page with the stored one, except for time and version. Line ends must be CR LF.
    void ExpectAsStored(const QString& name, const QString& stored) const {
        ASSERT_TRUE(Out.Bytes(name).startsWith("\xEF\xBB\xBF"));
        QString page = Out.Text(name).remove(QChar::ByteOrderMark);
        EXPECT_EQ(page.count('\n'), page.count("\r\n"));
        const QString time = QRegularExpression("Time: (.*) -->").match(page).captured(1);
        if (!time.isEmpty()) page.replace(time, "TIME");
        page.replace("Application: " + GetAppVersionText(), "Application: VERSION");
        page.replace(FullProgramName(), "PROGRAM").remove('\r');
        QFile file(QV_SOURCE_DIR "/tests/reports/publish/pages/" + stored);
        ASSERT_TRUE(file.open(QIODevice::ReadOnly)) << stored.toStdString();
        const QByteArray expected = file.readAll();
        // If the page differs, it is saved in the test program's folder.
        if (page.toUtf8() != expected)
            ReplaceFile(QCoreApplication::applicationDirPath() + "/written-" + stored,
                        page.toUtf8());
        EXPECT_EQ(page.toStdString(), expected.toStdString()) << stored.toStdString();
    }

    LayoutFolders Folders;
    OutputFolder Out;
    TZNReportWriter Report{nullptr, nullptr};
    TReportHead Head{"Staffel <Süd>", "links", "rechts", true};

private:
    int idNr_ = 0;
};

} // namespace

// --- HTML ---

TEST_F(Published, ClassListOnOnePage) {
    GroupBy(trtKategorie, Feld::KatLang, Feld::KatKurz);
    Report.ClearReport();
    Header("Herren (3/12)", "H21 (3)");
    Report.WriteLeer();
    Line("Müller", "101");
    Line(RptMark::Bold + (RptMark::Italic + Hostile), "102");
    Report.WriteLeer();
    Report.WriteFF();
    Line("Huber", "103");
    Report.WriteStrich();
    Header("Damen", "D\"21");
    Line("Moser", "201");
    Report.WriteLog("1 < 2");
    WriteHTML();
    ExpectAsStored("Liste.html", "Classes.html");
    EXPECT_EQ(Uploads(), "Liste.html");
    EXPECT_EQ(Out.Names(), "Liste.html");
}

TEST_F(Published, LongNamesContinueInEmptyColumnsBehindThem) {
    Report.RptLabelListe[1][2].ShowField = true;
    Report.WriteList(1, "Müller\t1\t\t", 1);
    Line("Müller");
    WriteHTML();
    const QString page = Out.Text("Liste.html");
    EXPECT_TRUE(page.contains("<td colspan=2><nobr>Müller</nobr></tr>"));
    EXPECT_TRUE(page.contains("<td><nobr>Müller</nobr><td>secret</tr>"));
}

TEST_F(Published, ClubListOnSeveralPages) {
    GroupBy(trtClub, Feld::Verein, Feld::ClubNr);
    Report.HTMLSeitentrennen = true;
    Clubs(2);
    WriteHTML();
    ExpectAsStored("Liste.html", "Clubs.html");
    ExpectAsStored("Liste_0001.html", "Clubs_0001.html");
    ExpectAsStored("Liste_0002.html", "Clubs_0002.html");
    EXPECT_TRUE(Out.Text("Liste.css").contains("#c00 { background-color: #ebffeb;"));
    EXPECT_EQ(Uploads(), "Liste_0001.html:1 Liste_0002.html:3 Liste.html Liste.css");
}

TEST_F(Published, OnlyItsOwnOldPagesAreDeleted) {
    GroupBy(trtClub, Feld::Verein, Feld::ClubNr);
    Report.HTMLSeitentrennen = true;
    Out.Put("Liste_alt.html", "mine");
    Out.Put("Liste_2024.html", "mine");
    Clubs(3);
    WriteHTML();
    Clubs(1);
    WriteHTML();
    EXPECT_EQ(Out.Names(), "Liste.css Liste.html Liste_0001.html Liste_2024.html Liste_alt.html");
    Report.HTMLSeitentrennen = false;
    WriteHTML();
    EXPECT_EQ(Out.Names(), "Liste.css Liste.html Liste_2024.html Liste_alt.html");
}

TEST_F(Published, MainPageListsGroupsOfOtherTypes) {
    GroupBy(trtKeine, Feld::Verein, Feld::ClubNr);
    Report.HTMLSeitentrennen = true;
    Report.HTMLFileName = Out / "A#B.html";
    Clubs(2);
    WriteHTML();
    EXPECT_TRUE(
        Out.Text("A#B.html")
            .contains(R"(<tr id=ev><td><nobr><a href="A%23B_0002.html">Altdorf (1)</a></nobr>)"
                      R"(<td style="text-align: center;"><a href="A%23B_0002.html">2</a></tr>)"));
    EXPECT_FALSE(Out.Text("A#B.html").contains("<i>"));
    EXPECT_TRUE(Out.Text("A#B_0001.html").contains(R"(<a href="A%23B.html">Zurueck)"));

    Report.HTMLCSSinSeiten = true;
    WriteHTML();
    EXPECT_FALSE(Out.Text("A#B_0001.html").contains("href"));
    EXPECT_EQ(Uploads(), "A#B_0001.html:1 A#B_0002.html:3 A#B.html");
}

TEST_F(Published, SplitListWithoutGroupsIsOnItsMainPage) {
    Report.HTMLSeitentrennen = true;
    Line("Meier");
    for (const TTeilnReportTyp typ : {trtClub, trtKeine}) {
        Report.TeilnReportTyp = typ;
        WriteHTML();
        EXPECT_TRUE(Out.Text("Liste.html").contains("Meier"));
        EXPECT_EQ(Uploads(), "Liste.html Liste.css");
    }
}

TEST_F(Published, PagesWithATimeStampLinkToEachOther) {
    GroupBy(trtClub, Feld::Verein, Feld::ClubNr);
    Report.HTMLSeitentrennen = Report.PublishUniqueFileNames = true;
    Clubs(1);
    WriteHTML();
    const QString stem = Out.Names().section(".css", 0, 0);
    ASSERT_EQ(Out.Names(), QString("%1.css %1.html %1_0001.html").arg(stem));
    EXPECT_NE(stem, "Liste");
    EXPECT_TRUE(Out.Text(stem + ".html").contains("URL=" + stem + "_0001.html"));
    EXPECT_TRUE(Out.Text(stem + "_0001.html").contains('"' + stem + ".css"));
}

TEST_F(Published, RunnersAreNotListedUnderAnEmptyClass) {
    GroupBy(trtKategorie, Feld::KatLang, Feld::KatKurz);
    Header("Leer", "L");
    Report.WriteLeer();
    Header("Herren", "H");
    Report.WriteHeader("Zweite Zeile\t\t", Report.ZeilenListe.back().IdNr);
    Line("Meier");
    WriteHTML();
    EXPECT_TRUE(Out.Text("Liste.html").contains("<nobr>Herren"));
    EXPECT_FALSE(Out.Text("Liste.html").contains("Zweite Zeile"));
}

TEST_F(Published, RowsWithAFixedColourRestartTheAlternation) {
    Report.HTMLColorZeile[1] = true;
    for (const int idNr : {-1, 7, -1, -1, 8}) Report.WriteList(1, "a\t1\t\t", idNr);
    const auto colours = [&] {
        WriteHTML();
        QStringList ids;
        for (const auto& row : QRegularExpression("<tr( id=(\\w+))?><td id=rb>1")
                                   .globalMatch(Out.Text("Liste.html"))) {
            ids += row.captured(2);
        }
        return ids.join(',');
    };
    EXPECT_EQ(colours(), ",fix,,ev,fix");
    Report.HTMLColorEven = false;
    EXPECT_EQ(colours(), ",,,,");
}

TEST_F(Published, EightBitPagesKeepAllLettersAndContainNoTagsFromNames) {
    Report.HTMLExportUTF8 = false;
    Line("Dvořák ≮b≯");
    WriteHTML();
    EXPECT_TRUE(Out.Bytes("Liste.html").startsWith("<!DOCTYPE"));
    EXPECT_TRUE(Out.Bytes("Liste.html").contains("charset=windows-1252"));
    EXPECT_TRUE(Out.Bytes("Liste.html").contains("Dvo&#345;\xE1k &#8814;b&#8815;"));
}

TEST_F(Published, EmptyAndFailedOutputsAreNotListed) {
    WriteHTML();
    EXPECT_EQ(Out.Names(), "");

    GroupBy(trtClub, Feld::Verein, Feld::ClubNr);
    Report.HTMLSeitentrennen = true;
    Clubs(2);
    QDir().mkdir(Out / "Liste_0002.html");
    EXPECT_THROW(WriteHTML(), EFileError);
    EXPECT_EQ(Uploads(), "");
}

TEST(GroupLinks, OmitTheCountButNoOtherTextInBrackets) {
    for (const auto& [text, stripped] :
         std::vector<std::pair<QString, QString>>{{"H21 (12)", "H21"},
                                                  {"H21 (3/12)", "H21"},
                                                  {"H21 (kurz) (2)", "H21 (kurz)"},
                                                  {"H21 (kurz)", "H21 (kurz)"},
                                                  {"H21 (1/2/3)", "H21 (1/2/3)"},
                                                  {"12)", "12)"}}) {
        EXPECT_EQ(StripCount(text), stripped);
    }
}

// --- Text ---

TEST_F(Published, TextFilesAlignColumnsWithSpacesOrTabs) {
    GroupBy(trtKategorie, Feld::KatLang, Feld::KatKurz);
    Report.HeaderLabelListe[0].AnzSpalten = 57;
    Report.HeaderLabelListe[1].AnzSpalten = 5;
    Report.RptLabelListe[1][0].AnzSpalten = 6;
    Report.RptLabelListe[1][1].AnzSpalten = 4;
    Header("Herren", "ab");
    Line(RptMark::Bold + QString("Müller-Moser"), "12");
    Report.WriteFF();
    Report.WriteLeer();
    Report.WriteStrich();
    Report.WriteLog("Eine lange Meldung");

    QStringList lines = WriteText();
    ASSERT_EQ(lines.size(), 14);
    EXPECT_EQ(lines[0], QString(62, '-'));
    EXPECT_TRUE(lines[1].startsWith("Staffel <Süd> "));
    EXPECT_EQ(lines[1].size(), 62);
    EXPECT_EQ(lines[2], "links" + QString(51, ' ') + "rechts");
    EXPECT_EQ(lines[3], "Startliste");
    EXPECT_TRUE(lines[4].contains("--" + FullProgramName() + "--"));
    EXPECT_EQ(lines[4].size(), 62);
    const QString header = QString("Herren").leftJustified(58) + " ab   ";
    EXPECT_EQ(lines.mid(5), QStringList({"", "  Nr Name   ", "", header, "  12 Müller-Moser ", "",
                                         QString(60, '-') + ' ', "Eine lange Meldung ", ""}));
    EXPECT_EQ(Uploads(), "Liste.txt");

    Report.TxtInsertTabs = true;
    EXPECT_EQ(WriteText().mid(6, 4),
              QStringList({"\tNr \tName ", "", header, "\t12 \tMüller-Moser "}));
}

TEST_F(Published, LongTextsUseTheSpaceInFrontOfANumber) {
    Report.RptLabelListe[1][1].XPos = 762;
    Report.RptLabelListe[1][0].AnzSpalten = 6;
    Report.RptLabelListe[1][1].AnzSpalten = 8;
    Line("Müller-Moser", "12");
    Line("Müller-Moser", "123");
    const QStringList lines = WriteText();
    EXPECT_TRUE(lines.contains("Müller-Moser 12 "));
    EXPECT_TRUE(lines.contains("Mülle…Moser 123 "));
}

TEST_F(Published, LengthsOfCoursesAreNeverShortened) {
    Report.RptLabelListe[1][1].XPos = 762;
    Report.RptLabelListe[1][0].FeldId = Feld::BahnLaenge;
    Report.RptLabelListe[1][0].AnzSpalten = 6;
    Line("6,100 km 185 m climb", "12");
    EXPECT_TRUE(WriteText().contains("6,100 km 185 m climb 12 "));
}

TEST_F(Published, ATimeStampInTheNameKeepsTheEarlierTextFile) {
    Report.PublishUniqueFileNames = true;
    Line("Meier");
    EXPECT_EQ(WriteText(), QStringList(""));
    Out.Put("Liste.txt", "earlier");
    EXPECT_EQ(WriteText(), QStringList("earlier"));
    ASSERT_TRUE(Uploads().endsWith("_Liste.txt"));
    EXPECT_TRUE(Out.Bytes(Uploads()).contains("Startliste"));
}
