// Tests windows while the competition's folder is unreachable.
#include "entries/window/QVMldTeilnehmer.h"
#include "finish/timing/window/QVZielZeitnahmePCUhr.h"
#include "support/app/Program.h"
#include "support/engine/FileCalls.h"

#include <QDir>

#include <fcntl.h>
#include <gmock/gmock.h>
#include <unistd.h>

namespace {

using testing::HasSubstr;

// Each test starts the program, opens windows, breaks the files and then checks what the windows
// show or save. KillOpenFiles spoils open handles, ReplaceTables puts other files under the same
// names, and TFileCalls makes the calls themselves fail.
class Outage : public ProgramTest {
protected:
    // Makes all open files of the competition fail, like Windows after a long broken connection.
    // Files opened afterwards work.
    void KillOpenFiles() const {
        // The links in /proc/self/fd hold absolute paths, so a relative folder would match none of
        // them.
        const QString folder = QFileInfo(Verz).absoluteFilePath();
        const int dead = open("/", O_PATH | O_CLOEXEC); // can't be read, written or locked
        int count = 0;
        for (const QString& file :
             QDir("/proc/self/fd").entryList(QDir::AllEntries | QDir::System)) {
            // readlink adds no terminating zero, so the buffer is zeroed and its last byte is kept
            // out of reach.
            char name[4096] = "";
            if (readlink(("/proc/self/fd/" + file).toUtf8(), name, sizeof name - 1) < 0) continue;
            if (!QString(name).startsWith(folder)) continue;
            // dup3 puts the dead handle under the same number in one step, so the program keeps
            // using its number and gets errors. O_CLOEXEC is passed again, since a duplicate
            // doesn't inherit it.
            dup3(dead, file.toInt(), O_CLOEXEC);
            ++count;
        }
        close(dead);
        // Guards against a test that passes because hardly any file was hit. ASSERT leaves just
        // this method, so the calling test continues.
        ASSERT_GT(count, 10);
    }
    // Replaces the tables, like a service that synchronises the folders of two PCs.
    void ReplaceTables() const {
        const QDir folder(Verz);
        for (const QString& table : folder.entryList({"*.dat", "*.idx"})) {
            // The copy is a file of its own, and rename moves it over the old name. Handles that
            // are already open still point to the old file, though name and content look
            // unchanged.
            const QString name = folder.filePath(table), copy = name + ".new";
            ASSERT_TRUE(QFile::copy(name, copy));
            ASSERT_EQ(rename(copy.toUtf8(), name.toUtf8()), 0);
        }
    }
    void OpenEntries() {
        Entries = Open<TQVMldTeilnehmerForm>("miMldTeilnehmer");
        Runners = FindPart<TZNGridView>(Entries, "tvTeilnSt");
        ClickAt(Runners, Runners->CellRect(Runners->RecordAt(0), Runners->Column("Name")).center());
    }

    QPointer<TQVMldTeilnehmerForm> Entries;
    TZNGridView* Runners = nullptr;
};

TEST_F(Outage, WindowsRecoverFromDeadFiles) {
    Start();
    const auto* const speaker = Open<TBaseWorkForm>("miSpSpeaker");
    auto* const timing = Open<TQVZielZeitnahmePCUhrForm>("miZielZeitnahmePCUhr");
    const auto take = [&](const char* time) {
        Click(timing->fld_Manuellzeit);
        Press(timing->fld_Manuellzeit, "Ctrl+A", time, "Enter");
    };
    take("10:30:01");
    ASSERT_TRUE(Eventually([&] { return timing->tvFinishLog->RowCount() == 1; }));
    KillOpenFiles();
    take("10:31:02");
    EXPECT_TRUE(Eventually([&] { return timing->tvFinishLog->RowCount() == 2; }));
    EXPECT_TRUE(Eventually([&] { return speaker->stf_Hint->Caption().isEmpty(); }));
}

TEST_F(Outage, WindowsKeepTheCurrentTeam) {
    Start();
    auto* const speaker = Open<TBaseWorkForm>("miSpSpeaker");
    OpenEntries();
    TZNGridView* const teams = Entries->tvWorkGridDB;
    // The second team is chosen, since a fall back to the first record would otherwise go
    // unnoticed.
    ClickAt(teams, teams->CellRect(teams->RecordAt(1), teams->Column("StartNr")).center());
    const QVariant team = teams->DataSet()->FieldByName("IdNr").Value();
    KillOpenFiles();
    Click(speaker->miRefresh);
    // The hint has to appear first. It is also empty before the outage is noticed, so waiting just
    // for an empty hint could end too early.
    ASSERT_TRUE(Eventually([&] { return !speaker->stf_Hint->Caption().isEmpty(); }));
    ASSERT_TRUE(Eventually([&] { return speaker->stf_Hint->Caption().isEmpty(); }));
    ASSERT_TRUE(Eventually([&] { return Runners->DataSet()->Active(); }));
    EXPECT_EQ(teams->DataSet()->FieldByName("IdNr").Value(), team);
    EXPECT_EQ(Runners->DataSet()->FieldByName("StIdNr").Value(), team);
}

TEST_F(Outage, DeadFilesAreNotReopenedWhileInputIsUnsaved) {
    Start();
    auto* const speaker = Open<TBaseWorkForm>("miSpSpeaker");
    OpenEntries();
    // Without Enter the name stays in the row being edited, and reopening the tables now would
    // lose it.
    Press(Entries, "Moser");
    KillOpenFiles();
    Click(speaker->miRefresh);
    EXPECT_TRUE(
        Eventually([&] { return speaker->stf_Hint->Caption().contains("nicht gespeichert"); }));
    EXPECT_EQ(Runners->DataSet()->State(), dsEdit);
    AnswerNextBox("Enter");
    Press(Entries, "Esc");
    EXPECT_THAT(ShownBoxes().join('|').toStdString(), HasSubstr("jetzt wieder da"));
    EXPECT_TRUE(Eventually([&] { return speaker->stf_Hint->Caption().isEmpty(); }));
    EXPECT_GT(Runners->RowCount(), 0);
}

TEST_F(Outage, UnsavedInputCanBeSavedAfterTheOutage) {
    Start();
    OpenEntries();
    Press(Entries, "Moser");
    {
        // The calls fail until the block ends and destroys this object. The Enter after the block
        // then saves the input that is still in the row.
        const TFileCalls away([](const TFileCall&) { return TFileCalls::Fail; },
                              TFileCalls::WithReadsAndLocks);
        AnswerNextBox("Enter");
        Press(Entries, "Enter");
        EXPECT_THAT(ShownBoxes().join('|').toStdString(), HasSubstr("nicht erreichbar"));
    }
    Press(Entries, "Enter");
    EXPECT_EQ(Wk.Value("TeilnSt", 1, "Name"), "Moser");
}

TEST_F(Outage, NothingIsSavedToReplacedFiles) {
    Start();
    OpenEntries();
    ReplaceTables();
    AnswerNextBox("Enter");
    // This input is refused, as its row came from the old files. Once the tables are open again,
    // the cell is clicked and the name typed a second time.
    Press(Entries, "Moser", "Enter");
    EXPECT_THAT(ShownBoxes().join('|').toStdString(), HasSubstr("jetzt wieder da"));
    ASSERT_TRUE(Eventually([&] { return Runners->DataSet()->Active(); }));
    ClickAt(Runners, Runners->CellRect(Runners->RecordAt(0), Runners->Column("Name")).center());
    Press(Entries, "Moser", "Enter");
    EXPECT_EQ(Wk.Value("TeilnSt", 1, "Name"), "Moser");
}

} // namespace
