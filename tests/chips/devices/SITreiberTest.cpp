/*
 * Runs the SportIdent driver against simulated stations on named ports and checks what its owner,
 * its LED and its lists receive. A station sends cards or punches, the driver answers and asks for
 * more while events are processed, and the tests wait until the owner has counted a read or an
 * error. Card readout needs a started driver; punches also need a station set up as a control and
 * the receiving flag set before the start. Several tests stop, unplug or restart the same driver
 * to check what it remembers about ports and punches.
 */
#include "chips/sportident/SITreiber.h"

#include "base/Abort.h"
#include "framework/controls/ZNButtons.h"
#include "platform/files/IniFile.h"
#include "support/chips/Devices.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

TBaseControlCard CardWith(int chipNr, int punches) {
    TBaseControlCard card =
        SimCard(QString::number(chipNr) + " day=6 check=9:58 start=10:00 finish=12:30:01.25");
    // Times are in hundredths of a second, so punches are 10 s apart. The largest card has 192:
    // its last code is 31 + 191 = 222 at 12:21:50, still before the finish, and the series crosses
    // noon.
    for (int i = 0; i < punches; ++i)
        card.Stempel.push_back({31 + i, 6, SimTime("11:50") + i * 1000});
    return card;
}

class SIDriver : public testing::Test {
protected:
    SIDriver() {
        // Errors while starting then show no box. A busy port in OpenPort and the autosend check
        // still do, so those tests arrange an answer beforehand.
        Driver.KeepQuiet = true;
        Driver.InitComPort("ttySI0");
    }
    // The receiving flag has to be set before the start. Also used to restart after an error or a
    // pause, where it must pick up missed punches.
    void StartAsControl() {
        Station.SetUp(SIMode::Posten, 331);
        Driver.ReceivingPunches = true;
        Driver.StartLeseStation();
        Driver.ReadPostenDaten(Daten);
    }
    // Accepts more reads than asked for, since several punches can arrive during one wait.
    bool HasRead(int count) {
        return Eventually([&] { return Owner.Reads >= count; });
    }
    bool HasError(ChipFehler code) {
        // Demands exactly one error and resets the counter, so that the next call counts afresh.
        // Without any error the counter and the code are not looked at.
        return Eventually([&] { return Owner.Errors > 0; }) &&
               std::exchange(Owner.Errors, 0) == 1 && Driver.LastErrorCode == code;
    }
    QList<int> Chips(const TBaseOnlineStempelList& list) {
        QList<int> chips;
        for (const auto& item : list.Items()) chips += item->As<TSIOnlineStempel>()->ChipNr;
        return chips;
    }

    TSimStation Station;
    TDriverOwner Owner;
    TZNCSLed Led;
    QTemporaryDir Folder;
    // Comes after the station, owner, LED and folder, so it is destroyed before them.
    TSITreiber Driver{{&Owner, Folder.filePath("5100.ini"), &Led}};
    TPostenDaten Daten;
};

} // namespace

// --- Cards ---

TEST_F(SIDriver, ReadsFullCardsOfEveryKindAndConfirmsThem) {
    Driver.StartLeseStation();
    const std::pair<int, int> cards[] = {{600001, 192}, {600002, 3},   {1000001, 50},
                                         {2000001, 30}, {4000001, 20}, {7000001, 128},
                                         {8000001, 33}, {9000001, 0}};
    int count = 0;
    for (const auto& [chipNr, punches] : cards) {
        const TBaseControlCard card = CardWith(chipNr, punches);
        Station.Insert(card);
        ASSERT_TRUE(HasRead(++count)) << chipNr;
        const TBaseControlCard& read = Driver.ControlcardListe.back();
        EXPECT_EQ(read.ChipNr, chipNr);
        EXPECT_EQ(read.Stempel, card.Stempel);
        EXPECT_EQ(read.StartStempel, card.StartStempel);
        EXPECT_EQ(read.CheckStempel, card.CheckStempel);
        EXPECT_EQ(read.ZielStempel, card.ZielStempel);
        // The station confirms a card when the owner signals success, so the count must keep step
        // with the cards read.
        Driver.SetSignal(true);
        EXPECT_TRUE(Eventually([&] { return Station.Confirmed == count; }));
    }
    // This card has more punches than times: the 36th, with code 31 + 35 = 66, comes back with
    // neither weekday nor time.
    Station.Insert(CardWith(304243, 36));
    ASSERT_TRUE(HasRead(++count));
    EXPECT_EQ(Driver.ControlcardListe.back().ChipNr, 304243);
    EXPECT_EQ(Driver.ControlcardListe.back().Stempel.at(35),
              (TStempelRec{66, -1, Zeit::NotRecorded}));
    EXPECT_EQ(Owner.Errors, 0);
}

TEST_F(SIDriver, ACardThatIsPulledOutOrUnknownIsAnErrorAndIsNotConfirmed) {
    Driver.StartLeseStation();
    Station.PullAfterBlocks = 1;
    Station.Insert(CardWith(8000001, 40));
    EXPECT_TRUE(HasError(ChipFehler::ReadError));
    Station.Insert(CardWith(6000001, 0));
    EXPECT_TRUE(HasError(ChipFehler::ReadError));
    // A signal after a failed readout must not confirm anything, so the count is still zero at the
    // end.
    Driver.SetSignal(true);

    Station.Insert(CardWith(8000002, 1));
    ASSERT_TRUE(HasRead(1));
    ASSERT_EQ(Driver.ControlcardListe.size(), 1u);
    EXPECT_EQ(Driver.ControlcardListe[0].ChipNr, 8000002);
    EXPECT_EQ(Station.Confirmed, 0);
}

TEST_F(SIDriver, RequestsADamagedBlockAgainButNotForever) {
    Driver.StartLeseStation();
    Station.Insert(CardWith(8000001, 40));
    Station.DamagedFrames = 1;
    ASSERT_TRUE(HasRead(1));
    EXPECT_EQ(Driver.ControlcardListe[0].Stempel, CardWith(8000001, 40).Stempel);
    EXPECT_EQ(Owner.Errors, 0);

    Station.Insert(CardWith(8000002, 40));
    // More damage than the driver is willing to repeat requests for. It has to give up with an
    // error and leave the list at the one card read before.
    Station.DamagedFrames = 1000;
    EXPECT_TRUE(Eventually([&] { return Owner.Errors > 0; }));
    EXPECT_EQ(Driver.ControlcardListe.size(), 1u);
}

TEST_F(SIDriver, RefusesAReaderInAutosendMode) {
    Driver.StartLeseStation();
    Driver.CheckAutosend();
    Station.Autosend = true;
    // The answer has to be arranged first, as the call below does not return while its box is
    // open.
    AnswerNextBox("Enter");
    EXPECT_THROW(Driver.CheckAutosend(), EAbort);
    EXPECT_THAT(ShownBoxes().join("").toStdString(), testing::HasSubstr("im Autosend-Modus"));
    EXPECT_FALSE(Driver.IsPortOpen());
}

// --- The port ---

TEST_F(SIDriver, FindsASlowStation) {
    // The start has to try the lower speed as well; the port then keeps the rate that got an
    // answer.
    Station.BaudRate = 4800;
    Driver.StartLeseStation();
    EXPECT_EQ(Driver.ComPort.BaudRate(), 4800);
    EXPECT_EQ(Led.LedStatus(), ChipLSReady);
}

TEST_F(SIDriver, AWrongDeviceIsNotReadyAndAnOlderStationGivesAReadError) {
    const TSimDaze other;
    Driver.InitComPort(other.Port.Name());
    EXPECT_THROW(Driver.StartLeseStation(), EAbort);
    EXPECT_TRUE(HasError(ChipFehler::NichtBereit));
    EXPECT_EQ(Led.LedStatus(), ChipLSClosed);

    Station.IsOlder = true;
    // From here on the error is shown, which lets the test compare its text. A station that is too
    // old answers, so it gives a read error instead of not being ready.
    Driver.KeepQuiet = false;
    Driver.InitComPort("ttySI0");
    AnswerNextBox("Enter");
    EXPECT_THROW(Driver.StartLeseStation(), EAbort);
    EXPECT_THAT(ShownBoxes(), ElementsAre("ttySI0: Lesefehler"));

    // Opening the port again clears the former error.
    Driver.OpenPort();
    EXPECT_EQ(Driver.LastErrorCode, ChipFehler::NoError);
}

TEST_F(SIDriver, ABusyPortIsReportedAndAFreeOneFound) {
    TSimStation second("ttySI1");
    TComPort somebodyElse;
    ASSERT_TRUE(somebodyElse.Open("ttySI0"));
    AnswerNextBox("Enter");
    EXPECT_THROW(Driver.OpenPort(), EAbort);
    EXPECT_THAT(ShownBoxes(),
                ElementsAre("Geraet nicht bereit oder anderweitig belegt, Port: ttySI0"));

    QStringList devices;
    EXPECT_EQ(Driver.UpdateDeviceList(devices, true), 0);
    // The search starts at index 0, skips the occupied port and selects the next one for the
    // driver. That is why the start below needs no InitComPort and reads from the second station.
    EXPECT_EQ(Driver.FindFreeDevice(devices, 0), 1);
    Driver.StartLeseStation();
    second.Insert(CardWith(8000001, 1));
    ASSERT_TRUE(HasRead(1));
    Driver.aktDeviceBR = 4800;
    Driver.WriteToIni();
    // A new driver with the same owner and file must find the port and speed that were saved.
    TSITreiber nextTime({&Owner, Folder.filePath("5100.ini")});
    EXPECT_EQ(nextTime.UpdateDeviceList(devices, false), 1);
    EXPECT_EQ(nextTime.aktDeviceBR, 4800);
}

TEST_F(SIDriver, TheWindowThatUsesTheStationIsNamed) {
    QWidget readout;
    readout.setWindowTitle("Chips einlesen");
    // The other driver belongs to a window, whose title ends up in the error text. Once that
    // driver closes the port, the same start succeeds.
    TSITreiber others({&readout});
    others.InitComPort("ttySI0");
    others.OpenPort();
    EXPECT_THROW(Driver.StartLeseStation(), EAbort);
    EXPECT_EQ(Driver.GetChipFehlerText(Driver.LastErrorCode),
              "ttySI0: nicht bereit, offen im Fenster \"Chips einlesen\"");
    others.ClosePort();
    Driver.StartLeseStation();
    EXPECT_TRUE(Driver.IsPortOpen());
}

// The first ports of a PC are often built in or belong to Bluetooth.
TEST_F(SIDriver, PrefersTheLastUsedPortAndThenKnownStations) {
    struct TDriver : TSITreiber {
        using TSITreiber::TSITreiber;
        // Makes the third port look like a known station, so it wins as long as no used port is
        // remembered.
        bool HasStationUsbId(const TSerialDevice& device) const override {
            return device.Name == "ttySI2";
        }
    };
    const TSimStation other("ttySI1"), known("ttySI2");
    const TChipTreiberOptions options{&Owner, Folder.filePath("5100.ini")};
    QStringList devices;
    {
        // The port stored under this older entry must not outrank the known station: index 2 is
        // still expected.
        IniFile formerVersion(options.IniDateiName);
        formerVersion.WriteString(Owner.objectName() + "_ChipSystem", "Port", "ttySI0");
        formerVersion.Save();
    }
    TDriver first(options);
    EXPECT_EQ(first.UpdateDeviceList(devices, false), 2);
    first.InitComPort("ttySI0");
    first.StartLeseStation(); // ports are remembered after a readout
    first.WriteToIni();
    EXPECT_EQ(TDriver(options).UpdateDeviceList(devices, false), 2);

    Station.Insert(CardWith(8000001, 1));
    ASSERT_TRUE(HasRead(1)); // remembers the port immediately
    TDriver second(options);
    EXPECT_EQ(second.UpdateDeviceList(devices, false), 0);
    // Port 0 is the remembered one but is held by the first driver, so the search prefers the
    // known station at 2 to the free port at 1. After the port is closed it returns to 0.
    EXPECT_EQ(second.FindFreeDevice(devices, 0), 2);
    first.ClosePort();
    EXPECT_EQ(second.FindFreeDevice(devices, 0), 0);
}

TEST_F(SIDriver, ReportsPulledAndInsertedPlugsAndReadsAgain) {
    QStringList events;
    Driver.OnDeviceRemoved = [&](const QString& name) { events += "-" + name; };
    Driver.OnDeviceArrival = [&](const QString& name) { events += "+" + name; };
    Driver.StartLeseStation();
    Station.Port.Unplug();
    EXPECT_TRUE(HasError(ChipFehler::NichtBereit));
    // Pulling the plug closes the port by itself, so a later start has to open it again.
    EXPECT_FALSE(Driver.IsPortOpen());
    EXPECT_THROW(Driver.OpenPort(), EAbort); // shows no message box
    ASSERT_TRUE(Eventually([&] { return events.size() == 1; }));
    QStringList devices;
    EXPECT_EQ(Driver.UpdateDeviceList(devices, false), -1);

    Station.Port.Plug();
    ASSERT_TRUE(Eventually([&] { return events.size() == 2; }));
    EXPECT_THAT(events, ElementsAre("-ttySI0", "+ttySI0"));
    EXPECT_EQ(Driver.UpdateDeviceList(devices, false), 0);
    Driver.StartLeseStation();
    Station.Insert(CardWith(8000001, 1));
    EXPECT_TRUE(HasRead(1));
}

TEST_F(SIDriver, ACommandEndsWhenItsDriverIsDeleted) {
    Station.IsSilent = true;
    auto driver = CreateChipTreiber(TChipSystem::SportIdent, {&Owner});
    driver->InitComPort("ttySI0");
    // Runs while the start is still waiting for the silent station, and so deletes the driver in
    // the middle of its own method. That method must leave by an exception without touching its
    // members again.
    PostCall(&Owner, [&] { driver.reset(); });
    EXPECT_THROW(driver->StartLeseStation(), EAbort);
}

// --- Punches ---

TEST_F(SIDriver, ReportsRepeatedPunchesOnce) {
    StartAsControl();
    Station.Punch(8000001, SimTime("13:05:10.50"), 6);
    // The same card with the same time is a repetition and is dropped. The following signal
    // without a card gets the number -1 and the type Impuls, so two entries remain.
    Station.Punch(8000001, SimTime("13:05:10.50"), 6);
    Station.Punch(0, SimTime("13:05:11"));
    ASSERT_TRUE(HasRead(2));
    ASSERT_THAT(Chips(Driver.PunchListe), ElementsAre(8000001, -1));
    const auto* punch = Driver.PunchListe.Items()[0]->As<TSIOnlineStempel>();
    EXPECT_EQ(std::tuple(punch->opTyp, punch->CodeNr, punch->CodeTag, punch->CodeZeit),
              std::tuple(OpTyp::Control, 331, 6, SimTime("13:05:10.50")));
    EXPECT_EQ(Driver.PunchListe.GetLastItem()->As<TSIOnlineStempel>()->opTyp, OpTyp::Impuls);
}

TEST_F(SIDriver, ReadsLostPunchesFromTheStationsMemoryButNoOldOnes) {
    // Made before the first start, so it counts as old and must not be reported.
    Station.Punch(100, SimTime("9:00"));
    StartAsControl();
    Station.DamagedFrames = 1;
    Station.Punch(101, SimTime("10:01"));
    ASSERT_TRUE(HasError(ChipFehler::ReadError));
    Driver.ClosePort(); // as windows do after an error
    StartAsControl();
    ASSERT_TRUE(HasRead(1));

    // Punch 102 gets lost on the line. It is fetched from memory after 103 has arrived, which is
    // why the list has 103 before 102.
    Station.IsSilent = true;
    Station.Punch(102, SimTime("10:02"));
    Station.IsSilent = false;
    Station.Punch(103, SimTime("10:03"));
    ASSERT_TRUE(HasRead(3));

    Driver.ClosePort();
    Station.Autosend = false;
    Station.Punch(104, SimTime("10:04")); // a test while the driver is stopped
    StartAsControl();
    Station.Punch(105, SimTime("10:05"));
    // Collects 105 while waiting for the answer; there is no separate wait. The list then lacks
    // 104, which was made while the driver was stopped.
    Driver.ReadPostenDaten(Daten);
    EXPECT_THAT(Chips(Driver.PunchListe), ElementsAre(101, 103, 102, 105));
}

TEST_F(SIDriver, ReadsPunchesMadeWhileThePlugWasOut) {
    StartAsControl();
    Station.Port.Unplug();
    ASSERT_TRUE(HasError(ChipFehler::NichtBereit));
    // The station stores punches without a connection, and the restart has to fetch both in their
    // order.
    Station.Punch(101, SimTime("10:01"));
    Station.Punch(102, SimTime("10:02"));
    Station.Port.Plug();
    StartAsControl();
    ASSERT_TRUE(HasRead(2));
    EXPECT_THAT(Chips(Driver.PunchListe), ElementsAre(101, 102));
}

TEST_F(SIDriver, APulledPlugIsReportedEvenIfTheDeviceListNoticesItFirst) {
    StartAsControl();
    Station.Port.Unplug();
    QStringList devices;
    // Refreshing the list can discover the missing port before the driver does. The owner must
    // still get exactly one error, and its text names no other window.
    EXPECT_EQ(Driver.UpdateDeviceList(devices, false), -1);
    EXPECT_TRUE(HasError(ChipFehler::NichtBereit));
    EXPECT_EQ(Driver.GetChipFehlerText(ChipFehler::NichtBereit), "ttySI0: nicht bereit");
    Station.Punch(101, SimTime("10:01"));
    Station.Port.Plug();
    Driver.UpdateDeviceList(devices, false);
    StartAsControl();
    ASSERT_TRUE(HasRead(1));
}

TEST_F(SIDriver, LosesNoPunchDuringACommandOrWhileTheOwnerIsBusy) {
    StartAsControl();
    Station.Punch(101, SimTime("10:01"));
    Driver.ReadPostenDaten(Daten);
    // A busy owner gets no new punch: 102 is held back even after all events have settled, and is
    // delivered when the owner is idle again.
    Driver.SetIsIdle(false);
    Station.Punch(102, SimTime("10:02"));
    Settle();
    EXPECT_THAT(Chips(Driver.PunchListe), ElementsAre(101));
    Driver.SetIsIdle(true);
    EXPECT_TRUE(HasRead(2));
}

// --- Settings, clock and memory ---

TEST_F(SIDriver, ReadsTheSettingsOfAStationThatWakesSlowly) {
    StartAsControl();
    Driver.WriteMSMode(SIAccess::Master);
    // Lets the station refuse a few times as if still waking up; the driver has to repeat the
    // request.
    Station.Refusals = 3;
    Driver.ReadPostenDaten(Daten);
    EXPECT_EQ(Daten.wPeriod.CodeNr, 331);
    EXPECT_EQ(GetSIStationModeName(Daten.wPeriod.ModeId), "Posten");
    EXPECT_EQ(TSITreiber::GetHWName(Daten), "BSM8");

    // A station that is switched off gives no settings, and the request ends as a read error.
    Driver.PostenTurnOff();
    EXPECT_THROW(Driver.ReadPostenDaten(Daten), EAbort);
    EXPECT_TRUE(HasError(ChipFehler::ReadError));
}

TEST_F(SIDriver, ReadsAndSetsTheClock) {
    Driver.StartLeseStation();
    // The year 2020 does not survive: the check below expects the station to have the PC's date
    // but the hour that was set. An empty time, further down, sets the current one.
    Driver.SetTime(QDateTime(QDate(2020, 1, 1), QTime(15, 0)), SIAccess::Direct, true);
    QDateTime station, pc;
    Driver.Checktime(station, pc, SIAccess::Direct, true);
    EXPECT_EQ(station.date(), pc.date());
    EXPECT_EQ(station.time().hour(), 15);
    Driver.SetTime({}, SIAccess::Direct, true);
    EXPECT_LT(std::abs(Station.ClockAhead), 60000);
}

TEST_F(SIDriver, ReadsAndErasesAMemoryOfPunchesThatHasWrappedRound) {
    // A punch takes 8 bytes. Three more than fit overwrite numbers 1 to 3, so 4 is the oldest
    // left.
    constexpr int Capacity = (SIBackupEnd - SIBackupStart) / 8;
    for (int i = 1; i <= Capacity + 3; ++i) Station.Punch(i, i * 100, 3);
    StartAsControl();
    ASSERT_TRUE(Daten.IsBackupOverflow);
    QList<int> chips;
    TSIOnlineStempelList block;
    // Starts at the write pointer, where the oldest punch lies after a wrap, and runs once round.
    // Each call moves the address on and fills the block anew.
    for (int address = Daten.BackupPointer, isOver = false; !isOver; chips += Chips(block)) {
        isOver =
            Driver.ReadBDataPunchesExt(address, Daten.BackupPointer + SIBackupEnd, true, block);
    }
    ASSERT_EQ(chips.size(), Capacity);
    EXPECT_EQ(chips.first(), 4);
    EXPECT_TRUE(std::ranges::is_sorted(chips));

    int missed = 40;
    // The callback says yes 40 times and then no, which ends the search. The 40 newest punches
    // must be listed from old to new.
    Driver.ReadNewestPunches([&](const TStempelRec&) { return missed-- > 0; });
    EXPECT_EQ(Chips(Driver.PunchListe), chips.last(40));

    Driver.PostenEraseBackup(true);
    EXPECT_EQ(Station.BackupPointer, SIBackupStart);
}

TEST_F(SIDriver, ReadsAMemoryOfCards) {
    const TBaseControlCard cards[] = {CardWith(600001, 100), CardWith(8000001, 40),
                                      CardWith(2000001, 3)};
    for (const TBaseControlCard& card : cards) Station.StoreCard(card);
    Driver.StartLeseStation();
    Driver.ReadPostenDaten(Daten);
    TSIBlockList blocks;
    // The empty body is enough: each call advances the address and adds to the blocks until it
    // reports the end.
    for (int address = SIBackupStart; !Driver.ReadBDataSICardExt(address, blocks);) {
    }
    Driver.ShowProgress = true;
    Driver.ComputeBackupSICards(blocks);
    // Progress is counted per card, not per block.
    ASSERT_EQ(Owner.Steps, 3);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(Driver.ControlcardListe[i].Stempel, cards[i].Stempel);
}
