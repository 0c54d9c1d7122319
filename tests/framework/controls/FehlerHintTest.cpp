#include "framework/controls/edits/ZNEditControls.h"
#include "support/framework/Windows.h"

namespace {

class FehlerHint : public testing::Test {
protected:
    void SetUp() override {
        window.resize(300, 200);
        window.show();
    }
    QWidget window;
};

} // namespace

TEST_F(FehlerHint, IsPlacedBesideItsControlWithinTheParent) {
    TZNFehlerHintPanel hint(&window);
    hint.ActivateHintFromRect({10, 10, 120, 21}, "Eingabe fehlt", false, true);
    const int width = hint.width(), height = hint.height();
    const int beyond = 200 - height - 2;

    const struct {
        const char* Where;
        QRect Control;
        bool OnTop, AutoOnTop;
        QPoint Place;
    } rows[] = {
        {"below", {10, 10, 120, 21}, false, true, {11, 31}},
        {"above on wish", {10, 50, 120, 21}, true, false, {11, 50 - height}},
        {"above at the lower edge", {10, 175, 120, 21}, false, true, {11, 175 - height}},
        {"at the lower edge", {10, 175, 120, 21}, false, false, {11, beyond}},
        {"over a control without room above", {10, 2, 120, 196}, false, true, {11, beyond}},
        {"a little over the upper edge", {10, height / 2 + 1, 120, 196}, false, true, {11, 0}},
        {"at the right edge", {280, 10, 120, 21}, false, true, {300 - width - 2, 31}},
        {"at the left edge", {-50, 10, 120, 21}, false, true, {0, 31}},
    };
    for (const auto& row : rows) {
        hint.ActivateHintFromRect(row.Control, "Eingabe fehlt", row.OnTop, row.AutoOnTop);
        EXPECT_EQ(hint.pos(), row.Place) << row.Where;
    }

    hint.MovePanel({}); // as if scrolled out of view
    EXPECT_FALSE(hint.isVisible());
    hint.MovePanel({10, 10, 120, 21});
    EXPECT_TRUE(hint.isVisible());
    EXPECT_EQ(hint.LastFehlertext, "Eingabe fehlt");

    hint.ActivateHintFromRect({10, 10, 120, 21}, QString("Bitte speichern! ").repeated(9), false,
                              true);
    EXPECT_TRUE(window.rect().contains(hint.geometry()));
    EXPECT_GT(hint.height(), 2 * height - 10);
}

TEST_F(FehlerHint, LeavesTheInputOfABarReadable) {
    QWidget bar(&window);
    bar.resize(300, 29);
    const QRect control(10, 4, 80, 21);
    TZNFehlerHintPanel hint(&bar);
    hint.ActivateHintFromRect(control, "Eingabe fehlt", false, true);
    EXPECT_FALSE(hint.geometry().intersects(control));
    EXPECT_TRUE(bar.rect().contains(hint.geometry()));
}

TEST_F(FehlerHint, LeavesTheNextCaptionOfABarReadable) {
    QWidget bar(&window);
    bar.setGeometry(0, 100, 300, 29);
    TZNIntegerEdit leg(&bar), number(&bar);
    leg.setGeometry(10, 4, 40, 21);
    QLabel caption("Startnummer", &bar);
    caption.setGeometry(55, 4, 120, 21);
    number.setGeometry(180, 4, 60, 21);
    bar.show();
    ShowEditFehler(&leg, "Eingabe fehlt");
    const QRect hint = FindPart<TZNFehlerHintPanel>(&window, "FehlerHintPanel")->geometry();
    EXPECT_FALSE(hint.intersects(caption.geometry().translated(0, 100)));
}

TEST_F(FehlerHint, ExtendsBeyondABoxThatIsOnlyAsHighAsItsControl) {
    QWidget box(&window);
    box.setGeometry(0, 50, 300, 25);
    box.show();
    TZNIntegerEdit edit(&box);
    edit.setGeometry(2, 2, 296, 21);
    edit.show();
    ShowEditFehler(&edit, "Eingabe fehlt");
    EXPECT_EQ(FindPart<TZNFehlerHintPanel>(&window, "FehlerHintPanel")->pos(), QPoint(3, 73));
}

TEST_F(FehlerHint, LeavesTheNextFieldReadable) {
    TZNTextEdit first(&window), next(&window);
    next.setGeometry(10, 33, 200, 21);
    for (QWidget* field : {&first, &next}) field->show();
    const struct {
        const char* Text;
        int Width;
    } cases[]{{"", 200}, {"A name that fills its field up to the end", 200}, {"12", 60}};
    for (const auto& [text, width] : cases) {
        SCOPED_TRACE(text);
        first.setGeometry(10, 10, width, 21);
        first.setText(text);
        ShowEditFehler(&first, "Eingabe fehlt");
        const QRect hint = FindPart<TZNFehlerHintPanel>(&window, "FehlerHintPanel")->geometry();
        EXPECT_FALSE(hint.intersects(next.geometry()));
        EXPECT_TRUE(window.rect().contains(hint));
        const int end = 10 + first.fontMetrics().horizontalAdvance(text);
        EXPECT_FALSE(hint.intersects(QRect(10, 14, std::min(end, width) - 10, 13)));
    }
}

TEST_F(FehlerHint, ExtendsBeyondAFullBox) {
    QWidget box(&window);
    box.setGeometry(0, 50, 300, 50);
    TZNTextEdit edit(&box);
    edit.setGeometry(2, 2, 296, 21);
    edit.setText("A name that fills its field up to the end, and more");
    TZNTextEdit next(&box);
    next.setGeometry(2, 26, 296, 21);
    box.show();
    ShowEditFehler(&edit, "Eingabe fehlt");
    const QRect hint = FindPart<TZNFehlerHintPanel>(&window, "FehlerHintPanel")->geometry();
    EXPECT_EQ(hint.bottom() + 1, 52);
    box.hide();
    EXPECT_FALSE(FindPart<TZNFehlerHintPanel>(&window, "FehlerHintPanel")->isVisible());
}

TEST_F(FehlerHint, MovesAndDisappearsWithItsControl) {
    auto* panel = new QWidget(&window);
    panel->setGeometry(0, 0, 300, 100);
    panel->show();
    auto* edit = new TZNIntegerEdit(&window);
    EXPECT_TRUE(ShowEditFehler(edit, "Eingabe fehlt"));
    edit->setParent(panel);
    edit->move(10, 20);
    edit->show();
    ShowEditFehler(edit, "Eingabe fehlt");
    auto* hint = FindPart<TZNFehlerHintPanel>(panel, "FehlerHintPanel");
    ASSERT_NE(hint, nullptr);
    EXPECT_EQ(hint->pos(), QPoint(11, 41));
    edit->move(50, 30);
    EXPECT_EQ(hint->pos(), QPoint(51, 51));
    edit->hide();
    EXPECT_FALSE(hint->isVisible());
    edit->show();
    EXPECT_TRUE(hint->isVisible());
    Click(hint);
    EXPECT_FALSE(hint->isVisible());
    edit->move(10, 20);
    EXPECT_FALSE(hint->isVisible());
    delete edit;
    EXPECT_EQ(FindPart(panel, "FehlerHintPanel"), nullptr);
}

TEST_F(FehlerHint, MarksEachTypeOfField) {
    QWidget* fields[] = {new TZNTextEdit(&window), new TZNWKZeitEdit(&window),
                         new TZNDateEdit(&window), new TZNPasswordEdit(&window),
                         new TZNCombobox(&window), new TZNMemoEdit(&window)};
    for (QWidget* field : fields) {
        EXPECT_TRUE(IsEditLeer(field));
        EXPECT_TRUE(ShowEditFehler(field, "Eingabe fehlt"));
        EXPECT_FALSE(IsEditFormatFehler(field));
        auto* hint = FindPart<TZNFehlerHintPanel>(&window, "FehlerHintPanel");
        ASSERT_NE(hint, nullptr);
        HideEditFehler(field);
        EXPECT_FALSE(hint->IsFehler);
        delete field;
    }
    QLabel label(&window);
    EXPECT_FALSE(ShowEditFehler(&label, "Eingabe fehlt"));
    EXPECT_FALSE(IsEditLeer(&label));
}
