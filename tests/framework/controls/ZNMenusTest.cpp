#include "framework/controls/ZNMenus.h"
#include "base/Abort.h"
#include "framework/controls/ZNFensterMenuItem.h"
#include "framework/controls/ZNPanels.h"
#include "framework/controls/ZNToolBar.h"
#include "support/framework/Windows.h"

namespace {

// A window with a bar of two menus above an edit.
class AvailableMenus : public testing::Test {
protected:
    AvailableMenus() {
        form = new QWidget;
        auto* column = new QVBoxLayout(form);
        column->setContentsMargins(0, 0, 0, 0);
        bar = new TZNMenuBar;
        column->addWidget(bar);
        edit = new QLineEdit;
        column->addWidget(edit);
        column->addStretch();
        first = AddMenu("Meldungen", {"Startgeld", "Vereine"});
        second = AddMenu("Bahnen", {"Posten"});
        form->resize(400, 300);
        form->show();
        form->activateWindow();
        edit->setFocus();
        Settle();
    }
    ~AvailableMenus() override { delete form; }

    TZNMenuItem* AddMenu(const QString& caption, const QStringList& entries) {
        auto* item = new TZNMenuItem;
        item->setText(caption);
        bar->Items->addWidget(item);
        auto* menu = new TZNSubMenu(form);
        item->SetSubMenu(menu);
        auto* group = new TZNGroupbox(caption);
        menu->AddColumn()->Items->addWidget(group);
        for (const QString& entry : entries) {
            group->Items->addWidget(Named(entry.toLatin1(), new TZNMenuItem));
            Entry(entry)->setText(entry);
        }
        return item;
    }
    TZNMenuItem* Entry(const QString& name) { return FindPart<TZNMenuItem>(form, name); }
    bool IsOpen(const TZNMenuItem* item) { return item->SubMenu()->isVisible(); }

    QPointer<QWidget> form;
    TZNMenuBar* bar;
    QLineEdit* edit;
    TZNMenuItem* first;
    TZNMenuItem* second;
};

// A main window that gets the request to close the menus of all windows.
class MainWindow : public TGuarded<QWidget> {
public:
    MainWindow() { SetMainForm(this); }
    TEvent<> OnCloseSubMenus;

protected:
    void HandleMessage(TZNMessage& message) override {
        if (message.As<TCloseSubMenusMsg>()) OnCloseSubMenus();
    }
};

} // namespace

TEST_F(AvailableMenus, OnlyOneIsOpen) {
    Click(first);
    EXPECT_TRUE(IsOpen(first));
    Click(second);
    EXPECT_FALSE(IsOpen(first));
    EXPECT_TRUE(IsOpen(second));
    Click(edit);
    EXPECT_FALSE(IsOpen(second));
    Click(first);
    Click(Entry("Vereine"));
    EXPECT_FALSE(IsOpen(first));
}

TEST_F(AvailableMenus, ListOfAComboBoxLeavesTheMenuOpen) {
    auto* box = new QComboBox;
    box->addItems({"Alle", "Keine"});
    first->SubMenu()->AddColumn()->Items->addWidget(box);
    Click(first);
    box->setFocus();
    box->showPopup();
    Settle();
    EXPECT_TRUE(box->view()->isVisible());
    EXPECT_TRUE(IsOpen(first));
    box->hidePopup();
}

// Text typed after a command must not reach the next field.
TEST_F(AvailableMenus, TextTypedAfterClosingReachesNoEdit) {
    Click(first);
    Click(Entry("Vereine"));
    Press(form, "abc");
    EXPECT_EQ(edit->text(), "");
    Click(first);
    HideSubMenus(form);
    Press(form, "abc");
    EXPECT_EQ(edit->text(), "");
}

TEST_F(AvailableMenus, EnterAndDownOpenTheMenuOfTheFocusedItem) {
    for (const char* key : {"Enter", "Down"}) {
        first->setFocus();
        Press(form, key);
        EXPECT_TRUE(IsOpen(first)) << key;
        Press(form, "Esc");
        EXPECT_FALSE(IsOpen(first)) << key;
    }
    first->setFocus();
    Press(form, "Up");
    EXPECT_FALSE(IsOpen(first));
    EXPECT_TRUE(first->hasFocus());
}

TEST_F(AvailableMenus, AreFittedIntoTheWindow) {
    form->setFixedWidth(200);
    second->setText("Bahnen und Posten");
    auto* entry = Entry("Posten");
    entry->setText("Bahnen und Kategorien pro Posten");
    Settle();
    Click(second);
    const QWidget* menu = second->SubMenu();
    EXPECT_GT(second->mapTo(form, QPoint()).x(), 0);
    EXPECT_LE(menu->geometry().right(), form->width());

    // Captions wrap if they are wider than the window.
    const int oneLine = entry->height();
    HideSubMenus(form);
    form->setFixedWidth(130);
    Settle();
    second->OpenSubMenu();
    Settle();
    EXPECT_EQ(menu->x(), 0);
    EXPECT_EQ(menu->width(), 130);
    EXPECT_GT(entry->height(), oneLine);
    EXPECT_TRUE(menu->rect().contains(QRect(entry->mapTo(menu, QPoint()), entry->size())));
}

TEST_F(AvailableMenus, WindowGrowsForTheMenu) {
    form->resize(400, 60);
    Settle();
    Click(first);
    const QWidget* menu = first->SubMenu();
    EXPECT_EQ(menu->y(), bar->height());
    EXPECT_EQ(form->height(), menu->geometry().bottom() + 1);

    HideSubMenus(form);
    form->setFixedHeight(100);
    Settle();
    Click(first);
    EXPECT_EQ(menu->geometry().bottom() + 1, std::max(100, menu->height()));

    first->SubMenu()->PopupFromPos({390, 90});
    EXPECT_EQ(menu->geometry().right() + 1, 400);
}

TEST_F(AvailableMenus, AreAsHighAsTheirVisibleEntries) {
    const QWidget* menu = first->SubMenu();
    Click(first);
    const int before = menu->height();
    const int entry = Entry("Vereine")->height();
    Entry("Vereine")->hide();
    for (int level = 0; level < 6; ++level) Settle();
    EXPECT_EQ(menu->height(), before - entry);

    HideSubMenus(form);
    Entry("Vereine")->show();
    first->OpenSubMenu();
    EXPECT_EQ(menu->height(), before); // immediately
}

TEST_F(AvailableMenus, ErrorsInHandlersAreReported) {
    int errors = 0;
    SetErrorHandler([&](std::exception_ptr) { ++errors; });
    Entry("Startgeld")->OnClick = [] { throw std::runtime_error("Fehler"); };
    Entry("Vereine")->OnClick = [] { Abort(); };
    for (const char* entry : {"Startgeld", "Vereine"}) {
        Click(first);
        Click(Entry(entry));
    }
    SetErrorHandler({});
    EXPECT_EQ(errors, 1);
}

TEST_F(AvailableMenus, WindowMayCloseDuringTheClick) {
    MainWindow main;
    main.OnCloseSubMenus = [this] { delete form; };
    Click(first);
    EXPECT_FALSE(form);
}

TEST_F(AvailableMenus, MayBeDeletedWhileOpen) {
    Click(first);
    delete first->SubMenu();
    Click(first);
    EXPECT_EQ(first->SubMenu(), nullptr);
}

TEST_F(AvailableMenus, BarScrollsIfItsMenusDontFit) {
    const auto visible = [&] { return !second->visibleRegion().isEmpty(); };
    first->setText("Meldungen und Startgelder");
    EXPECT_TRUE(visible());
    form->setFixedWidth(110);
    Settle();
    EXPECT_FALSE(visible());
    EXPECT_GE(first->width(), first->sizeHint().width());
    for (int i = 0; i < 10; ++i) ClickAt(bar, {bar->width() - 5, 10});
    EXPECT_TRUE(visible());
    form->setFixedWidth(400);
    Settle();
    EXPECT_TRUE(visible());
    EXPECT_EQ(first->mapTo(form, QPoint()).x(), 0);
}

TEST(FensterMenuItem, LongCaptionMakesItHigher) {
    QWidget list;
    auto* column = new QVBoxLayout(&list);
    auto* line = new TZNFensterMenuItem;
    column->addWidget(line);
    column->addStretch();
    list.resize(150, 200);
    list.show();
    line->btnForm->setText("Meldungen");
    Settle();
    const int one = line->height();
    line->btnForm->setText("Startzeiten fuer den Notstart pro Kategorie");
    Settle();
    EXPECT_GT(line->height(), one + line->fontMetrics().height());

    line->SwitchToFav();
    EXPECT_FALSE(line->btnClose->isVisible());
    line->ShowOpenIndicator(true);
    EXPECT_TRUE(line->btnClose->isVisible());
}
