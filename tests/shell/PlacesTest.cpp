// Where the main window opens the others, and what happens to them when it is minimised.
#include "MainWindow.h"

namespace {

class TWideForm : public TSampleForm {
public:
    explicit TWideForm(QWidget* owner) : TSampleForm(owner) { resize(5000, 5000); }
};

class TFurtherForm : public TWideForm {
public:
    using TWideForm::TWideForm;
};

class TPlacedForm : public TSampleForm {
public:
    explicit TPlacedForm(QWidget* owner) : TSampleForm(owner) { setGeometry(100, 120, 500, 300); }
};

class TPlacedBesideForm : public TPlacedForm {
public:
    using TPlacedForm::TPlacedForm;
};

class MainPlaces : public MainWindowTest {
protected:
    MainPlaces() {
        Register<TWideForm>("TQVMldTeilnehmerForm");
        Register<TFurtherForm>("TQVBahnBahnenForm");
    }
    void OpenTwo() {
        Start();
        for (const char* entry : {"miMldTeilnehmer", "miBahnBahnen"}) Choose(entry);
    }
};

} // namespace

TEST_F(MainPlaces, AFurtherWindowLeavesTheTitleOfTheOneBeforeInSight) {
    OpenTwo();
    ASSERT_EQ(Main->OpenForms().size(), 2);
    const QRect first = Main->OpenForms()[0]->geometry(), second = Main->OpenForms()[1]->geometry();
    EXPECT_GT(second.top(), first.top() + 20);
    EXPECT_TRUE(Main->screen()->availableGeometry().contains(first | second));
    const int menuEnd =
        Main->mnHauptMenue->mapToGlobal(QPoint(0, Main->mnHauptMenue->height())).y();
    EXPECT_GE(first.top(), menuEnd);
}

// Else it would become smaller each time that another one lies there.
TEST_F(MainPlaces, AWindowThatHasAPlaceOpensThere) {
    Register<TPlacedForm>("TQVBahnKategorienForm");
    Register<TPlacedBesideForm>("TQVBahnVerteilungForm");
    Start();
    for (const char* entry : {"miBahnKategorien", "miBahnVerteilung"}) Choose(entry);
    const auto forms = Main->OpenForms();
    ASSERT_EQ(forms.size(), 2);
    EXPECT_EQ(forms[1]->geometry(), QRect(100, 120, 500, 300));
}

TEST_F(MainPlaces, TheWholeProgramIsMinimised) {
    OpenTwo();
    const auto forms = Main->OpenForms();
    ASSERT_EQ(forms.size(), 2);
    forms[0]->hide(); // into the list of windows
    Click(Main->btn_MinForm);
    Settle();
    EXPECT_FALSE(forms[1]->isVisible());
    Main->showNormal();
    Settle();
    EXPECT_TRUE(forms[1]->isVisible());
    EXPECT_FALSE(forms[0]->isVisible());
}
