/*
 * Writes the results of each chosen class, either as rankings of its single legs or as one group
 * with all its teams. The class is looked up in the loaded results, and its teams are then found
 * by comparing pointers to it.
 */
#include "results/lists/QVRptErgKategorien.h"

#include "data/schema/OLTables.h"

TQVRptErgKategorienForm::TQVRptErgKategorienForm(QWidget* owner, const char* name, int reportCode)
    : TErgListForm(owner, name, reportCode) {
    DefineTableAuswahl(Kat::Table,
                       {.Key = Kat::KatNr, .Without = ReserveKatNr, .SortBy = {Kat::KatNr}},
                       {{Kat::KatNr, "Nr", 60},
                        {Kat::KatKurz, "Kurz", 120},
                        {Kat::KatLang, "Lang", 220},
                        {Kat::AnzL, "QV_NoLegs", 80},
                        {Kat::KatTyp1, "", 60, cvInternal}});
    mp_KatTyp->show();
    ReportWriter.TeilnReportTyp = trtKategorie;
}

void TQVRptErgKategorienForm::WriteRecord(int katNr, TGridRecord) {
    const TRaceKat* const found = Ergebnisse().FindKat(katNr);
    // The selection comes from the table of classes, so a chosen class may be absent from the
    // results; it is left out.
    if (!found) return;
    // Has to stay a reference: the filters below compare its address with the Kat of the teams,
    // and a copy would match none.
    const TRaceKat& kat = *found;
    const TGruppe gruppe{
        .IdNr = katNr,
        .Names = {{Feld::KatLang, kat.KatLang.isEmpty() ? kat.KatKurz : kat.KatLang},
                  {Feld::KatKurz, kat.KatKurz}},
        .Felder = {{Feld::KatNr, QString::number(katNr)}},
        .Text = kat.KatTx};
    if (Liste.Content == eiStrecken) {
        WriteLegRankings(gruppe, [&](const TErgTeamRunner& teamRunner) {
            return teamRunner.Staffel->Kat == &kat;
        });
    } else {
        WriteGroup(gruppe, Ergebnisse().Staffeln(
                               [&](const TErgStaffel& staffel) { return staffel.Kat == &kat; }));
    }
}

TQVRptErgKatSiegerForm::TQVRptErgKatSiegerForm(QWidget* owner, int reportCode)
    : TQVRptErgKategorienForm(owner, "QVRptErgKatSiegerForm", reportCode) {
    AddPlaceLimitField();
}
