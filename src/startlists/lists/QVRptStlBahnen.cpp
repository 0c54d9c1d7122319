#include "startlists/lists/QVRptStlBahnen.h"

#include "data/export/QVExportXMLV3.h"
#include "framework/controls/ZNSimpleControls.h"

TQVRptStlBahnenForm::TQVRptStlBahnenForm(QWidget* owner)
    : TQVRptStlBaseForm(owner, "QVRptStlBahnenForm", "Startliste nach Bahnen", 4090003) {
    DefineTableAuswahl(Bahnen::Table, {.Key = Bahnen::BahnNr, .SortBy = {Bahnen::BahnNr}},
                       {{Bahnen::BahnNr, "Nr", 60}, {Bahnen::Bez, "Bezeichnung", 250}});
    InitSubIndexes({ByStartNr, ByKat, ByClub, ByEntry});
    ReportWriter.TeilnReportTyp = trtBahn;
    DefineStartXMLExport(
        [this](int nr) { return LoadExportXMLV3BahnAsKat(nr, BahnenDB); },
        [this](int nr) { return TOLWKDaten::LoadExportXMLBahn(nr, BahnenDB, xmlListenTyp); });

    auto* note = new TZNLabel("Beachte: Dieser Bericht zeigt nur diejenigen Kategorien, die die "
                              "Bahn fuer alle Strecken zugeordnet haben!");
    note->setWordWrap(true);
    TopPanel->Items->setContentsMargins(6, 4, 6, 4);
    TopPanel->Items->addWidget(note, 1);
    TopPanel->show();
}

static bool ClassRunsCourse(const TRaceKat& kat, int bahnNr) {
    for (int lNr = 1; lNr <= kat.AnzL; ++lNr) {
        if (kat.BahnNr[lNr] != bahnNr) return false;
    }
    return true;
}

void TQVRptStlBahnenForm::WriteRecord(int bahnNr, TGridRecord) {
    if (!BahnenDB.Locate(Bahnen::BahnNr, bahnNr)) return;
    const auto staffeln = Startliste().Staffeln(
        [&](const TRaceTeam& s) { return s.Kat && ClassRunsCourse(*s.Kat, bahnNr); });
    if (staffeln.empty()) return;
    const auto first =
        std::ranges::find_if(staffeln, [](const TRaceTeam* s) { return s->Kat->HasStart(); });
    const int start = first == staffeln.end() ? Zeit::Keine : (*first)->Kat->StartZ1;
    const QString bez = BahnenDB.FieldByName(Bahnen::Bez).AsString();
    WriteStaffeln({bahnNr,
                   {{Feld::BahnNr, QString::number(bahnNr)},
                    {Feld::BahnBez, TitleWithCount(bez, staffeln.size())},
                    {Feld::Startzeit, StartText(start)}}},
                  staffeln);
}
