/*
 * Runs reports and table access with nobody there to answer a box, and checks that a failure comes
 * back as a TOutcome with its error text and a lock flag. A second lock manager on the same
 * competition folder plays another PC that is writing, and its scope decides how long the conflict
 * lasts. The tests then look at what must survive: the old lines, an open edit and the refresh
 * command. The last one covers the attended case, in which a box is shown and closed tables come
 * back by themselves.
 */
#include "engine/session/LockManager.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/DBErrors.h"
#include "reports/window/SampleReport.h"

using namespace std::chrono_literals;

namespace {

// Another PC is writing, so no table of the competition can be read.
struct TOtherWriter {
    // The lock lasts as long as the object, so the tests put it in a block of its own and check
    // the recovery after that block.
    TOtherWriter() { Locks.TransWriteLockDatabase(); }
    ~TOtherWriter() { Locks.TransWriteUnlockDatabase(); }
    kartei::TKarteiDatabaseLockManager Locks{GetDefaultEngine().Handle(),
                                             AktWK()->aktWKVerz.toStdString() + '/', false, ""};
};

class THoldingForm : public TSampleReportForm {
public:
    using TSampleReportForm::TSampleReportForm;
    TKarteiTable ChipDB{{}, "Chip"};

protected:
    // ChipDB is opened along with the form and not by OpenTables(), so it is still open between
    // two reports, when the conflict occurs.
    void CreateObjects() override {
        AktWK()->LinkDB(ChipDB);
        OpenTablePermanently(ChipDB);
    }
};

class Unattended : public ReportTest {};

TEST_F(Unattended, ALockEndsTheRunWithAnErrorAndClosesNothing) {
    Open();
    TKarteiTable edited = WK.Table("Kat"), club = WK.Table("Club");
    edited.Open();
    edited.Edit();
    // Added after the report was made. D40 must be missing from Lines() while the lock is held and
    // appear after the next refresh.
    WK.Add("Kat", {{"KatKurz", "D40"}});
    {
        const TOtherWriter other;
        // Both ways of opening a table must report the lock, with a short waiting time as well as
        // with none.
        for (const TOutcome& outcome : {RunUnattended(5ms, [&] { OpenTable(club); }),
                                        RunUnattended(0ms, [&] { club.Open(); })}) {
            EXPECT_FALSE(outcome);
            EXPECT_TRUE(outcome.IsLocked);
            EXPECT_TRUE(outcome.Error.startsWith("Zugriffskonflikt"))
                << outcome.Error.toStdString();
        }
        // Tables that are open and unchanged can still be read.
        EXPECT_TRUE(RunUnattended(5ms, [] { AktWK()->ReadWKCfg(); }));
        EXPECT_TRUE(window->RefreshUnattended(5ms));
    }
    EXPECT_EQ(ShownBoxes(), QStringList());
    EXPECT_EQ(Lines(), "H21 D21 H40");
    // The conflict must not close or reset a table that someone is editing.
    EXPECT_EQ(edited.State(), dsEdit);
    edited.Cancel();
    WK.Set("Kat", WK.Find("Kat", "KatKurz", "D21"), {{"KatKurz", "D20"}});
    EXPECT_TRUE(window->RefreshUnattended(0ms));
    EXPECT_EQ(Lines(), "H21 D20 H40 D40");
}

TEST_F(Unattended, AFailingReportReturnsItsError) {
    Open();
    // The hook fails at the first line, inside WriteRecord, so the error has to pass through the
    // whole refresh before it reaches the outcome.
    TSampleReportForm::OnWrite = [](TSampleReportForm& form) { ShowFehlerAbort(&form, "kaputt"); };
    const TOutcome outcome = window->RefreshUnattended(5ms);
    EXPECT_EQ(outcome.Error, "kaputt");
    EXPECT_FALSE(outcome.IsLocked);
    EXPECT_TRUE(Lines().startsWith("***"));
    EXPECT_TRUE(window->miRefresh->isEnabled());
}

TEST_F(Unattended, RejectsQuestionsAndCatchesAllErrors) {
    bool isCalled = false;
    PostCall(&Main, [&] { isCalled = true; });
    EXPECT_FALSE(RunUnattended(5ms, [&] {
        const TWaitCursor wait;
        ProcessMessages();
        // The question is answered with no at once, and having asked it makes the whole run count
        // as failed.
        EXPECT_FALSE(FrageJaNein(nullptr, "", "Weiter?"));
        EXPECT_FALSE(isCalled);
    }));
    // Runs the posted call while isCalled still exists. The fixture settles again in its
    // destructor, when this local variable is gone.
    Settle();
}

TEST_F(Unattended, LockedTablesAreReopenedAfterTheConflict) {
    Open<THoldingForm>();
    auto& form = static_cast<THoldingForm&>(*window);
    {
        const TOtherWriter other;
        // The answer has to be prepared first, because the box waits for it inside the next call.
        AnswerNextBox("Enter");
        ShowKarteiError(window, EKarteiEngineError(kartei::KARTEI_READLOCK, {}), {});
        Settle();
        EXPECT_EQ(ShownBoxes().size(), 1);
        EXPECT_FALSE(form.ChipDB.Active());
    }
    // Nothing here reopens the table; the loop only waits until that has happened. It ends as soon
    // as ChipDB is open, or after 60 seconds, and then the check below fails.
    for (const QDeadlineTimer deadline(60s); !form.ChipDB.Active() && !deadline.hasExpired();)
        Delay(20);
    EXPECT_TRUE(form.ChipDB.Active());
    EXPECT_EQ(window->fld_Anz->Caption(), "3/3");
}

} // namespace
