#include "services/oris/OLOrisClubAssign.h"

#include "entries/import/clubs/OLRptImportClubsBase.h"
#include "services/oris/OMWKDaten.h"

TOLOrisClubAssignForm::TOLOrisClubAssignForm(QWidget* owner)
    : TClubAssignForm(owner, "OLOrisClubAssignForm", OrisCfgHelp,
                      {{"ClubNr", "ORIS Id", 80, cvShown, ftInteger},
                       {"Ort", "Verein", 400, cvShown, ftString},
                       {"Abk", "oris_ClubShort", 100, cvShown, ftString}}) {
    tvListe->Column("Ort").SetSortOrder(soAscending);
}

// Reads the club's abbreviation from the field for the region, where ORIS sends it.
void TOLOrisClubAssignForm::InitClubListe(const std::vector<TImportLine>& clubs) {
    const TGridUpdate update(*tvListe);
    for (const TImportLine& line : clubs) {
        const TServiceClub club{line.Int(ClubFeld::ClubNr), line.Text(ClubFeld::Ort),
                                line.Text(ClubFeld::Region)};
        if (club.ClubNr >= 0 && IsCsosCode(club.Abk)) AddClubLine(club);
    }
}
