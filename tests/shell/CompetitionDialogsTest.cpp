#include "DialogsFromMenu.h"
#include "data/competition/DamagedData.h"
#include "data/competition/LogVerzWKs.h"
#include "data/competition/OpenMark.h"
#include "data/competition/WKFolders.h"
#include "data/schema/ArchivTables.h"
#include "shell/QVWKAuswaehlen.h"
#include "shell/QVWKBearbeiten.h"
#include "shell/QVWKLoeschen.h"
#include "shell/QVWKNeu.h"
#include "support/engine/SecondProcess.h"

#include <gmock/gmock.h>

#include <array>

namespace {

// Simulates another PC that uses the competition.
const TPeerAction openTable("openTable", [](const TPeerArguments& arguments) {
    static TKarteiEngine engine;
    static TKarteiTable table(QString::fromStdString(arguments[0]), "Teiln");
    InitDBEngine();
    table.Open();
    return "open";
});

const TPeerAction showCompetition("showCompetition", [](const TPeerArguments& arguments) {
    SetOpenMark(QString::fromStdString(arguments[0]));
    return "";
});

class CompetitionDialogs : public DialogsFromMenu {
protected:
    const QString Root = QFileInfo(Verz).path() + '/';
    const QString NetworkRoot = '/' + Root + "Netz/"; // looks like "//server/share/"

    void SetUp() override {
        Register<TQVWKAuswaehlenForm>("TQVWKAuswaehlenForm");
        Register<TQVWKNeuForm>("TQVWKNeuForm");
        Register<TQVWKBearbeitenForm>("TQVWKBearbeitenForm");
        Register<TQVWKLoeschenForm>("TQVWKLoeschenForm");
        AppCfg().aktDatenVerz = AppCfg().LastDatenVerzLokal = Root;
        // Deletes logs of earlier tests, whose competitions had the same names.
        QDir(AppCfg().GetAppSettingsSubVerz("Logs")).removeRecursively();
    }

    void Create(const QString& name, const QStringList& answers = {}) {
        In<TQVWKNeuForm>(
            "miWKNeu",
            [&](TQVWKNeuForm* form) {
                Press(form, name, "Tab", "12.05.2024", "Tab", "10:00", "Enter");
            },
            answers);
    }
    void Delete(const QString& name, const QStringList& answers) {
        In<TQVWKLoeschenForm>(
            "miWKLoeschen",
            [&](TQVWKLoeschenForm* form) {
                const TGridRecord record = form->tvWKListe->FindRecord("WKBez", name);
                ASSERT_NE(record, TGridRecord::None);
                form->tvWKListe->FocusRecord(record);
                Press(form, "Enter");
            },
            answers);
    }
    // Creates a competition with a log.
    QString Add(const QString& verz) {
        CreateNeuenWK(verz);
        TQVWKDaten wk;
        wk.Create(verz);
        wk.Bez = QFileInfo(verz).fileName();
        wk.WriteWKCfg(0);
        ReplaceFile(wk.GetAktLogVerz() + "ChipLog.dat", verz.toUtf8());
        return verz;
    }
    static bool HasLog(const QString& verz) {
        return QFileInfo::exists(GetLogVerzName(verz) + "ChipLog.dat");
    }
    static QStringList Files(const QString& verz) { return QDir(verz).entryList(QDir::Files); }

    static QStringList Names(const TZNGridView* view) {
        QStringList names;
        for (int row = 0; row < view->RowCount(); ++row) {
            names += view->Value(view->RecordAt(row), "WKBez").toString();
        }
        return names;
    }
};

} // namespace

TEST_F(CompetitionDialogs, CompetitionsCanBeCreatedSelectedChangedAndDeleted) {
    Start();
    Create("Herbst-Staffel 2024");
    EXPECT_EQ(Main->windowTitle(), "Herbst-Staffel 2024  -  QV12");
    EXPECT_EQ(AktWK()->aktWKVerz, Root + "HerbstStaffel2024");
    EXPECT_EQ(AktWK()->NzDatum.date(), QDate(2024, 5, 12));
    EXPECT_EQ(AktWK()->NullZeit, 10 * Zeit::Stunde);
    EXPECT_EQ(AktWK()->ChipSystem, TChipSystem::SportIdent);
    EXPECT_FALSE(AktWK()->GetKatTypList().isEmpty());

    In<TQVWKAuswaehlenForm>("miWKAuswaehlen", [&](TQVWKAuswaehlenForm* form) {
        EXPECT_THAT(Names(form->tvWKListe),
                    testing::UnorderedElementsAre("Pokal", "Herbst-Staffel 2024"));
        EXPECT_EQ(form->tvWKListe->FocusedValue("WKBez"), "Herbst-Staffel 2024");
        Picture(form, "Auswaehlen");
        Press(form, form->tvWKListe->FocusedRow() == 0 ? "Down" : "Up", "Enter");
    });
    EXPECT_EQ(Main->windowTitle(), "Pokal  -  QV12");
    EXPECT_EQ(AppCfg().LastWKVerzLokal, Verz);

    // Enter after typing a folder selects the folder, not the competition in it.
    In<TQVWKAuswaehlenForm>("miWKAuswaehlen", [&](TQVWKAuswaehlenForm* form) {
        QDir().mkpath(Root + "Andere");
        Add(Root + "Andere/Cup");
        Click(form->fld_AktDatenVerz);
        Press(form, "Ctrl+A", Root + "Andere", "Enter");
        EXPECT_TRUE(form->isVisible());
        EXPECT_THAT(Names(form->tvWKListe), testing::ElementsAre("Cup"));
        EXPECT_TRUE(form->fld_WKListe->isAncestorOf(QApplication::focusWidget()));
        Press(form, "Esc");
    });

    In<TQVWKBearbeitenForm>("miWKBearbeiten", [&](TQVWKBearbeitenForm* form) {
        Picture(form, "Bearbeiten");
        Press(form, "Cup", "Enter");
    });
    EXPECT_EQ(Main->windowTitle(), "Cup [Pokal]  -  QV12");

    In<TQVWKLoeschenForm>("miWKLoeschen", [&](TQVWKLoeschenForm* form) {
        Picture(form, "Loeschen");
        AnswerNextBox("Ja");
        Press(form, "Enter");
        EXPECT_TRUE(ShownBoxes().last().contains("\nCup, 12.05.2024\n" + ToSystemPath(Verz)))
            << ShownBoxes().last().toStdString();
        EXPECT_EQ(Names(form->tvWKListe), QStringList("Herbst-Staffel 2024"));
    });
    EXPECT_FALSE(QFileInfo::exists(Verz));
    EXPECT_FALSE(Main->IsWKOpen());
    EXPECT_EQ(AppCfg().LastWKVerz, "");
    EXPECT_FALSE(Main->MenuItem("miMld")->isEnabled());
}

TEST_F(CompetitionDialogs, DeletionKeepsLogsOfOtherCompetitionsWithTheSameName) {
    const QString network = Add(NetworkRoot + "Lauf");
    const QString local = Add(Root + "Lauf");
    const QString other = Add(Root + "2023/Lauf");
    AppCfg().LastDatenVerzRemote = NetworkRoot;
    AppCfg().LastDatenVerzLokal = Root + "2023/";
    Start();

    AppCfg().aktDatenVerz = NetworkRoot;
    Delete("Lauf", {"Ja"});
    EXPECT_FALSE(QFileInfo::exists(network));
    EXPECT_FALSE(HasLog(network));
    EXPECT_TRUE(HasLog(local));

    AppCfg().aktDatenVerz = Root;
    Delete("Lauf", {"Ja"});
    EXPECT_FALSE(QFileInfo::exists(local));
    EXPECT_TRUE(HasLog(other));

    AppCfg().aktDatenVerz = Root + "2023/";
    Delete("Lauf", {"Ja"});
    EXPECT_FALSE(HasLog(other));
    EXPECT_TRUE(Main->IsWKOpen());
}

// "2025/Lauf" and "2026/Lauf" share a log folder.
TEST_F(CompetitionDialogs, LogsAreDeletedWithTheLastCompetitionThatUsesThem) {
    const QString last = Add(Root + "2025/Lauf"), now = Add(Root + "2026/Lauf");
    Start();
    const auto remove = [&](const QString& root) {
        AppCfg().aktDatenVerz = AppCfg().LastDatenVerzLokal = root;
        Delete("Lauf", {"Ja"});
    };
    remove(Root + "2025/");
    EXPECT_FALSE(QFileInfo::exists(last));
    EXPECT_TRUE(HasLog(now));
    remove(Root + "2026/");
    EXPECT_FALSE(HasLog(now));
    EXPECT_FALSE(QFileInfo::exists(GetLogVerzName(now)));
}

TEST_F(CompetitionDialogs, DeletionKeepsLogsWhoseOtherUsersAreUnknown) {
    const QString last = Add(Root + "2025/Lauf"), now = Add(Root + "2026/Lauf");
    const QString list = GetLogVerzName(now) + LogVerzWKsFile;
    QFile::remove(list);
    QDir().mkpath(list); // can't be read as a file
    Start();
    AppCfg().aktDatenVerz = AppCfg().LastDatenVerzLokal = Root + "2025/";
    Delete("Lauf", {"Ja"});
    EXPECT_FALSE(QFileInfo::exists(last));
    EXPECT_TRUE(HasLog(now));
}

TEST_F(CompetitionDialogs, DeletionKeepsOtherFilesInTheFolder) {
    const QString lauf = Add(Root + "Lauf");
    CreateKatDB(lauf, "EventorCfg");
    for (const char* name : {"vorher.znb", "Karte.pdf", "Fotos.dat", "SpResult.ini", "a~1.srt"}) {
        ReplaceFile(lauf + '/' + name, "x");
    }
    QDir(lauf).mkpath("Reparatur 2026-05-10 12.00/x");
    QDir(lauf).mkpath("Reparatur 2026");
    Start();
    Delete("Lauf", {"Ja", "OK"});
    const QStringList left =
        QDir(lauf).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot, QDir::Name);
    EXPECT_THAT(left, testing::UnorderedElementsAre("Fotos.dat", "Karte.pdf", "Reparatur 2026",
                                                    "vorher.znb"));
    const QString told = ShownBoxes().last();
    for (const QString& name : left) EXPECT_TRUE(told.contains(name)) << name.toStdString();
}

// The other program shows no window and has no table open.
TEST_F(CompetitionDialogs, CompetitionOpenInAnotherProgramIsNotDeleted) {
    const QString lauf = Add(Root + "Lauf");
    Start();
    TSecondProcess peer;
    peer.Call("showCompetition", {lauf.toStdString()});
    Delete("Lauf", {"Ja", "OK"});
    EXPECT_TRUE(ShownBoxes().last().contains("\nPC: " + QSysInfo::machineHostName()));
    EXPECT_TRUE(QFileInfo::exists(lauf));
    peer.Kill();
    Delete("Lauf", {"Ja"});
    EXPECT_FALSE(QFileInfo::exists(lauf));
}

TEST_F(CompetitionDialogs, CompetitionOpenInAnotherProgramIsNotConverted) {
    const QString lauf = Add(Root + "Lauf");
    TQVWKDaten wk;
    wk.Create(lauf);
    wk.DBVersion = "V120AC";
    wk.WriteWKCfg(0);
    TSecondProcess peer;
    peer.Call("showCompetition", {lauf.toStdString()});
    AnswerNextBox("Enter");
    EXPECT_THROW(wk.Create(lauf), EAbort);
    EXPECT_TRUE(ShownBoxes().last().contains("\nPC: " + QSysInfo::machineHostName()));
}

// Another PC has the competition open in a synchronised copy of the folder.
TEST_F(CompetitionDialogs, APCWithAnOpenCopyIsReportedOnlyOnce) {
    const QString copied = Verz + "/open Heim 2 17-lokal.lck";
    for (const QString& name : {copied, Verz + "/open Anmeldung 18.lck"}) ReplaceFile(name, "");
    AnswerNextBox("Enter");
    Start();
    EXPECT_TRUE(ShownBoxes().last().contains("\nPC: Heim 2\n"));
    EXPECT_FALSE(QFileInfo::exists(copied));
}

TEST_F(CompetitionDialogs, CompetitionInUseIsNotChanged) {
    const QString lauf = Add(Root + "Lauf");
    const QStringList files = Files(lauf);
    Start();
    {
        TSecondProcess peer;
        ASSERT_EQ(peer.Call("openTable", {lauf.toStdString()}), "open");
        Delete("Lauf", {"Ja", "OK"});
        EXPECT_THAT(
            ShownBoxes().last().toStdString(),
            testing::StartsWith("Nicht geloescht, da andere Programme diese Daten offen haben:"));
        Create("Lauf", {"Ja", "OK"});
        EXPECT_THAT(ShownBoxes().last().toStdString(),
                    testing::StartsWith("Fuer diese Aufgabe wird exclusiver Zugriff"));
    }
    EXPECT_EQ(Files(lauf).filter(".dat", Qt::CaseInsensitive),
              files.filter(".dat", Qt::CaseInsensitive));
    EXPECT_TRUE(HasLog(lauf));
    EXPECT_EQ(Main->windowTitle(), "Pokal  -  QV12");
    Delete("Lauf", {"Ja"});
    EXPECT_FALSE(QFileInfo::exists(lauf));
}

TEST_F(CompetitionDialogs, ANewCompetitionCanReplaceADamagedOne) {
    ReplaceFile(Verz + "/Teiln.Dat", "no table");
    ReplaceFile(Verz + "/Fotos.dat", "no table either");
    QFile::remove(PathAsOnDisk(Verz + "/Kat.Dat"));
    CreateKatDB(Verz, "EvCfg");
    AnswerNextBox("OK"); // reports that it can't be opened
    Start();
    Create("Pokal", {"Ja"});
    EXPECT_EQ(Main->windowTitle(), "Pokal  -  QV12");
    EXPECT_EQ(Wk.Count("Teiln"), 0);
    EXPECT_FALSE(QFileInfo::exists(PathAsOnDisk(Verz + "/EvCfg.Dat")));
    EXPECT_TRUE(QFileInfo::exists(Verz + "/Fotos.dat"));
}

TEST_F(CompetitionDialogs, CompetitionCanBeCreatedInTheNetwork) {
    QDir().mkpath(NetworkRoot);
    AppCfg().aktDatenVerz = NetworkRoot;
    AppCfg().LastWKVerzLokal = Verz;
    Start();
    Create("Lauf", {"Nein"});
    EXPECT_FALSE(QFileInfo::exists(NetworkRoot + "Lauf"));
    Create("Lauf", {"Ja"});
    EXPECT_EQ(AppCfg().LastWKVerz, NetworkRoot + "Lauf");
    EXPECT_EQ(AppCfg().LastWKVerzRemote, NetworkRoot + "Lauf");
    EXPECT_EQ(AppCfg().LastWKVerzLokal, Verz);
    EXPECT_EQ(Main->stf_IsRemote->text(), "Netzwerk");
}

TEST_F(CompetitionDialogs, NewFoldersAreNamedAfterTheCompetitionAndValidated) {
    CreateNeuesArchiv(Root + "Archiv");
    Start();
    In<TQVWKNeuForm>("miWKNeu", [&](TQVWKNeuForm* form) {
        Picture(form, "Neu");
        EXPECT_EQ(form->fld_aktWKVerz->text(), "NeuerWettkampf");
        form->fld_WKBez->setText("12. Stadt-Staffel \"An der langen Lache\" 2024");
        EXPECT_EQ(form->fld_aktWKVerz->text(), "12StadtStaffelAnderlangenLache");
        Press(form, "Enter");
        EXPECT_EQ(Marked(form), "Eingabe fehlt");
        form->fld_nzDatum->SetDate({2024, 5, 12});
        form->fld_Nullzeit->SetWert(0);
        for (const auto& [name, error] : std::initializer_list<std::pair<const char*, const char*>>{
                 {"Lauf_R", "Dieser Name ist nicht erlaubt fuer Wettkampf-Ordner"},
                 {"Archiv", VerzExistsText},
                 {" ./..", "Eingabe fehlt"},
             }) {
            form->fld_aktWKVerz->setText(name);
            Press(form, "Enter");
            EXPECT_EQ(Marked(form), error) << name;
        }
        form->fld_aktWKVerz->setText("../Lauf_r");
        form->fld_WKBez->setText("Lauf");
        Press(form, "Enter");
    });
    EXPECT_EQ(AktWK()->aktWKVerz, Root + "Lauf_r");
    EXPECT_EQ(AktWK()->Bez, "Lauf");
}

TEST_F(CompetitionDialogs, SettingsOfOtherPCsAreKept) {
    int checks = 0;
    TQVWKDaten::OnCheckStempelZeiten = [&](TQVWKDaten&, const TChipOptions&) { ++checks; };
    const auto reset = qScopeGuard([] { TQVWKDaten::OnCheckStempelZeiten = {}; });
    Start();
    const auto change = [&](const QStringList& keys) {
        In<TQVWKBearbeitenForm>("miWKBearbeiten", [&](TQVWKBearbeitenForm* form) {
            TQVWKDaten other; // as another PC sees it
            other.Create(Verz);
            other.MietChipPreis = 4.5;
            other.ChipOptions.ChipOptionsOK = true;
            other.WriteWKCfg(0);
            for (const QString& key : keys) Press(form, key);
        });
    };
    change({"Cup", "Enter"});
    EXPECT_EQ(AktWK()->Bez, "Cup");
    EXPECT_EQ(AktWK()->MietChipPreis, 4.5);
    EXPECT_EQ(checks, 0);
    change({"Tab", "Tab", "11:00", "Enter"});
    EXPECT_EQ(AktWK()->NullZeit, 11 * Zeit::Stunde);
    EXPECT_EQ(checks, 1);
}

TEST_F(CompetitionDialogs, AZeroTimeChangedInTheCardSettingsIsKept) {
    TQVWKDaten::OnEditChipOptions = [&](QWidget*, const TZNGraphicButton*, bool allowNullzeit) {
        EXPECT_TRUE(allowNullzeit);
        EXPECT_EQ(AktWK()->Bez, "Cup"); // already stored
        AktWK()->NullZeit = 11 * Zeit::Stunde;
        AktWK()->WriteWKCfg(10220);
        return TQVWKDaten::TChipDialogResult();
    };
    const auto reset = qScopeGuard([] { TQVWKDaten::OnEditChipOptions = {}; });
    Start();
    In<TQVWKBearbeitenForm>("miWKBearbeiten", [&](TQVWKBearbeitenForm* form) {
        Press(form, "Cup");
        Click(form->btn_CSCfg);
        EXPECT_TRUE(form->isVisible());
        Press(form, "Enter");
    });
    EXPECT_EQ(AktWK()->NullZeit, 11 * Zeit::Stunde);
}

// A repair can lose the zero time.
TEST_F(CompetitionDialogs, ALostZeroTimeCanBeEnteredAgain) {
    Start();
    Wk.Add("Kat", {{"KatKurz", "H21"}, {"AnzL", 1}, {"StartZ1", 0}});
    Wk.Set("Teiln", Wk.AddTeam("H21", "1", {"Huber"}), {{"Ziel1", 5000}});
    AktWK()->NzDatum = {};
    AktWK()->NullZeit = 0;
    AktWK()->WriteWKCfg(0);
    In<TQVWKBearbeitenForm>("miWKBearbeiten", [&](TQVWKBearbeitenForm* form) {
        Press(form, "Tab", "12.05.2024", "Enter");
        EXPECT_TRUE(form->isVisible());
        Press(form, "10:00", "Enter");
    });
    EXPECT_EQ(AktWK()->NullZeit, 10 * Zeit::Stunde);
    EXPECT_EQ(Wk.Value("Teiln", 1, "Ziel1"), 5000);
}

TEST_F(CompetitionDialogs, DamagedCompetitionCanBeSelectedForRepair) {
    Start();
    const QString damaged = Add(Root + "Lauf");
    ReplaceFile(damaged + "/Teiln.idx", QByteArray(3000, 'x'));
    In<TQVWKAuswaehlenForm>("miWKAuswaehlen",
                            [](TQVWKAuswaehlenForm* form) {
                                form->tvWKListe->FocusRecord(
                                    form->tvWKListe->FindRecord("WKBez", "Lauf"));
                                Press(form, "Enter");
                            },
                            {"OK"});
    EXPECT_TRUE(ShownBoxes().last().contains("Reparieren"));
    EXPECT_FALSE(AktWK());
    EXPECT_TRUE(Main->MenuItem("miWKReparieren")->isEnabled());
    EXPECT_EQ(OpenOrDamagedWKVerz(), damaged);
}

TEST_F(CompetitionDialogs, CompetitionsAreFoundInTypedAndNetworkFolders) {
    Add(NetworkRoot + "Lauf");
    QDir().mkpath(Root + "leer");
    Start();
    AppCfg().aktDatenVerz = Root + "leer/gone/";
    In<TQVWKAuswaehlenForm>(
        "miWKAuswaehlen",
        [&](TQVWKAuswaehlenForm* form) {
            EXPECT_EQ(ShownBoxes().last(),
                      "Ordner nicht gefunden:\n" + ToSystemPath(Root + "leer/gone/"));
            EXPECT_EQ(form->fld_AktDatenVerz->Verz(), Root + "leer/");
            EXPECT_FALSE(form->btn_OK->isEnabled());
            EXPECT_EQ(form->focusWidget(), form->fld_AktDatenVerz);
            Picture(form, "AuswaehlenLeer");

            // Folders are found while the user types.
            Press(form, "Ctrl+A", Root, "fehlt");
            EXPECT_EQ(form->fld_AktDatenVerz->text(), ToSystemPath(Root + "fehlt"));
            EXPECT_EQ(Names(form->tvWKListe), QStringList("Pokal"));
            Press(form, "Enter");
            EXPECT_EQ(Marked(form), "Ordner nicht gefunden");

            form->fld_AktDatenVerz->SetVerz(Root);
            const int beeps = BeepCount();
            Click(form->btn_Switch); // no network folder is known yet
            EXPECT_EQ(BeepCount(), beeps + 1);
            AppCfg().LastDatenVerzRemote = NetworkRoot;
            Click(form->btn_Switch);
            EXPECT_EQ(form->fld_IsRemote->text(), "Netzwerk");
            EXPECT_EQ(Names(form->tvWKListe), QStringList("Lauf"));
            const QRect row = form->tvWKListe->RowRect(0);
            ClickAt(form->tvWKListe->Site(), row.center(), Qt::LeftButton, 2);
        },
        {"OK"});
    EXPECT_EQ(AktWK()->aktWKVerz, NetworkRoot + "Lauf");
    EXPECT_EQ(AppCfg().aktDatenVerz, NetworkRoot);
    EXPECT_EQ(AppCfg().LastWKVerzRemote, NetworkRoot + "Lauf");
}
