// Without a valid layout file a report can't open.

#include "framework/config/QVAppCfg.h"
#include "platform/devices/Printers.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"
#include "reports/model/ZNLabelLayout.h"
#include "reports/model/ZNReportWriter.h"

#include <QDir>
#include <gtest/gtest.h>

namespace {

// Returns full paths, or an empty list if nothing matches. The two layout tests assert that there
// are files, because their loops would otherwise succeed without checking anything.
QStringList ShippedFiles(const char* mask) {
    QStringList files;
    const QDir folder(AppCfg().GetAppDefaultVerz());
    for (const QString& name : folder.entryList({mask}, QDir::Files))
        files += folder.filePath(name);
    return files;
}

// Checks the program id, and the dates by which newer layouts are recognised.
void CheckHead(const IniFile& ini) {
    EXPECT_EQ(ini.ReadInteger("General", "AppId", -1), 1);
    EXPECT_NE(ini.ReadString("General", "Title"), "");
    const QString relDate = ini.ReadString("General", "RelDate");
    // Dates are compared as texts below. This gives the right order only if all have the same
    // eight digits, with the year first.
    EXPECT_EQ(relDate.size(), 8);
    EXPECT_TRUE(ini.ValueExists("LayoutNames", "L0"));
    // A layout without a date could not be recognised as newer, and a date without a layout would
    // be left over.
    EXPECT_EQ(ini.Keys("LayoutNames"), ini.Keys("LayoutDates"));
    for (const QString& key : ini.Keys("LayoutDates"))
        EXPECT_LE(ini.ReadString("LayoutDates", key), relDate);
}

// Checks that the visible columns neither overlap nor leave the page. Positions and widths are in
// tenths of a millimetre, so after a column at 0 with the width 300 the next one may begin at 300
// but not at 299.
void CheckColumns(const TRptLabelListe& liste, int pageWidth) {
    int end = 0;
    std::vector<const TRptLabel*> shown;
    for (const TRptLabel& column : liste) {
        if (column.ShowField) shown.push_back(&column);
    }
    // The columns may be stored in a different order from the one in which they are printed.
    // Columns at the same position keep their stored order.
    std::stable_sort(shown.begin(), shown.end(),
                     [](const auto* a, const auto* b) { return a->XPos < b->XPos; });
    for (const TRptLabel* column : shown) {
        EXPECT_GE(column->XPos, end)
            << qPrintable(column->OrgText) << " covers the column before it";
        end = column->XPos + column->Breite;
    }
    EXPECT_LE(end, pageWidth) << "wider than the page";
}

} // namespace

TEST(ShippedLayouts, ReportLayoutsAreReadableAndFitOnThePage) {
    const QStringList files = ShippedFiles("*.znrpt");
    ASSERT_FALSE(files.isEmpty());
    for (const QString& file : files) {
        SCOPED_TRACE(file.toStdString());
        const IniFile ini(file);
        CheckHead(ini);
        TZNReportWriter writer(nullptr, nullptr);
        for (const QString& key : ini.Keys("LayoutNames")) {
            // The key L12 gives the id 12. With false as the last argument a missing layout is
            // reported and not hidden by reading the first one instead.
            EXPECT_TRUE(writer.ReadFromFile(file, key.mid(1).toInt(), false)) << qPrintable(key);
            EXPECT_GT(writer.VisibleLineCount(), 0);
            // These are the sides of A4 in tenths of a millimetre. In portrait, margins of 100 and
            // 50 would leave 2100 - 150 = 1950 for the columns.
            const int page = writer.Orientation == poLandscape ? 2970 : 2100;
            const int width = page - writer.LRand - writer.RRand;
            CheckColumns(writer.HeaderLabelListe, width);
            for (const TRptLabelListe& liste : writer.RptLabelListe) CheckColumns(liste, width);
        }
    }
}

TEST(ShippedLayouts, LabelLayoutsAreReadableAndFitOnTheLabel) {
    const QStringList files = ShippedFiles("*.znlbl");
    ASSERT_FALSE(files.isEmpty());
    for (const QString& file : files) {
        SCOPED_TRACE(file.toStdString());
        const IniFile ini(file);
        CheckHead(ini);
        TZNLabelLayout layout(nullptr);
        for (const QString& key : ini.Keys("LayoutNames")) {
            EXPECT_TRUE(layout.ReadFromFile(file, key.mid(1).toInt(), false)) << qPrintable(key);
            EXPECT_FALSE(layout.FeldListe.empty());
            // The factors convert the millimetres of a field into the unit of the label size. Only
            // the upper left corner is checked, and a field that begins exactly on the far edge is
            // already outside.
            for (const TLabelFeld& feld : layout.FeldListe) {
                EXPECT_LT(feld.XPos * layout.HorzFaktor, layout.LabelBreite)
                    << qPrintable(feld.Feldname);
                EXPECT_LT(feld.YPos * layout.VertFaktor, layout.LabelHoehe)
                    << qPrintable(feld.Feldname);
            }
        }
    }
}

// A file without a byte order mark is read as 8-bit text.
TEST(ShippedLayouts, FilesWithUmlautsBeginWithAByteOrderMark) {
    for (const QString& file : ShippedFiles("*.zn*")) {
        const QByteArray bytes = ReadWholeFile(file);
        // The highest bit is set in every byte that is not ASCII. Testing the bit works whether
        // char is signed or not. Pure ASCII reads the same with and without the mark.
        const bool isAscii = std::ranges::none_of(bytes, [](char c) { return c & 0x80; });
        EXPECT_TRUE(isAscii || bytes.startsWith("\xEF\xBB\xBF")) << qPrintable(file);
    }
}
