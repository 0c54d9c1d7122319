/*
 * Lets a result window update and export itself at an interval and checks that it continues after
 * failures without asking anyone. Start() answers the boxes of the first export, and NextRound()
 * then waits for one update at a time. Between rounds the tests fill the disk, lock the tables or
 * change a name, then compare the status text and the exported file. ShownBoxes() begins anew
 * after each reading, so an empty result later means that no further box appeared. The last tests
 * cover pending uploads, missing or short intervals and the scrolling live windows.
 */
#include "engine/session/LockManager.h"
#include "reports/upload/BackgroundUploads.h"
#include "results/ResultLists.h"
#include "results/lists/QVRptErgLiveKategorien.h"
#include "support/engine/DiskLimit.h"
#include "support/framework/Eventually.h"

#include <QScrollBar>
#include <QTcpServer>

using testing::ElementsAre;
using testing::HasSubstr;

class Automatic : public ResultsOfRace {
protected:
    void NextRound() const {
        // A round is over when the planned time changes, because the next one has then been
        // scheduled. This needs running updates, otherwise the wait ends in a failure.
        const QDateTime planned = list->ErgAutoZeit;
        ASSERT_TRUE(Eventually([&] { return list->ErgAutoZeit != planned; }));
    }
    void TypeIntervall(const QString& text) const {
        // Replaces the old text completely. An empty text leaves the field empty, which is how the
        // missing interval is tested.
        ClickAt(list->fld_AutoIntervall, {5, 5});
        Press(list->fld_AutoIntervall, "Ctrl+A", "Backspace");
        if (!text.isEmpty()) Press(list->fld_AutoIntervall, text);
    }
    // Exports every second. `button` closes the export's dialog.
    void Start(const char* button) {
        list = Open(ErgCode::Kat);
        list->ReportWriter.CSVFilename = Out / "Erg.csv";
        TypeIntervall("0:00:01");
        Click(list->fld_AutoExport);
        // Both answers are prepared before the click that needs them: Enter for the first box,
        // then `button` for the export's dialog. Together they are the two boxes counted below.
        AnswerNextBox("Enter");
        InNextDialog([=](TZNForm* dialog) { Click(dialog->findChild<QWidget*>(button)); });
        Click(list->btn_AutoStart);
        EXPECT_EQ(ShownBoxes().size(), 2);
    }
    std::string Status() const { return list->stf_Hint->Caption().toStdString(); }

    TQVRptErgKategorienForm* list = nullptr;
};

TEST_F(Automatic, ContinuesAfterAFullDisk) {
    Start("btn_OK");
    // Stored immediately, in case of a crash.
    EXPECT_EQ(IniFile(list->GetReportIniDateiName()).ReadInteger("Automatic", "Interval", 0),
              Zeit::Sekunde);
    // Kept for comparison: an export that fails halfway must leave the previous file unchanged,
    // not cut short or empty.
    const QByteArray first = Out.Bytes("Erg.csv");
    WK.Set("TeilnSt", Runner("Cham1"), {{"Name", "Ersatz"}});
    {
        // The limit ends with this block, so the round after it can write again without a restart.
        const TDiskLimit full(1000);
        NextRound();
    }
    EXPECT_THAT(Status(), HasSubstr("Erg.csv"));
    EXPECT_EQ(Out.Bytes("Erg.csv"), first);

    NextRound();
    EXPECT_THAT(Status(), testing::StartsWith("Naechste automatische Aktualisierung: "));
    EXPECT_TRUE(Out.Bytes("Erg.csv").contains("Ersatz"));
    // The failure was reported in the status line alone. A box would have stopped the updates
    // until someone answered it.
    EXPECT_THAT(ShownBoxes(), ElementsAre());

    Click(list->btn_AutoStop);
    EXPECT_FALSE(list->IsAutoReport);
    Export(TExportTyp::CSV); // asks again
    EXPECT_EQ(ShownBoxes().size(), 1);
    Close();
    list = Open(ErgCode::Kat);
    EXPECT_EQ(list->fld_AutoIntervall->Wert(), Zeit::Sekunde);
    EXPECT_TRUE(list->fld_AutoExport->isChecked());
}

TEST_F(Automatic, ARunWithoutAccessToTheTablesWritesNothing) {
    Start("btn_OK");
    // With the old file gone, any output during the lock would show up as a name in the folder.
    QFile::remove(Out / "Erg.csv");
    kartei::TKarteiDatabaseLockManager otherPC{GetDefaultEngine().Handle(),
                                               WK.Verz().toStdString() + '/', false, ""};
    otherPC.TransWriteLockDatabase();
    NextRound();
    // Released before the checks, so that a failing check can't leave the tables locked for the
    // rounds that follow.
    otherPC.TransWriteUnlockDatabase();
    EXPECT_THAT(Status(), HasSubstr("Zugriffskonflikt"));
    EXPECT_EQ(Out.Names(), "");
    NextRound();
    EXPECT_EQ(Out.Names(), "Erg.csv");
    Close(); // closes it while it runs
}

TEST_F(Automatic, ACancelledOutputStaysDisabled) {
    Start("btn_Cancel");
    // The updates themselves continue after the cancelled dialog; only the export is switched off.
    NextRound();
    EXPECT_EQ(Out.Names(), "");
    EXPECT_FALSE(list->fld_AutoExport->isChecked());
}

// The automatic updates have been stopped.
TEST_F(Automatic, ClosingDuringTheLastUploadNeedsAnAnswer) {
    // Accepts the connection but never replies, so the upload stays unfinished for as long as the
    // test needs it. Without a given port the system picks a free one.
    QTcpServer silent;
    ASSERT_TRUE(silent.listen(QHostAddress::LocalHost));
    list = Open(ErgCode::Kat);
    TBackgroundUploads::EnsureFor(*list).Add(
        {.Servername = QString("127.0.0.1:%1").arg(silent.serverPort())}, {Out / "Erg.csv"});
    // "Nein" keeps the window open and Close() returns false, so the same window can be asked a
    // second time.
    AnswerNextBox("Nein");
    EXPECT_FALSE(list->Close());
    AnswerNextBox("Ja");
    EXPECT_TRUE(list->Close());
}

TEST_F(Automatic, RequiresAnInterval) {
    list = Open(ErgCode::Kat);
    // An empty field asks for an interval, and nine seconds brings the question about a short one.
    // Esc declines it here, whereas Start() confirms its first box with Enter and runs every
    // second.
    for (const auto& [typed, question] :
         {std::pair("", "Bitte geben Sie"), {"0:00:09", "kuerzer"}}) {
        TypeIntervall(typed);
        AnswerNextBox("Esc");
        Click(list->btn_AutoStart);
        EXPECT_THAT(ShownBoxes().join(' ').toStdString(), HasSubstr(question));
        EXPECT_FALSE(list->IsAutoReport);
    }
}

TEST_F(Automatic, LiveWindowContinuesScrollingAfterARefresh) {
    list = Open<TQVRptErgLiveKategorienForm>(ErgCode::Live);
    const QScrollBar& bar = list->ReportGrid->VerticalScrollBar();
    // The window must have scrolled away from the top first, or the last check couldn't tell a
    // kept position from a reset one.
    ASSERT_TRUE(Eventually([&] { return bar.value() > 10; }));
    WK.Set("TeilnSt", Runner("Cham1"), {{"Name", "Ersatz"}});
    // Makes the next update due now instead of waiting for the planned time.
    list->ErgAutoZeit = QDateTime::currentDateTime();
    NextRound();
    EXPECT_THAT(Lines(2)[0].toStdString(), HasSubstr("Ersatz"));
    EXPECT_GT(bar.value(), 10);
}

TEST_F(Automatic, EachLiveWindowRestoresItsSettings) {
    // Takes over as main form when it is constructed, so it receives the messages of the live
    // windows opened below.
    struct : TSampleMainForm {
        void HandleMessage(TZNMessage& message) override {
            if (message.As<TLiveErgGoneMsg>()) Calls += "gone";
        }
    } main;
    auto* first = Open<TQVRptErgLiveKategorienForm>(ErgCode::Live);
    // Only the second window gets the names. The first is closed before it, so the two leave
    // different settings behind.
    Click(Open<TQVRptErgLiveKategorienForm>(ErgCode::Live)->fld_MitNamen);
    first->Close();
    Close();
    // Both windows must be gone before new ones open. The first new window then gets the setting
    // with names, the second the one without.
    EXPECT_TRUE(Eventually([&] { return main.Calls.size() == 2; }));
    EXPECT_TRUE(Open<TQVRptErgLiveKategorienForm>(ErgCode::Live)->fld_MitNamen->isChecked());
    EXPECT_FALSE(Open<TQVRptErgLiveKategorienForm>(ErgCode::Live)->fld_MitNamen->isChecked());
}
