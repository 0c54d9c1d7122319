#include "results/ResultLists.h"

using testing::ElementsAre;

TEST(ChipPlaetze, OnlyQualifyingRowsTakePlaces) {
    TMemTable table("Zeiten", ChipZeitenFields());
    table.Open();
    const QVariant keine = Zeit::Keine;
    const QStringList fields{"Zeit", "ncKen", "ChipZeit192", "LastPOK"};
    for (const QVariantList& row : std::vector<QVariantList>{{keine, 0, 50, -1},
                                                             {300, 0, 70, -1},
                                                             {100, 10, 10, 0},
                                                             {200, 0, 50, -1},
                                                             {200, 0, keine, -1},
                                                             {{}, 0, {}, -1}}) {
        table.Append();
        for (int i = 0; i < fields.size(); ++i) table.FieldByName(fields[i]).SetValue(row[i]);
        table.Post();
    }
    const auto ranked = [&](int spalte, const char* pl, const char* diff) {
        RechneChipPlaetze(table, spalte);
        QStringList rows;
        for (table.First(); !table.Eof(); table.Next()) {
            const int behind = table.FieldByName(diff).AsInteger();
            rows += table.FieldByName(pl).AsString() +
                    (behind == Zeit::Keine ? "" : '+' + QString::number(behind));
        }
        return rows.join(' ');
    };
    EXPECT_EQ(ranked(0, "Pl", "ZeitDiff"), "-1 3+100 -1 1+0 1+0 -1");
    EXPECT_EQ(ranked(192, "ChipPl192", "ChipZeitDiff192"), "1+0 3+20 -1 1+0 -1 -1");
}

TEST_F(ResultsOfRace, PlacesAreThoseOfTheDataModel) {
    TKarteiTable kat = WK.Table("Kat"), teiln = WK.Table("Teiln");
    TKarteiTable teilnSt = WK.Table("TeilnSt"), club = WK.Table("Club");
    TMemTable plaetze("Pl", {{PlatzMem::IdNr, ftInteger}, {PlatzMem::Pl, ftInteger}});
    for (TDataSet* table : std::vector<TDataSet*>{&kat, &teiln, &teilnSt, &club, &plaetze}) {
        table->Open();
    }
    for (const bool amEnde : {false, true}) {
        RechneErgebnisse(kat, teiln, plaetze, amEnde);
        const TErgebnisse ergebnisse({teiln, teilnSt, club, kat}, {.NotstartAmEnde = amEnde});
        const auto all = ergebnisse.Staffeln([](const auto&) { return true; });
        EXPECT_EQ(all.size(), 12u);
        for (const TErgStaffel* staffel : all) {
            EXPECT_EQ(staffel->Gesamt().Pl, plaetze.Lookup("IdNr", staffel->IdNr, "Pl").toInt())
                << staffel->StBez.toStdString();
        }
        EXPECT_EQ(teilnSt.RecordCount(), WK.Count("TeilnSt"));
    }
}

// What lists with columns of their own, such as the intermediate results, get from the base.
TEST_F(ResultsOfRace, BaseWritesTheColumnsOfARunner) {
    struct TOwnList : TQVRptErgBaseForm {
        explicit TOwnList(QWidget* owner) : TQVRptErgBaseForm(owner, "Own", ErgCode::KatStrecken) {}
        void WriteAll() override {
            TeilnStDB.Locate(TeilnSt::Name, "Kloten2");
            TeilnDB.Locate(Teiln::StBez, "Kloten");
            TReportFelder zeile(ReportWriter, 1);
            WriteTeilnStColumns(zeile, -1);
            zeile.WriteList(1);
        }
    };
    TZNReportWriter& report = Open<TOwnList>()->ReportWriter;
    EXPECT_THAT(Lines(), ElementsAre("12 Kloten2 27:00"));
    EXPECT_EQ(report.GetRptColumnText(1, report.FindFirstzTypLine(ztListe + 1), Feld::KatKurz),
              "D21");
}
