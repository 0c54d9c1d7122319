#include "FilledCompetition.h"
#include "data/backup/BackupFile.h"
#include "data/schema/ArchivTables.h"
#include "framework/basics/MomentText.h"
#include "framework/tabledb/EditNote.h"
#include "platform/files/Zip.h"
#include "support/engine/DiskLimit.h"

#include <filesystem>

namespace {

class Backup : public FilledCompetition {
protected:
    const QString File = Root + "Sicherung Zürich.znb";

    void Restore(bool asNew, const QStringList& answers,
                 const std::function<void(TQVWKWiederherstellenForm*)>& ok = {}) {
        In<TQVWKWiederherstellenForm>(
            "miWKWiederherstellen",
            [&](TQVWKWiederherstellenForm* form) {
                Press(form, "Ctrl+A", File);
                if (form->fld_CreateNewRestoreEvent->isChecked() != asNew) {
                    Click(form->fld_CreateNewRestoreEvent);
                }
                ok ? ok(form) : Click(form->btn_OK);
            },
            answers);
    }
    QStringList Entries() const {
        ExtractZip(File, Root + "x");
        return QDir(Root + "x").entryList(QDir::Files) +
               QDir(Root + "x/Logs").entryList(QDir::Files);
    }
};

TEST_F(Backup, CanReplaceTheOriginalOrBecomeANewCompetition) {
    ReplaceFile(Verz + "/Bericht.txt", "alt");
    const QStringList before = Contents(Verz);
    const QString today = MomentText(QDateTime::currentDateTime()).section(' ', 0, 1);
    In<TOLWKSichernForm>("miWKSichern",
                         [&](auto* form) { Press(form, "Ctrl+A", File.chopped(4), "Enter"); },
                         {"OK"});
    EXPECT_THAT(ShownBoxes(), Contains("Fertig!"));

    Wk.AddTeam("H21", "2", {"Neu"});
    ReplaceFile(Verz + "/Bericht.txt", "neu");
    const QString later = AktWK()->GetAktLogVerz() + "later.txt";
    ReplaceFile(later, "x");
    ReplaceFile(Verz + "/own.txt", "x");
    Restore(false, {"Ja"});
    EXPECT_THAT(ShownBoxes(),
                Contains(testing::AllOf(Has("Die Sicherung wurde erstellt: " + today),
                                        Has("Hier wurde zuletzt etwas geaendert: " + today))));
    EXPECT_TRUE(QFile::remove(later));
    EXPECT_EQ(ReadWholeFile(Verz + "/Bericht.txt"), "neu");
    EXPECT_EQ(Contents(Verz), before);
    EXPECT_TRUE(QFile::exists(Verz + "/own.txt"));

    Restore(true, {});
    EXPECT_NE(AktWK()->aktWKVerz, Verz);
    EXPECT_EQ(Contents(AktWK()->aktWKVerz), before);
    EXPECT_THAT(SubFolders(AppCfg().GetAutoBackupVerz()), IsEmpty());
    EXPECT_THAT(SubFolders(Verz), IsEmpty());

    // A second copy gets its own folder, and the title tells them apart.
    const QString first = AktWK()->aktWKVerz;
    Restore(true, {});
    EXPECT_EQ(AktWK()->aktWKVerz, first + "_2");
    EXPECT_EQ(Main->windowTitle(), "Frühling [Frühling_2]  -  QV12");

    Restore(true, {}, [](auto* form) {
        form->fld_aktWKVerz->setText("Frühling_2");
        Click(form->btn_OK);
        EXPECT_THAT(Marked(form), Has("Ordner besteht bereits"));
    });
}

TEST_F(Backup, CanBeRestoredToTheFolderOfADeletedCompetition) {
    In<TOLWKSichernForm>("miWKSichern",
                         [&](auto* form) { Press(form, "Ctrl+A", File.chopped(4), "Enter"); },
                         {"OK"});
    ASSERT_TRUE(QDir().mkpath(Root + "Alt"));
    ReplaceFile(Root + "Alt/Ausschreibung.txt", "x"); // deleting a competition keeps this file
    Restore(true, {}, [this](auto* form) {
        EXPECT_EQ(WithSlash(form->fld_aktDatenVerz->text()), Root);
        form->fld_aktWKVerz->setText("Alt");
        Click(form->btn_OK);
    });
    EXPECT_EQ(AktWK()->aktWKVerz, Root + "Alt");
    EXPECT_EQ(ReadWholeFile(Root + "Alt/Ausschreibung.txt"), "x");
}

TEST_F(Backup, AutomaticNamesCreateANewFileEachTime) {
    QSet<QString> files;
    for (int count = 1; count <= 2; ++count) {
        In<TOLWKSichernForm>("miWKSichern",
                             [&](auto* form) {
                                 if (count == 1) Click(form->btn_AutoName);
                                 Click(form->btn_OK);
                             },
                             {"OK"});
        files += AppCfg().LastWKBackupFile;
        EXPECT_EQ(files.size(), count);
    }
}

// Competitions with the same folder name share a log folder, even in different data folders.
TEST_F(Backup, NoRestoreLosesACardLog) {
    const auto readCard = [](const QString& wkVerz, int chipNr) {
        TKarteiTable log(GetLogVerzName(wkVerz), "ChipLog");
        log.Open();
        log.Append();
        log.FieldByName("RecordIdNr").SetValue(chipNr);
        log.FieldByName("TbNr").SetValue(1);
        log.FieldByName("ChipNr").SetValue(chipNr);
        log.Post();
    };
    const auto cards = [](const QString& wkVerz) { // the current log first
        QStringList logs;
        for (const QString& file : QDir(GetLogVerzName(wkVerz)).entryList({"*.dat"}, QDir::Files)) {
            QString& line = logs.emplace_back();
            TKarteiTable log(GetLogVerzName(wkVerz), QFileInfo(file).completeBaseName());
            for (log.Open(); !log.Eof(); log.Next()) line += log.FieldByName("ChipNr").AsString();
        }
        return logs.join(' ');
    };
    readCard(Verz, 1);
    readCard(Verz, 2);
    WriteBackup(Verz, File);
    readCard(Verz, 3);

    // The folder was lost, or is in last year's data folder.
    QDir().mkpath(Root + "2026");
    AppCfg().aktDatenVerz = Root + "2026/";
    Restore(true, {}, [](auto* form) {
        form->fld_aktWKVerz->setText("Pokal");
        Click(form->btn_OK);
    });
    EXPECT_EQ(AktWK()->aktWKVerz, Root + "2026/Pokal");
    EXPECT_EQ(cards(Verz), "123");

    // Another competition with the same folder name may still use the log.
    QFile::remove(GetLogVerzName(Verz) + "ChipLog.dat");
    QFile::remove(GetLogVerzName(Verz) + "ChipLog.idx");
    CreateChipLogDB(GetLogVerzName(Verz), "ChipLog");
    readCard(Verz, 8);
    AktWK()->NzDatum = AktWK()->NzDatum.addDays(364);
    AktWK()->WriteWKCfg(0);
    Restore(false, {"Ja"});
    EXPECT_THAT(ShownBoxes().last(), Has("Frühling, 12.05.2024"));
    EXPECT_EQ(cards(Verz), "8 12");

    // If no other competition uses the log folder, the log from the backup gets the usual name. The
    // former log is kept under another name.
    QFile::remove(Verz + "/WKCfg.dat");
    Restore(false, {"Ja"});
    EXPECT_TRUE(cards(Verz).startsWith("12 ")) << cards(Verz).toStdString();
}

TEST_F(Backup, BackupOfAnotherCompetitionIsReplacedOnlyAfterAQuestion) {
    WriteBackup(Verz, File);
    const QByteArray former = ReadWholeFile(File);
    AktWK()->Bez = "Sprint";
    AktWK()->WriteWKCfg(1030);
    In<TOLWKSichernForm>("miWKSichern", [&](auto* form) { Press(form, "Ctrl+A", File, "Enter"); },
                         {"Nein"});
    EXPECT_THAT(ShownBoxes(), Contains(Has("andere Sicherung")));
    EXPECT_EQ(ReadWholeFile(File), former);
}

TEST_F(Backup, ContainsDataOfOpenTablesButNoLocksAndLeftovers) {
    for (const char* name : {"Teiln~12.dat", "Kat.idx~3", "Uhr~0d4f81c2a9be", "a.srt", "b.lck",
                             "Karte~1.pdf", "vorher.znb"}) {
        ReplaceFile(Verz + '/' + name, "x");
    }
    TKarteiTable open = Wk.Table("Adress");
    open.SetExclusive(true);
    open.Open();
    open.Append();
    open.FieldByName("IdNr").SetValue(3);
    open.Post();
    const TEditNote note(open);
    WriteBackup(Verz, File);
    EXPECT_THAT(Entries().filter(QRegularExpression("~|srt|lck|znlc|edit|znb|lst")),
                ElementsAre("Karte~1.pdf"));
    TKarteiTable copy(Root + "x", "Adress");
    copy.Open();
    EXPECT_EQ(copy.RecordCount(), 3);
}

// After a disk error, many systems allow only reading.
TEST_F(Backup, AFolderThatHasBecomeReadOnlyCanBeBackedUp) {
    GetDefaultSession().DropConnections();
    QFile::setPermissions(Verz + "/tessari.znlc", QFile::ReadOwner);
    WriteBackup(Verz, File);
    EXPECT_THAT(Entries(), Contains("Teiln.dat"));
}

TEST_F(Backup, WarnsOfServiceKeys) {
    EXPECT_FALSE(HasServiceKey(Verz));
    ReplaceFile(Verz + "/SpClientIP.ini", "[ROC]\nURL=x\n[SIC]\nApiKey=k\n");
    EXPECT_TRUE(HasServiceKey(Verz));
}

TEST_F(Backup, FullDiskLeavesTheFormerBackup) {
    ReplaceFile(File, "former");
    {
        const TDiskLimit full(2000);
        EXPECT_THROW(WriteBackup(Verz, File), EFileError);
    }
    EXPECT_EQ(ReadWholeFile(File), "former");
}

// Damage is also found in the table WKCfg, whose records are encrypted.
TEST_F(Backup, DamagedDataReplaceAGoodBackupOnlyAfterAQuestion) {
    constexpr int Gone = 1;
    const struct {
        const char *File, *Found;
        int Place; // offset in the data file; negative from its end
    } cases[]{{"Bahnen", "Die Tabelle Bahnen fehlt.", Gone},
              {"TeilnSt", "TeilnSt: 1 Datensaetze", -8},
              {"TeilnSt", "TeilnSt", 512},
              {"WKCfg", "WKCfg: 1 Datensaetze", -300},
              {"Adress", "", 0}};
    WriteBackup(Verz, File);
    const QByteArray good = ReadWholeFile(File);
    for (const auto& one : cases) {
        const QString dat = Verz + '/' + one.File + ".dat";
        const QByteArray sound = ReadWholeFile(dat);
        QByteArray damaged = sound;
        const qsizetype place = one.Place < 0 ? sound.size() + one.Place : one.Place;
        if (one.Place) damaged.replace(place, 8, "!!!!!!!!");
        ReplaceFile(dat, damaged);
        if (one.Place == Gone) QFile::remove(dat);
        QStringList found;
        WriteBackup(Verz, Root + "x.znb", [&](const QStringList& lines) { found = lines; });
        EXPECT_EQ(found.join(' ').toStdString(), one.Found);
        if (!one.Place) continue;
        In<TOLWKSichernForm>("miWKSichern",
                             [&](auto* form) { Press(form, "Ctrl+A", File, "Enter"); },
                             {"Ja", "Enter"});
        EXPECT_THAT(ShownBoxes().last(), Has(one.Found));
        EXPECT_TRUE(ReadWholeFile(File) == good);
        ReplaceFile(dat, sound);
    }
}

TEST_F(Backup, OtherFilesAreRefused) {
    const auto outside = [&] {
        TZipWriter zip;
        zip.AddFilesOfFolder(Verz);
        zip.AddContent("../x", "x");
        zip.Save(File);
    };
    const auto archive = [&] {
        CreateNeuesArchiv(Root + "Archiv");
        WriteBackup(Root + "Archiv", File);
    };
    const std::function<void()> makers[]{outside, archive, [&] { ReplaceFile(File, "no zip"); }};
    for (const auto& make : makers) {
        make();
        Restore(false, {"OK"});
        EXPECT_THAT(ShownBoxes(), Contains(Has("ungueltiges Dateiformat")));
    }
    EXPECT_FALSE(QFile::exists(AppCfg().GetAutoBackupVerz() + "x"));
}

TEST_F(Backup, FailedRestoreLeavesTheOldDataAndNamesItsCopy) {
    ReplaceFile(Verz + "/Karte.pdf", QByteArray(3 << 20, 'x'));
    WriteBackup(Verz, File);
    QFile::remove(Verz + "/Karte.pdf");
    Wk.AddTeam("H21", "2", {"Neu"});
    const QStringList before = Contents(Verz);
    Restore(false, {"Ja", "OK", "OK"}, [](auto* form) {
        const TDiskLimit full(2 << 20);
        Click(form->btn_OK);
    });
    const QStringList boxes = ShownBoxes();
    EXPECT_THAT(boxes, Contains(Has("Karte.pdf")));
    EXPECT_TRUE(QFile::exists(boxes.last().section('\n', -1) + "/Teiln.dat"));
    EXPECT_FALSE(boxes.last().endsWith(".temp")); // the next start would delete it
    EXPECT_EQ(Contents(Verz), before);
    EXPECT_THAT(SubFolders(Verz), IsEmpty());
}

// A restore extracts the backup to a temporary folder. If the program is killed, this folder
// remains, with the addresses in it. A new folder stays, because another PC may still be restoring
// from it.
TEST_F(Backup, TheExtractedCopyOfAKilledRestoreIsDeletedLater) {
    const QString backups = AppCfg().GetAutoBackupVerz();
    for (const char* name : {"old.temp", "new.temp"}) {
        ASSERT_TRUE(QDir().mkpath(backups + name));
        ReplaceFile(backups + name + "/Adress.dat", "x");
    }
    std::filesystem::last_write_time((backups + "old.temp").toStdString(),
                                     std::filesystem::file_time_type::clock::now() -
                                         std::chrono::hours(25));
    In<TQVWKWiederherstellenForm>("miWKWiederherstellen", [](auto*) {});
    EXPECT_THAT(SubFolders(backups), ElementsAre("new.temp"));
}

TEST_F(Backup, SwapIsUndoneIfAFileIsInUse) {
    WriteBackup(Verz, File);
    ExtractZip(File, Root + "x");
    Wk.AddTeam("H21", "2", {"Neu"});
    const QStringList before = Contents(Verz);
    TFileSwap swap(Verz);
    for (const QString& file : PermanentFiles(Root + "x")) swap.Add(file);
    TKarteiTable open = Wk.Table("TeilnSt");
    open.Open();
    EXPECT_THROW(swap.Commit(), EDatabaseError);
    EXPECT_EQ(Contents(Verz), before);
}

TEST_F(Backup, SwapIsUndoneAfterAKill) {
    const QStringList before = Contents(Verz);
    // Creates the state after a kill: old files moved away, one new file in place.
    const QString killed = Root + "Killed";
    {
        TFileSwap swap(Verz);
        CreateNeuenWK(swap.NewVerz());
        swap.Commit([&](const QString&) {
            std::filesystem::copy(Verz.toStdString(), killed.toStdString(),
                                  std::filesystem::copy_options::recursive);
            QFile::copy(swap.NewVerz() + "/Adress.dat", killed + "/Adress.dat");
        });
    }
    QDir().rename(GetLogVerzName(Verz), GetLogVerzName(killed));
    TQVWKDaten().Create(killed);
    EXPECT_EQ(Contents(killed), before);
}

TEST_F(Backup, ReplacesACompetitionThatNoLongerOpens) {
    const QStringList before = Contents(Verz);
    WriteBackup(Verz, File);
    Stop();
    SetErrorHandler(ShowUnhandledError);
    Register<TQVWKWiederherstellenForm>("TQVWKWiederherstellenForm");
    ReplaceFile(Verz + "/Teiln.idx", QByteArray(5000, 'x'));
    AnswerNextBox("OK");
    Start();
    ASSERT_FALSE(AktWK());
    Restore(false, {"Ja"});
    ASSERT_TRUE(AktWK());
    EXPECT_EQ(Contents(Verz), before);
}

} // namespace
