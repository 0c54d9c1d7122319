// Tests the positions of new windows, and minimising the program.
#include "MainWindow.h"

#include "framework/config/FormPlacement.h"

namespace {

class TWideForm : public TSampleForm {
public:
    explicit TWideForm(QWidget* owner) : TSampleForm(owner) { resize(5000, 5000); }
};

class TFurtherForm : public TWideForm {
public:
    using TWideForm::TWideForm;
};

const QRect Remembered(100, 120, 500, 300);

class TPlacedForm : public TSampleForm {
public:
    explicit TPlacedForm(QWidget* owner) : TSampleForm(owner) {
        setGeometry(Remembered);
        MainLayout->addWidget(Button);
        Button->CountsQuickClicks = true; // accepts the second click of a double click
        Button->OnClick = [] { ++Clicks; };
    }
    TZNButton* const Button = new TZNButton;
    static inline int Clicks = 0;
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

TEST_F(MainPlaces, ANewWindowLeavesTheFormerTitleVisible) {
    OpenTwo();
    ASSERT_EQ(Main->FindOpenForms().size(), 2);
    const QRect first = Main->FindOpenForms()[0]->geometry(),
                second = Main->FindOpenForms()[1]->geometry();
    EXPECT_GT(second.top(), first.top() + 20);
    EXPECT_TRUE(Main->screen()->availableGeometry().contains(first | second));
    const int menuEnd =
        Main->mnHauptMenue->mapToGlobal(QPoint(0, Main->mnHauptMenue->height())).y();
    EXPECT_GE(first.top(), menuEnd);
}

TEST_F(MainPlaces, ADoubleClickInTheMenuClicksNothingInTheNewWindow) {
    Register<TPlacedForm>("TQVBahnKategorienForm");
    Register<TPlacedBesideForm>("TQVBahnVerteilungForm");
    Start();
    for (const char* entry : {"miBahnKategorien", "miBahnVerteilung"}) {
        Click(Main->MenuItem("miBahnen"));
        Click(Main->MenuItem(entry));
        ASSERT_FALSE(Main->FindOpenForms().empty());
        auto* const opened = dynamic_cast<TPlacedForm*>(Main->FindOpenForms().back().data());
        ClickAgain(opened->Button);
        EXPECT_EQ(TPlacedForm::Clicks, 0);
        Click(opened->Button);
        EXPECT_EQ(std::exchange(TPlacedForm::Clicks, 0), 1);
    }
    const auto forms = Main->FindOpenForms();
    ASSERT_EQ(forms.size(), 2);
    EXPECT_EQ(forms[0]->geometry(), Remembered);
    EXPECT_GE(forms[1]->x(), Remembered.x() + 20);
    EXPECT_GE(forms[1]->y(), Remembered.y() + 20);

    // Storing this shifted position would move and shrink the window each time.
    const QString settings = Verz + "Places.ini";
    for (const QWidget* form : {forms[1].data(), forms[0].data()}) {
        WriteFormPlacement(form, settings);
        EXPECT_EQ(IniFile(settings).SectionHasKeys("SampleForm"), form == forms[0]);
    }
}

TEST_F(MainPlaces, MinimisingTheMainWindowHidesAllWindows) {
    OpenTwo();
    const auto forms = Main->FindOpenForms();
    ASSERT_EQ(forms.size(), 2);
    forms[0]->hide(); // minimised
    Click(Main->btn_MinForm);
    Settle();
    EXPECT_FALSE(forms[1]->isVisible());
    Main->showNormal();
    Settle();
    EXPECT_TRUE(forms[1]->isActiveWindow());
    EXPECT_FALSE(forms[0]->isVisible());
}
