/*
 * Writes the results of each chosen course, either as rankings of single legs or as groups of
 * whole teams. For teams, the classes are first sorted by the courses of their legs, and each
 * different sequence becomes a group of its own, with its classes as the text. In XML the course
 * takes the place of the class.
 */
#include "results/lists/QVRptErgBahnen.h"

#include "data/export/QVExportXMLV3.h"
#include "data/export/XMLWriter.h"

TQVRptErgBahnenForm::TQVRptErgBahnenForm(QWidget* owner, const char* name, int reportCode)
    : TErgListForm(owner, name, reportCode) {
    DefineTableAuswahl(Bahnen::Table, {.Key = Bahnen::BahnNr, .SortBy = {Bahnen::BahnNr}},
                       {{Bahnen::BahnNr, "Nr", 60}, {Bahnen::Bez, "Bahn", 260}});
    ByBahnen = true;
    ReportWriter.TeilnReportTyp = trtBahn;
}

void TQVRptErgBahnenForm::WriteRecord(int bahnNr, TGridRecord row) {
    if (bahnNr <= 0) return;
    TGruppe gruppe{.IdNr = bahnNr,
                   .Names = {{Feld::BahnBez, tvReportAuswahl->Value(row, Bahnen::Bez).toString()}},
                   .Felder = {{Feld::BahnNr, QString::number(bahnNr)}},
                   .BahnNr = bahnNr};
    // Here the course of the runner counts, not the class, so one ranking can hold runners from
    // several classes.
    if (Liste.Content == eiStrecken) {
        return WriteLegRankings(gruppe, [&](const TErgTeamRunner& teamRunner) {
            return teamRunner.Staffel->BahnOf(*teamRunner.Laeufer) == bahnNr;
        });
    }
    // If two classes run the courses 1, 2, 1 and a third runs 2, 1, 1, course 1 gets two groups:
    // one with the first two classes, one with the third.
    std::map<std::vector<int>, QStringList> sequences; // classes, by the courses of their legs
    for (const TRaceKat& kat : Ergebnisse().Kategorien()) {
        const std::vector<int> bahnen = kat.Bahnen();
        if (std::ranges::count(bahnen, bahnNr)) sequences[bahnen] += kat.KatKurz;
    }
    for (const auto& sequence : sequences) {
        gruppe.Text = sequence.second.join(", ");
        WriteGroup(gruppe, Ergebnisse().Staffeln([&](const TErgStaffel& staffel) {
            return staffel.Kat->Bahnen() == sequence.first;
        }));
    }
}

QString TQVRptErgBahnenForm::WriteXMLGroup(int bahnNr) {
    if (ReportWriter.ExportTyp == TExportTyp::XML3)
        return LoadExportXMLV3BahnAsKat(bahnNr, BahnenDB);
    TXMLWriter xml;
    xml.Value("ClassShortName", BahnenDB.Lookup(Bahnen::BahnNr, bahnNr, Bahnen::Bez).toString());
    return xml.TextWithoutLineEnd();
}

TQVRptErgBahnenSiegerForm::TQVRptErgBahnenSiegerForm(QWidget* owner, int reportCode)
    : TQVRptErgBahnenForm(owner, "QVRptErgBahnenSiegerForm", reportCode) {
    AddPlaceLimitField();
}
