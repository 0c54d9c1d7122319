// Tests zoom, page, fields and columns without a window.
#include "reports/editors/LayoutZoom.h"
#include "reports/editors/PageMeasures.h"
#include "reports/editors/fields/LabelFields.h"
#include "reports/editors/lines/ReportLineColumns.h"
#include "support/framework/Print.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

void UsePixPerMM(int pixels) {
    ResetZoom(254);
    ChangeZoom(254, pixels / 10.0);
}

TLabelFeld Text(int x, int y, int width) {
    return {.XPos = x, .YPos = y, .Breite = width};
}

class Fields : public testing::Test, public TLabelFields {
protected:
    Fields() { UsePixPerMM(4); }

    // Selects texts by their numbers. The last one becomes the master.
    void Select(const std::vector<int>& numbers) {
        ClearSelectedFields();
        const TFields all = BackToFront();
        for (const int number : numbers) SelectField(*all.at(number), true);
    }
    // Returns "x,bottom,width" of all texts, then of all pictures.
    QString Stored() const {
        QStringList places;
        const auto add = [&](const auto& feld) {
            places += QString("%1,%2,%3").arg(feld.XPos).arg(feld.YPos).arg(feld.Breite);
        };
        std::ranges::for_each(FeldListe(), add);
        std::ranges::for_each(GrafikListe(), add);
        return places.join(' ');
    }
    QString NewPicture(QSize size) const {
        QImage picture(size, QImage::Format_RGB32);
        picture.fill(Qt::red);
        EXPECT_TRUE(picture.save(Folder.filePath("Logo.bmp")));
        return Folder.filePath("Logo.bmp");
    }
    QTemporaryDir Folder;
};

// Returns columns that repeat field 22 with these numbers. Negative ones are hidden.
TReportLineColumns Serie(const std::vector<int>& numbers, const QString& series = "22,",
                         int feldId = 22) {
    TRptLabelListe liste;
    for (const int number : numbers) {
        liste.InsertLabel(QString("Posten %1").arg(std::abs(number)), feldId, number > 0,
                          liste.Count(), 25, 0);
    }
    liste.SerienSpalten = series;
    liste.ApplySerienSpalten();
    return {liste, {}};
}

std::vector<int> Widths(const TReportLineColumns& columns) {
    std::vector<int> widths;
    for (int i = 0; i < columns.Count(); ++i)
        widths.push_back(columns.Left(i + 1) - columns.Left(i));
    return widths;
}

} // namespace

TEST(LayoutZoom, StepsAndRounding) {
    for (const auto& [dpi, zoom, pixels] : {std::tuple(96, 1.0, 4),
                                            {96, 1.5, 6},
                                            {96, 2.25, 9},
                                            {96, 3.375, 13},
                                            {96, 2 / 3.0, 3},
                                            {96, 8 / 27.0, 1},
                                            {144, 1.0, 6},
                                            {144, 1.5, 9},
                                            {144, 8 / 27.0, 2},
                                            {30, 0.1, 1}}) {
        ResetZoom(dpi);
        ChangeZoom(dpi, zoom);
        EXPECT_EQ(PixPerMM(), pixels) << dpi << ' ' << zoom;
    }
    for (const auto& [perMM, pixels, mm] :
         {std::tuple(4, 42, 10), {4, 43, 11}, {4, -3, 0}, {5, 12, 2}, {5, 13, 3}}) {
        UsePixPerMM(perMM);
        EXPECT_EQ(PixToMM(pixels), mm) << pixels;
    }
}

TEST(PageMeasures, MarginsAreNotSmallerThanThePrintersOwn) {
    const TPageMeasures page =
        MeasurePage({10, 10, {2100, 2970}, {60, 40, 1990, 2890}}, {50, 100, 155, 0});
    EXPECT_EQ(page.Paper, QSize(210, 297));
    EXPECT_EQ(page.Margins, QMargins(6, 10, 16, 4));
    EXPECT_EQ(page.LineWidth, 189);
}

// --- Fields ---

TEST_F(Fields, DraggingChangesOnlyTheDraggedValueAtEachZoom) {
    for (const int pixels : {1, 2, 3, 4, 13}) {
        UsePixPerMM(pixels);
        Load({Text(10, 20, 30)}, {});
        Select({0});
        ApplyDrag({dsMove, {5 * pixels, 0}});
        EXPECT_EQ(Stored(), "15,20,30") << pixels;
        ApplyDrag({dsSizeLeft, {-3 * pixels - pixels / 2, 9}});
        EXPECT_EQ(FeldListe()[0].XPos + FeldListe()[0].Breite, 45) << pixels;
        ApplyDrag({dsSizeRight, {-900, 0}});
        EXPECT_EQ(FeldListe()[0].Breite, 2) << pixels;
    }
}

TEST_F(Fields, AligningFullWidthFieldsMovesNoFieldOffTheLabel) {
    const struct {
        std::vector<int> Selection;
        void (TLabelFields::*Change)();
        const char* Stored;
    } cases[]{
        {{1, 0}, &TLabelFields::AlignSelectedFieldsToRight, "6,10,1000 60,20,20"},
        {{0, 1}, &TLabelFields::AlignSelectedFieldsToRight, "6,10,1000 10,20,20"},
        {{1, 0}, &TLabelFields::AdjustSelectedFieldsWidth, "6,10,1000 10,20,1000"},
        {{0, 1}, &TLabelFields::AdjustSelectedFieldsWidth, "6,10,20 10,20,20"},
    };
    for (const auto& c : cases) {
        Load({Text(6, 10, 1000), Text(10, 20, 20)}, {});
        Select(c.Selection);
        (this->*c.Change)();
        EXPECT_EQ(Stored(), c.Stored);
        EXPECT_FALSE(HasOutsideFields());
    }
    Load({Text(0, 10, 1000)}, {{NewPicture({80, 40}), 0, 40, 10}});
    Select({0, 1});
    ApplyDrag({dsMove, {40, 0}});
    AdjustSelectedFieldsWidth();
    EXPECT_EQ(Stored(), "0,10,1000 10,40,80");
}

TEST_F(Fields, ChangingTheFontKeepsTheLowerEdge) {
    Load({Text(10, 30, 30), Text(10, 12, 30)}, {});
    Select({0});
    const int height = Master()->MMHeight;
    SetFontToSelectedFields(TZNFont{.Size = 40});
    SetDefaultFont({.Size = 20});
    EXPECT_GT(Master()->MMHeight, 3 * height);
    SetFeldIdToSelectedFields(lfLinie, "Linie");
    EXPECT_EQ(Master()->MMHeight, 1);
    EXPECT_EQ(Stored(), "10,30,30 10,12,30");
}

TEST_F(Fields, MissingPictureKeepsItsWidthUntilItIsResized) {
    QFile damaged(Folder.filePath("damaged.jpg"));
    ASSERT_TRUE(damaged.open(QIODevice::WriteOnly) && damaged.write("no picture") > 0);
    damaged.close();
    for (const QString& file : {Folder.filePath("gone.jpg"), damaged.fileName()}) {
        Load({}, {{file, 5, 50, 25}});
        Select({0});
        EXPECT_EQ(Bounds(*Master()), QRect(20, 41, 161, 160));
        EXPECT_TRUE(Master()->ShownText().endsWith(file));
        ApplyDrag({dsMove, {4, 0}});
        DuplicateFields();
        EXPECT_EQ(Stored(), "6,50,25 7,51,25");
        ApplyDrag({dsSizeRight, {-40, 0}});
        EXPECT_EQ(Stored(), "6,50,25 7,51,30");
    }
}

TEST_F(Fields, ASelectedPictureIsFittedToTheLabel) {
    for (const auto& [size, stored] : {std::pair(QSize(80, 40), "60,40,20"),
                                       {{3000, 2000}, "20,40,60"}, // a photo
                                       {{4000, 100}, "0,40,80"}}) {
        Load({}, {});
        InsertNewGrafikField({70 * 4, 41}, false);
        EXPECT_EQ(Master()->MMYPos, 11);
        SetOrReloadSelectedImages(NewPicture(size));
        EXPECT_EQ(Stored(), stored);
    }
}

TEST_F(Fields, OutsideFieldsAreMovedBackAndSelectedFieldsDeleted) {
    Load({Text(90, 9, 10), Text(10, 55, 10), Text(70, 14, 20), Text(-30, 20, 10)},
         {{"gone.jpg", 0, 40, 40}});
    EXPECT_TRUE(HasOutsideFields());
    EXPECT_EQ(RecallFields(), 3);
    EXPECT_EQ(FeldListe()[1].XPos, 1);
    EXPECT_EQ(FeldListe()[2].XPos, 70) << "its corner lies on the label";

    TZNLabelField& picture = *BackToFront()[0];
    Select({1, 0, 2});
    CheckSelectedFieldsMenu(*Master());
    EXPECT_FALSE(IsSelected(picture));
    SelectField(*Master(), true);
    EXPECT_EQ(SelectedFields(), TFields{Master()});
    DeleteSelectedFields();
    EXPECT_EQ(Master(), &picture) << "the one that was made last";
    for (int i = 0; i < 4; ++i) DeleteSelectedFields();
    EXPECT_EQ(Master(), nullptr);
    EXPECT_EQ(Stored(), "");
}

// --- Columns ---

TEST(LineColumns, RoundedWidthsAddUpAndHiddenColumnsKeepTheirs) {
    UsePixPerMM(4);
    EXPECT_EQ(Widths(Serie({1, 2, 3})), std::vector({10, 10, 10}));
    UsePixPerMM(3);
    TReportLineColumns columns = Serie({1, 2, 3});
    EXPECT_EQ(Widths(columns), std::vector({8, 8, 7}));
    columns.ScaleLine(columns.GetLineWidth(), true);
    columns.SetColumnVisible(1, false);
    EXPECT_EQ(Widths(columns), std::vector({8, 0, 7}));
    EXPECT_EQ(columns[0].Label.Font, columns.DefaultFont);
    columns.SetColumnVisible(1, true);
    EXPECT_EQ(Widths(columns), std::vector({8, 8, 7}));

    columns.SetWidth(0, 29);
    TRptLabelListe stored;
    columns.CopyTo(stored);
    EXPECT_EQ(std::tuple(stored[0].Breite, stored[1].Breite, stored[2].XPos),
              std::tuple(100, 25, 125));
}

TEST(LineColumns, ReportsGapsAndWrongOrderInASeries) {
    const struct {
        TReportLineColumns Columns;
        const char* Hidden;
        const char* Order;
    } cases[]{
        {Serie({1, 2, -3}), "", ""},
        {Serie({1, -2, 3}), "Posten 2", ""},
        {Serie({-1, -2, 10}), "Posten 1;Posten 2", ""},
        {Serie({10, 3, 2}), "", "Posten"},
        {Serie({-3, -1}), "", ""},
        {Serie({2, 1}, "22,22,"), "", "Posten;Posten"},
        {Serie({2, 1}, "22"), "", ""},
        {Serie({2, 1}, "12,x,22,"), "", ""},
        {Serie({2, -1, 1}, "56,", rfLeer), "", ""},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.Columns.CheckSerienSpaltenAnzeige().join(';'), c.Hidden) << &c - cases;
        EXPECT_EQ(c.Columns.CheckSerienSpaltenReihenfolge().join(';'), c.Order) << &c - cases;
    }
}

TEST(LineColumns, SeriesCopiesTheClickedColumn) {
    UsePixPerMM(4);
    TReportLineColumns columns = Serie({1, 2, -3});
    columns.SelectByClick(1, TReportLineColumns::clAlone);
    columns.SetWidth(1, 39);
    columns.SetFormatToSelectedColumns(2);
    columns.SetTextToSelectedColumns("POSTEN 2");
    EXPECT_EQ(columns[1].Label.LabelText, "");
    columns.CloneLastClickedToSerienColumns();
    columns.SetColumnVisible(2, true);
    EXPECT_EQ(Widths(columns), std::vector({40, 40, 40}));
    EXPECT_EQ(columns[2].Label.Format, 2);
}
