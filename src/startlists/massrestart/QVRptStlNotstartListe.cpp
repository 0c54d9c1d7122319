#include "startlists/massrestart/QVRptStlNotstartListe.h"
#include "data/rules/XtraLNr.h"

TQVRptStlNotstartListeForm::TQVRptStlNotstartListeForm(QWidget* owner)
    : TQVRptStlBaseForm(owner, "QVRptStlNotstartListeForm", "Notstart - Startliste", 4160002,
                        zlLaeufer) {
    SetListInfo({.Help = 4160});
    for (QWidget* unused : {miExport, miLabel, miLabelPdf}) unused->hide();
    DefineZeitAuswahl(&TRaceKat::Notstart);
}

void TQVRptStlNotstartListeForm::WriteRecord(int zeit, TGridRecord) {
    std::vector<TStlStart> starts = Startliste().LaeuferOfNotstartLegs(zeit);
    std::erase_if(starts, [](const TStlStart& s) { return !s.IsImNotstart() && !s.IsWaiting(); });
    if (starts.empty()) return;
    const QString text = MLText("Notstart-Zeit") + ": " + Formats().ZeitText(zeit);
    WriteStarts({TReportZeile::KeinSatz, {{Feld::Notstart, TitleWithCount(text, starts.size())}}},
                starts);
}

void TQVRptStlNotstartListeForm::WriteStartColumns(ILabelFields& zeile, const TStlStart& start,
                                                   int lfdNr) {
    TQVRptStlBaseForm::WriteStartColumns(zeile, start, lfdNr);
    const TRaceTeam& staffel = *start.Staffel;
    zeile.WriteFeld(AKPrefix(staffel) + staffel.KatLang(), Feld::KatLang);
    zeile.WriteFeld(AKPrefix(staffel) + staffel.KatKurz(), Feld::KatKurz);
    zeile.WriteFeld(AKPrefix(staffel) + staffel.Club->Text(true), Feld::Verein);
    zeile.WriteFeld(LegText(start.Laeufer->LNr) + (start.Strecke().IsFixedToNotstart ? "#" : ""),
                    Feld::LNr);
}

int TQVRptStlNotstartListeForm::StartZeitForLabel(int lNr) {
    return ReadKat(KatDB).Notstart.at(lNr);
}
