/*
 * Tests the dialogs that create, select, delete, back up, restore and repair archives. Each test
 * has a competition in a temporary place, and the settings name its parent folder as the place for
 * archives too, so the dialogs meet both kinds of folder side by side. The dialogs pass the chosen
 * archive on through AppCfg().LastArchivVerz, which the tests read and sometimes set. Modal
 * dialogs run through In, which needs the actions and answers before it shows the form. Tests that
 * damage a file mostly close all tables first, so that the engine reads the file anew.
 */
#include "archive/manage/OLArchivAuswaehlen.h"
#include "archive/manage/OLArchivLoeschen.h"
#include "archive/manage/OLArchivNeu.h"
#include "archive/manage/OLArchivSichern.h"
#include "archive/manage/OLArchivWiederherstellen.h"
#include "archive/manage/OLRptArchivReparieren.h"
#include "base/Abort.h"
#include "data/backup/BackupFile.h"
#include "data/competition/WKFolders.h"
#include "data/schema/TableLayout.h"
#include "engine/storage/TableFormats.h"
#include "framework/controls/look/ZNStyle.h"
#include "platform/files/Files.h"
#include "support/archive/Archive.h"
#include "support/framework/Dialogs.h"
#include "support/framework/Has.h"
#include "tables/engine/KarteiSession.h"

using testing::Contains;
using testing::ElementsAre;

namespace {

// The members depend on each other in the order of their declaration: Root comes from the folder
// of wk, and File from Root. They are ready before the constructor's body puts Root into the
// settings.
class Archives : public testing::Test {
protected:
    Archives() {
        InstallZNStyle();
        SetMainForm(&Main);
        Main.show();
        TAppCfg& cfg = AppCfg();
        cfg.aktDatenVerz = cfg.aktArchivDatenVerz = cfg.LastArchivDatenVerzLokal = Root;
        // These settings outlive a test, so they are emptied to keep an archive or a file name of
        // an earlier test out of the dialogs.
        cfg.LastArchivVerz = cfg.LastArchivBackupFile = cfg.LastArchivRestoreFile = {};
    }
    // The logs have a folder of their own, which is removed here while wk still exists to give its
    // name.
    ~Archives() override { QDir(GetLogVerzName(wk.Verz())).removeRecursively(); }

    // Opens the dialog, runs `use` in it, and cancels it if it is still open. Message boxes get
    // `answers`.
    template <class Form>
    void In(const std::function<void(Form*)>& use, const QStringList& answers = {}) {
        // ShowModal returns only after the dialog has closed. Both `use` and the answers must
        // therefore be registered before it; set later, they would leave the test waiting.
        const TFormPtr<Form> form(CreateForm<Form>(&Main));
        Dialogs::Use<Form>(use);
        for (const QString& answer : answers) AnswerNextBox(answer);
        form->ShowModal();
    }
    // Goes by row and not by record, so the names come in the order in which the user sees them.
    static QStringList Names(const TZNGridView* view) {
        QStringList names;
        for (int row = 0; row < view->RowCount(); ++row) {
            names += view->Value(view->RecordAt(row), "WKBez").toString();
        }
        return names;
    }

    // Returns the text of the error mark.
    QString Create(const QString& name, const QStringList& answers = {}) {
        QString marked;
        In<TOLArchivNeuForm>(
            [&](auto* form) {
                Press(form, name, "Enter");
                // The mark has to be read while the dialog exists. It is empty if the name was
                // accepted.
                marked = Dialogs::Marked(form);
            },
            answers);
        return marked;
    }
    void Delete(const QString& name) {
        In<TOLArchivLoeschenForm>(
            [&](auto* form) {
                form->tvWKListe->FocusRecord(form->tvWKListe->FindRecord("WKBez", name));
                Press(form, "Enter");
                // The dialog stays open after deleting, and its list must already be without the
                // archive.
                EXPECT_THAT(Names(form->tvWKListe), testing::Not(Contains(name)));
            },
            {"Ja"});
    }
    void Restore(bool asNew, const QStringList& answers) {
        In<TOLArchivWiederherstellenForm>(
            [&](auto* form) {
                Press(form, "Ctrl+A", File);
                // A click toggles the box, so it is clicked only if its state differs from the
                // wanted one.
                if (form->fld_CreateNewRestoreEvent->isChecked() != asNew) {
                    Click(form->fld_CreateNewRestoreEvent);
                }
                Click(form->btn_OK);
            },
            answers);
    }

    const Competition wk = Competition::With("H21 3 legs");
    const QString Root = QFileInfo(wk.Verz()).path() + '/';
    const QString File = Root + "Archiv.znb";
    TGuarded<QWidget> Main;
};

TEST_F(Archives, AreCreatedSelectedAndDeleted) {
    const Archive old(wk, "Alt");
    // A folder that is not an archive. It must not appear in the list below.
    QDir().mkpath(Root + "Fotos");
    EXPECT_EQ(Create("Vereine 2024"), "");
    // The folder's name drops the space, while the list shows the name as typed.
    EXPECT_EQ(AppCfg().LastArchivVerz, Root + "Vereine2024");
    EXPECT_EQ(AppCfg().LastArchivVerzLokal, Root + "Vereine2024");
    {
        TArchivDaten archiv;
        archiv.Create(AppCfg().LastArchivVerz);
        EXPECT_EQ(archiv.NzDatum.date(), QDate::currentDate());
        // A new archive is not quite empty: it starts with today's date and some class types.
        EXPECT_FALSE(archiv.GetKatTypList().isEmpty());
    }

    In<TOLArchivAuswaehlenForm>([&](auto* form) {
        EXPECT_THAT(Names(form->tvWKListe), ElementsAre("Alt", "Vereine 2024"));
        // The archive created last is focused in row 1, so Up and Enter choose "Alt" in row 0.
        EXPECT_EQ(form->tvWKListe->FocusedRow(), 1);
        Press(form, "Up", "Enter");
    });
    EXPECT_EQ(AppCfg().LastArchivVerz, old.Verz);
    // Selecting an archive leaves the current competition as it was.
    EXPECT_EQ(AktWK()->Bez, "Pokal");

    // Deleting an archive that is not selected keeps the setting. Deleting the selected one
    // empties it.
    Delete("Vereine 2024");
    EXPECT_EQ(AppCfg().LastArchivVerz, old.Verz);
    Delete("Alt");
    EXPECT_EQ(AppCfg().LastArchivVerz, "");
    EXPECT_FALSE(QFileInfo::exists(old.Verz));
}

TEST_F(Archives, ANewArchiveOverwritesOnlyAnArchive) {
    const Archive archiv(wk);
    archiv.AddRunner("Zeller");
    Create("Archiv", {"Nein"});
    EXPECT_EQ(archiv.Count("ArTeiln"), 1);
    // After "Ja", the archive is replaced and not merged: its one runner is gone.
    Create("Archiv", {"Ja"});
    EXPECT_EQ(archiv.Count("ArTeiln"), 0);

    EXPECT_THAT(Create("Lauf_R"), Has("nicht erlaubt"));
    // The folder of the competition is refused without a question. This must hold as well when its
    // WKCfg table cannot be read and does not tell what the folder contains.
    EXPECT_THAT(Create("Pokal"), Has("Ordner besteht bereits"));
    CloseAllTables();
    ReplaceFile(PathAsOnDisk(wk.Verz() + "/WKCfg.Dat"), "damaged");
    EXPECT_THAT(Create("Pokal"), Has("Ordner besteht bereits"));
    EXPECT_EQ(wk.Count("Kat"), 1);
}

TEST_F(Archives, LocalFolderReplacesAMissingNetworkFolder) {
    const Archive archiv(wk);
    // Root starts with a slash, so one more gives the double slash of a network path. The folder
    // does not exist, and the list falls back to the local folder, which is Root.
    AppCfg().aktArchivDatenVerz = '/' + Root + "Netz/"; // like "//server/share/"
    In<TOLArchivAuswaehlenForm>(
        [&](auto* form) {
            EXPECT_THAT(ShownBoxes(), Contains(Has("Netzwerk-Ordner wurde nicht gefunden")));
            EXPECT_THAT(Names(form->tvWKListe), ElementsAre("Archiv"));
        },
        {"OK"});
}

TEST_F(Archives, BackupIsRestoredOverTheOriginalAndAsNew) {
    const Archive archiv(wk);
    archiv.AddRunner("Zeller");
    In<TOLArchivSichernForm>(
        [&](auto* form) {
            EXPECT_EQ(form->fld_ArchivBez->text(), "Archiv");
            Press(form, "Ctrl+A", File, "Enter");
        },
        {"OK"});
    // Moser is added after the backup and must vanish when it is restored. The damaged index shows
    // that the present state of the archive does not hinder restoring.
    archiv.AddRunner("Moser");
    ReplaceFile(PathAsOnDisk(archiv.Verz + "/WKCfg.idx"), "damaged");
    Restore(false, {"Ja"});
    EXPECT_EQ(archiv.Stored("ArTeiln", "Name"), "Zeller");

    Delete("Archiv");
    In<TOLArchivWiederherstellenForm>([&](auto* form) {
        EXPECT_EQ(form->fld_ArchivBez->text(), "- Kein Archiv ausgewaehlt -");
        EXPECT_FALSE(form->fld_CreateNewRestoreEvent->isEnabled());
        // No file name is typed: the dialog offers the one used before. Without a selected archive
        // there is nothing to overwrite, so no question comes, and the archive returns to its old
        // folder.
        Click(form->btn_OK);
    });
    EXPECT_EQ(AppCfg().LastArchivVerz, archiv.Verz);
    EXPECT_EQ(archiv.Stored("ArTeiln", "Name"), "Zeller");
}

TEST_F(Archives, InvalidBackupsChangeNothing) {
    const Archive broken(wk, "Kaputt"), archiv(wk);
    archiv.AddRunner("Zeller");
    // A backup of a competition is refused at once, with a single box and no question about
    // overwriting.
    WriteBackup(wk.Verz(), File);
    Restore(false, {"OK"});
    EXPECT_THAT(ShownBoxes(), Contains("Datensicherung: ungueltiges Dateiformat"));

    // Here a table is missing from the backup. This shows only after the user has agreed to
    // overwrite, and still the archive must keep its data.
    QFile::remove(PathAsOnDisk(broken.Verz + "/ArClub.dat"));
    WriteBackup(broken.Verz, File);
    Restore(false, {"Ja", "OK"});
    EXPECT_THAT(ShownBoxes(), Contains(Has("Archivdaten in der Sicherungsdatei")));
    EXPECT_EQ(archiv.Stored("ArTeiln", "Name"), "Zeller");
}

// The settings no longer contain the competition's folder.
TEST_F(Archives, LogsOfACompetitionWithTheSameNameAreKept) {
    // The archive's folder has the same last name as the competition's, so both lead to the same
    // logs. The old logs must exist while the backup is written, to become part of it.
    const Archive archiv(Root + "Archive/Pokal");
    AppCfg().aktDatenVerz = AppCfg().LastDatenVerzLokal = AppCfg().LastArchivDatenVerzLokal = {};
    const QString logs = wk.Daten().GetAktLogVerz();
    for (const char* name : {"ChipLog.dat", "ChipLog.blb", "Import.xml"}) {
        ReplaceFile(logs + name, "old");
    }
    WriteBackup(archiv.Verz, File);
    QDir(logs).removeRecursively();
    QDir().mkpath(logs);
    for (const char* name : {"ChipLog.dat", "PunchLog.dat"}) ReplaceFile(logs + name, "race");

    Restore(false, {"Ja"});
    Delete("Pokal");
    EXPECT_FALSE(QFileInfo::exists(archiv.Verz));
    // ChipLog.dat and PunchLog.dat are those of the race. Import.xml was missing and comes from
    // the backup. ChipLog.blb is not restored, since it belongs to the old ChipLog.dat and would
    // not fit the one that is kept.
    EXPECT_THAT(QDir(logs).entryList({"*Log.*", "*.xml"}),
                ElementsAre("ChipLog.dat", "Import.xml", "PunchLog.dat"));
    EXPECT_EQ(ReadWholeFile(logs + "ChipLog.dat"), "race");
}

TEST_F(Archives, RestoringDoesNotOverwriteACompetition) {
    WriteBackup(Archive(wk).Verz, File);
    // The setting now names a competition in place of an archive. Restoring and repairing must
    // both refuse it, and the last line checks that its tables are still in order.
    AppCfg().LastArchivVerz = wk.Verz();
    Restore(false, {"OK"});
    AnswerNextBox("OK");
    EXPECT_THROW(CreateForm<TOLRptArchivReparierenForm>(&Main), EAbort);
    EXPECT_TRUE(TidyAndTestWKOfApp(wk.Verz(), "QV", true));
}

TEST_F(Archives, DamagedArchiveCanBeSelectedAndRepaired) {
    const Archive archiv(wk);
    archiv.AddRunner("Zeller");
    AppCfg().LastArchivVerz.clear();
    CloseAllTables();
    ReplaceFile(PathAsOnDisk(archiv.Verz + "/WKCfg.dat"), "damaged");
    In<TOLArchivAuswaehlenForm>(
        [&](auto* form) {
            // The name is stored in the damaged table, so the list shows the folder's name
            // instead.
            EXPECT_THAT(Names(form->tvWKListe), ElementsAre("Archiv (nicht lesbar)"));
            Press(form, "Enter");
        },
        {"OK"});
    EXPECT_EQ(AppCfg().LastArchivVerz, archiv.Verz);
    const TFormPtr form(CreateForm<TOLRptArchivReparierenForm>(&Main));
    form->show();
    AnswerNextBox("OK");
    Click(form->btn_Start);
    EXPECT_THAT(ShownBoxes().last(), Has("Namen und sein Datum"));
    EXPECT_EQ(archiv.Stored("ArTeiln", "Name"), "Zeller");
    // The table is built again with the folder's name as the name of the archive; the last message
    // asks the user to look at name and date.
    EXPECT_EQ(archiv.Stored("WKCfg", "WKApp;WKDBVersion;WKBez"), "AM V120AC Archiv");
}

TEST_F(Archives, RepairAcceptsADamagedFieldNameInAnyTable) {
    const Archive archiv(wk);
    archiv.AddRunner("Zeller");
    // The damage adds up: each round spoils one more table, and the form must open each time. The
    // repair after the loop then has five damaged tables to mend, and does so without a message.
    for (const char* table : {"ArAdress", "ArClub", "ArKat", "ArKatTyp", "ArTeiln"}) {
        CloseAllTables();
        const QString file = PathAsOnDisk(archiv.Verz + '/' + table + ".dat");
        QByteArray data = ReadWholeFile(file);
        data[kartei::FileHeaderSize + 4] = 'x'; // the first field's name
        ReplaceFile(file, data);
        EXPECT_TRUE(TFormPtr(CreateForm<TOLRptArchivReparierenForm>(&Main))) << table;
    }
    const TFormPtr form(CreateForm<TOLRptArchivReparierenForm>(&Main));
    form->show();
    Click(form->btn_Start);
    EXPECT_EQ(archiv.Stored("ArTeiln", "Name"), "Zeller");
    EXPECT_EQ(ShownBoxes(), QStringList());
}

TEST_F(Archives, RepairRebuildsIndexesAndAddsMissingFields) {
    const Archive archiv(wk);
    archiv.AddClub("Altdorf");
    // Replaces the runners' table by one with two fields, so most fields of the present layout are
    // missing. The record is written by field position.
    CreateOrReplaceLayoutTable(
        archiv.Verz, "ArTeiln",
        {{{"IdNr", ftInteger}, {"Name", ftString, 24}}, {{"", "IdNr", ixPrimary}}});
    {
        TKarteiTable runners = archiv.Table("ArTeiln");
        runners.Open();
        runners.Append();
        runners.Fields(0).SetValue(1);
        runners.Fields(1).SetValue("Zeller");
        runners.Post();
    }
    CloseAllTables();
    ReplaceFile(PathAsOnDisk(archiv.Verz + "/ArClub.idx"), QByteArray(5000, 'x'));

    const TFormPtr form(CreateForm<TOLRptArchivReparierenForm>(&Main));
    form->show();
    Settle();
    TKarteiTable classes = wk.Table("Kat"); // open in another window
    classes.Open();
    classes.Edit();
    Click(form->btn_Start);
    // Repairing may close the archive's tables only. If it closed every table, the unsaved edit in
    // the competition would be lost.
    EXPECT_EQ(classes.State(), dsEdit);
    EXPECT_EQ(archiv.Stored("ArClub", "Ort"), "Altdorf");
    EXPECT_EQ(archiv.Value("ArTeiln", 1, "Name"), "Zeller");
    // The added field has a usable value for the old record.
    EXPECT_EQ(archiv.Value("ArTeiln", 1, "MietChip"), false);
    EXPECT_FALSE(QFileInfo::exists(archiv.Verz + "/Temp"));
}

} // namespace
