#include "MainWindow.h"
#include "framework/dialogs/ZNWarteDlg.h"

namespace {

class MainClosing : public MainWindowTest {
protected:
    MainClosing() {
        Register<TSampleForm>("TQVMldTeilnehmerForm");
        Register<TOtherSampleForm>("TQVBahnBahnenForm");
        Register<TSampleReportForm>("TQVRptErgKategorienForm");
    }
    void OpenThree() {
        Start();
        Choose("miMldTeilnehmer");
        Choose("miRptErgKatVorl");
        Choose("miBahnBahnen");
    }
};

} // namespace

TEST_F(MainClosing, OneRefusalKeepsEverythingAsItWas) {
    OpenThree();
    TSampleForm::Refusals = 1; // by the last window, which is asked first
    EXPECT_FALSE(Main->Close());
    Settle();
    EXPECT_EQ(OpenWindows(), "Staffeln, Bericht 5500001, Bahnen");
    EXPECT_TRUE(Main->isVisible());
    EXPECT_EQ(TSampleForm::Asked, 1);

    EXPECT_TRUE(Main->Close()); // asks all again, each once
    EXPECT_EQ(TSampleForm::Asked, 4);
    EXPECT_EQ(OpenWindows(), "");
}

TEST_F(MainClosing, WorkWindowsComeBackInTheirOrder) {
    OpenThree();
    Choose("miRptErgKatVorl");
    Main->FindOpenForms()[0]->hide(); // minimised
    ASSERT_TRUE(Main->Close());
    EXPECT_EQ(OpenWindows(), "");
    FreeForm(Main);
    Start();
    EXPECT_EQ(OpenWindows(), "Staffeln, Bahnen");

    ASSERT_TRUE(Main->Close());
    FreeForm(Main);
    AppCfg().LastWKVerz.clear();
    Start();
    EXPECT_EQ(OpenWindows(), "");
}

TEST_F(MainClosing, WorkWindowsComeBackAfterACrash) {
    OpenThree();
    FreeForm(Main); // nothing has been asked, closed or stored
    Start();
    ASSERT_EQ(OpenWindows(), "Staffeln, Bahnen");

    Main->FindOpenForms()[0]->close();
    FreeForm(Main);
    Start();
    EXPECT_EQ(OpenWindows(), "Bahnen");
}

// Else the next Alt+F4 would end the program.
TEST_F(MainClosing, AnotherWindowIsInFrontAfterwards) {
    OpenThree();
    Main->FindOpenForms()[0]->hide(); // minimised
    Main->activateWindow();
    QWidget* const last = Main->FindOpenForms()[2];
    last->activateWindow();
    last->close();
    Settle();
    EXPECT_TRUE(Main->FindOpenForms()[1]->isActiveWindow());
}

// The system lets the program quit when the PC is shut down.
TEST_F(MainClosing, QuittingClosesLikeTheUser) {
    const auto quit = [] {
        QEvent event(QEvent::Quit);
        QCoreApplication::sendEvent(qApp, &event);
        Settle();
    };
    OpenThree();
    TSampleForm::Refusals = 1;
    quit();
    EXPECT_EQ(OpenWindows(), "Staffeln, Bericht 5500001, Bahnen");
    quit();
    EXPECT_EQ(OpenWindows(), "");
    FreeForm(Main);
    Start();
    EXPECT_EQ(OpenWindows(), "Staffeln, Bahnen");
}

TEST_F(MainClosing, NotWhileSomethingRuns) {
    Start();
    {
        const TFormPtr box(CreateForm<TWartebox>(nullptr, "Import", "Kategorien"));
        box->Show();
        EXPECT_FALSE(Main->Close());
    }
    {
        const TWaitCursor filtering;
        EXPECT_FALSE(Main->Close());
    }
    EXPECT_TRUE(Main->Close());
}

// Some functions need all windows closed; the user may say no, and so may a window.
TEST_F(MainClosing, FunctionsThatNeedAllWindowsClosed) {
    Register<TSampleDialog>("TQVWKNeuForm");
    int opened = 0;
    TSampleDialog::OnOK = [&] { ++opened; };
    OpenThree();
    AnswerNextBox("Abbrechen");
    Choose("miWKNeu");
    EXPECT_EQ(OpenWindows(), "Staffeln, Bericht 5500001, Bahnen");
    AnswerNextBox("OK");
    TSampleForm::Refusals = 1;
    Choose("miWKNeu");
    EXPECT_EQ(OpenWindows(), "Bahnen");
    EXPECT_EQ(opened, 0);
    AnswerNextBox("OK");
    Choose("miWKNeu");
    EXPECT_EQ(opened, 1);
}
