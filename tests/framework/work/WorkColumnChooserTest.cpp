#include "framework/work/WorkColumnChooser.h"

#include "WorkGridFixture.h"

namespace {

class ColumnChooser : public WorkGridTest {
protected:
    TZNAdvancedListbox& List() { return *window->smWorkGridColumns->fld_WorkGridColumns; }
    void OpenChooser() {
        Open();
        Click(window->miWorkGridColumns);
        ASSERT_TRUE(List().isVisible());
    }
    QPoint Entry(int index) { return List().visualItemRect(List().item(index)).center(); }
    void ClickCheck(int index) { ClickAt(List().viewport(), QPoint(12, Entry(index).y())); }
    void Drag(int from, int to) {
        QWidget* area = List().viewport();
        const auto send = [&](QEvent::Type type, int entry, Qt::MouseButton button,
                              Qt::MouseButtons down) {
            const QPoint place = Entry(entry);
            qt_handleMouseEvent(window->windowHandle(), area->mapTo(window, place),
                                area->mapToGlobal(place), down, button, type, {}, 0);
            QCoreApplication::processEvents();
        };
        send(QEvent::MouseButtonPress, from, Qt::LeftButton, Qt::LeftButton);
        send(QEvent::MouseMove, to, Qt::NoButton, Qt::LeftButton);
        Picture(window, "work-drag");
        send(QEvent::MouseButtonRelease, to, Qt::LeftButton, {});
        Settle();
    }
};

} // namespace

TEST_F(ColumnChooser, HidesAndMovesColumns) {
    OpenChooser();
    ClickCheck(1);
    EXPECT_EQ(VisibleColumns(), "IdNr Kat Start");
    Drag(3, 0);
    EXPECT_EQ(VisibleColumns(), "Start IdNr Kat");
    Drag(0, 2);
    EXPECT_EQ(VisibleColumns(), "IdNr Start Kat");
    ClickCheck(1);
    EXPECT_EQ(VisibleColumns(), "IdNr Name Start Kat");
    EXPECT_EQ(List().item(2)->text(), "Startzeit");
    EXPECT_TRUE(List().isVisible());
    ReOpen();
    EXPECT_EQ(VisibleColumns(), "IdNr Name Start Kat");
}

TEST_F(ColumnChooser, RequiredColumnsCannotBeHidden) {
    Open();
    View().Column("Name").Customizing = false;
    View().Column("Kat").Customizing = false;
    View().Column("Kat").SetVisible(false);
    View().Column("Start").Moving = false;
    Click(window->miWorkGridColumns);
    ASSERT_EQ(List().count(), 3);
    ClickCheck(1);
    EXPECT_TRUE(List().IsChecked(1));
    EXPECT_EQ(VisibleColumns(), "IdNr Name Start");
    Drag(2, 0);
    EXPECT_EQ(VisibleColumns(), "IdNr Name Start");
}

TEST_F(ColumnChooser, ManyColumnsScroll) {
    Open();
    for (int i = 1; i <= 50; ++i) View().AddColumn({QString("Zusatzfeld%1").arg(i)});
    const QSize size = window->size();
    Click(window->miWorkGridColumns);
    const QWidget* menu = window->smWorkGridColumns;
    EXPECT_EQ(window->size(), size);
    EXPECT_LE(menu->geometry().bottom(), window->height());
    EXPECT_GT(menu->height(), window->height() - 60);
    EXPECT_GT(List().verticalScrollBar()->maximum(), 0);
    EXPECT_EQ(List().horizontalScrollBar()->maximum(), 0);
    Picture(window, "work-many");
}
