/*
 * Drives buttons, check boxes, a switch, a colour button and a track bar with simulated clicks and
 * keys, and checks their sizes, values and events. The fixture puts each control into one shared
 * window and shows it at its hinted size, so controls of one test can lie on top of each other.
 * Parts that open later, such as the colour grid, are looked up by name after the click that opens
 * them. Tests without the fixture compare shortened texts or drawn pixels directly.
 */
#include "framework/controls/ZNButtons.h"
#include "framework/controls/ZNCheckControls.h"
#include "framework/controls/ZNColorButton.h"
#include "framework/controls/ZNMenus.h"
#include "framework/controls/ZNSimpleControls.h"
#include "framework/controls/edits/ZNSpinEdit.h"
#include "framework/controls/look/ZNHint.h"
#include "support/framework/Windows.h"

namespace {

class Buttons : public testing::Test {
protected:
    Buttons() { form.resize(400, 300); }

    template <class Control>
    Control* Shown(Control* control) {
        // Hands the control over to the form. Qt hides a widget when its parent changes, so show()
        // must come afterwards.
        control->setParent(&form);
        control->resize(control->sizeHint());
        control->show();
        form.show();
        form.activateWindow();
        Settle();
        return control;
    }

    QWidget form;
};

} // namespace

TEST_F(Buttons, AreAsWideAsPictureAndCaption) {
    TZNButton button;
    button.setText("OK");
    const int text = button.fontMetrics().size(Qt::TextShowMnemonic, "OK").width();
    EXPECT_EQ(button.sizeHint(), QSize(text + 10, 25));
    button.SetImage(&ImageModul().imlDlgButtons, 0);
    // The picture alone takes 16 + 10 below, so 10 surrounds the content, 16 is the picture and 5
    // separates it from the caption.
    EXPECT_EQ(button.sizeHint().width(), text + 10 + 5 + 16);
    button.SetShowCaption(false);
    EXPECT_EQ(button.sizeHint().width(), 16 + 10);
}

TEST_F(Buttons, ADoubleClickRunsACommandOnceAndStepsTwice) {
    auto* command = Shown(new TZNMenuItem);
    auto* next = Shown(new TZNButton);
    // Only this button counts the second press of a double click as another click; the menu item
    // would run its command twice.
    next->CountsQuickClicks = true;
    auto* number = Shown(new TZNSpinEdit);
    for (auto* button : std::initializer_list<TZNGraphicButton*>{command, next}) {
        int clicks = 0;
        button->OnClick = [&] { ++clicks; };
        // The controls share the same corner of the window, so the one to be clicked must be on
        // top.
        button->raise();
        DoubleClick(button);
        EXPECT_EQ(clicks, button == next ? 2 : 1);
        Press(&form, "Space", "Space"); // each key press counts
        button->hide();
    }
    DoubleClick(number->RightButton());
    EXPECT_EQ(number->Value(), 2);
}

TEST_F(Buttons, ReadOnlyCheckboxKeepsItsMark) {
    auto* box = Shown(new TZNCheckbox);
    int clicks = 0;
    QList<int> keys;
    box->OnClick = [&] { ++clicks; };
    box->OnKeyDown = [&](int key, Qt::KeyboardModifiers) { keys += key; };
    Click(box);
    box->setFocus();
    Press(&form, "Space", "F5");
    // One toggle by mouse and one by Space bring the mark back to unchecked. F5 toggles nothing.
    EXPECT_EQ(clicks, 2);
    EXPECT_FALSE(box->isChecked());
    box->SetReadOnly(true);
    Click(box);
    Press(&form, "Space", "Down");
    EXPECT_EQ(clicks, 2);
    EXPECT_FALSE(box->isChecked());
    // Space is missing both when it toggles the box and when the box is read-only, while other
    // keys arrive in both cases.
    EXPECT_EQ(keys, QList<int>({Qt::Key_F5, Qt::Key_Down}));
}

TEST_F(Buttons, SwitchKeepsItsMinimumSize) {
    auto* control = Shown(new TZNSwitch);
    int changes = 0;
    control->OnChangeState = [&] { ++changes; };
    control->resize(10, 20);
    // The width of 10 is raised to the minimum of 36; the height of 20 is accepted.
    EXPECT_EQ(control->size(), QSize(36, 20));
    control->SwitchState();
    EXPECT_TRUE(control->isChecked());
    ClickAt(control, {30, 9});
    EXPECT_FALSE(control->isChecked());
    // The change by the program and the one by mouse both raise the event.
    EXPECT_EQ(changes, 2);
}

TEST_F(Buttons, ColourIsChosenInTheGrid) {
    auto* button = Shown(new TZNColorButton);
    QList<QColor> colors;
    button->OnColorChanged = [&] { colors += button->ColorValue(); };
    Click(button);
    auto* grid = FindPart(&form, "ColorGrid");
    ASSERT_NE(grid, nullptr);
    EXPECT_EQ(grid->size(), QSize(150, 114));
    // bottomLeft() is still inside the button's rectangle, so one pixel more puts the grid
    // directly below it.
    EXPECT_EQ(grid->pos(), button->geometry().bottomLeft() + QPoint(0, 1));
    ClickAt(grid, {2, 2}); // between the cells
    EXPECT_TRUE(grid->isVisible());
    // Cells repeat every 18 pixels after a border of 6. Column 1 and row 4, counted from 0, give
    // the point (27, 81), which is 3 pixels inside the cell.
    ClickAt(grid, {6 + 18 + 3, 6 + 4 * 18 + 3}); // second column, fifth row
    EXPECT_EQ(colors, QList<QColor>({QColor(0xFF, 0xFF, 0x00)}));
    EXPECT_EQ(FindPart(&form, "ColorGrid"), nullptr);

    // At the window's corner the grid stays within the window.
    button->move(370, 270);
    // Opened at x = 370, a grid 150 wide would reach 520 in a window of 400, so it has to be
    // shifted.
    Click(button);
    EXPECT_TRUE(form.rect().contains(FindPart(&form, "ColorGrid")->geometry()));
    auto* edit = Shown(new QLineEdit);
    edit->setFocus();
    Settle();
    EXPECT_EQ(FindPart(&form, "ColorGrid"), nullptr);
}

TEST_F(Buttons, HandlersMayDeleteTheirControl) {
    auto* button = Shown(new TZNButton);
    button->OnClick = [&] { delete button; };
    Click(button);
    auto* box = Shown(new TZNCheckbox);
    box->OnClick = [&] { delete box; };
    Click(box);
    auto* color = Shown(new TZNColorButton);
    color->OnColorChanged = [&] { delete color; };
    Click(color);
    ClickAt(FindPart(&form, "ColorGrid"), {10, 10});
    // The form owned all of them, and a deleted child leaves its parent's list. An empty list also
    // shows that the colour grid has gone with its button.
    EXPECT_TRUE(form.findChildren<QWidget*>().isEmpty());
}

TEST_F(Buttons, TrackBarMovesToTheClick) {
    auto* bar = Shown(new TZNTrackBar);
    bar->resize(215, 21);
    bar->setRange(50, 250);
    // Inside the bar one pixel is one step: from 57 to 107 the value rises from 100 to 150. Clicks
    // at the outer edges give the ends of the range.
    for (const auto& [x, value] : {std::pair(0, 50), {57, 100}, {107, 150}, {214, 250}}) {
        ClickAt(bar, {x, 10});
        EXPECT_NEAR(bar->value(), value, 1);
    }
}

TEST(Texts, AreShortenedAtTheEndOrWithinThePath) {
    const QFontMetrics metrics(GetStdFont());
    const QString path = "C:/Wettkaempfe/Veranstalter/Altdorf";
    const auto shorten = [&](TEllipsisKind kind, const QString& room) {
        // The room is given as a sample text plus 2 spare pixels, so the expected results don't
        // depend on the font's measures.
        return ShortenText(metrics, path, kind, metrics.horizontalAdvance(room) + 2);
    };
    EXPECT_EQ(shorten(ekPath, path), path);
    EXPECT_EQ(shorten(ekNone, "C:/"), path);
    EXPECT_EQ(shorten(ekEnd, "C:/Wett…"), "C:/Wett…");
    EXPECT_EQ(shorten(ekPath, "C:/Wett…/Altdorf"), "C:/Wett…/Altdorf");
    // If even the last name doesn't fit, it loses its beginning and keeps its end.
    EXPECT_EQ(shorten(ekPath, "C:/…orf"), "C:/…orf");
}

TEST(Texts, UserTextIsNeverHtml) {
    const auto drawn = [](const QString& text) {
        TZNLabel label(text);
        label.resize(200, 20);
        return label.grab().toImage();
    };
    // Read as HTML, the empty tags would vanish and both pictures would be equal.
    EXPECT_NE(drawn("OL <b></b>"), drawn("OL "));
}

TEST_F(Buttons, HintsKeepTheirLineBreaks) {
    InstallHints();
    auto* button = Shown(new TZNButton);
    button->setToolTip("Verein <b>\nSchliessen");
    const QPoint place = button->rect().center();
    QHelpEvent ask(QEvent::ToolTip, place, button->mapToGlobal(place));
    QCoreApplication::sendEvent(button, &ask);
    ASSERT_TRUE(QToolTip::isVisible());
    for (QWidget* window : QApplication::topLevelWidgets()) {
        // The class of Qt's tooltip window is internal, so the window can only be recognised by
        // its class name.
        if (!window->inherits("QTipLabel")) continue;
        // The tag could make Qt take the text for HTML, where a line break is just a space. A
        // height above two lines shows that the break survived.
        EXPECT_GT(window->height(), 2 * window->fontMetrics().height());
        Picture(window, "hint");
    }
    QToolTip::hideText();
}

TEST(Progressbar, SupportsEachRange) {
    TZNProgressbar bar;
    // Maximums of 0 and -1 leave no range from which a share could be computed, so the bar must
    // stay empty. At 40 of 100 its left end is filled.
    for (const int maximum : {100, 0, -1}) {
        bar.setMaximum(maximum);
        bar.setValue(40);
        bar.StartAnimation();
        bar.grab();
        bar.StopAnimation();
        const QColor left = bar.grab().toImage().pixelColor(2, 2);
        EXPECT_EQ(left, maximum == 100 ? bar.ProgressColor : bar.TrackColor) << maximum;
    }
}
