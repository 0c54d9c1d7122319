/*
 * Runs the club lists of a competition on the archive by passing them ArchivTables, the archive's
 * tables of clubs and addresses.
 */
#include "archive/lists/OLRptArchivClubs.h"

static constexpr TClubTables ArchivTables{ArClub::Table, ArAdress::Table};

TOLRptArchivClubsForm::TOLRptArchivClubsForm(QWidget* owner)
    : TOLRptArchivClubsForm(owner, "OLRptArchivClubsForm",
                            {.Title = "Archiv - Vereine", .ReportId = 8010002}) {}

// Takes the name and the list's settings as parameters, so that a derived form can keep the tables
// and CSVId.
TOLRptArchivClubsForm::TOLRptArchivClubsForm(QWidget* owner, const char* name,
                                             const TListInfo& info)
    : TArchivList(owner, name, info, ArchivTables) {
    CSVId = "0010";
}

TOLRptArchivClubAdressenForm::TOLRptArchivClubAdressenForm(QWidget* owner)
    : TArchivList(owner, "OLRptArchivClubAdressenForm",
                  {.Title = "Archiv - Adressen Vereine", .ReportId = 8010006}, ArchivTables) {}
