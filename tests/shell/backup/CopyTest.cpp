#include "FilledCompetition.h"
#include "platform/Mounts.h"
#include "support/engine/DiskLimit.h"

namespace {

using TForm = TQVWKKopierenForm;

class Copy : public FilledCompetition {
protected:
    // From the filled competition into a new one, "Herbst". The boxes are clicked in their order.
    void CopyToNew(const std::vector<TZNCheckbox * TForm::*>& boxes) {
        In<TForm>("miWKKopieren",
                  [&](TForm* form) {
                      Click(form->fld_CreateNewEvent);
                      Click(form->fld_WKBez);
                      Press(form, "Ctrl+A", "Herbst");
                      form->fld_aktWKVerz->setText("Herbst"); // also where there is one
                      for (const auto box : boxes) Click(form->*box);
                      Click(form->btn_OK);
                  },
                  {"OK"});
    }
};

TEST_F(Copy, Whole) {
    const QStringList before = Contents(Verz);
    CopyToNew({});
    EXPECT_EQ(AktWK()->aktWKVerz, Root + "Herbst");
    EXPECT_EQ(AppCfg().LAstWKVerz, Root + "Herbst");
    EXPECT_EQ(Contents(Root + "Herbst"),
              QStringList(before).replaceInStrings("Frühling", "Herbst"));
    EXPECT_EQ(Contents(Verz), before);
}

// It would send its results to last year's event, and take that one's punches.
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

TEST_F(Copy, ClassesWithoutCoursesAndStartTimes) {
    CopyToNew({&TForm::cb_Alles, &TForm::cb_Bahnen, &TForm::cb_Kat, &TForm::cb_KatAlles});
    EXPECT_TRUE(Wk.Value("Kat", 1, "BahnNr1").isNull());
    EXPECT_EQ(Wk.Value("Kat", 1, "StartZ1"), Zeit::Keine);
    for (const char* table : {"Bahnen", "Club", "Teiln"}) EXPECT_EQ(Wk.Count(table), 0) << table;
}

TEST_F(Copy, TeamsWithoutFinishData) {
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
    EXPECT_TRUE(Wk.Value("Club", 1, "AdressIdNr2").isNull()); // the source lacks it
}

// Those of other teams would take the news of a list for old.
TEST_F(Copy, WhatImportsHaveReadGoesWithTheTeams) {
    ReplaceFile(Verz + "/Importe.txt", "2010015;1;a\n");
    CopyToNew({});
    const QString copy = Wk.Verz() + "/Importe.txt";
    EXPECT_EQ(ReadWholeFile(copy), "2010015;1;a\n");
    QFile::remove(Verz + "/Importe.txt");
    CopyWK({.QuellVerz = Verz,
            .ZielVerz = Wk.Verz(),
            .Bez = "H",
            .Alles = false,
            .Club = true,
            .Kat = true,
            .Teiln = true});
    EXPECT_FALSE(QFile::exists(copy));
}

TEST_F(Copy, TeamsWithoutTheirCoursesHaveNoForks) {
    CopyToNew({&TForm::cb_Alles, &TForm::cb_Bahnen, &TForm::cb_Teiln});
    EXPECT_EQ(Wk.Value("Teiln", 1, "Ziel1"), 5000);
    EXPECT_TRUE(Wk.Value("TeilnSt", 1, "Var").isNull());
}

TEST_F(Copy, ClubsAloneLeaveTheRunnersTheirAddresses) {
    CopyToNew({});
    Wk.Set("Adress", 1, {{"Ort", "Altdorf"}});
    Wk.Set("Adress", 2, {{"Ort", "Cham"}});
    CopyWK({.QuellVerz = Verz, .ZielVerz = Wk.Verz(), .Bez = "H", .Alles = false, .Club = true});
    EXPECT_EQ(Wk.Count("Adress"), 2);
    EXPECT_EQ(Wk.Value("Adress", 2, "Ort"), "Cham");
    EXPECT_EQ(Wk.Value("Adress", Wk.Value("Club", 1, "AdressIdNr1").toInt(), "Ort"), "Zürich");
}

TEST_F(Copy, PartsLeaveDateAndHeading) {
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
    TWKKopie kopie{
        .QuellVerz = Verz, .ZielVerz = Wk.Verz(), .Bez = "H", .Alles = false, .Club = true};
    for (const int nullzeit : {own, before}) {
        CopyWK(kopie);
        wk.ReadWKCfg();
        EXPECT_EQ(wk.NzDatum, tag);
        EXPECT_EQ(wk.RptZus1, "Finale");
        EXPECT_EQ(wk.NullZeit, nullzeit);
        EXPECT_EQ(wk.StlStartNrKat == isByKat, nullzeit == own);
        kopie.Kat = kopie.Teiln = true; // their times count from the former zero time
    }
}

TEST_F(Copy, TellsWhatTheTargetLoses) {
    CopyToNew({});
    Wk.Add("Club", {{"Ort", "Chur"}});
    const TWKKopie clubs{
        .QuellVerz = Verz, .ZielVerz = Wk.Verz(), .Bez = "H", .Alles = false, .Club = true};
    EXPECT_EQ(KopieVerluste(clubs).Text(), "1 Verein");
    In<TForm>("miWKKopieren",
              [](TForm* form) {
                  Click(form->fld_CreateNewEvent); // it was on
                  form->tvQuellWKs->FocusRecord(form->tvQuellWKs->FindRecord("WKBez", "Frühling"));
                  Click(form->btn_OK);
              },
              {"Enter"});
    EXPECT_THAT(ShownBoxes().last(), Has("1 Staffel, 2 Laeufer (Müller, Huber), "));
    EXPECT_EQ(Wk.Count("Club"), 2);
}

TEST_F(Copy, NotOntoItself) {
    In<TForm>("miWKKopieren", [](TForm* form) {
        Click(form->btn_OK);
        EXPECT_EQ(Marked(form), "Die beiden Ordner muessen unterschiedlich sein.");
    });
}

TEST_F(Copy, FailureLeavesTheFormerCompetitionOpenAndNoNewFolder) {
    ReplaceFile(Verz + "/Karte.pdf", QByteArray(3 << 20, 'x'));
    const TDiskLimit full(2 << 20);
    In<TForm>("miWKKopieren",
              [&](TForm* form) {
                  Click(form->fld_CreateNewEvent);
                  Click(form->btn_OK);
              },
              {"OK", "OK"});
    EXPECT_THAT(ShownBoxes(), Contains("Abgebrochen mit Fehler"));
    EXPECT_EQ(AktWK()->aktWKVerz, Verz);
    EXPECT_EQ(AppCfg().LAstWKVerz, Verz);
    EXPECT_THAT(SubFolders(Root), ElementsAre("Pokal"));
}

} // namespace
