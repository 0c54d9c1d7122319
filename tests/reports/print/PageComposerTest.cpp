/*
 * Composes reports on a noting surface and compares where pages break, what is repeated on the
 * next one and where things are placed. Write() turns a short notation into the report's lines,
 * and TComposer lays them out when Print() is called. In the noted texts "|" separates pages, and
 * slashes mark names repeated from an earlier page. The tests of page breaks use sheets that hold
 * eight lines and turn off the head, so that expected breaks can be counted by hand.
 */
#include "Sheets.h"

#include "base/Abort.h"
#include "platform/files/Files.h"
#include "reports/print/ZNReportPrintBase.h"
#include "support/framework/Windows.h"

namespace {

class TComposer : public TZNReportPrintBase {
public:
    TComposer(TZNReportWriter& report, TOutputSurface& surface, TReportHead head = {})
        : TZNReportPrintBase(report, head), surface_(surface) {}
    TPageSetup Setup{{}, false, 1};
    QList<int> Numbers; // page numbers

    void Print() override {
        BeginOutput(surface_, Setup);
        PrintPages();
    }

private:
    // Notes the number at the first line of a page: NewPage() has raised pages_ by then, so
    // Numbers is one entry short until this line adds it. Further lines of the page add nothing.
    void AfterLine() override {
        if (Numbers.size() < pages_) Numbers += Seite;
    }
    void NewPage() override {
        ++pages_;
        TZNReportPrintBase::NewPage();
    }
    TOutputSurface& surface_;
    int pages_ = 0;
};

class PageComposer : public testing::Test {
protected:
    PageComposer() {
        Report.WriteHeaderLabel("Kategorie", true, 0, 400, 0, 1);
        Report.WriteLabel(1, "Name", true, 100, 400, 0, 1);
        Report.WriteLabel(2, "Posten", true, 0, 400, 0, 1);
        Report.SubHeaderAktiv = true;
        Report.SubHeaderLabelNr = 2;
    }

    // Writes the report: capitals are headers, "s1" sub-headings, "_" a blank line, "-" a rule, "!"
    // a page break, "?3" a conditional one, "#" restarts the page numbers, "[" and "]" enclose a
    // block. Other words are lines.
    void Write(const QString& lines) {
        Report.ZeilenListe.clear();
        std::size_t block = 0;
        // Words must be separated by exactly one space, because an empty one has no first
        // character to test. A line's name can't start with "s", which makes it a sub-heading.
        for (const QString& line : lines.split(' ')) {
            if (line == "_")
                Report.WriteLeer();
            else if (line == "-")
                Report.WriteStrich();
            else if (line == "!")
                Report.WriteFF();
            else if (line == "#")
                Report.ResetPageNo();
            else if (line == "[")
                block = Report.BeginUnbrokenBlock();
            else if (line == "]")
                Report.EndUnbrokenBlock(block);
            else if (line[0] == '?')
                Report.ZeilenListe.push_back({ztCondFF, -1, line.mid(1)});
            else if (line[0].isUpper())
                Report.WriteHeader(line + '\t', 1);
            else
                Report.WriteList(line[0] == 's' ? 2 : 1, line + '\t', 1);
        }
    }

    TZNReportWriter Report{nullptr, nullptr};
};

TEST_F(PageComposer, PagesBreakAtTheRightLines) {
    // A page has room for eight lines.
    const struct {
        // Some cases in numbers: nine lines break after seven, so that two go to the last page.
        // After five lines "?3" finds room for three more and does nothing; after six just two are
        // left and it breaks. "?x" has no number and is ignored. A group that continues repeats
        // its header and the sub-headings directly below it, but not s3, which follows a line.
        // Blank lines, rules and breaks alone make no page.
        const char *Lines, *Pages;
        bool Split = false;
        QList<int> Numbers = {};
    } cases[] = {
        {"_ ! ?3 # - _", ""},
        {"a b c d e f g h", "a b c d e f g h"},
        {"a b c d e f g h i", "a b c d e f g | h i"}, // no single line on the last page
        {"a b H c d e f g", "a b H c d e f g"},
        {"a b c H d e f g h", "a b c | H d e f g h"},
        {"a b c H d e", "a b c H d e"},
        {"a b c d e ?3 f g h", "a b c d e f g h"},
        {"a b c d e f ?3 g h i", "a b c d e f | g h i"},
        {"a b c d e f ?x g h i", "a b c d e f g | h i"},
        {"! a ! ! _ - b ! _", "a | b"},
        {"_ H a K b", "H a K b"},
        {"_ H a _ K b", "H a | K b", true},
        {"a H b", "a | H b", true},
        {"H a ! b ! K c", "H a | /H/ /(Forts.)/ b | K c"},
        {"H s1 s2 a _ s3 ! b", "H s1 s2 a s3 | /H/ /(Forts.)/ s1 s2 b"},
        {"H a ! b ! K s1 c", "H a | /H/ /(Forts.)/ b | K s1 c"},
        {"# a ! b # ! c ! d", "a | b | c | d", false, {1, 2, 1, 2}},
        {"a ! # b ! c", "a | b | c", false, {1, 1, 2}},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.Lines);
        Write(test.Lines);
        TNotingSurface sheet({2000, 8 * 40});
        TComposer composer(Report, sheet);
        composer.DoPrintHeader = false;
        composer.Setup.Seitentrennen = test.Split;
        composer.Print();
        EXPECT_EQ(sheet.Texts(), test.Pages);
        // An empty list means that the case doesn't check page numbers.
        if (!test.Numbers.isEmpty()) EXPECT_EQ(composer.Numbers, test.Numbers);
    }
}

TEST_F(PageComposer, TeamsStayOnOnePageOrAreNamedAgainOnTheNext) {
    // Turned off so that "s" words are plain members of a team. Lines of kind 1 are the team
    // names, which are repeated when a team continues.
    Report.SubHeaderAktiv = false;
    Report.BlockLabelNr = 1;
    const struct {
        // In the second case four lines, a blank one and a block of four make nine, so the whole
        // block moves. A block of ten can't fit on any page and is split where it stands, even
        // after "c", with its name repeated.
        const char *Lines, *Pages;
    } cases[] = {
        {"a s1 s2 _ [ b s3 s4 _ ]", "a s1 s2 b s3 s4"},
        {"a s1 s2 s3 _ [ b s4 s5 s6 ]", "a s1 s2 s3 | b s4 s5 s6"},
        {"[ H a s1 s2 ] _ [ b s3 s4 s5 ]", "H a s1 s2 | /H/ /(Forts.)/ b s3 s4 s5"},
        {"[ a s1 s2 s3 s4 s5 s6 s7 s8 s9 ]", "a s1 s2 s3 s4 s5 s6 | /a/ s7 s8 s9"},
        {"c _ [ a s1 s2 s3 s4 s5 s6 s7 s8 s9 ]", "c a s1 s2 s3 s4 | /a/ s5 s6 s7 s8 s9"},
        {"a s1 _ ! b s2", "a s1 | b s2"},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.Lines);
        Write(test.Lines);
        TNotingSurface sheet({2000, 8 * 40});
        TComposer composer(Report, sheet);
        composer.DoPrintHeader = false;
        composer.Print();
        EXPECT_EQ(sheet.Texts(), test.Pages);
    }
}

// A team's name ends with its number, which must be visible.
TEST_F(PageComposer, LongNamesUseEmptySpaceBesideThemAndKeepTheirEnd) {
    const QString name = "OLG Schwaebisch Gmuend 12";
    Report.WriteLabel(1, "Kommentar", true, 500, 400, 0, 2);
    Report.WriteLabel(1, "Zeit", true, 900, 300, 2, 3);
    // The comment is empty in the first line, so the name may run on from 500 to 900. In the
    // second, P45 occupies that space and the name has to be shortened.
    Report.ZeilenListe = {{ztListe + 1, 1, name + "\t\t1:30:00\t"},
                          {ztListe + 1, 2, name + "\tP45\t1:31:00\t"}};
    TNotingSurface sheet({2000, 1000});
    TComposer composer(Report, sheet);
    composer.DoPrintHeader = false;
    composer.Print();
    EXPECT_EQ(sheet.Find(name).Place.x(), 100);
    // Two texts in the first line and three in the second, so index 2 is the shortened name.
    ASSERT_EQ(sheet.Pages[0].Texts.size(), 5u);
    const QString shortened = sheet.Pages[0].Texts[2].Text;
    EXPECT_TRUE(shortened.startsWith("OLG ") && shortened.endsWith(" 12"))
        << shortened.toStdString();
    EXPECT_LT(shortened.size(), name.size());
}

TEST_F(PageComposer, HeadCaptionsAndLinesAreAtTheirPositions) {
    Report.ListTitel = "Ergebnis";
    Report.ShowRptLabel(1);
    Write("a - b");
    TNotingSurface sheet({2100, 2970}, 50);
    TComposer composer(Report, sheet, {"Cup", "links", "rechts", true});
    // Positions count from the printable area, 50 inside the sheet. The left margin gives 150 - 50
    // = 100, the right edge 2100 - 100 - 50 = 1950, and the top margin of 20 lies within the
    // border and gives 0.
    composer.Setup.Margins = {150, 20, 100, 100}; // smaller than the border
    composer.Print();

    EXPECT_EQ(sheet.Find("Cup").Place, QPoint(100 + 20, 7 + 30));
    EXPECT_EQ(sheet.Find("links").Place, QPoint(120, 77));
    EXPECT_EQ(sheet.Find("Ergebnis").Place, QPoint(120, 117));
    const auto seite = sheet.Find("Seite 1");
    EXPECT_NEAR(seite.Place.x() + sheet.TextWidth("Seite 1", Report.DefaultFont), 1950 - 20, 1);
    EXPECT_EQ(sheet.Find("Name").Place.x(), 200);
    // Three lines of 40 lie between the rule at 129 and this line, which starts at 249. The rule
    // of "-" is in the middle of the next one: 289 + 20 = 309.
    EXPECT_EQ(sheet.Find("a").Place, QPoint(200, 129 + 3 * 40 + 30));
    EXPECT_EQ(
        sheet.Pages[0].Rules,
        (std::vector<QLine>{{100, 3, 1950, 3}, {100, 129, 1950, 129}, {100, 309, 1950, 309}}));
}

TEST_F(PageComposer, AContinuedGroupIsMarkedEvenIfItsHeaderFillsTheLine) {
    // As wide as the sheet, which leaves no space to the right of the header for the mark.
    Report.HeaderLabelListe[0].Breite = 2000;
    Write("H a ! b");
    TNotingSurface sheet({2000, 1000});
    TComposer composer(Report, sheet);
    composer.Print();
    EXPECT_LE(sheet.Find("(Forts.)").Place.x() + sheet.TextWidth("(Forts.)", Report.DefaultFont),
              2000);
}

TEST_F(PageComposer, PicturesAreOnEveryPage) {
    const QTemporaryDir folder;
    QImage logo(40, 10, QImage::Format_RGB32);
    logo.fill(Qt::red);
    ASSERT_TRUE(logo.save(folder.filePath("logo.png")));
    // The logo's x is 1000 - 50 = 950. At 600 wide it is 150 high, and 30 mm is its lower edge:
    // 300 - 50 - 150 = 100. The missing file is skipped.
    Report.GrafikListe = {{folder.filePath("logo.png"), 100, 30, 60},
                          {folder.filePath("gone.png"), 10, 10, 10}};
    Write("a ! b");
    TNotingSurface sheet({2100, 2970}, 50);
    TComposer(Report, sheet).Print();
    ASSERT_EQ(sheet.Pages.size(), 2u);
    for (const auto& page : sheet.Pages) {
        EXPECT_EQ(page.Pictures, std::vector{QRect(950, 100, 600, 150)});
    }

    // A file that exists but can't be read as a picture is an error, unlike a missing one.
    ReplaceFile(folder.filePath("logo.png"), "no picture");
    EXPECT_THROW(TComposer(Report, sheet).Print(), EFileError);
}

TEST_F(PageComposer, AsksBeforeAReportThatIsTooWide) {
    Write("a");
    // The column starts at 100, so it ends at 2010, ten beyond the sheet.
    Report.RptLabelListe[1][0].Breite = 1910;
    TNotingSurface sheet({2000, 1000});
    AnswerNextBox("Nein");
    EXPECT_THROW(TComposer(Report, sheet).Print(), EAbort);
    EXPECT_TRUE(sheet.Pages.empty());

    TComposer quiet(Report, sheet);
    quiet.ShowBox = false;
    quiet.Print();
    EXPECT_EQ(sheet.Pages.size(), 1u);

    // Top and bottom margins of 1200 exceed the height of 1000. With no room for a line, printing
    // fails even without questions.
    quiet.Setup.Margins = {0, 600, 0, 600};
    EXPECT_THROW(quiet.Print(), EError);
}

} // namespace
