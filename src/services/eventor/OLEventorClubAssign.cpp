/*
 * Offers the organisations in which the user has a role, taking their names from Eventor's list of
 * clubs and adding those that the list lacks.
 */
#include "services/eventor/OLEventorClubAssign.h"

#include "entries/import/clubs/OLRptImportClubsBase.h"
#include "services/eventor/EMKonst.h"

#include <set>

TOLEventorClubAssignForm::TOLEventorClubAssignForm(QWidget* owner)
    : TClubAssignForm(owner, "OLEventorClubAssignForm", EventorCfgHelp,
                      {{"ClubNr", "Clubnr", 80, cvShown, ftInteger},
                       {"Ort", "Verein", 400, cvShown, ftString},
                       {"Abk", "Abk", 100, cvHidden, ftString}}) {}

void TOLEventorClubAssignForm::InitClubListe(const std::vector<TImportLine>& clubs,
                                             const TImportLine& roles) {
    std::set<int> ids;
    for (int field = 1; field <= roles.Count(); ++field) {
        if (roles.Int(field) >= 0) ids.insert(roles.Int(field));
    }
    const TGridUpdate update(*tvListe);
    for (const TImportLine& line : clubs) {
        const int id = line.Int(ClubFeld::ClubNr);
        // erase returns 1 only for an id still in the set, which filters by role and adds a
        // repeated club once.
        if (ids.erase(id)) AddClubLine({id, line.Text(ClubFeld::Ort), line.Text(ClubFeld::Abk)});
    }
    // With roles 3, 7 and 12 and clubs 3 and 7, id 12 remains and is shown as "Verband_12", if the
    // word is not translated.
    for (const int id : ids) AddClubLine({id, MLText("Verband") + '_' + QString::number(id)});
}
