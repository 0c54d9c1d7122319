#include "entries/import/QVRptImportClubs.h"

#include "data/rules/ReserveTeiln.h"
#include "data/rules/VakantClub.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"

TQVRptImportClubsForm::TQVRptImportClubsForm(QWidget* owner)
    : TQVRptImportClubsForm(owner, "QVRptImportClubsForm", {"Vereine importieren", 7030001, 7030}) {
}

TQVRptImportClubsForm::TQVRptImportClubsForm(QWidget* owner, const char* name,
                                             const TImportInfo& info)
    : TOLRptImportClubsBaseForm(owner, name, info,
                                {Club::Table, Adress::Table, Teiln::Table, InitClubRec}) {}

// The program's own clubs are in no file, so they come back at once.
void TQVRptImportClubsForm::EmptyClubs() {
    const bool hadVakant = ClubDB.Locate(Club::ClubNr, VakantClubNr);
    TOLRptImportClubsBaseForm::EmptyClubs();
    if (hadVakant) CheckVakantClub(ClubDB);
    if (TeilnDB.FindKey({BckClubNr})) CheckBckClub(ClubDB);
}
