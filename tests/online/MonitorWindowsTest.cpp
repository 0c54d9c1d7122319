#include "framework/dialogs/ZNFileDlg.h"
#include "online/client/QVSpMonOnlineClientTCP.h"
#include "online/server/QVSpMonOnlineServer.h"
#include "support/engine/FileCalls.h"
#include "support/online/FreePort.h"
#include "support/online/MonitorWindow.h"
#include "support/online/Peer.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Teams 1 and 2 have two legs and the cards 11, 12, 21 and 22.
class Monitor : public MonitorWindowTest {
protected:
    Monitor() {
        AddRace(Wk, "H21 AnzL=2\nA - - StartNr=1\nB - - StartNr=40000");
        for (int i = 0; i < 4; ++i) Wk.Set("TeilnSt", i + 1, {{"ChipNr", 11 + i / 2 * 10 + i % 2}});
        Wk.Add("SpKat", {{"KatNr", 1}, {"LNr", 1}, {"PNr", 1}, {"CodeNr", 31}});
        Wk.Add("SpKat", {{"KatNr", -1}, {"PNr", 9}, {"CodeNr", 21}});
        Wk.Add("SpKat", {{"KatNr", -1}, {"PNr", 1}, {"CodeNr", 15}});
    }

    static TOnlineStempelRec Punch(int chipNr, int codeNr, const char* time, int opTyp = 0) {
        return {"WALD", opTyp, codeNr, chipNr, 0, 10 * Zeit::Stunde + RaceTime(time)};
    }
    // Opens the window, tests its receiver and returns the port at which it listens.
    template <class Form>
    int OpenAt(Form*& form, const char* reportId, const char* section, int receiverPort) {
        const int port = FreePort();
        IniFile ini(GetReportIniDateiName(reportId));
        ini.WriteInteger(section, "Port", port);
        ini.Save();
        form = OpenSendingTo<Form>(reportId, receiverPort);
        return port;
    }
    int OpenServer(int receiverPort = 0) {
        return OpenAt(Server, "006050001", "SpeakerServer", receiverPort);
    }
    int OpenClient(int serverPort) { return OpenAt(Client, "006140001", "TCPClient", serverPort); }
    static void InResendDialog(std::function<void(TOLPunchResendForm&)> fill = {}) {
        InNextDialog([fill](TZNForm* form) {
            auto& dialog = dynamic_cast<TOLPunchResendForm&>(*form);
            if (fill) fill(dialog);
            Click(dialog.btn_OK);
        });
    }
    static void Type(QLineEdit* edit, const QString& text) {
        Click(edit);
        Press(edit, text);
    }

    TQVSpMonOnlineServerForm* Server = nullptr;
    TQVSpMonOnlineClientTCPForm* Client = nullptr;
};

// --- The server ---

class OnlineServer : public Monitor {
protected:
    // Returns bib number, leg and code of the forwarded punches: "1/2 31".
    QStringList Forwarded(int count) {
        QStringList punches;
        for (const QByteArray& bytes : Received(count)) {
            const auto punch = TOnlineStempelRecExt::FromBytes(bytes);
            punches += QString("%1/%2 %3 %4")
                           .arg(punch.StartNr)
                           .arg(punch.LNr)
                           .arg(punch.CodeNr)
                           .arg(RaceText(punch.CodeZeit - 10 * Zeit::Stunde));
        }
        return punches;
    }
};

TEST_F(OnlineServer, LogsTheResultOfEachPunch) {
    TTestPeer client(OpenServer());
    for (const auto& punch : {Punch(11, 31, "10"), Punch(11, 31, "10"), Punch(11, 31, "11"),
                              Punch(99, 31, "12"), Punch(12, 32, "40")}) {
        client.WriteEnciphered(punch);
    }
    client.Write("half a record");
    EXPECT_THAT(NextLines(Server, 7),
                testing::UnorderedElementsAre("op_Control 31 10:10:00 10:00 11 1 1 A1 A H21",
                                              "op_Control 31 10:11:00 11:00 11 1 1 A1 A H21",
                                              "Ein zweiter Stempel an diesem Posten zaehlt nicht. "
                                              "Der erste: 10:10:00",
                                              "op_Control 31 10:12:00 99 *** Chip nicht gefunden",
                                              "op_Control 32 10:40:00 40:00 12 1 2 A2 A H21",
                                              "*** Die Codenr. ist nicht als Funkposten definiert.",
                                              "*** Fehler beim Empfangen: 127.0.0.1"));
    EXPECT_TRUE(Counts(Server, "3/0"));
    Picture(Server, "OnlineServer");
}

// The speaker's windows omit punches before the start.
TEST_F(OnlineServer, APunchBeforeTheStartIsReported) {
    Wk.Set("Kat", 1, {{"StartZ1", RaceTime("20")}});
    Wk.Set("Teiln", 1, {{"Ziel1", RaceTime("50")}, {"Start2", RaceTime("50")}});
    TTestPeer client(OpenServer());
    for (const auto& punch : {Punch(11, 31, "10"), Punch(12, 31, "48")}) { // a slow clock
        client.WriteEnciphered(punch);
        EXPECT_EQ(NextLines(Server, 2).last(),
                  "*** Vor dem Start gestempelt, oder die Uhr des Postens geht falsch.");
    }
}

TEST_F(OnlineServer, APunchThatCannotBeSavedIsRetriedAndReportedOnce) {
    Wk.Daten().ChipOptions.ZielpostenTyp = 1;
    Wk.Daten().WriteWKCfg(0);
    TTestPeer client(OpenServer());
    int tries = 0;
    std::optional<TFileCalls> disk(std::in_place, [&](const TFileCall& call) {
        if (!call.FileName.starts_with("Teiln.")) return TFileCalls::Pass;
        ++tries;
        return TFileCalls::Fail;
    });
    client.WriteEnciphered(Punch(11, 21, "30", OpTyp::Finish));
    EXPECT_EQ(NextLines(Server, 2).filter("Nicht gespeichert").size(), 1);
    EXPECT_TRUE(Eventually([&, before = tries] { return tries > before; }));
    EXPECT_THAT(NewLines(Server), IsEmpty());

    AnswerNextBox("Nein");
    EXPECT_FALSE(Server->Close());
    EXPECT_TRUE(ShownBoxes().last().endsWith("verloren: 1 Stempel"));

    disk.reset();
    EXPECT_THAT(NextLines(Server, 1), ElementsAre("op_Finish 21 10:30:00 30:00 11 1 1 A1 A H21"));
    EXPECT_EQ(Legs(1, 2), "30 -");
}

TEST_F(OnlineServer, ALockedTeamDelaysOnlyItsOwnFinish) {
    Wk.Daten().ChipOptions.ZielpostenTyp = 1;
    Wk.Daten().WriteWKCfg(0);
    TTestPeer client(OpenServer());
    TKarteiSession otherPC;
    otherPC.SetSessionName("other");
    TKarteiTable teams = Wk.Table("Teiln");
    teams.SetSessionName("other");
    teams.Open();
    teams.Edit();
    client.WriteEnciphered(Punch(11, 21, "30", OpTyp::Finish));
    client.WriteEnciphered(Punch(21, 21, "31", OpTyp::Finish));
    EXPECT_TRUE(Eventually([&] { return Legs(2, 1) == "31"; }));
    EXPECT_EQ(Legs(1, 1), "-");
    teams.Cancel();
    EXPECT_TRUE(Eventually([&] { return Legs(1, 1) == "30"; }));
}

TEST_F(OnlineServer, StoresReceivedPunchesBeforeClosing) {
    TTestPeer client(OpenServer());
    InNextDialog([&](TZNForm* box) {
        for (int code = 31; code <= 90; ++code) client.WriteEnciphered(Punch(11, code, "10"));
        box->SetModalResult(mrYes);
    });
    EXPECT_TRUE(Server->Close());
    EXPECT_EQ(Wk.Count("SpPunch"), 60);
}

TEST_F(OnlineServer, ForwardsPunchesAndCanSendThemAgain) {
    TTestPeer client(OpenServer(Receiver.Port));
    for (const auto& punch : {Punch(11, 31, "10"), Punch(11, 32, "11"), Punch(21, 31, "12")}) {
        client.WriteEnciphered(punch);
    }
    EXPECT_THAT(Forwarded(2), ElementsAre("1/1 31 10", "0/1 31 12"));
    EXPECT_TRUE(Counts(Server, "3/1")); // code 32 is no radio control

    Receiver.Vanish();
    NewLines(Server);
    client.WriteEnciphered(Punch(12, 31, "40"));
    EXPECT_EQ(NextLines(Server, 2).last(), "*** Fehler beim Senden");
    EXPECT_TRUE(Counts(Server, "4/2"));
    InResendDialog();
    Click(Server->miSpPunchDBExtSend);
    EXPECT_EQ(NextLines(Server, 2).last(), "+++Abgebrochen mit Fehler: Erneut senden");

    Receiver.Listen();
    InResendDialog();
    Click(Server->miSpPunchDBExtSend);
    EXPECT_THAT(Forwarded(2), testing::UnorderedElementsAre("1/1 32 11", "1/2 31 40"));
    EXPECT_TRUE(Counts(Server, "4/0"));

    InResendDialog([](TOLPunchResendForm& dialog) {
        Type(dialog.fld_StempelVon, "10:11:00");
        Type(dialog.fld_CodeNr, "31");
    });
    Click(Server->miSpPunchDBExtSend);
    EXPECT_THAT(Forwarded(2), ElementsAre("0/1 31 12", "1/2 31 40"));

    InResendDialog([](TOLPunchResendForm& form) {
        auto& dialog = dynamic_cast<TQVPunchResendServerForm&>(form);
        Type(dialog.fld_StartNr, "1");
        Click(dialog.btn_OK);
        EXPECT_EQ(Mark(&dialog), "Eingabe fehlt");
        Picture(&dialog, "ResendDialog");
        Type(dialog.fld_LNr, "2");
    });
    Click(Server->miSpPunchDBExtSend);
    EXPECT_THAT(Forwarded(1), ElementsAre("1/2 31 40"));
}

// Other windows or PCs may store punches, too.
TEST_F(OnlineServer, PunchesStoredElsewhereAreForwarded) {
    TTestPeer client(OpenServer(Receiver.Port));
    client.WriteEnciphered(Punch(11, 32, "10")); // code 32 is no radio control
    EXPECT_TRUE(Counts(Server, "1/1"));
    Wk.Add("SpPunch",
           {{"StIdNr", 1}, {"LNr", 2}, {"CodeNr", 31}, {"ChipNr", 12}, {"WKZeit", RaceTime("20")}});
    EXPECT_THAT(Forwarded(1), ElementsAre("1/2 31 20"));
    EXPECT_TRUE(Counts(Server, "2/1"));
}

TEST_F(OnlineServer, PunchesLostInAnOutageAreForwardedAgain) {
    TRecordSender::HoldTime = std::chrono::minutes(2);
    TTestPeer client(OpenServer(Receiver.Port));
    client.WriteEnciphered(Punch(11, 31, "10"));
    EXPECT_THAT(Forwarded(1), ElementsAre("1/1 31 10"));
    EXPECT_TRUE(Counts(Server, "1/0"));
    EXPECT_FALSE(Wk.Value("SpPunch", 1, "TransOK").toBool());
    Receiver.Vanish();
    EXPECT_TRUE(Counts(Server, "1/1"));
    client.WriteEnciphered(Punch(21, 31, "12"));
    EXPECT_TRUE(Counts(Server, "2/2"));
    Receiver.Listen();
    EXPECT_THAT(Forwarded(2), ElementsAre("1/1 31 10", "0/1 31 12"));
    EXPECT_TRUE(Counts(Server, "2/0"));
    EXPECT_EQ(NewLines(Server).filter("Fehler beim Senden").size(), 2); // one for each punch
}

// By default, timing windows send to the online server's port. Unlike other clients, they don't
// encipher their records.
TEST_F(OnlineServer, AcceptsFinishesOfTheTimingWindows) {
    Wk.Daten().ChipOptions.ZielpostenTyp = 1;
    Wk.Daten().WriteWKCfg(0);
    TTestPeer timing(OpenServer()), client(Server->gb_Listener->Port());
    timing.Write(TOnlineStempelRec{"ZIEL", 9, 999, 11, 0, Punch(0, 0, "30").CodeZeit}.ToBytes());
    client.WriteEnciphered(Punch(21, 21, "31", OpTyp::Finish));
    EXPECT_TRUE(Eventually([&] { return Legs(1, 2) == "30 -" && Legs(2, 2) == "31 -"; }));
    NewLines(Server);
    timing.Write(TOnlineStempelRec{"ZIEL", 9, 999, 11, 0, Punch(0, 0, "30").CodeZeit}.ToBytes());
    timing.Write(TOnlineStempelRec{"ZIEL", 9, 999, 11, 0, Zeit::Keine}.ToBytes());
    EXPECT_TRUE(Eventually([&] { return Legs(1, 2) == "- -"; }));
    EXPECT_THAT(NewLines(Server).filter("hat bereits"), IsEmpty()); // the same time again
    // Records forwarded by another server contain bib number and leg instead of the day.
    const int zeit = Punch(0, 0, "32").CodeZeit;
    timing.Write(TOnlineStempelRecExt{"SERVER", 9, 999, 11, 1, 1, zeit}.ToBytes());
    EXPECT_TRUE(Eventually([&] { return Legs(1, 2) == "32 -"; }));
}

TEST_F(OnlineServer, ReportsWhyItCannotListenOrStoreFinishes) {
    const int port = OpenServer();
    Server->gb_Transfer->fld_PortExt->SetValue(port);
    Server->gb_Transfer->fld_ServernameExt->setFocus();
    Press(Server, "Ctrl+A", TTestReceiver::Host, "Tab"); // another port may follow
    EXPECT_TRUE(Server->gb_Transfer->fld_ServerStatusExt->text().endsWith(
        "Die beiden Winsock-Ports muessen unterschiedlich sein!"));
    EXPECT_EQ(Server->focusWidget(), Server->gb_Transfer->fld_PortExt);
    AnswerNextBox("OK");
    Click(Server->gb_Transfer->btn_ConnectExt);

    Server->gb_Listener->fld_Port->SetValue(Receiver.Port);
    AnswerNextBox("OK");
    Click(Server->gb_Listener->btn_Connect);
    EXPECT_TRUE(Server->gb_Listener->fld_ServerStatus->text().endsWith("Server angehalten"));

    Wk.Daten().ChipOptions.ZielpostenTyp = 1;
    Wk.Daten().WriteWKCfg(0);
    Wk.Set("SpKat", 2, {{"KatNr", 1}}); // this makes it the ninth control
    AnswerNextBox("OK");
    Click(Server->btn_CSCfg);
    EXPECT_THAT(
        ShownBoxes(),
        ElementsAre("Die beiden Winsock-Ports muessen unterschiedlich sein!",
                    "Speaker-Server konnte nicht gestartet werden.\nDer Port wird schon von "
                    "einem anderen Fenster oder Programm benutzt.",
                    "Keine Funkposten fuer das Ziel gefunden."));
}

// --- The client ---

class OnlineClient : public Monitor {
protected:
    // Returns card and type of the sent punches: "11:0".
    QStringList Sent(int count) {
        QStringList punches;
        for (QByteArray bytes : Received(count)) {
            DecryptOnlineStempel(bytes);
            const auto punch = TOnlineStempelRec::FromBytes(bytes);
            punches += QString("%1:%2").arg(punch.ChipNr).arg(punch.opTyp);
        }
        return punches;
    }
    TKarteiTable& Log() {
        log_.Close();
        Wk.Daten().CheckPunchLogDB(-1, log_);
        return log_;
    }
    int Marked(TKarteiTable& log) {
        int count = 0;
        for (log.Open(); !log.Eof(); log.Next()) count += log.FieldByName("TransOK").AsBoolean();
        log.Close();
        return count;
    }
    void Choose(TZNMenuItem* item) {
        Click(Client->miPunchLogDB);
        Click(item);
    }

private:
    TKarteiTable log_;
};

TEST_F(OnlineClient, DeterminesTheTypeByTheCode) {
    TTestPeer device(OpenClient(Receiver.Port));
    const auto write = [&] {
        for (const int code : {999, 15, 21, 30, 31})
            device.Write(Punch(code, code, "1", 2).ToBytes());
    };
    device.Write(TOnlineStempelRec{"", 0, 31, 5, 0, Zeit::AlsNull}.ToBytes());
    write();
    EXPECT_THAT(Sent(5), ElementsAre("999:9", "15:1", "21:9", "30:0", "31:0"));
    Click(Client->gb_RecMode->fld_RecModeFixed);
    Client->gb_RecMode->fld_RecModeOpTyp->setCurrentIndex(3);
    write();
    EXPECT_THAT(Sent(5), ElementsAre("999:0", "15:3", "21:3", "30:3", "31:0"));
    EXPECT_TRUE(Counts(Client, "10/0"));
    Picture(Client, "OnlineClient");

    Close(Client);
    OpenClient(Receiver.Port);
    EXPECT_TRUE(Client->gb_RecMode->fld_RecModeFixed->isChecked());
}

TEST_F(OnlineClient, ConnectsToTheTypedServerWhenTheFieldIsLeft) {
    TTestPeer device(OpenClient(Receiver.Port));
    TTestReceiver other;
    QLineEdit* const port = Client->gb_Transfer->fld_PortExt;
    Click(port);
    Press(port, "Ctrl+A", QString::number(other.Port), "Tab");
    device.Write(Punch(1, 31, "1").ToBytes());
    EXPECT_TRUE(Eventually([&] { return !other.Bytes.isEmpty(); }));
    EXPECT_THAT(ShownBoxes(), IsEmpty());
}

TEST_F(OnlineClient, KeepsPunchesWhileTheServerIsUnavailable) {
    TTestPeer device(OpenClient(Receiver.Port));
    device.Write(Punch(1, 31, "1").ToBytes());
    EXPECT_THAT(Sent(1), ElementsAre("1:0"));
    EXPECT_THAT(NextLines(Client, 1), ElementsAre("op_Control 31 10:01:00 1"));

    Receiver.Vanish();
    for (int chip = 2; chip <= 4; ++chip) {
        device.Write(Punch(chip, 31, "2").ToBytes());
        EXPECT_THAT(
            NextLines(Client, 1),
            ElementsAre(QString("op_Control 31 10:02:00 %1 *** Fehler beim Senden").arg(chip)));
    }
    EXPECT_TRUE(Counts(Client, "4/3"));
    Client->gb_Transfer->fld_ServernameExt->setEditText("half typed"); // counts only after a test

    Receiver.Listen();
    EXPECT_THAT(Sent(3), ElementsAre("2:0", "3:0", "4:0")); // without a new punch
    device.Write(Punch(5, 31, "3").ToBytes());
    EXPECT_THAT(Sent(1), ElementsAre("5:0"));
    EXPECT_TRUE(Eventually([&] { return Marked(Log()) == 5; }));
    EXPECT_TRUE(Counts(Client, "5/0"));
}

TEST_F(OnlineClient, PunchesLostInAnOutageAreSentAgainInOrder) {
    TRecordSender::HoldTime = std::chrono::minutes(2);
    TTestPeer device(OpenClient(Receiver.Port));
    device.Write(Punch(1, 999, "1").ToBytes());
    device.Write(Punch(2, 31, "1").ToBytes());
    EXPECT_THAT(Sent(2), ElementsAre("1:9", "2:0"));
    EXPECT_TRUE(Counts(Client, "2/0"));
    EXPECT_EQ(Marked(Log()), 0); // a restart now would lose nothing
    Receiver.Vanish();
    device.Write(TOnlineStempelRec{"ZIEL", 9, 999, 1, 0, Zeit::Keine}.ToBytes());
    EXPECT_TRUE(Counts(Client, "3/3"));
    TRecordSender::HoldTime = std::chrono::milliseconds(0);
    Receiver.Listen();
    EXPECT_THAT(Sent(3), ElementsAre("1:9", "2:0", "1:9"));
    EXPECT_TRUE(Eventually([&] { return Marked(Log()) == 3; }));
    EXPECT_TRUE(Counts(Client, "3/0"));
}

// After a crash only the data on the disk remain.
TEST_F(OnlineClient, APunchIsStoredAsUnsentBeforeItIsSent) {
    {
        TPunchLog killed(
            [&](const QByteArray&, TRecordSender::TStateHandler) { Receiver.Bytes = "sent"; });
        Wk.Daten().CheckPunchLogDB(-1, killed.Table);
        killed.StoreAndSend(std::vector{Punch(1, 31, "1"), Punch(2, 31, "2")});
        EXPECT_TRUE(Eventually([&] { return !Receiver.Bytes.isEmpty(); }));
        Receiver.Bytes.clear();
    }
    EXPECT_EQ(Marked(Log()), 0);
    OpenClient(Receiver.Port); // without a question, which would prevent other windows from opening
    EXPECT_THAT(Sent(2), ElementsAre("1:0", "2:0"));
}

TEST_F(OnlineClient, TwoWindowsOnAPCSendEachPunchOnce) {
    int sent = 0;
    std::vector<TRecordSender::TStateHandler> waiting;
    const auto send = [&](const QByteArray&, TRecordSender::TStateHandler report) {
        ++sent;
        waiting.push_back(std::move(report));
    };
    TPunchLog first(send), second(send);
    for (TPunchLog* log : {&first, &second}) Wk.Daten().CheckPunchLogDB(-1, log->Table);
    first.StoreAndSend(std::vector{Punch(1, 31, "1")});
    EXPECT_TRUE(Eventually([&] { return sent == 1; }));
    second.Count();
    second.StoreAndSend(std::vector{Punch(2, 31, "2")});
    EXPECT_TRUE(Eventually([&] { return sent >= 2; }));
    for (const auto& report : waiting) report(TRecordSender::Written);
    second.Count(); // the other window's punch is marked as sent here, too
    EXPECT_EQ(second.AnzNotTransferred(), 0);
    EXPECT_EQ(Marked(Log()), 0);
    for (const auto& report : waiting) report(TRecordSender::Arrived);
    EXPECT_TRUE(Eventually([&] { return Marked(Log()) == 2; }));
    EXPECT_EQ(sent, 2);
}

TEST_F(OnlineClient, APunchThatCannotBeSavedIsSentLater) {
    TTestPeer device(OpenClient(Receiver.Port));
    {
        const TFileCalls disk([](const TFileCall&) { return TFileCalls::Fail; });
        device.Write(Punch(1, 31, "1").ToBytes());
        EXPECT_THAT(NextLines(Client, 1),
                    ElementsAre("op_Control 31 10:01:00 1 *** Datenbank-Fehler: Punchlog.DAT"));
    }
    EXPECT_THAT(Sent(1), ElementsAre("1:0"));
}

TEST_F(OnlineClient, ItsLogCanBeSentAgainAndEmptied) {
    TTestPeer device(OpenClient(Receiver.Port));
    for (int chip = 1; chip <= 3; ++chip) device.Write(Punch(chip, 30 + chip, "1").ToBytes());
    Sent(3);
    InResendDialog([](TOLPunchResendForm& dialog) { Type(dialog.fld_CodeNr, "32"); });
    Choose(Client->miPunchLogDBSend);
    EXPECT_THAT(Sent(1), ElementsAre("2:0"));

    device.Write(Punch(5, 31, "-595").ToBytes()); // at 0:05
    Sent(1);
    InResendDialog([](TOLPunchResendForm& dialog) { Type(dialog.fld_StempelVon, "23:00:00"); });
    Choose(Client->miPunchLogDBSend);
    EXPECT_THAT(Sent(1), ElementsAre("5:0"));

    InNextDialog([](TZNForm* box) { Press(box, "Enter"); });
    Choose(Client->miPunchLogDBClear);
    EXPECT_TRUE(Counts(Client, "4/0")); // Enter means No
    InNextDialog([&](TZNForm* box) {
        device.Write(Punch(4, 31, "1").ToBytes()); // arrives during the question
        Settle();
        box->SetModalResult(mrYes);
    });
    Choose(Client->miPunchLogDBClear);
    EXPECT_THAT(Sent(1), ElementsAre("4:0"));
    EXPECT_TRUE(Counts(Client, "1/0"));
}

TEST_F(OnlineClient, SendsAnotherPCsLogAndRejectsOtherTables) {
    const QTemporaryDir stick;
    CreatePunchLogDB(stick.path(), "Wald");
    TKarteiTable other(stick.path(), "Wald");
    other.Open();
    for (int chip = 1; chip <= 2; ++chip) {
        other.Append();
        InitPunchLogRec(other);
        other.FieldByName("IdNr").SetValue(chip);
        other.FieldByName("ChipNr").SetValue(chip);
        other.FieldByName("TransOK").SetValue(chip == 1);
        other.Post();
    }
    other.Close();
    OpenClient(Receiver.Port);
    const auto chooseFile = [](const QString& file) {
        InNextDialog([file](TZNForm* form) {
            auto& dialog = dynamic_cast<TZNFileForm&>(*form);
            Click(dialog.fld_Dateiname);
            Press(&dialog, "Ctrl+A", file);
            Click(dialog.btn_OK);
        });
    };
    chooseFile(Wk.Verz() + "/Teiln.DAT");
    AnswerNextBox("OK");
    Choose(Client->miPunchLogDBSendExt);
    EXPECT_EQ(ShownBoxes().last(), "Das ist keine passende Log-Datei!");
    EXPECT_EQ(Wk.Value("Teiln", 1, "StBez"), "A");

    chooseFile(stick.filePath("Wald.DAT"));
    InResendDialog();
    Choose(Client->miPunchLogDBSendExt);
    EXPECT_THAT(Sent(1), ElementsAre("2:0"));
    EXPECT_TRUE(Eventually([&] { return Marked(other) == 2; }));
    EXPECT_TRUE(Counts(Client, "0/0"));
}

// --- Both ---

TEST_F(Monitor, AFinishIsSentFromTheTimingToTheTeamAndCanBeDeleted) {
    const QDateTime zero = QDateTime::currentDateTime().addSecs(-3600);
    Wk.Daten().NzDatum = zero.date().startOfDay();
    Wk.Daten().NullZeit = zero.time().hour() * Zeit::Stunde;
    Wk.Daten().ChipOptions.ZielpostenTyp = 1;
    Wk.Daten().WriteWKCfg(0);
    TTestPeer timing(OpenClient(OpenServer()));
    const int finish = (Wk.Daten().NullZeit + RaceTime("30")) % Zeit::Tag;
    timing.Write(TOnlineStempelRec{"ZIEL", 9, 999, 21, 0, finish}.ToBytes());
    EXPECT_TRUE(Eventually([&] { return Legs(2, 2) == "30 -"; }));
    EXPECT_EQ(StartOf(2, 2), "30");
    timing.Write(TOnlineStempelRec{"ZIEL", 9, 999, 21, 0, Zeit::Keine}.ToBytes());
    EXPECT_TRUE(Eventually([&] { return Legs(2, 2) == "- -"; }));
    EXPECT_EQ(StartOf(2, 2), "-");
}

TEST_F(Monitor, TenClientsCanSendSimultaneously) {
    const int port = OpenServer();
    std::list<TTestPeer> clients;
    for (int i = 0; i < 10; ++i) clients.emplace_back(port);
    for (int code = 100; code < 200;) {
        for (TTestPeer& client : clients) client.WriteEnciphered(Punch(11, code++, "10"));
        Settle();
    }
    EXPECT_TRUE(Counts(Server, "100/0"));
}

} // namespace
