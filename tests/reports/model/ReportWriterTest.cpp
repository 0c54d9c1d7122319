#include "reports/model/ReportPreview.h"
#include "reports/model/ZNReportWriter.h"

#include <gtest/gtest.h>

namespace {

// A preview that only counts the rows of the report.
class Preview : public IReportPreview {
public:
    void SetReportWriter(TZNReportWriter* writer) override { Writer = writer; }
    void BeginUpdate(bool) override {}
    // The count is taken from the list, so it is right whether or not the lines of the update were
    // also reported one by one. Writer must have been set before.
    void EndUpdate(bool) override { Rows = static_cast<int>(Writer->ZeilenListe.size()); }
    void LineAppended() override { ++Rows; }
    void FirstLinesRemoved(int count) override { Rows -= count; }
    void ScrollToEnd() override { ++Scrolled; }
    void LinesCleared() override { Rows = 0; }
    void SizesChanged() override {}
    void Repaint() override {}

    TZNReportWriter* Writer = nullptr;
    int Rows = 0;
    int Scrolled = 0;
};

class ReportWriter : public testing::Test {
protected:
    ReportWriter() {
        writer.WriteLabel(1, "Stnr", true, 0, 100, 2, 5);
        writer.WriteLabel(1, "Posten 1", true, 100, 200, 0, 23);
        writer.WriteLabel(1, "Posten 12", true, 300, 200, 0, 23);
        writer.RptLabelListe[1].SerienSpalten = "23,";
        // The series indexes are derived from the captions, here 1 and 12. This has to be repeated
        // whenever SerienSpalten changes after the labels were written.
        writer.RptLabelListe[1].ApplySerienSpalten();
    }
    // The writer keeps a pointer to the preview, so the preview is declared first and destroyed
    // last.
    Preview preview;
    TZNReportWriter writer{nullptr, &preview};
};

} // namespace

TEST_F(ReportWriter, WritesFieldsByColumn) {
    QString zeile = writer.InitRptZeile(1);
    // Each column ends with a tab, also the last one.
    EXPECT_EQ(zeile, "\t\t\t");
    // The column is found by field id and series index, not by position. Index 12 leads to the
    // third column.
    writer.WriteRptColumn(1, zeile, "12:00", 23, 12);
    writer.WriteRptColumn(1, zeile, "7", 5);
    // The tab in the text becomes a blank, as it would otherwise start a new column. Field 99 has
    // no column, and its text is dropped.
    writer.WriteRptColumn(1, zeile, "a\tb", 23); // the first column of the series
    writer.WriteRptColumn(1, zeile, "lost", 99);
    EXPECT_EQ(zeile, "7\ta b\t12:00\t");
    EXPECT_EQ(writer.GetRptColumnText(1, zeile, 23, 12), "12:00");
    // This line has fewer columns than the layout, and a missing one is read as empty.
    EXPECT_EQ(writer.GetRptColumnText(1, "7\t", 23, 12), "");
    writer.WriteRptColumn(1, zeile, "", 23, 1);
    EXPECT_EQ(zeile, "7\t\t12:00\t");
}

TEST_F(ReportWriter, NumbersTheColumnsOfASeries) {
    TRptLabelListe& liste = writer.RptLabelListe[1];
    EXPECT_EQ(liste[2].OrgTextRoot, "Posten ");
    EXPECT_EQ(liste[2].SerienIndex, 12);
    EXPECT_EQ(liste[2].Caption, "Posten 12");
    writer.StripRptSerienColumnHeader(1, 23, 12);
    EXPECT_EQ(liste[2].Caption.trimmed(), "Posten");
}

TEST_F(ReportWriter, KeepsTheUsersCaptions) {
    // Once the user has set a text, the program's captions no longer replace the column's caption.
    // Only an empty caption is still applied, as the last check shows.
    writer.RptLabelListe[1][0].LabelText = "Nummer";
    writer.UpdateRptColumnHeader(1, "other", 5);
    writer.UpdateRptColumnHeader(1, "31", 23, 1);
    EXPECT_EQ(writer.RptLabelListe[1][0].Caption, "Stnr");
    EXPECT_EQ(writer.RptLabelListe[1][1].Caption, "31");
    EXPECT_FALSE(writer.IsDefaultHeader(1, 5));
    writer.UpdateRptColumnHeader(1, "", 5);
    EXPECT_EQ(writer.RptLabelListe[1][0].Caption, "");
}

TEST_F(ReportWriter, FindsLinesWithRecords) {
    writer.ClearReport();
    writer.WriteList(1, "no record\t", TReportZeile::KeinSatz);
    writer.WriteList(1, "new\t", 0);
    writer.WriteList(1, "more\t", TReportZeile::Fortsetzung);
    writer.WriteList(1, "first\t", 7);
    writer.WriteHeader("class", 3);
    writer.EndUpdate();
    EXPECT_EQ(preview.Rows, 7);
    // Neither KeinSatz nor the number 0 counts as a record, so the first two lines are skipped.
    // The continuation and record 7 make the count of 2.
    EXPECT_EQ(writer.FindFirstzTypLine(101), "more\t");
    EXPECT_EQ(writer.CountzTypRecords(101), 2);
    EXPECT_EQ(writer.FindFirstzTypLine(ztHeader), ""); // has no columns
}

TEST_F(ReportWriter, LogWindowDiscardsItsOldestLines) {
    writer.IsLogWindow = true;
    for (int i = 1; i <= 1000; ++i) writer.WriteLog(QString::number(i));
    EXPECT_EQ(writer.ZeilenListe.size(), 1000u);
    writer.WriteLog("1001");
    EXPECT_EQ(writer.ZeilenListe.size(), 801u);
    EXPECT_EQ(preview.Rows, 801);
    EXPECT_EQ(writer.ZeilenListe[0].Zeilentext, "201");

    // An empty text adds no line here but still scrolls to the end.
    writer.WriteLog("", true);
    EXPECT_EQ(preview.Rows, 801);
    EXPECT_EQ(preview.Scrolled, 1);
    writer.WriteLogFormat("", true);
    EXPECT_EQ(writer.ZeilenListe.back().zTyp, 101);
}

TEST_F(ReportWriter, PlacesVisibleColumnsWithoutGaps) {
    TRptLabelListe liste;
    liste.InsertLabel("hidden first", 1, false, -1, 50, 0);
    liste.InsertLabel("second", 2, true, 400, 100, 0);
    liste.InsertLabel("first", 3, true, 20, 300, 0);
    liste.InsertLabel("behind first", 4, false, 21, 50, 0);
    // By position the visible columns are "first" at 20 and "second" at 400. They move to 0 and 0
    // + 300 = 300. Hidden columns take no width, and "behind first" gets position 1 so that it
    // still follows its neighbour. The order in the list does not change.
    liste.CalculateXPos();
    EXPECT_EQ(liste[2].XPos, 0);
    EXPECT_EQ(liste[3].XPos, 1);
    EXPECT_EQ(liste[1].XPos, 300);
    EXPECT_EQ(liste.GetPrinterGesamtBreite(), 400);
}

TEST_F(ReportWriter, ScalesToTheScreen) {
    writer.ZoomFaktor = 100;
    writer.ShowRptLabel(1);
    writer.CalcSizes();
    EXPECT_EQ(writer.RptLabelListe[1][1].rgXPos, 38); // 10 mm at 96 dpi
    // A quarter of the row height, rounded down, is added above and below. A row height of 17
    // would give 17 + 2 * 4 = 25.
    EXPECT_EQ(writer.HeaderHeight, writer.DefaultRowHeight + 2 * (writer.DefaultRowHeight / 4));
    const int rowHeight = writer.DefaultRowHeight;
    const int letters = writer.RptLabelListe[1][1].AnzSpalten;
    EXPECT_GT(letters, 5);

    writer.ZoomFaktor = 200;
    writer.CalcSizes();
    EXPECT_EQ(writer.DefaultRowHeight, 2 * rowHeight);
    EXPECT_EQ(writer.RptLabelListe[1][1].AnzSpalten, letters); // the same in text files

    writer.WriteList(1, "x\t", 1);
    writer.WriteLeer();
    writer.WriteFF();
    // The rows are a normal line, an empty line of half the height, a form feed without height and
    // an index behind the end, which also gives 0.
    EXPECT_EQ(writer.CalcRowHeight(0), 2 * rowHeight);
    EXPECT_EQ(writer.CalcRowHeight(1), rowHeight);
    EXPECT_EQ(writer.CalcRowHeight(2), 0);
    EXPECT_EQ(writer.CalcRowHeight(3), 0);
}
