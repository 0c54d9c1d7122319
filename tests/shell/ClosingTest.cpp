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

TEST_F(MainClosing, OneRefusalKeepsAllWindowsOpen) {
    OpenThree();
    TSampleForm::Refusals = 1; // the last window refuses; it is asked first
    EXPECT_FALSE(Main->Close());
    Settle();
    EXPECT_EQ(OpenWindows(), "Staffeln, Bericht 5500001, Bahnen");
    EXPECT_TRUE(Main->isVisible());
    EXPECT_EQ(TSampleForm::Asked, 1);

    EXPECT_TRUE(Main->Close()); // asks each window once more
    EXPECT_EQ(TSampleForm::Asked, 4);
    EXPECT_EQ(OpenWindows(), "");
}

TEST_F(MainClosing, WorkWindowsAreRestoredInTheirOrder) {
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

TEST_F(MainClosing, WorkWindowsAreRestoredAfterACrash) {
    OpenThree();
    FreeForm(Main); // as in a crash: without closing or storing
    Start();
    ASSERT_EQ(OpenWindows(), "Staffeln, Bahnen");

    Main->FindOpenForms()[0]->close();
    FreeForm(Main);
    Start();
    EXPECT_EQ(OpenWindows(), "Bahnen");
}

// If no other window became active, the next Alt+F4 would end the program.
TEST_F(MainClosing, ClosingAWindowActivatesAnotherOne) {
    OpenThree();
    Main->FindOpenForms()[0]->hide(); // minimised
    Main->activateWindow();
    QWidget* const last = Main->FindOpenForms()[2];
    last->activateWindow();
    last->close();
    Settle();
    EXPECT_TRUE(Main->FindOpenForms()[1]->isActiveWindow());
}

// The system sends this event when the PC shuts down.
TEST_F(MainClosing, AShutdownClosesTheProgramAsTheUserWould) {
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

TEST_F(MainClosing, IsRefusedDuringAnOperation) {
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

TEST_F(MainClosing, CreatingACompetitionFirstClosesAllWindows) {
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
