/*
 * Checks the folding and resizing panels, the scrolling tool bar, the status line and the work
 * tabs by using them as a user would and then measuring widgets. Layout changes take effect
 * through events, so sizes are read after Settle or after a helper that calls it. Work provides a
 * window with a slide panel at a chosen edge, and Drag plays a complete mouse drag in it. The
 * state of a panel travels through an ini file in a temporary folder from one Work to the next.
 */
#include "framework/controls/ZNPageControl.h"
#include "framework/controls/ZNSimpleControls.h"
#include "framework/controls/ZNSlidePanel.h"
#include "framework/controls/ZNToolBar.h"
#include "platform/files/IniFile.h"
#include "support/framework/Windows.h"

namespace {

// A work area with a slide panel at an edge.
class Work : public QWidget {
public:
    explicit Work(Qt::Edge edge) : panel(Named("spWork", new TZNSlidePanel(edge, this))) {
        const bool atSide = edge == Qt::LeftEdge || edge == Qt::RightEdge;
        auto* row =
            new QBoxLayout(atSide ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom, this);
        row->setContentsMargins(0, 0, 0, 0);
        // The panel comes first in the row at the left and top, and last at the right and bottom.
        // The plain widget has the stretch and takes the remaining room.
        const bool first = edge == Qt::LeftEdge || edge == Qt::TopEdge;
        if (first) row->addWidget(panel);
        row->addWidget(new QWidget, 1);
        if (!first) row->addWidget(panel);
        edit = new QLineEdit;
        panel->Items->addWidget(edit);
        resize(800, 600);
        show();
        Settle();
    }
    // Returns the width of a panel at the left or right edge, and the height of any other.
    int Size() const { return std::min(panel->width(), panel->height()); }

    // Both widgets belong to the widget tree and are deleted with it.
    TZNSlidePanel* panel;
    QLineEdit* edit;
};

// Both places are relative to the control. The events enter through Qt's window handling instead
// of going straight to the control, so Qt itself finds the widget under the mouse and keeps it
// grabbed until the release.
void Drag(QWidget* control, QPoint from, QPoint to) {
    const auto send = [&](QEvent::Type type, QPoint place, Qt::MouseButtons down) {
        const QPoint global = control->mapToGlobal(place);
        QWidget* window = control->window();
        // `down` holds the buttons that are down after the event: left after the press and during
        // the move, none after the release. A move names no button as its cause.
        qt_handleMouseEvent(window->windowHandle(), control->mapTo(window, place), global, down,
                            type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton, type, {}, 0);
        Settle();
    };
    send(QEvent::MouseMove, from, {});
    send(QEvent::MouseButtonPress, from, Qt::LeftButton);
    send(QEvent::MouseMove, to, Qt::LeftButton);
    send(QEvent::MouseButtonRelease, to, {});
}

} // namespace

TEST(SlidePanel, RestoresItsSizeAndState) {
    const QTemporaryDir folder;
    const QString file = folder.path() + "/Form000000001.ini";
    for (const Qt::Edge edge : {Qt::LeftEdge, Qt::RightEdge, Qt::TopEdge, Qt::BottomEdge}) {
        SCOPED_TRACE(edge);
        {
            Work work(edge);
            work.panel->SetOpenedSize(150);
            work.panel->SetIsOpen(false);
            // A missing file must bring back the defaults, open and 200, in place of the 150 and
            // the closed state set above.
            work.panel->ReadFromIni(folder.path() + "/none.ini");
            EXPECT_TRUE(work.panel->IsOpen());
            EXPECT_EQ(work.Size(), 200);

            work.panel->SetOpenedSize(230);
            Settle();
            // This place is on the header, where a click folds the panel to its strip of 27.
            ClickAt(work.panel, {30, 10});
            EXPECT_FALSE(work.panel->IsOpen());
            EXPECT_EQ(work.Size(), 27);
            EXPECT_FALSE(work.edit->isVisible());
            work.panel->WriteToIni(file);
        }
        // The state is stored apart from the size, so the 230 survives although the panel was
        // closed when it was written.
        EXPECT_EQ(IniFile(file).ReadString("spWork", "Opened"), "0");
        Work work(edge);
        work.panel->ReadFromIni(file);
        Settle();
        EXPECT_EQ(work.Size(), 27);
        // This is a new panel, so the 230 it opens to can only come from the file.
        ClickAt(work.panel, work.panel->rect().center());
        EXPECT_TRUE(work.panel->IsOpen());
        EXPECT_EQ(work.Size(), 230);
    }
}

TEST(SlidePanel, DamagedSizesStayUsable) {
    const QTemporaryDir folder;
    const QString file = folder.path() + "/Form000000001.ini";
    Work work(Qt::LeftEdge);
    // Negative, zero, not a number, and too large for a 32-bit integer.
    for (const char* size : {"-5", "0", "abc", "99999999999"}) {
        IniFile ini(file);
        ini.WriteString("spWork", "OW", size);
        ini.Save();
        work.panel->ReadFromIni(file);
        EXPECT_GE(work.panel->OpenedSize(), work.panel->MinOpenedSize()) << size;
    }
}

TEST(SlidePanel, CanBeDraggedWithinLimits) {
    Work work(Qt::LeftEdge);
    int finished = 0;
    work.panel->OnResizeFinished = [&] { ++finished; };
    const auto dragTo = [&](int x) {
        // Grabs the panel 2 pixels inside its right edge. The place follows the current width, so
        // after the drag to 300 the next one starts at 298.
        Drag(&work, {work.panel->width() - 2, 300}, {x, 300});
        return work.panel->width();
    };
    EXPECT_EQ(dragTo(300), 300);
    // 20 is raised to the smallest width, 100, and 790 is cut to 600 in a window of 800, which
    // itself must not grow.
    EXPECT_EQ(dragTo(20), 100);
    EXPECT_EQ(dragTo(790), 600);
    EXPECT_EQ(work.width(), 800);
    // One call per drag, also when the limits changed the width.
    EXPECT_EQ(finished, 3);
    EXPECT_TRUE(work.panel->IsOpen());
}

TEST(Groupbox, IsAsHighAsItsContent) {
    TZNToolBar bar(Qt::Vertical);
    auto* group = new TZNGroupbox("Optionen");
    auto* below = new TZNGroupbox("Anzeige");
    bar.Items->addWidget(group);
    bar.Items->addWidget(below);
    auto* first = new QLineEdit;
    auto* second = new QLineEdit;
    group->Items->addWidget(first);
    group->Items->addWidget(second);
    bar.resize(200, 400);
    bar.show();
    Settle();
    const int both = group->height();
    second->hide();
    // Nested layouts pass a new size on through events, level by level, so a single round may not
    // be enough.
    for (int level = 0; level < 6; ++level) Settle();
    // The height of `first` stands for that of the hidden field, as both are of the same type.
    EXPECT_EQ(group->height(), both - first->height());
    EXPECT_EQ(below->y(), group->height());

    // Without an open button, a click on the header does nothing.
    Click(group);
    ClickAt(group, {20, 10});
    EXPECT_TRUE(group->IsOpen());
    group->SetUserCanFold(true);
    ClickAt(group, {20, 10});
    EXPECT_FALSE(group->IsOpen());
    EXPECT_EQ(group->height(), 27);
    EXPECT_FALSE(first->isVisible());
    ClickAt(group, {20, 10});
    EXPECT_TRUE(first->isVisible());
    // Unfolding must not show a field that was hidden before the group was folded.
    EXPECT_FALSE(second->isVisible());
    group->SetIsOpen(false);
    // The user could no longer open a closed group, so taking away the folding must open it.
    group->SetUserCanFold(false);
    EXPECT_TRUE(group->IsOpen());
}

TEST(Panels, SettingsScrollWhenTheyDontFit) {
    TZNToolBar bar(Qt::Vertical);
    std::vector<QLineEdit*> edits;
    for (int i = 0; i < 10; ++i) {
        auto* group = new TZNGroupbox("Optionen");
        group->Items->addWidget(edits.emplace_back(new QLineEdit));
        bar.Items->addWidget(group);
    }
    bar.resize(200, 200);
    bar.show();
    bar.activateWindow();
    Settle();
    EXPECT_TRUE(edits.back()->visibleRegion().isEmpty());
    edits.front()->setFocus();
    // Nine steps lead from the first field to the tenth, so nothing else in the bar may take the
    // focus. The bar must scroll along until the last field is completely visible.
    for (int i = 0; i < 9; ++i) Press(&bar, "Tab");
    EXPECT_TRUE(edits.back()->hasFocus());
    EXPECT_EQ(edits.back()->visibleRegion().boundingRect(), edits.back()->rect());
}

// Qt gives names to the inner widgets of scroll areas and pages. MLTranslateForm() skips widgets
// with Qt's names, but must translate the contents.
TEST(Panels, TranslateTheirContents) {
    QWidget form;
    const TMLTranslator translator(&form); // keeps the German texts, but breaks lines
    auto* bar = new TZNToolBar(Qt::Vertical, &form);
    auto* pages = new TZNPageControl(&form);
    auto* scrollbox = new TZNScrollbox(&form);
    auto* group = new TZNGroupbox("A\\\\nB");
    auto* page = new TZNLabel("A\\\\nB");
    auto* content = new TZNLabel("A\\\\nB");
    bar->Items->addWidget(group);
    pages->addTab(page, "");
    scrollbox->setWidget(content);
    MLTranslateForm(&form);
    // The line break shows that the translation has reached a text: two backslashes and an n have
    // become one character.
    for (const QString& text : {group->Caption(), page->text(), content->text()}) {
        EXPECT_EQ(text, "A\nB");
    }
}

TEST(StatusLine, HasFieldsInTheGivenOrder) {
    TZNStatusLine line;
    auto* a = new TZNLabel("Lokal", &line);
    auto* b = new TZNLabel("Altdorf", &line);
    line.InitLayout({a, b});
    // The second call must replace the first order, not add to it.
    line.InitLayout({b, a});
    line.resize(300, 21);
    line.show();
    Settle();
    EXPECT_LT(b->x(), a->x());
    a->hide();
    // With its neighbour hidden, the field must grow to fit the longer text.
    b->setText("Staffel Altdorf");
    Settle();
    EXPECT_GE(b->width(), b->sizeHint().width());
}

TEST(WorkTab, HiddenTabsCanBeShownAgain) {
    TZNWorkTab tabs;
    for (const char* text : {"Staffeln", "Vereine", "Kategorien"}) tabs.addTab(text);
    tabs.resize(400, 25);
    const auto show = [&](bool visible) {
        // Only tabs 0 and 1 change, so the left edge of tab 2 tells whether they take up room.
        for (int i = 0; i < 2; i++) tabs.SetTabVisible(i, visible);
    };
    show(false);
    EXPECT_EQ(tabs.tabRect(2).left(), 0);
    show(true);
    show(true); // windows may enable controls twice
    EXPECT_GT(tabs.tabRect(2).left(), 0);
}
