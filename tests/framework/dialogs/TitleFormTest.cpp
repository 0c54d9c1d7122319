/*
 * Tests the window that draws its own title, with mouse events sent at the level of Qt's window
 * system. Sample lets a test set the edges that may be dragged and counts the changes of screen.
 * Drag plays a complete mouse gesture, and the resulting geometry shows whether the window was
 * moved, resized or left alone. The other tests cover maximising, the screen signal and the help
 * message.
 */
#include "framework/dialogs/TitleForm.h"
#include "framework/config/QVAppCfg.h"

#include "support/framework/Windows.h"

namespace {

class Sample : public TZNTitleForm {
public:
    explicit Sample(QWidget* owner) : TZNTitleForm(owner, Qt::Window) {
        setWindowTitle("Meldungen");
        MainLayout->addWidget(new QWidget, 1);
        resize(400, 300);
        setMinimumSize(200, 100);
    }
    // Empty unless a test sets it, which means a window of fixed size.
    Qt::Edges Edges;
    int Screens = 0;

protected:
    Qt::Edges ResizeEdges() const override { return Edges; }
    void ScreenChanged() override { ++Screens; }
};

void Drag(QWidget* window, QPoint from, QPoint way) {
    QPoint global = window->mapToGlobal(from);
    // Works with the global position and maps it into the window for each event, because the
    // window itself moves or grows during the drag.
    const auto send = [&](Qt::MouseButtons down, Qt::MouseButton which, QEvent::Type type) {
        // Static and raised by 1000 per event, so the presses of successive drags lie too far
        // apart to count as a double click.
        static int time = 0;
        qt_handleMouseEvent(window->windowHandle(), window->mapFromGlobal(global), global, down,
                            which, type, {}, time += 1000);
        Settle();
    };
    send({}, Qt::NoButton, QEvent::MouseMove);
    send(Qt::LeftButton, Qt::LeftButton, QEvent::MouseButtonPress);
    global += way;
    send(Qt::LeftButton, Qt::NoButton, QEvent::MouseMove);
    send({}, Qt::LeftButton, QEvent::MouseButtonRelease);
    // Moves on by the same way after the release. A window that still followed the mouse would
    // miss its expected place.
    global += way;
    send({}, Qt::NoButton, QEvent::MouseMove);
}

} // namespace

TEST(TitleForm, IsMovedByItsTitleAndResizedByTheEdgesItAllows) {
    const Qt::Edges vertical = Qt::TopEdge | Qt::BottomEdge;
    const Qt::Edges all = vertical | Qt::LeftEdge | Qt::RightEdge;
    const QPoint title(100, 12), inside(100, 100), left(1, 150), right(399, 150), top(200, 1),
        leftTop(1, 1), rightBottom(399, 299);
    // Only the part of the way that suits the edge counts: {20, 30} on the left edge moves x from
    // 100 to 120, shrinks the width from 400 to 380 and leaves the height alone. In the case with
    // 500 the width stops at 200, and since the right edge stays at 500, x becomes 300. At a
    // corner only the allowed edges react.
    const struct {
        Qt::Edges Edges;
        QPoint From, Way;
        QRect Place; // after dragging; 100, 100, 400, 300 before
    } cases[] = {
        {{}, title, {20, 30}, {120, 130, 400, 300}},
        {{}, inside, {20, 30}, {100, 100, 400, 300}},
        {{}, rightBottom, {20, 30}, {100, 100, 400, 300}},
        {{}, leftTop, {20, 30}, {120, 130, 400, 300}}, // counts as title
        {all, left, {20, 30}, {120, 100, 380, 300}},
        {all, right, {20, 30}, {100, 100, 420, 300}},
        {all, leftTop, {20, 30}, {120, 130, 380, 270}},
        {all, rightBottom, {-20, 30}, {100, 100, 380, 330}},
        {all, left, {500, 0}, {300, 100, 200, 300}}, // stops at the minimum size
        {vertical, left, {20, 30}, {100, 100, 400, 300}},
        {vertical, top, {20, 30}, {100, 130, 400, 270}},
        {vertical, rightBottom, {20, 30}, {100, 100, 400, 330}},
    };
    for (const auto& [edges, from, way, place] : cases) {
        SCOPED_TRACE(testing::PrintToString(from) + testing::PrintToString(edges.toInt()));
        const TFormPtr form(CreateForm<Sample>(nullptr));
        form->Edges = edges;
        form->move(100, 100);
        form->show();
        Drag(form.get(), from, way);
        EXPECT_EQ(form->geometry(), place);
    }
}

TEST(TitleForm, IsMaximisedByItsButtonAndByADoubleClickOnTheTitle) {
    const TFormPtr form(CreateForm<Sample>(nullptr));
    form->show();
    auto* const button = FindPart<TZNGraphicButton>(form.get(), "btn_MaxForm");
    EXPECT_FALSE(button->isVisible()); // its size is fixed
    // The title ignores a double click too as long as no edge may be dragged.
    ClickAt(form.get(), {100, 12}, Qt::LeftButton, 2);
    EXPECT_FALSE(form->isMaximized());

    // The window is shown anew so that it takes the changed edges into account, after which the
    // button can be clicked.
    form->hide();
    form->Edges = TZNStyledPanel::AllSides;
    form->show();
    Click(button);
    EXPECT_TRUE(form->isMaximized());
    ClickAt(form.get(), {100, 12}, Qt::LeftButton, 2);
    EXPECT_FALSE(form->isMaximized());
    // This double click lies below the title and must not maximise the window.
    ClickAt(form.get(), {100, 100}, Qt::LeftButton, 2);
    EXPECT_FALSE(form->isMaximized());
}

TEST(TitleForm, ReportsAChangeOfTheScreen) {
    const TFormPtr form(CreateForm<Sample>(nullptr));
    // Showing the window twice must not connect the signal twice, or one change would count as
    // two.
    for (int i = 0; i < 2; ++i) {
        form->show();
        form->hide();
    }
    emit form->windowHandle()->screenChanged(form->screen());
    EXPECT_EQ(form->Screens, 1);
}

TEST(TitleForm, HelpWithoutAFileShowsAMessage) {
    const TFormPtr form(CreateForm<Sample>(nullptr));
    form->show();
    AppCfg().HelpFile = "/nowhere/Quarvelle1.html";
    form->HelpContext = 7;
    for (const char* way : {"key", "button"}) {
        AnswerNextBox("OK");
        // Compares as std::string, since == on two char pointers would compare addresses and not
        // the text.
        if (way == std::string("key")) {
            Press(form.get(), "F1");
        } else {
            Click(form->miHilfe);
        }
        EXPECT_EQ(ShownBoxes(),
                  QStringList("Hilfe-Datei wurde nicht gefunden.\nBitte reparieren Sie Ihre "
                              "Installation mit dem Setup-Programm."));
    }
}
