#include "online/station/QVSpMonOnlineClientDaze.h"
#include "support/engine/FileCalls.h"
#include "support/online/MonitorWindow.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Code 21 is the finish, and 15 the start.
template <class Form>
class StationTest : public MonitorWindowTest {
protected:
    StationTest() {
        Wk.Add("SpKat", {{"KatNr", -1}, {"PNr", 9}, {"CodeNr", 21}});
        Wk.Add("SpKat", {{"KatNr", -1}, {"PNr", 1}, {"CodeNr", 15}});
        Wk.Daten().ChipOptions.ChipOptionsOK = true;
        Wk.Daten().ChipSystem = std::is_same_v<Form, TQVSpMonOnlineClientForm>
                                    ? TChipSystem::SportIdent
                                    : TChipSystem::Daze;
        Wk.Daten().WriteWKCfg(0);
    }
    void OpenClient() { Client = OpenSendingTo<Form>("006040001", Receiver.Port); }
    void Restart() { Client->gb_CSDevice->btn_Restart->click(); }
    static bool Says(const Form* form, const QString& status) {
        return Eventually([&] { return form->stf_Hint->Caption() == status; });
    }

    Form* Client = nullptr;
};

// --- SportIdent ---

class StationClient : public StationTest<TQVSpMonOnlineClientForm> {
protected:
    StationClient() { Station.SetUp(SIMode::Posten, 31); }
    static std::string Text(const QStringList& lines) { return lines.join('\n').toStdString(); }

    TSimStation Station;
};

TEST_F(StationClient, TheTypeIsThatOfTheStationOrTheDefinitions) {
    enum TChoice { OfStation, Defined, AlwaysFinish };
    const struct {
        int Mode, CodeNr;
        TChoice Choice;
        int opTyp;
    } rows[]{
        {SIMode::Posten, 21, OfStation, 0},     {SIMode::Start, 40, OfStation, 1},
        {SIMode::BeaconStart, 4, OfStation, 1}, {SIMode::Ziel, 15, OfStation, 9},
        {SIMode::Clear, 1, OfStation, 2},       {SIMode::Check, 2, OfStation, 3},
        {SIMode::Dongle, 21, OfStation, 9},     {SIMode::Ziel, 15, Defined, 1},
        {SIMode::Ziel, 22, Defined, 0},         {SIMode::Start, 30, AlwaysFinish, 9},
        {SIMode::Start, 31, AlwaysFinish, 0},
    };
    OpenClient();
    Picture(Client, "StationClient");
    int chip = 8000000;
    for (const auto& row : rows) {
        Station.SetUp(row.Mode, row.CodeNr);
        Client->fld_FixReceiveMode->setChecked(row.Choice != OfStation);
        if (row.Choice == AlwaysFinish) Click(Client->gb_RecMode->fld_RecModeFixed);
        Restart();
        Station.Punch(++chip, SimTime("10:05"));
        EXPECT_THAT(
            SentPunches(1),
            ElementsAre(QString("%1 %2:%3 10:05:00").arg(chip).arg(row.CodeNr).arg(row.opTyp)));
    }
}

TEST_F(StationClient, RepeatedPunchesAndImpulsesAreNotSent) {
    OpenClient();
    EXPECT_EQ(Client->windowTitle(), "Online-Monitor Client - ttySI0");
    Station.Punch(8000001, SimTime("10:05"));
    Station.Punch(8000001, SimTime("10:05"));
    Station.Punch(0, SimTime("10:05:30"));
    Station.Punch(8000001, SimTime("10:06"));
    EXPECT_THAT(SentPunches(2), ElementsAre("8000001 31:0 10:05:00", "8000001 31:0 10:06:00"));
    EXPECT_THAT(Text(NextLines(Client, 3)), HasSubstr("10:05:30 *** Zeiten vom Zeitgeber"));
    EXPECT_TRUE(Counts(Client, "2/0"));
}

TEST_F(StationClient, AControlWithAWrongDateIsReportedOnceAndCounts) {
    OpenClient();
    const QDateTime now = QDateTime::currentDateTime();
    const int today = now.date().dayOfWeek() % 7, yesterday = (today + 6) % 7;
    const int zeit = now.time().msecsSinceStartOfDay() / 10 / Zeit::Sekunde * Zeit::Sekunde;
    for (int chip = 8000001; chip <= 8000002; ++chip) Station.Punch(chip, zeit, yesterday);
    const std::vector<QByteArray> records = Received(2);
    ASSERT_EQ(records.size(), 2u);
    for (QByteArray bytes : records) {
        DecryptOnlineStempel(bytes);
        EXPECT_EQ(TOnlineStempelRec::FromBytes(bytes).CodeTag, today);
    }
    const QStringList lines = NextLines(Client, 3);
    EXPECT_EQ(lines.filter("Die Uhr dieses Postens hat ein falsches Datum: 31").size(), 1);
}

TEST_F(StationClient, AControlAnHourFastIsReportedOnceAndKeepsItsTimes) {
    const QScopedValueRollback atOnce(TControlHours::ObservationTime, std::chrono::minutes(0));
    OpenClient();
    const int now =
        QTime::currentTime().msecsSinceStartOfDay() / 10 / Zeit::Sekunde * Zeit::Sekunde;
    const int zeit = (now + Zeit::Stunde) % Zeit::Tag;
    for (int chip = 8000001; chip <= 8000002; ++chip) Station.Punch(chip, zeit);
    const QString punched = "31:0 " + TWKZeit().Init(zeit).RptText();
    EXPECT_THAT(SentPunches(2), ElementsAre("8000001 " + punched, "8000002 " + punched));
    EXPECT_EQ(NextLines(Client, 3).filter("um ganze Stunden falsch: 31 (+1 h)").size(), 1);
}

TEST_F(StationClient, RejectsStationsThatSendNoPunches) {
    Station.SetUp(SIMode::Readout, 10);
    AnswerNextBox("OK");
    OpenClient();
    EXPECT_TRUE(Says(Client, "Offline"));
    Station.SetUp(SIMode::AirMaintenance, 10);
    AnswerNextBox("OK");
    Restart();
    EXPECT_TRUE(TComPort().Open("ttySI0")); // available for other programs
    Station.SetUp(SIMode::Posten, 31);
    Station.Autosend = false;
    AnswerNextBox("OK");
    Restart();
    EXPECT_TRUE(Says(Client, "Nur Empfang moeglich"));
    EXPECT_THAT(ShownBoxes(), ElementsAre("Lesestationen sind hier nicht erlaubt.",
                                          "SIAC-Wartungs-Stationen sind hier nicht erlaubt.",
                                          "Diese Station ist nicht im Autosend-Modus."));
}

TEST_F(StationClient, AReceiverThatDoesNotAnswerCanStillDeliverPunches) {
    Station.SetUp(SIMode::Ziel, 15);
    Station.Port.OnData = [this](const QByteArray&) {
        EXPECT_EQ(Client, nullptr) << "asked again";
    };
    OpenClient();
    EXPECT_TRUE(Says(Client, "Nur Empfang moeglich"));
    Station.Punch(8000001, SimTime("10:05"));
    EXPECT_THAT(SentPunches(1), ElementsAre("8000001 15:1 10:05:00"));
    Station.DamagedFrames = 1;
    Station.Punch(8000002, SimTime("10:06"));
    Station.Punch(8000003, SimTime("10:07"));
    EXPECT_THAT(SentPunches(1), ElementsAre("8000003 15:1 10:07:00"));
    EXPECT_THAT(Text(NextLines(Client, 3)), HasSubstr("ttySI0: Lesefehler"));
}

TEST_F(StationClient, APunchDamagedInTransferIsReadAgain) {
    Station.SetUp(SIMode::Ziel, 40);
    OpenClient();
    Station.DamagedFrames = 1;
    Station.Punch(8000001, SimTime("10:05"));
    EXPECT_THAT(SentPunches(1), ElementsAre("8000001 40:9 10:05:00"));
}

TEST_F(StationClient, PunchesMissedWhileThePCWasOffAreRead) {
    Station.Punch(8000001, SimTime("10:04")); // a test before the window was open
    OpenClient();
    Station.Punch(8000002, SimTime("10:05"));
    EXPECT_THAT(SentPunches(1), ElementsAre("8000002 31:0 10:05:00"));
    Close(Client);
    for (const char* time : {"10:06", "10:07"}) Station.Punch(8000003, SimTime(time));
    OpenClient();
    EXPECT_THAT(SentPunches(2), ElementsAre("8000003 31:0 10:06:00", "8000003 31:0 10:07:00"));
    Restart();
    Station.Punch(8000004, SimTime("10:08"));
    EXPECT_THAT(SentPunches(1), ElementsAre("8000004 31:0 10:08:00"));
}

TEST_F(StationClient, TwoWindowsGetTheirOwnStationsBackWithMissedPunches) {
    TSimStation finish("ttySI1");
    finish.SetUp(SIMode::Ziel, 40);
    OpenClient();
    const auto* const first = Client;
    OpenClient();
    EXPECT_EQ(Client->SIPanel->fld_IstCodeNr->Caption(), "40");

    finish.Port.Unplug();
    EXPECT_TRUE(Says(Client, "Offline"));
    EXPECT_THAT(Text(NextLines(Client, 1)), HasSubstr("ttySI1: nicht bereit"));
    Station.Punch(8000001, SimTime("10:05"));
    EXPECT_THAT(SentPunches(1), ElementsAre("8000001 31:0 10:05:00"));
    Station.Port.Unplug();
    EXPECT_TRUE(Eventually([&] { return first->gb_CSDevice->fld_Device->count() == 0; }));
    EXPECT_TRUE(Eventually([&] { return Client->gb_CSDevice->fld_Device->count() == 0; }));

    finish.Punch(8000002, SimTime("10:06"));
    finish.Port.Plug();
    EXPECT_THAT(SentPunches(1), ElementsAre("8000002 40:9 10:06:00"));
    EXPECT_TRUE(Says(Client, "Online"));
    EXPECT_EQ(first->stf_Hint->Caption(), "Offline");

    TSimStation other("ttySI2"); // as if it had got another name
    other.SetUp(SIMode::Posten, 32);
    EXPECT_TRUE(Says(first, "Online"));
    EXPECT_EQ(first->windowTitle(), "Online-Monitor Client - ttySI2");
}

TEST_F(StationClient, ALooseContactIsNoticed) {
    OpenClient();
    Station.Port.Unplug();
    Station.Port.Plug();
    EXPECT_THAT(Text(NextLines(Client, 1)), HasSubstr("nicht bereit"));
    EXPECT_TRUE(Says(Client, "Online"));
}

// If the station doesn't answer, the client only receives punches. It must ask the station again
// later. Otherwise punches could get a wrong type, and those in the station's memory would be
// missing.
TEST_F(StationClient, AStationThatWakesSlowlyIsIdentifiedLater) {
    Station.SetUp(SIMode::Ziel, 40);
    OpenClient();
    Station.Port.Unplug();
    EXPECT_TRUE(Says(Client, "Offline"));
    Station.Punch(8000001, SimTime("10:05"));
    Station.IsSilent = true;
    Station.Port.Plug();
    EXPECT_TRUE(Says(Client, "Nur Empfang moeglich"));
    Station.IsSilent = false;
    EXPECT_THAT(SentPunches(1), ElementsAre("8000001 40:9 10:05:00"));
    EXPECT_TRUE(Says(Client, "Online"));
}

TEST_F(StationClient, AnUnsavedPunchKeepsTheTypeOfItsStation) {
    Station.SetUp(SIMode::Ziel, 40);
    OpenClient();
    {
        const TFileCalls disk([](const TFileCall&) { return TFileCalls::Fail; });
        Station.Punch(8000001, SimTime("10:05"));
        EXPECT_THAT(Text(NextLines(Client, 1)), HasSubstr("Datenbank-Fehler"));
        Station.Port.Unplug();
        EXPECT_TRUE(Says(Client, "Offline"));
    }
    EXPECT_THAT(SentPunches(1), ElementsAre("8000001 40:9 10:05:00"));
}

// --- Daze ---

class DazeClient : public StationTest<TQVSpMonOnlineClientDazeForm> {
protected:
    TSimDaze Unit{"ETS"};
};

TEST_F(DazeClient, CodeTypeAndTimeAreSent) {
    Wk.Daten().ChipOptions.DazeZielCodeNr = {100, 15, -1};
    Wk.Daten().WriteWKCfg(0);
    OpenClient();
    Picture(Client, "DazeClient");
    EXPECT_FALSE(Client->btn_ETSMemory->isEnabled());
    Unit.Punch(1, SimTime("10:05:00.70"));
    Unit.Punch(1, SimTime("10:05:03")); // the card stays on the control
    Unit.Punch(2, SimTime("0:30"));
    EXPECT_THAT(SentPunches(2), ElementsAre("1 0:0 10:05:00", "2 0:0 24:30:00"));
    Click(Client->gb_Daze->fld_DazeCodeNr);
    Press(Client, "100");
    Unit.Punch(3, SimTime("10:06"));
    EXPECT_THAT(SentPunches(1), ElementsAre("3 100:9 10:06:00"));
    for (QWidget* chosen : {Client->gb_Daze->rb_DazeFest, Client->gb_Daze->rb_dazeTyp250}) {
        Click(chosen);
        EXPECT_TRUE(Says(Client, "Online"));
    }

    Click(Client->gb_Daze->rb_DazeSamlingsbox);
    EXPECT_TRUE(Says(Client, "Offline"));
    Restart();
    Unit.Status.CodeNr = 15;
    Unit.Punch(3, SimTime("10:07"));
    EXPECT_THAT(SentPunches(1), ElementsAre("3 15:1 10:07:00"));
}

TEST_F(DazeClient, RemembersTheSelectedETSAndReadsItsMemory) {
    Unit.Status.CodeNr = 50;
    Unit.Punch(1, SimTime("10:01"));
    Unit.Punch(1, SimTime("10:02"));
    OpenClient();
    Click(Client->gb_Daze->rb_DazeSamlingsbox);
    Click(Client->gb_Daze->rb_dazeTypDazetag);
    Close(Client);
    OpenClient();
    EXPECT_EQ(Unit.Port.BaudRate(), 115200);
    Client->btn_ETSMemory->click();
    EXPECT_THAT(SentPunches(2), ElementsAre("1 50:0 10:01:00", "1 50:0 10:02:00"));
    EXPECT_THAT(NextLines(Client, 5).filter("***"),
                ElementsAre("*** Beginn Stempel einlesen von ETS/ECB", "*** Anzahl Stempel: 2",
                            "*** Ende Stempel einlesen von ETS/ECB"));
}

} // namespace
