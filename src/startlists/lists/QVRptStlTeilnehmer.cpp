/*
 * Lets the user pick single teams and prints each without a group header. FillMemAuswahl() makes
 * one row per team from the start list, and the row's key, the team's IdNr, leads WriteRecord()
 * back to the same team.
 */
#include "startlists/lists/QVRptStlTeilnehmer.h"

#include "framework/grid/GridCells.h"

static constexpr auto ClubText = "Club"; // column of the selection

TQVRptStlTeilnehmerForm::TQVRptStlTeilnehmerForm(QWidget* owner)
    : TQVRptStlBaseForm(owner, "QVRptStlTeilnehmerForm", "Startliste - Staffeln einzeln", 4090004) {
    DefineMemAuswahl({{Teiln::IdNr, ftInteger},
                      {Teiln::StartNr, ftInteger},
                      {ClubText, ftString},
                      {Teiln::StBez, ftString},
                      {Kat::KatKurz, ftString},
                      {Kat::StartZ1, ftInteger}},
                     {.Key = Teiln::IdNr, .SortBy = {ClubText}},
                     {{Teiln::IdNr, "Eingabereihenfolge", 140},
                      {Teiln::StartNr, "Startnr", 70},
                      {ClubText, "Verein", 220},
                      {Teiln::StBez, "Bez", 80},
                      {Kat::KatKurz, "Kategorie", 100},
                      {Kat::StartZ1, "Start", 90, cvShown, ZeitCells()}});
    ZeitColumn = Kat::StartZ1;
}

void TQVRptStlTeilnehmerForm::FillMemAuswahl() {
    for (const TRaceTeam* staffel : Startliste().Staffeln()) {
        // These field names must match those defined in the constructor. The start shown is that
        // of the team's first leg, although the field is named after the start of the class.
        AppendAuswahlRow({}, {{Teiln::IdNr, staffel->IdNr},
                              {Teiln::StartNr, staffel->StartNr},
                              {ClubText, staffel->Club->Text(false)},
                              {Teiln::StBez, staffel->StBez},
                              {Kat::KatKurz, staffel->KatKurz()},
                              {Kat::StartZ1, staffel->Leg(1).Start}});
    }
}

void TQVRptStlTeilnehmerForm::WriteRecord(int idNr, TGridRecord) {
    // A key without a team prints nothing. The running number stays 0, which leaves its column
    // empty.
    if (const TRaceTeam* staffel = Startliste().FindStaffel(idNr)) WriteStaffel(*staffel);
}
