/*
 * Draws reports in a real TZNReportGrid and judges them by the dark pixels of a grabbed picture.
 * Writer holds the columns and lines and calculates the sizes, Grid displays them. Show replaces
 * the report by one line, Log fills it with messages, and Ink and Edge tell where something is
 * drawn and where it belongs. Comparisons of positions allow a few pixels, because glyphs don't
 * fill their boxes exactly.
 */
#include "framework/controls/look/ZNStyle.h"
#include "framework/formats/RptFontStyle.h"
#include "reports/model/ZNReportWriter.h"
#include "reports/window/ZNReportGrid.h"
#include "support/framework/Windows.h"

namespace {

// The preview in a window, with columns of 40 mm at a zoom of 100 %.
class ReportGrid : public testing::Test {
protected:
    ReportGrid() {
        InstallZNStyle();
        Grid.resize(700, 300);
        Grid.show();
        Writer.ZoomFaktor = 100;
        // Positions and widths are in tenths of a millimetre: the second column starts at 400,
        // which is 40 mm.
        for (int i = 0; i < 4; ++i) {
            Writer.WriteLabel(1, QString("Spalte %1").arg(i + 1), true, i * 400, 400, 0, i + 1);
        }
        Writer.ShowRptLabel(1);
    }

    // Tabs separate the columns. CalcSizes runs again each time, as tests change fonts and formats
    // between two calls.
    void Show(const QString& zeile) {
        Writer.BeginUpdate();
        Writer.CalcSizes();
        Writer.ClearReport();
        Writer.WriteList(1, zeile, 1);
        Writer.EndUpdate();
        Settle();
    }
    // Log(0) only switches to the log's layout, without writing a message.
    void Log(int count) {
        Writer.IsLogWindow = true;
        Writer.CalcSizes();
        Writer.BeginUpdate();
        for (int i = 0; i < count; ++i) Writer.WriteLog("Gelesen " + QString::number(i));
    }

    QWidget* View() { return FindPart<QAbstractScrollArea>(&Grid, "ViewGrid")->viewport(); }
    QScrollBar* Bar() {
        return FindPart<QAbstractScrollArea>(&Grid, "ViewGrid")->verticalScrollBar();
    }
    // Returns the rectangle around everything that is drawn between two x positions, in pixels.
    QRect Ink(int left = 0, int right = 10000) {
        const QImage image = View()->grab().toImage();
        // Starts empty and grows by each dark pixel. If nothing is drawn, it stays empty, which
        // PartsOfAMessageDoNotOverlap relies on.
        QRect ink;
        for (int y = 0; y < image.height(); ++y) {
            // The right limit is exclusive and cut to the width of the image, so the default of
            // 10000 means up to the edge.
            for (int x = left; x < std::min(right, image.width()); ++x) {
                if (image.pixelColor(x, y).lightness() < 128) ink |= QRect(x, y, 1, 1);
            }
        }
        return ink;
    }
    // Returns the left edge of a column.
    int Edge(int column) { return Writer.ColW + column * Writer.GetPixelFromMM(400); }

    TZNReportGrid Grid;
    // Gets the address of Grid, so it is declared after it and destroyed before it.
    TZNReportWriter Writer{nullptr, &Grid};
};

} // namespace

TEST_F(ReportGrid, TextsOfALineShareTheirBaseline) {
    // The first index is the type of line, the second the column, counted from 0. Column 0 keeps
    // its font, next to 24 and 7 points. The letter H has no descender, so the bottom of its ink
    // is the baseline.
    Writer.RptLabelListe[1][1].Font = TZNFont{.Name = "Arial", .Size = 24};
    Writer.RptLabelListe[1][2].Font = TZNFont{.Name = "Arial", .Size = 7, .Bold = true};
    Show("HH\tHH\tHH\t\t");
    Picture(&Grid, "baseline");
    const int lowest = Ink(Edge(0), Edge(1)).bottom();
    EXPECT_NEAR(Ink(Edge(1), Edge(2)).bottom(), lowest, 1);
    EXPECT_NEAR(Ink(Edge(2), Edge(3)).bottom(), lowest, 1);
}

TEST_F(ReportGrid, TextsStayWithinTheirColumns) {
    // Format 2 aligns a column to the right, format 1 below centres it.
    Writer.RptLabelListe[1][0].Format = 2;
    // A hundred letters are far wider than 40 mm, so the second column has to be cut.
    Show("HH\t" + QString(100, 'H') + "\tHH\t\t");
    const int gap = Writer.ColW;
    EXPECT_NEAR(Ink(Edge(0), Edge(1)).right(), Edge(1) - gap, 3); // aligned to the right
    const int end = Ink(Edge(1) - 2, Edge(2) - 1).right();        // cut
    // The text must end before the gap to the next column, but not much earlier: a cut that loses
    // more than a few letters would fail, too.
    EXPECT_TRUE(end > Edge(2) - 6 * gap && end <= Edge(2) - gap + 3) << end;
    Writer.RptLabelListe[1][2].Format = 1;
    Show("\t\tHH\t\t");
    // The middle is that of the column without the gap at its right.
    EXPECT_NEAR(Ink(Edge(2), Edge(3)).center().x(), (Edge(2) + Edge(3) - gap) / 2, 3);
}

TEST_F(ReportGrid, StyleMarksAndAmpersandsAreNotDisplayed) {
    Show("A&B\t\t\t\t");
    const QRect plain = Ink();
    Show(QString(RptMark::Underline) + "A&B\t\t\t\t");
    // The same left edge shows that the mark takes no room, and the lower bottom is the underline.
    EXPECT_EQ(Ink().left(), plain.left());
    EXPECT_GT(Ink().bottom(), plain.bottom());
    Show("AB\t\t\t\t");
    // An ampersand swallowed as a shortcut mark would make both texts equally wide. It has to add
    // more than a quarter.
    EXPECT_GT(plain.width(), Ink().width() * 5 / 4);
}

TEST_F(ReportGrid, PartsOfAMessageDoNotOverlap) {
    Log(0);
    // The tab splits the message into two parts, and each must have ink in its own column.
    Writer.WriteLog("HH\tHH", true);
    EXPECT_FALSE(Ink(Edge(0), Edge(1) - 5).isEmpty());
    EXPECT_FALSE(Ink(Edge(1), Edge(2)).isEmpty());
}

TEST_F(ReportGrid, AFullLogDiscardsItsOldestLines) {
    Log(1000);
    EXPECT_EQ(Writer.ZeilenListe.size(), 1000u);
    Writer.WriteLog("Gelesen 1000", true);
    // At 1000 lines the oldest 200 go before the new one is added: 1000 - 200 + 1 = 801.
    EXPECT_EQ(Writer.ZeilenListe.size(), 801u);
    // The scroll range is the height of all lines less the part that is visible at once.
    EXPECT_EQ(Bar()->maximum(), 801 * Writer.CalcRowHeight(0) - View()->height());
    EXPECT_EQ(Bar()->value(), Bar()->maximum()); // the newest line is visible
    EXPECT_GT(Ink().bottom(), View()->height() - Writer.DefaultRowHeight);
}

TEST_F(ReportGrid, TheViewDoesNotMoveWhileALogGrows) {
    Log(1000);
    Settle();
    const int height = Writer.CalcRowHeight(0);
    Bar()->setValue(500 * height);
    const QImage before = View()->grab().toImage();
    Writer.WriteLog("Gelesen 1000");
    Settle();
    EXPECT_EQ(Bar()->value(), 300 * height);
    EXPECT_EQ(View()->grab().toImage(), before);
}

TEST_F(ReportGrid, ZoomingKeepsTheFirstVisibleLine) {
    Writer.BeginUpdate();
    Writer.CalcSizes();
    Writer.ClearReport();
    for (int i = 0; i < 500; ++i) Writer.WriteList(1, QString("%1\t\t\t\t").arg(i), i);
    Writer.EndUpdate();
    // A line of type 0 precedes the list, and its height differs from that of the list's lines.
    // Both heights change with the zoom, so the position is calculated from both.
    const int blank = Writer.CalcRowHeight(0);
    Bar()->setValue(blank + 200 * Writer.CalcRowHeight(1));
    Writer.ZoomFaktor = 50;
    Writer.CalcSizes();
    EXPECT_EQ(Bar()->value(), Writer.CalcRowHeight(0) + 200 * Writer.CalcRowHeight(1));
}
