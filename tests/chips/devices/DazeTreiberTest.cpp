/*
 * Runs the driver for the Daze units against a simulated one and looks at what reaches its owner:
 * counted reads, errors and progress steps, and the lists of cards and punches. A fixture starts
 * the driver as a chosen device type, so each test prepares the unit's answers before or after
 * that start, depending on what it needs.
 */
#include "chips/daze/DazeTreiber.h"

#include "base/Abort.h"
#include "support/chips/Devices.h"

namespace {

class DazeDriver : public testing::Test {
protected:
    TDazeTreiber& Start(int typ, bool isZeitnahme = false) {
        driver_.emplace(
            TChipTreiberOptions{.Owner = &Owner, .IsZeitnahme = isZeitnahme, .dazeTyp = typ});
        driver_->KeepQuiet = true;
        driver_->InitComPort(Unit.Port.Name());
        driver_->StartLeseStation();
        return *driver_;
    }

    TSimDaze Unit{"ECU"};
    TDriverOwner Owner;

private:
    // Declared last, so the driver is destroyed before the owner and the unit that it uses.
    std::optional<TDazeTreiber> driver_;
};

} // namespace

TEST_F(DazeDriver, ReadsACard) {
    TDazeTreiber& driver = Start(DazeTyp::Leser250);
    Unit.Insert(SimCard("77 31=10:05 250=10:31"));
    ASSERT_TRUE(Eventually([&] { return Owner.Reads == 1; }));
    EXPECT_EQ(driver.ControlcardListe.at(0).ChipNr, 77);
    EXPECT_EQ(driver.ControlcardListe[0].Stempel.at(0), (TStempelRec{31, -1, SimTime("10:05")}));
}

TEST_F(DazeDriver, AUnitThatDoesNotAnswerIsNotReady) {
    // Must precede the start, because the start itself waits for the unit's answer and aborts
    // without one.
    Unit.IsSilent = true;
    EXPECT_THROW(Start(DazeTyp::MTR), EAbort);
    EXPECT_TRUE(Eventually([&] { return Owner.Errors == 1; }));
}

TEST_F(DazeDriver, AcceptsPunchesOnlyFromAPunchUnit) {
    TDazeTreiber& driver = Start(DazeTyp::Dazetag);
    EXPECT_TRUE(driver.DazetagCheckDeviceTyp());
    driver.ReceivingPunches = true;
    EXPECT_FALSE(driver.DazetagCheckDeviceTyp());
    Unit.Status.Typ = "ETS";
    EXPECT_TRUE(driver.DazetagCheckDeviceTyp());

    Unit.Punch(77, SimTime("10:05:01"));
    ASSERT_TRUE(Eventually([&] { return Owner.Reads == 1; }));
    EXPECT_EQ(driver.PunchListe.GetLastItem()->As<TDazeOnlineStempel>()->Uhrzeit.time(),
              QTime(10, 5, 1));
}

TEST_F(DazeDriver, ATimingDeviceReportsTheChosenEdgeOfItsContact) {
    TDazeTreiber& driver = Start(DazeTyp::Dazetag, true);
    // Two contacts are sent but one read is expected: the event at 100 is of the unwanted edge, so
    // the first list item is the one at 200.
    Unit.Time(100, -1, -1, false);
    Unit.Time(200, 17, 2, true);
    ASSERT_TRUE(Eventually([&] { return Owner.TimerReads == 1; }));
    const auto* time = driver.PunchListe.Items()[0]->As<TTimeOnlineStempel>();
    EXPECT_EQ(std::tuple(time->CodeZeit, time->StartNr, time->LNr), std::tuple(200, 17, 2));
}

TEST_F(DazeDriver, ReadsABackupWithADamagedCard) {
    for (int chipNr = 0; chipNr < 300; ++chipNr) {
        Unit.Backup.push_back({.Kind = TDazeMessage::Card,
                               .CardData = SimCard(QString::number(chipNr) + " 31=10:05")});
    }
    TDazeTreiber& driver = Start(DazeTyp::MTR);
    driver.ShowProgress = true;
    driver.ReadMTR4Backup();
    ASSERT_EQ(driver.ControlcardListe.size(), 300u);
    // Card number 0 counts as damaged. It stays in the list, marked as invalid, so list, progress
    // and package count all reach 300.
    EXPECT_FALSE(driver.ControlcardListe[0].IsValid);
    EXPECT_EQ(Owner.Steps, 300);
    EXPECT_EQ(driver.MTR4Status.RecentPackage, 300);
}
