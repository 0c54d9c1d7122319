#include "entries/import/clubs/QVRptImportClubs.h"

#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"

TQVRptImportClubsForm::TQVRptImportClubsForm(QWidget* owner)
    : TQVRptImportClubsForm(owner, "QVRptImportClubsForm", {"Vereine importieren", 7030001, 7030}) {
}

TQVRptImportClubsForm::TQVRptImportClubsForm(QWidget* owner, const char* name,
                                             const TImportInfo& info)
    : TOLRptImportClubsBaseForm(owner, name, info,
                                {Club::Table, Adress::Table, Teiln::Table, InitClubRec}) {}
