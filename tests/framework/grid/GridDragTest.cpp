#include "framework/grid/GridDrag.h"

#include "GridFixture.h"
#include "support/framework/Dragging.h"

#include <QtGui/qtestsupport_gui.h>

namespace {

class GridDrag : public Grid {
protected:
    TZNGridView* Other = nullptr;
    TGridDrag Drag;
    QStringList Told;

    void SetUp() override {
        auto* grid = new TZNGrid(&Window);
        Other = grid->AddView("tvOther");
        Other->AddColumns({{"A"}, {"B"}});
        Other->AddRecord({"a", "b"});
        grid->AddLevel("Level", "", Other);
        grid->setGeometry(400, 0, 200, 300);
        Grid::SetUp();
        Window.resize(700, 300);
        View->Options.Editing = false;
        Drag.AddView(*View);
        Drag.AddView(*Other);
        Drag.OnStart = [this](QString& text) {
            text = Drag.Source()->FocusedValue("Name").toString();
            Told += "start";
        };
        Drag.OnOver = [](const TGridDragPlace& at, bool& accept) { accept = at.Hit.Column; };
        Drag.OnDrop = [this](const TGridDragPlace& at) {
            Told += QString("%1 %2").arg(at.Hit.Column->Name()).arg(at.Hit.Row);
        };
        Drag.OnEnd = [this] { Told += "end"; };
    }
    void TearDown() override {
        EXPECT_FALSE(Drag.IsDragging());
        EXPECT_EQ(QGuiApplication::overrideCursor(), nullptr);
    }
    QString Taken() { return std::exchange(Told, {}).join(", "); }
};

TEST_F(GridDrag, DropsInsideAViewAndOnAnother) {
    THeldMouse mouse(Window, CellPlace(*View, 2));
    mouse.MoveTo(CellPlace(*View, 4, 1));
    EXPECT_EQ(Drag.Text(), "Team 3");
    mouse.Release();
    EXPECT_EQ(Taken(), "start, tvWorkGridDBKat 4, end");
    EXPECT_EQ(Focused(), 3);

    // Drops the dragged row on the column's head.
    DragAndDrop(Window, CellPlace(*View, 1), CellPlace(*Other, 0, 1) - QPoint(0, 20));
    EXPECT_EQ(Taken(), "start, tvOtherB -1, end");

    const QPoint indicator(View->mapToGlobal(QPoint(5, 0)).x(), CellPlace(*View, 5).y());
    DragAndDrop(Window, indicator, CellPlace(*Other, 0));
    EXPECT_EQ(Taken(), "start, tvOtherA 0, end");
    EXPECT_EQ(Focused(), 6);
}

TEST_F(GridDrag, ClickOrRefusedRowIsNoDrag) {
    ClickCell(2, "Name");
    Refuses = true;
    Teams.Edit();
    Teams.FieldByName("Name").SetValue("changed");
    DragAndDrop(Window, CellPlace(*View, 5), CellPlace(*Other, 0));
    EXPECT_EQ(Taken(), "");
}

TEST_F(GridDrag, UnsteadyClickMovesNothing) {
    const QPoint atItsEnd = CellPlace(*View, 2) + QPoint(0, View->RowHeight() / 2 - 2);
    DragAndDrop(Window, atItsEnd, atItsEnd + QPoint(10, 15));
    EXPECT_EQ(Taken(), "");
    EXPECT_EQ(Focused(), 3);
}

TEST_F(GridDrag, SwipeMovesNothing) {
    const std::unique_ptr<QPointingDevice> screen(QTest::createTouchDevice());
    const auto touch = [&](QEventPoint::State state, int row) {
        const QPoint place = CellPlace(*View, row);
        qt_handleTouchEvent(Window.windowHandle(), screen.get(),
                            {{0, state, Window.mapFromGlobal(place), place}});
    };
    touch(QEventPoint::Pressed, 2);
    touch(QEventPoint::Updated, 4);
    touch(QEventPoint::Released, 4);
    EXPECT_EQ(Taken(), "");
    EXPECT_EQ(Focused(), 3);
}

TEST_F(GridDrag, AlwaysReportsItsEnd) {
    const std::vector<std::function<void(THeldMouse&)>> ways{
        [&](THeldMouse& mouse) { mouse.MoveTo(Window.mapToGlobal(QPoint(650, 100))); },
        [&](THeldMouse&) { Press(&Window, "Down", "Esc"); },
        [&](THeldMouse&) { Drag.OnDrop = [](const TGridDragPlace&) { Abort(); }; },
        [&](THeldMouse&) { Window.hide(); },
    };
    for (const auto& way : ways) {
        THeldMouse mouse(Window, CellPlace(*View, 2));
        mouse.MoveTo(CellPlace(*Other, 0));
        way(mouse);
        mouse.Release();
        EXPECT_EQ(Taken(), "start, end");
        EXPECT_EQ(Focused(), 3);
    }
}

TEST_F(GridDrag, RefusedStartReportsItsEndOnce) {
    Drag.OnStart = [](QString&) { Abort(); };
    DragAndDrop(Window, CellPlace(*View, 2), CellPlace(*Other, 0));
    EXPECT_EQ(Taken(), "end");
}

TEST_F(GridDrag, ScrollsAtTheEdge) {
    THeldMouse mouse(Window, CellPlace(*View, 2));
    mouse.MoveTo(View->mapToGlobal(QPoint(50, View->height() - 3)));
    for (const QDeadlineTimer end(20000); View->TopRow() < 2 && !end.hasExpired();) {
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    EXPECT_GE(View->TopRow(), 2);
    mouse.Release();
}

} // namespace
