/*
 * Moves the zero time of a race and checks which stored times follow. Times are counted from the
 * zero time, so moving it from 10:00 to 9:00 adds 60 minutes to a measured time. The new zero time
 * is set in the data object first, and StoreWKCfgAndShiftTimes then gets the former one as an
 * argument.
 */
#include "data/rules/times/Nullzeit.h"

#include "data/rules/Verluste.h"
#include "support/data/RacePunches.h"

// The zero time changes from 10:00 to 9:00.
TEST(Nullzeit, MeasuredTimesKeepTheirTimeOfDayAndPlannedTimesTheirValue) {
    const Competition wk = Competition::With();
    AddRace(wk, R"(
        H21 AnzL=4 NotStartZ13=90 RestartZ4=100
            Altdorf 30 58 M95 120 Start4=100
            Bern    - - - -
    )");
    AddPunch(wk, "Altdorf", 2, 31, "41");
    // This row has a card number but no team, and its time must be shifted all the same.
    wk.Add("FinishLog", {{"ChipNr", 11}, {"Zeit", RaceTime("58")}});
    const int xtra = AddXtraRunner(wk, "Altdorf", 201, "Kim", 12, "59");
    const int former = wk.Daten().NullZeit;
    wk.Daten().NullZeit = former - Zeit::Stunde;
    StoreWKCfgAndShiftTimes(wk.Daten(), former, 0);

    const auto time = [&](const char* table, int nr, const QString& field) {
        const int value = wk.Value(table, nr, field).toInt();
        return value == Zeit::Notstart ? "M" : RaceText(value);
    };
    QStringList times;
    // Start2 is the handover at 30 and moves to 90 with Ziel1. Start3 stays a mass start, and
    // Start4 stays at the planned restart, 100.
    for (const char* field : {"Ziel1", "Start2", "Ziel2", "Start3", "Ziel3", "Start4", "Ziel4"}) {
        times += time("Teiln", 1, field);
    }
    EXPECT_EQ(times.join(' '), "90 90 118 M 155 100 180");
    EXPECT_EQ(time("Teiln", 2, "Ziel1"), "-");
    EXPECT_EQ(time("TeilnSt", xtra, "Ziel"), "119");
    EXPECT_EQ(time("SpPunch", 1, "WKZeit"), "101");
    EXPECT_EQ(time("FinishLog", 1, "Zeit"), "118");
    EXPECT_EQ(time("Kat", 1, "NotStartZ13"), "90");
}

TEST(Nullzeit, EnteringTheDateAgainAfterARepairShiftsNoTimes) {
    const Competition wk = Competition::With();
    AddRace(wk, "H21 AnzL=1\nAltdorf 30");
    TQVWKDaten& daten = wk.Daten();
    const auto enter = [&](const QDateTime& day, int nullzeit) {
        daten.ReadWKCfg();
        const int former = std::exchange(daten.NullZeit, nullzeit);
        daten.NzDatum = day;
        StoreWKCfgAndShiftTimes(daten, former, 0);
        return RaceText(wk.Value("Teiln", 1, "Ziel1").toInt());
    };
    const QDateTime day = daten.NzDatum;
    enter({}, daten.NullZeit); // a repair deletes the date
    // The stored date is missing, so the step from 10:00 to 9:00 shifts nothing. The next call
    // finds a date again, and the step to 8:00 adds 60 minutes.
    EXPECT_EQ(enter(day, 9 * Zeit::Stunde), "30");
    EXPECT_EQ(enter(day, 8 * Zeit::Stunde), "90");
}

TEST(Nullzeit, NothingChangesIfAnotherPCEditsATeam) {
    const Competition wk = Competition::With();
    AddRace(wk, "H21 AnzL=1\nAltdorf 30\nBern 31");
    const int former = wk.Daten().NullZeit;
    TKarteiTable other = wk.Table("Teiln");
    other.Open();
    // Bern is the second team, so Altdorf may already be shifted when the edited record stops the
    // call. Its time must still be 30 afterwards.
    other.Locate("IdNr", 2);
    other.Edit();
    wk.Daten().NullZeit = former - Zeit::Stunde;
    EXPECT_ANY_THROW(StoreWKCfgAndShiftTimes(wk.Daten(), former, 0));
    other.Cancel();
    EXPECT_EQ(wk.Daten().NullZeit, former);
    // Reading the settings again shows that the stored zero time is unchanged, too.
    wk.Daten().ReadWKCfg();
    EXPECT_EQ(wk.Daten().NullZeit, former);
    EXPECT_EQ(RaceText(wk.Value("Teiln", 1, "Ziel1").toInt()), "30");
}

TEST(Nullzeit, CountsTeamsWhoseResultsDependOnAStart) {
    const Competition wk = Competition::With();
    AddRace(wk, R"(
        H21 AnzL=2
            Altdorf 30 58
            Bern    31 -
        D21 AnzL=2
            Cham    33 60
    )");
    const auto all = [](int) { return true; };
    EXPECT_EQ(CountStaffelnWithZiel(wk.Daten(), all, 0), 3);
    // Bern is left out, because it has no finish on leg 2.
    EXPECT_EQ(CountStaffelnWithZiel(wk.Daten(), all, 2), 2);
    EXPECT_EQ(CountStaffelnWithZiel(
                  wk.Daten(), [](int katNr) { return katNr == 1; }, 1),
              2);
}
