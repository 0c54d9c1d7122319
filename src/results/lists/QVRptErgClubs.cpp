/*
 * Writes a group for each chosen club, with the teams that ListClubNr assigns to it. The names and
 * fields of the group come from the teams' club data, not from the row of the selection table.
 */
#include "results/lists/QVRptErgClubs.h"

#include "data/race/ListClub.h"
#include "reports/window/MailItems.h"

static constexpr int MailCode = 5500200;

TQVRptErgClubsForm::TQVRptErgClubsForm(QWidget* owner, const char* name, int reportCode)
    : TErgListForm(owner, name, reportCode) {
    DefineTableAuswahl(
        Club::Table,
        {.Key = Club::ClubNr, .Without = VakantClubNr, .SortBy = {Club::Ort, Club::Abk}},
        {{Club::ClubNr, "Nr", 60},
         {Club::Ort, "Vereinsname", 220},
         {Club::Abk, "Abk", 120},
         {Club::Nat, "Nat", 60},
         {Club::Region, "Region", 160}});
    DefineOhneVereinRow();
    ReportWriter.TeilnReportTyp = trtClub;
    DefineEMailMenu(*this, MailCode);
}

void TQVRptErgClubsForm::WriteRecord(int clubNr, TGridRecord) {
    const TErgebnisse::TStaffeln staffeln = StaffelnByKat(
        [&](const TErgStaffel& staffel) { return ListClubNr(*staffel.Club) == clubNr; });
    // Clubs without teams in the results get no group. The next line also needs at least one team.
    if (staffeln.empty()) return;
    const TRaceClub& club = *staffeln.front()->Club;
    WriteGroup({.IdNr = clubNr,
                .Names = {{Feld::Verein, ListClubText(club)}},
                .Felder = {{Feld::ClubNr, club.NrText()},
                           {Feld::Nat, club.Nat},
                           {Feld::Region, club.Region}}},
               staffeln);
}

TQVRptErgClubsPresseForm::TQVRptErgClubsPresseForm(QWidget* owner, int reportCode)
    : TQVRptErgClubsForm(owner, "QVRptErgClubsPresseForm", reportCode) {
    // The constructor of the base class has set up the e-mail menu for all club lists, so the item
    // can only be hidden afterwards.
    miSendEMails->hide();
}
