/*
 * Prints labels to a surface that notes texts, frames, rules and pictures, so that their places
 * can be compared. A test passes its fields through With(), builds a TLabels from the returned
 * layout, writes labels and then calls Print(), which draws what was collected. Field positions
 * are in millimetres, those on the sheet in tenths of a millimetre. Fields that don't fit are
 * reported to the layout's owner or in a message box.
 */
#include "Sheets.h"

#include "base/Abort.h"
#include "reports/labels/ZNLabelPrintBase.h"
#include "support/framework/Windows.h"
#include "support/reports/LayoutFolders.h"

namespace {

// Labels of 70 x 30 mm, 5 mm from the sheet's corner.
class TLabels : public TZNLabelPrintBase {
public:
    explicit TLabels(const TZNLabelLayout& layout) : TZNLabelPrintBase("Test", layout) {}
    TNotingSurface Sheet{{2100, 2970}};

    void Print() override {
        // The factor turns a field's millimetres into tenths: a field at 10, 20 in the first label
        // is drawn at 50 + 10 * 10 = 150 and 50 + 20 * 10 = 250.
        PrintLabelLayout.HorzFaktor = PrintLabelLayout.VertFaktor = 10;
        PrintLabelLayout.LRand = PrintLabelLayout.ORand = 50;
        PrintLabelLayout.LabelBreite = 700;
        PrintLabelLayout.LabelHoehe = 300;
        BeginOutput(Sheet);
        PrintLabels();
    }
    void WriteLabel(const QString& text) {
        WriteNewLabel();
        WriteFeld(text, 4);
    }
};

struct TOwner : TGuarded<QWidget> {
    int Warnings = 0;
    void HandleMessage(TZNMessage& message) override {
        if (message.As<TLabelFitMsg>()) ++Warnings;
    }
};

TLabelFeld Feld(int id, int x, int y, int width, const QString& text = {}) {
    return {
        .Feldname = "F", .FixedText = text, .XPos = x, .YPos = y, .Breite = width, .FeldId = id};
}

class LabelComposer : public testing::Test {
protected:
    LabelComposer() {
        Layout.SetReportId(7);
        // Two columns and three rows make six labels a sheet, so a seventh starts a new one.
        Layout.AnzSpalten = 2;
        Layout.AnzReihen = 3;
    }
    const TZNLabelLayout& With(const TLabelFeldListe& felder) {
        Layout.FeldListe = felder;
        EXPECT_TRUE(Layout.SaveLayoutSettings() && Layout.SavePrinterSettings());
        return Layout;
    }

    // The order matters: Layout takes the address of Owner, so Owner must be built before it and
    // destroyed after it.
    LayoutFolders Folders;
    TOwner Owner;
    TZNLabelLayout Layout{&Owner};
};

TEST_F(LabelComposer, SevenLabelsFillASheetRowByRow) {
    TLabels labels(
        With({Feld(4, 10, 20, 50), Feld(lfText, 1, 25, 20, "x"), Feld(lfLinie, 2, 26, 30)}));
    for (const QChar name : QString("abcdefg")) {
        labels.WriteNewHeader(); // only relevant for e-mails
        labels.WriteLabel(name);
    }
    labels.Print();
    EXPECT_EQ(labels.Sheet.Texts(), "x a x b x c x d x e x f | x g");
    const std::pair<const char*, QPoint> places[] = {{"a", {150, 250}},
                                                     {"b", {850, 250}},
                                                     {"c", {150, 550}},
                                                     {"f", {850, 850}},
                                                     {"g", {150, 250}}};
    for (const auto& [name, place] : places)
        EXPECT_EQ(labels.Sheet.Find(name).Place, place) << name;
    // The rule starts at 50 + 2 * 10 = 70 and is 30 * 10 = 300 long. Its height is 50 + 26 * 10 =
    // 310, less one.
    EXPECT_EQ(labels.Sheet.Pages[1].Rules, std::vector{QLine(70, 309, 370, 309)});
}

TEST_F(LabelComposer, FieldsAreCutAtTheLabelsEdge) {
    // The label is 70 mm wide and 30 mm high. From X = 10 a width of 60 just fits; 100 is cut to
    // 60 with a warning, 1000 without one. A field starting at 70 or at a height of 30 has no room
    // left.
    const struct {
        int X, Y, Width;
        int Drawn; // width of its frame; 0 if it isn't drawn
        int Warnings;
    } cases[] = {
        {10, 20, 60, 600, 0}, {10, 20, 1000, 600, 0}, {10, 20, 100, 600, 1},
        {70, 20, 10, 0, 1},   {10, 30, 10, 0, 1},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(testing::Message() << test.X << ' ' << test.Y << ' ' << test.Width);
        TLabels labels(With({Feld(4, test.X, test.Y, test.Width)}));
        labels.KeepQuiet = labels.testModus = true;
        labels.WriteLabel("a");
        labels.WriteLabel("b");
        labels.Print();
        Settle();
        // Resets the count, because the cases share one owner. Two labels still give a single
        // warning.
        EXPECT_EQ(std::exchange(Owner.Warnings, 0), test.Warnings);
        EXPECT_EQ(labels.Sheet.Texts(), test.Drawn ? "a b" : "");
        const auto& frames = labels.Sheet.Pages.at(0).Frames;
        // Two labels give two outer frames, and two more if their field is drawn.
        ASSERT_EQ(frames.size(), test.Drawn ? 4u : 2u);
        EXPECT_EQ(frames[0], QRect(50, 50, 700, 300));
        if (test.Drawn) EXPECT_EQ(frames[1].width(), test.Drawn);
    }

    TLabels loud(With({Feld(4, 80, 20, 10)}));
    AnswerNextBox("Enter");
    EXPECT_THROW(loud.Print(), EAbort); // Enter prints nothing
    EXPECT_TRUE(ShownBoxes().join("").startsWith("Einige Felder passen nicht"));
}

TEST_F(LabelComposer, TextsAreWrittenToTheirFields) {
    TLabels labels(With({Feld(4, 0, 5, 30), Feld(4, 0, 10, 30), Feld(5, 0, 15, 30)}));
    labels.WriteLabel("all");
    // Field 4 exists twice, so "all" is written to both. The third argument picks one of them,
    // which keeps its earlier text as well. A third field 4 and a field 6 don't exist, and their
    // texts vanish.
    labels.WriteFeld("second", 4, 2);
    labels.WriteFeld("third", 4, 3);
    labels.WriteFeld("none", 6);
    labels.WriteLabel("gone");
    labels.WriteFeld(QString(RptMark::Bold) + RptMark::Italic + "marked", 5);
    // Affects the current label: "gone" disappears, while the first label keeps its texts.
    labels.DeleteFields(4);
    labels.WriteNewLabel();
    labels.WriteFeldtextAll("x");
    labels.Print();
    EXPECT_EQ(labels.Sheet.Texts(), "all all second /marked/ x x x");
    EXPECT_EQ(labels.Sheet.Find("second").Place.y(), 150);
    EXPECT_TRUE(labels.Sheet.Find("marked").Font.bold());
}

TEST_F(LabelComposer, ALabelsOwnPictureIsDrawnAndThenDeleted) {
    const QString file = Folders.User("punches.bmp");
    QImage punches(20, 10, QImage::Format_RGB32);
    punches.fill(Qt::black);
    ASSERT_TRUE(punches.save(file));
    Layout.GrafikListe = {{"none", 5, 25, 40, true}};
    TLabels labels(With({Feld(4, 0, 5, 30)}));
    labels.WriteLabel("a");
    labels.WriteLabel("b");
    labels.WriteDaze(file);
    labels.Print();
    // The second label starts at 750, so x is 750 + 50 = 800. At 400 wide the 20 x 10 picture is
    // 200 high, and 25 mm is its lower edge: 50 + 250 - 200 = 100.
    EXPECT_EQ(labels.Sheet.Pages.at(0).Pictures, std::vector{QRect(800, 100, 400, 200)});
    EXPECT_FALSE(QFile::exists(file));
}

} // namespace
