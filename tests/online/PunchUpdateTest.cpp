#include "online/update/QVSpPunchUpdate.h"
#include "support/data/RacePunches.h"
#include "support/engine/FileCalls.h"
#include "support/finish/Relay.h"
#include "support/online/StoredPunches.h"

using testing::ElementsAre;

namespace {

// The radio controls are 32 on leg 1 and 42 on leg 2. The finish station has code 21.
class PunchUpdate : public RelayTest {
protected:
    PunchUpdate() {
        AddRadioControls(Wk, "H21", 1, {32});
        AddRadioControls(Wk, "H21", 2, {42});
        Wk.Add("SpKat", {{"KatNr", -1}, {"PNr", 9}, {"CodeNr", 21}});
    }

    void Read(int runner, const QString& punches, const char* readAt, int finishCode = 20) {
        TBaseControlCard card = SimCard(QString("800000%1 day=0 ").arg(runner % 10) + punches);
        card.ZielStempel.CodeNr = finishCode;
        card.LeseZeit = QDateTime(QDate(2024, 5, 12), QTime::fromString(readAt));
        TChipSatz chip(Wk.Daten(), runner);
        chip.ReadFromSIKarte(card);
        TKarteiTable chipDB = Wk.Table("Chip");
        chipDB.Open();
        chip.WriteToDB(chipDB, false);
    }
    // Returns the next line without time of day and duration.
    QString NextRun() {
        QStringList lines;
        Eventually([&] { return !(lines += NewLines(Window)).isEmpty(); });
        static const QRegularExpression varying(R"(^\d+:\d\d(\s*[AP]M)? | \d\d:\d\d,\d{3})",
                                                QRegularExpression::UseUnicodePropertiesOption);
        return lines.join('\n').remove(varying);
    }
    QString Run() {
        if (!Window) Window = Open<TQVSpPunchUpdateForm>();
        Click(Window->btn_StartUpdate);
        return NextRun();
    }

    TQVSpPunchUpdateForm* Window = nullptr;
};

TEST_F(PunchUpdate, AddsMissingPunchesOnce) {
    Read(1, "32=10:01 31=10:05 32=10:10 33=10:20 finish=10:30", "10:31:00", 21);
    Read(2, "31=10:35 32=10:36 42=10:40 33=10:50 finish=10:58", "11:00:00");
    Read(4, "31=10:05 32=10:12 33=10:20 finish=10:31", "10:59:45", 21);
    Read(99, "31=10:05 32=10:12", "12:00:00"); // an unknown card
    AddPunch(Wk, "B", 1, 32, "11");
    AddPunch(Wk, "B", 1, 999, "31");
    const QStringList all{"2/1 32:0 11", "2/1 999:9 31", "1/1 21:9 30",
                          "1/1 32:0 10", "1/2 42:0 40",  "2/1 21:9 31"};
    EXPECT_EQ(Run(), "Manueller Abgleich 3 10:00:00 11:00:00 9/4");
    EXPECT_EQ(StoredPunches(Wk), all);
    Picture(Window, "PunchUpdate");
    EXPECT_EQ(Run(), "Manueller Abgleich 2 11:00:00 11:00:00 6/0");
    Window->fld_UpdateChipsZeitVon->ClearValue();
    EXPECT_EQ(Run(), "Manueller Abgleich 3 10:00:00 11:00:00 9/0");
    EXPECT_EQ(StoredPunches(Wk), all);
}

TEST_F(PunchUpdate, ExtraRunnersGetTheirOwnRowsAndReserveTeamsNone) {
    Wk.Set("Kat", 1, {{"Xtra2", true}});
    const int xtra = AddXtra(A, 201, "X");
    Wk.Set("TeilnSt", xtra, {{"Var", "B"}});
    Read(2, "31=10:35 42=10:40", "11:00:00");
    Read(xtra, "31=10:35 42=10:41", "11:00:00");
    AddPunch(Wk, "A", 2, 42, "40", 8000002);
    Wk.Add("Kat", {{"KatNr", ReserveKatNr}, {"AnzL", 1}});
    Wk.Set("Teiln", B, {{"KatNr", ReserveKatNr}});
    Read(4, "finish=10:31", "11:00:00", 21);
    Run();
    EXPECT_THAT(StoredPunches(Wk), ElementsAre("1/2 42:0 40", "1/2 42:0 41"));
}

TEST_F(PunchUpdate, LongAndEditedCardsAreRead) {
    QString many;
    for (int i = 0; i < 70; ++i) many += "99=10:01 ";
    Read(1, many + "31=10:05 32=10:10", "11:00:00");
    Read(4, "31=10:05", "10:30:00");
    Run();
    Read(4, "31=10:05 32=10:12", "10:30:00");
    Wk.Set("Chip", 4, {{"ChipManzeit", QDateTime(QDate(2024, 5, 12), QTime(11, 30))}});
    EXPECT_EQ(Run(), "Manueller Abgleich 2 11:00:00 11:30:00 6/1");
    EXPECT_THAT(StoredPunches(Wk), ElementsAre("1/1 32:0 10", "2/1 32:0 12"));
}

TEST_F(PunchUpdate, ATestPunchDoesNotReplaceThePunchOfTheRun) {
    SetRaceTeam(Wk, "A", "Ziel1=30 Start2=30");
    AddPunch(Wk, "A", 2, 42, "20"); // while he waited for his start
    Read(2, "31=10:35 42=10:40", "11:00:00");
    for (int i = 0; i < 2; ++i) {
        Run();
        EXPECT_THAT(StoredPunches(Wk), ElementsAre("1/2 42:0 20", "1/2 42:0 40"));
        Window->fld_UpdateChipsZeitVon->ClearValue();
    }
}

TEST_F(PunchUpdate, PunchesOfATestedCardAreIgnored) {
    Read(1, "31=9:10 32=9:11 finish=9:12", "09:15:00", 21);
    Read(4, "51=10:05 32=10:10 52=10:15 finish=10:30", "09:20:00", 21); // from last Sunday
    Read(5, "day=3 31=18:05 42=18:10 33=18:15 finish=18:30", "09:25:00", 21);
    EXPECT_EQ(Run(), "Manueller Abgleich 0 10:00:00 10:00:00 0/0");
    EXPECT_THAT(StoredPunches(Wk), testing::IsEmpty());
}

TEST_F(PunchUpdate, ChangesDuringTheUpdateAreNeitherDuplicatedNorMissed) {
    Read(1, "31=10:05 32=10:10", "10:31:00");
    Read(4, "31=10:05", "10:32:00");
    TPunchUpdate update(Wk.Daten(), 0);
    AddPunch(Wk, "A", 1, 32, "10");
    Read(5, "31=10:35 42=10:40", "11:00:00");
    while (update.Step()) {
    }
    EXPECT_THAT(StoredPunches(Wk), ElementsAre("1/1 32:0 10"));
    EXPECT_EQ(update.Counts().LastLesezeit, RaceTime("32"));
}

TEST_F(PunchUpdate, ReadsEveryCardEvenIfAPCsClockIsWrong) {
    Read(1, "31=10:05 32=10:10", "11:31:00"); // the PC's clock is an hour fast
    Run();
    Read(4, "31=10:05 32=10:12", "10:40:00");
    EXPECT_EQ(Run(), "Manueller Abgleich 2 11:31:00 11:31:00 6/1");
    EXPECT_THAT(StoredPunches(Wk), ElementsAre("1/1 32:0 10", "2/1 32:0 12"));

    Window->Close();
    Settle();
    Read(5, "31=10:35 42=10:40", "10:50:00"); // while the window was closed
    Window = nullptr;
    Run();
    EXPECT_EQ(StoredPunches(Wk).size(), 3);
}

TEST_F(PunchUpdate, TheTimerRepeatsAFailedUpdate) {
    Read(1, "31=10:05 32=10:10", "10:31:00");
    Window = Open<TQVSpPunchUpdateForm>();
    Window->fld_UpdateChipsIntervall->ClearValue();
    Click(Window->btn_StartAuto);
    EXPECT_EQ(Mark(Window), "Eingabe fehlt");
    Press(Window, "0:01");
    {
        const TFileCalls disk([](const TFileCall& call) {
            return call.FileName.starts_with("SpPunch") ? TFileCalls::Fail : TFileCalls::Pass;
        });
        Click(Window->btn_StartAuto);
        EXPECT_TRUE(NextRun().contains("*** Abgebrochen mit Fehler"));
    }
    EXPECT_FALSE(Window->btn_StartUpdate->isEnabled());
    EXPECT_EQ(NextRun(), "Automatischer Abgleich 1 10:00:00 10:31:00 3/1");
    Window->btn_StopAuto->click();
    EXPECT_TRUE(Window->btn_StartUpdate->isEnabled());
}

TEST_F(PunchUpdate, TheStartTimeIsRestoredOnlyForTheSameCompetition) {
    Read(1, "32=10:10", "10:31:00");
    Run();
    for (const auto& [days, start] : {std::pair(0, RaceTime("31")), {7, Zeit::Keine}}) {
        Window->Close();
        Settle();
        Wk.Daten().NzDatum = Wk.Daten().NzDatum.addDays(days);
        Wk.Daten().WriteWKCfg(0);
        Window = Open<TQVSpPunchUpdateForm>();
        EXPECT_EQ(Window->fld_UpdateChipsZeitVon->Wert(), start);
    }
}

TEST(FirstLesezeit, ATimeBeforeTheZeroTimeStartsFromZero) {
    EXPECT_EQ(FirstEvaluatedLesezeit({}, 20 * Zeit::Stunde), 20 * Zeit::Stunde);
    EXPECT_EQ(FirstEvaluatedLesezeit({}, 23 * Zeit::Stunde), 0);
    EXPECT_EQ(FirstEvaluatedLesezeit({.WKDauerSI = 24}, 23 * Zeit::Stunde), 23 * Zeit::Stunde);
}

} // namespace
