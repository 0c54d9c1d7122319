#include "FilledCompetition.h"
#include "data/schema/FieldNames.h"
#include "platform/files/Mounts.h"
#include "support/engine/DiskLimit.h"

namespace {

using TForm = TQVWKKopierenForm;

class Copy : public FilledCompetition {
protected:
    // Copies to a new competition, "Herbst". Clicks the check boxes in this order.
    void CopyToNew(const std::vector<TZNCheckbox * TForm::*>& boxes,
                   const QStringList& answers = {"OK"}) {
        In<TForm>(
            "miWKKopieren",
            [&](TForm* form) {
                Click(form->fld_WKBez);
                Press(form, "Ctrl+A", "Herbst");
                form->fld_aktWKVerz->setText("Herbst"); // even if it exists
                for (const auto box : boxes) Click(form->*box);
                if (form->fld_nzDatum->IsNull()) {
                    Click(form->btn_OK);
                    EXPECT_EQ(Marked(form), "Eingabe fehlt");
                    Press(form, "12.05.2024");
                }
                Click(form->btn_OK);
            },
            answers);
    }
};

// Also works if the user has first tried options for parts.
TEST_F(Copy, AWholeCopyHasAllDataAndIsOpened) {
    const QStringList before = Contents(Verz);
    CopyToNew({&TForm::cb_Alles, &TForm::cb_Teiln, &TForm::cb_TeilnAlles, &TForm::cb_TeilnClearZiel,
               &TForm::cb_TeilnClearStartnr, &TForm::cb_Alles});
    EXPECT_THAT(ShownBoxes().last(), Has("Mitgekommen: 1 Staffel, 2 Laeufer (Müller, Huber), "
                                         "1 gelesener Chip, 2 Ergebnisse"));
    EXPECT_EQ(AktWK()->aktWKVerz, Root + "Herbst");
    EXPECT_EQ(AppCfg().LastWKVerz, Root + "Herbst");
    EXPECT_EQ(Contents(Root + "Herbst"),
              QStringList(before).replaceInStrings("Frühling", "Herbst"));
    EXPECT_EQ(Contents(Verz), before);
}

// Runners with last year's results would never be reported as missing in the new race.
TEST_F(Copy, WholeCopyForAnotherDateHasNoResults) {
    In<TForm>("miWKKopieren",
              [&](TForm* form) {
                  Click(form->fld_WKBez);
                  Press(form, "Ctrl+A", "Herbst");
                  Click(form->fld_nzDatum);
                  Press(form, "12.05.2024");
                  const bool isSame = AktWK()->NzDatum.date() == QDate(2024, 5, 12);
                  EXPECT_EQ(form->cb_TeilnClearZiel->isChecked(), !isSame);
                  Press(form, "Ctrl+A", "13.05.2031");
                  EXPECT_TRUE(form->cb_TeilnClearZiel->isChecked());
                  Click(form->btn_OK);
              },
              {"OK"});
    EXPECT_EQ(Wk.Value("Teiln", 1, "StartNr"), 101);
    EXPECT_EQ(Wk.Value("Teiln", 1, "Ziel1"), Zeit::Keine);
    EXPECT_EQ(Wk.Value("Teiln", 1, "NCKen2"), 0);
    EXPECT_EQ(Wk.Value("TeilnSt", 1, "Var"), "AB");
    EXPECT_EQ(Wk.Count("Chip") + Wk.Count("FinishLog"), 0);
}

// Last year's credits and mass restarts would apply unnoticed in the new race.
TEST_F(Copy, CreditsAreDroppedWithTheCardsAndMassRestartsAreReported) {
    AktWK()->InsCodeList = "33";
    AktWK()->LastInscode = 33;
    AktWK()->WriteWKCfg(0);
    Wk.Set("Kat", 1, {{"RestartZ2", 11 * Zeit::Stunde}});
    CopyToNew({&TForm::cb_Alles, &TForm::cb_Kat});
    EXPECT_THAT(ShownBoxes().last(), Has("\"Startliste\" entfernen: H21"));
    EXPECT_EQ(AktWK()->InsCodeList, "");
    EXPECT_EQ(AktWK()->LastInscode, -1);
}

// The source hasn't been opened since the program was updated.
TEST_F(Copy, SourceOfAFormerVersionIsConvertedFirst) {
    CopyToNew({});
    TQVWKDaten last;
    last.Create(Verz);
    last.DBVersion = "V120AC";
    last.WriteWKCfg(0);
    const auto copy = [&](const QStringList& answers) {
        In<TForm>(
            "miWKKopieren",
            [](TForm* form) {
                TZNGridView* const view = form->tvQuellWKs;
                view->FocusRecord(view->FindRecord("WKBez", "Frühling"));
                Click(form->fld_WKBez);
                Press(form, "Ctrl+A", "Sommer");
                Click(form->fld_nzDatum);
                Press(form, "12.05.2024");
                Click(form->btn_OK);
            },
            answers);
    };
    copy({"Esc"});
    EXPECT_THAT(ShownBoxes().last(), Has("aelteren Version"));
    copy({"Enter", "OK"});
    EXPECT_EQ(AktWK()->aktWKVerz, Root + "Sommer");
    EXPECT_EQ(Wk.Count("Teiln"), 1);
}

// If the copy kept the links to web services, it would exchange data with last year's event.
TEST_F(Copy, IsNotLinkedToTheFormerEvent) {
    Wk.Table("KatTyp").CopyTable(Verz, "EventorCfg");
    ReplaceFile(Verz + "/SpClientIP.ini", "[ROC]\nApiKey=k\nCompetitionId=7\nLastId=99\n");
    CopyToNew({});
    EXPECT_FALSE(Wk.Table("EventorCfg").Exists());
    EXPECT_EQ(ReadWholeFile(Root + "Herbst/SpClientIP.ini").trimmed(), "[ROC]\nApiKey=k");
}

TEST_F(Copy, TargetWithoutCommonLocksIsRefusedBeforeAnythingElse) {
    CreateNeuenWK(Root + "Herbst");
    const QScopedValueRollback list(MountListFile, Root + "mounts");
    const QString share = QFileInfo(Root + "Herbst").canonicalFilePath();
    ReplaceFile(MountListFile, ("40 22 0:45 / " + share + " rw - cifs //pc/wk nobrl\n").toUtf8());
    CopyToNew({});
    EXPECT_THAT(ShownBoxes(), Contains(Has("-o nolease")));
    EXPECT_THAT(ShownBoxes(), testing::Not(Contains(Has("Ueberschreiben"))));
    EXPECT_EQ(AktWK()->aktWKVerz, Verz);
}

TEST_F(Copy, ClassesCanBeCopiedWithoutCoursesAndStartTimes) {
    CopyToNew({&TForm::cb_Alles, &TForm::cb_Bahnen, &TForm::cb_Kat, &TForm::cb_KatAlles});
    EXPECT_TRUE(Wk.Value("Kat", 1, "BahnNr1").isNull());
    EXPECT_EQ(Wk.Value("Kat", 1, "StartZ1"), Zeit::Keine);
    for (const char* table : {"Bahnen", "Club", "Teiln"}) EXPECT_EQ(Wk.Count(table), 0) << table;
}

TEST_F(Copy, TeamsCanBeCopiedWithoutFinishData) {
    CopyToNew(
        {&TForm::cb_Alles, &TForm::cb_Teiln, &TForm::cb_TeilnAlles, &TForm::cb_TeilnClearZiel});
    EXPECT_EQ(Wk.Value("Teiln", 1, "StartNr"), 101);
    EXPECT_EQ(Wk.Value("Teiln", 1, "Ziel1"), Zeit::Keine);
    EXPECT_EQ(Wk.Value("Teiln", 1, "NCKen2"), 0);
    EXPECT_EQ(Wk.Value("TeilnSt", 1, "Ziel"), Zeit::Keine);
    EXPECT_EQ(Wk.Value("TeilnSt", 1, "Var"), "AB");
    EXPECT_EQ(Wk.Count("Chip") + Wk.Count("FinishLog"), 0);
    EXPECT_EQ(Wk.Value("Kat", 1, "BahnNr1"), 1);
    EXPECT_EQ(Wk.Value("Adress", 2, "Ort"), "Bern");
    EXPECT_TRUE(Wk.Value("Club", 1, "AdressIdNr2").isNull()); // the source has no such address
}

// What clubs have paid and ordered belongs to last year's teams, so it isn't copied without them.
TEST_F(Copy, ClubsAloneHavePaidNothing) {
    Wk.Set("Club", 1, {{"SG1", 240.0}, {"SGAnz2", 3}});
    CopyToNew({&TForm::cb_Alles, &TForm::cb_Club});
    EXPECT_EQ(Wk.Value("Club", 1, "Ort"), "Zürich");
    EXPECT_EQ(Wk.Value("Club", 1, "SG1"), 0.0);
    EXPECT_EQ(Wk.Value("Club", 1, "SGAnz2"), 0);
}

// On a leg with extra runners, the runner who counts has two records.
TEST_F(Copy, WithoutResultsARunnerWhoCountedIsCopiedOnlyOnce) {
    const QVariant team = Wk.Value("TeilnSt", 1, "StIdNr");
    const auto add = [&](int lNr, const char* name) {
        return Wk.Add("TeilnSt", {{"StIdNr", team},
                                  {"LNr", lNr},
                                  {"Xtra", lNr > 10},
                                  {"Name", name},
                                  {"Vorname", "Ida"},
                                  {"ChipNr", lNr == 902 ? 8 : 7},
                                  {"Var", "AC"}});
    };
    add(9, "Huber");
    const int second = add(901, "Huber"), other = add(902, "Maier");
    CopyToNew(
        {&TForm::cb_Alles, &TForm::cb_Teiln, &TForm::cb_TeilnAlles, &TForm::cb_TeilnClearZiel});
    EXPECT_EQ(Wk.Value("TeilnSt", second, "Name"), "N.N.");
    EXPECT_TRUE(Wk.Value("TeilnSt", second, "ChipNr").isNull());
    EXPECT_EQ(Wk.Value("TeilnSt", second, "LNr"), 901);
    EXPECT_EQ(Wk.Value("TeilnSt", second, "Xtra"), true);
    EXPECT_EQ(Wk.Value("TeilnSt", second, "Var"), "AC");
    EXPECT_EQ(Wk.Value("TeilnSt", other, "Name"), "Maier");
}

// Imports skip the lines that are in the import history. With the history of other teams, they
// would skip new entries.
TEST_F(Copy, ImportHistoryIsCopiedWithTheTeams) {
    ReplaceFile(Verz + "/Importe.txt", "2010015;1;a\n");
    CopyToNew({});
    const QString copy = Wk.Verz() + "/Importe.txt";
    EXPECT_EQ(ReadWholeFile(copy), "2010015;1;a\n");
    QFile::remove(Verz + "/Importe.txt");
    CopyWK({.QuellVerz = Verz,
            .ZielVerz = Wk.Verz(),
            .Bez = "H",
            .All = false,
            .Club = true,
            .Kat = true,
            .Teiln = true});
    EXPECT_FALSE(QFile::exists(copy));
}

TEST_F(Copy, TeamsWithoutTheirCoursesHaveNoForkings) {
    CopyToNew({&TForm::cb_Alles, &TForm::cb_Bahnen, &TForm::cb_Teiln});
    EXPECT_EQ(Wk.Value("Teiln", 1, "Ziel1"), 5000);
    EXPECT_TRUE(Wk.Value("TeilnSt", 1, "Var").isNull());
}

// If the target already had teams, these would belong to other clubs and classes afterwards.
TEST_F(Copy, ClubsAndClassesAloneNeedAnEventWithoutTeams) {
    Wk.Add("Kat", {{"KatKurz", "D21"}, {"AnzL", 3}, {"StartZ1", 6000}, {"BahnNr1", 1}});
    Wk.Set("Club", 1, {{"SG1", 60}});
    CopyToNew({&TForm::cb_Alles, &TForm::cb_Bahnen, &TForm::cb_Club}); // without classes
    Wk.Set("Club", 1, {{"Ort", "Chur"}});
    Wk.Add("Kat", {{"KatKurz", "D18"}});
    const int team = Wk.AddTeam("D18", "1", {"Meier"});
    In<TForm>("miWKKopieren",
              [&](TForm* form) {
                  Click(form->fld_CreateNewEvent);
                  Click(form->cb_Alles);
                  EXPECT_FALSE(form->cb_Bahnen->isChecked());
                  Click(form->btn_OK);
                  EXPECT_THAT(ShownBoxes().last(), Has("Keine Daten"));
                  form->tvQuellWKs->FocusRecord(form->tvQuellWKs->FindRecord("WKBez", "Frühling"));
                  Click(form->cb_Club);
                  Click(form->cb_Kat);
                  Click(form->btn_OK);
                  EXPECT_THAT(ShownBoxes().last(), Has("schon Staffeln"));
                  EXPECT_EQ(Wk.Value("Teiln", team, "KatNr"), 1);
                  for (const char* table : {"Teiln", "TeilnSt"}) Wk.Table(table).EmptyTable();
                  // A card read as a trial.
                  const int reserve = Wk.Add("Teiln", {{"KatNr", ReserveKatNr}});
                  Wk.Add("TeilnSt", {{"StIdNr", reserve}, {"LNr", 1}});
                  Click(form->btn_OK);
                  EXPECT_THAT(ShownBoxes(), Contains(Has("1 Verein, 1 Kategorie")));
              },
              {"OK", "OK", "Ja", "OK"});
    EXPECT_EQ(Wk.Value("Club", 1, "Ort"), "Zürich");
    EXPECT_EQ(Wk.Value("Club", 1, "SG1"), 0); // last year's payment is dropped
    EXPECT_EQ(Wk.Value("Kat", 1, "KatKurz"), "H21");
    EXPECT_EQ(Wk.Value("Kat", 2, "StartZ1"), 6000);
    EXPECT_TRUE(Wk.Value("Kat", 2, "BahnNr1").isNull());
}

TEST_F(Copy, CopyingOnlyTeamsKeepsTheCoursesOfClasses) {
    CopyToNew({});
    Wk.Add("Bahnen", {{"Bez", "Kurz"}});
    Wk.Set("Kat", 1, {{"BahnNr1", 2}});
    CopyWK({.QuellVerz = Verz,
            .ZielVerz = Wk.Verz(),
            .Bez = "H",
            .All = false,
            .Club = true,
            .Kat = true,
            .Teiln = true});
    EXPECT_EQ(Wk.Count("Bahnen"), 2);
    EXPECT_EQ(Wk.Value("Kat", 1, "BahnNr1"), 2);
}

TEST_F(Copy, ClassesFollowTheNamesOfReplacedCourses) {
    CopyToNew({});
    Wk.Add("Bahnen", {{"Bez", "Kurz"}});
    Wk.Set("Kat", 1, {{"BahnNr1", 1}, {"BahnNr2", 2}}); // "Lang", "Kurz"
    TKarteiTable quellDB(Verz, "Bahnen");
    quellDB.Open();
    quellDB.Edit();
    quellDB.FieldByName("BahnNr").SetValue(5);
    quellDB.Post();
    quellDB.Close();
    CopyWK({.QuellVerz = Verz, .ZielVerz = Wk.Verz(), .Bez = "H", .All = false, .Bahnen = true});
    EXPECT_EQ(Wk.Value("Kat", 1, "BahnNr1"), 5);
    EXPECT_TRUE(Wk.Value("Kat", 1, "BahnNr2").isNull());
}

TEST_F(Copy, CopyingPartsKeepsDateAndHeading) {
    CopyToNew({});
    TQVWKDaten& wk = *AktWK();
    const QDateTime tag = wk.NzDatum.addDays(7);
    const int before = wk.NullZeit, own = before + Zeit::Stunde;
    wk.NzDatum = tag;
    wk.RptZus1 = "Finale";
    wk.NullZeit = own;
    wk.StlStartNrKat = !wk.StlStartNrKat;
    wk.WriteWKCfg(0);
    const bool isByKat = wk.StlStartNrKat;
    TWKCopyOptions kopie{
        .QuellVerz = Verz, .ZielVerz = Wk.Verz(), .Bez = "H", .All = false, .Club = true};
    for (const int nullzeit : {own, before}) {
        CopyWK(kopie);
        wk.ReadWKCfg();
        EXPECT_EQ(wk.NzDatum, tag);
        EXPECT_EQ(wk.RptZus1, "Finale");
        EXPECT_EQ(wk.NullZeit, nullzeit);
        EXPECT_EQ(wk.StlStartNrKat == isByKat, nullzeit == own);
        kopie.Kat = kopie.Teiln = true; // these times depend on the former zero time
    }
}

TEST_F(Copy, NamesTheDataThatTheTargetLoses) {
    CopyToNew({});
    Wk.Add("Club", {{"Ort", "Chur"}});
    In<TForm>("miWKKopieren",
              [](TForm* form) {
                  Click(form->fld_CreateNewEvent);
                  form->tvQuellWKs->FocusRecord(form->tvQuellWKs->FindRecord("WKBez", "Frühling"));
                  Click(form->btn_OK);
              },
              {"Enter"});
    EXPECT_THAT(ShownBoxes().last(),
                testing::AllOf(Has("1 Staffel, 2 Laeufer (Müller, Huber), "), Has("1 Verein")));
    EXPECT_EQ(Wk.Count("Club"), 2);
}

TEST_F(Copy, NewCompetitionNeedsADateAndTheOpenOneKeepsItsOwn) {
    In<TForm>("miWKKopieren", [&](TForm* form) {
        EXPECT_EQ(form->fld_nzDatum->text(), "");
        Click(form->fld_CreateNewEvent);
        EXPECT_EQ(form->fld_nzDatum->Date(), AktWK()->NzDatum.date());
        EXPECT_FALSE(form->fld_nzDatum->isEnabled());
    });
}

TEST_F(Copy, RefusesToCopyACompetitionToItself) {
    In<TForm>("miWKKopieren", [](TForm* form) {
        Click(form->fld_CreateNewEvent);
        Click(form->btn_OK);
        EXPECT_EQ(Marked(form), "Die beiden Ordner muessen unterschiedlich sein.");
    });
}

// The lists of competitions don't show the files that a killed copy leaves, so the user couldn't
// delete them.
TEST_F(Copy, KilledCopyIsDeletedWhenCompetitionsAreListed) {
    for (const QString& verz : {Root + "Tot", GetLogVerzName(Root + "Tot")}) {
        ASSERT_TRUE(QDir().mkpath(verz + "/Temp.upgrade"));
        ReplaceFile(verz + "/Temp.upgrade/Adress.dat", "x");
        ReplaceFile(verz + "/upgrade.lck", "");
    }
    ASSERT_TRUE(QDir().mkpath(Root + "Leer"));
    In<TForm>("miWKKopieren", [](TForm*) {});
    EXPECT_THAT(SubFolders(Root), ElementsAre("Leer", "Pokal"));
    EXPECT_FALSE(QFileInfo::exists(GetLogVerzName(Root + "Tot")));
}

TEST_F(Copy, FailureKeepsTheCompetitionOpenAndLeavesNoNewFolder) {
    ReplaceFile(Verz + "/Karte.pdf", QByteArray(3 << 20, 'x'));
    const TDiskLimit full(2 << 20);
    In<TForm>("miWKKopieren",
              [](TForm* form) {
                  Click(form->fld_nzDatum);
                  Press(form, "12.05.2024");
                  Click(form->btn_OK);
              },
              {"OK", "OK"});
    EXPECT_THAT(ShownBoxes(), Contains("Abgebrochen mit Fehler"));
    EXPECT_EQ(AktWK()->aktWKVerz, Verz);
    EXPECT_EQ(AppCfg().LastWKVerz, Verz);
    EXPECT_THAT(SubFolders(Root), ElementsAre("Pokal"));
}

} // namespace
