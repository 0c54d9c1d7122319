#include "entries/lists/QVRptMldMeldungenClubs.h"

#include "data/export/ClubExport.h"
#include "data/export/QVExportXML.h"
#include "data/rules/names/LookupTexts.h"
#include "data/schema/OLTables.h"
#include "reports/window/AuswahlColumns.h"
#include "reports/window/MailItems.h"

static constexpr int MailCode = 2010203;

TQVRptMldMeldungenClubsForm::TQVRptMldMeldungenClubsForm(QWidget* owner)
    : TQVRptMldMeldungenClubsForm(
          owner, "QVRptMldMeldungenClubsForm",
          {.Title = "Meldungen nach Vereinen", .ReportId = 2010003, .RentedId = 2010017}) {}

TQVRptMldMeldungenClubsForm::TQVRptMldMeldungenClubsForm(QWidget* owner, const char* name,
                                                         const TMldListe& liste)
    : TQVRptMldMeldungenBaseForm(owner, name, liste) {
    DefineTableAuswahl(Club::Table,
                       {.Key = Club::ClubNr,
                        .Without = BckClubNr,
                        .SortBy = {Club::Ort, Club::Abk},
                        .Name = Club::Ort,
                        .Vorname = Club::Abk},
                       ClubColumns());
    DefineOhneVereinRow();
    InitSubIndexes(
        {{"Eingabereihenfolge", {}}, {"Startnr", Teiln::ByStartNr}, {"Kategorie", Teiln::ByKatNr}});
    ReportWriter.TeilnReportTyp = trtClub;
    DefineEMailMenu(*this, MailCode);
}

TReportFelder TQVRptMldMeldungenClubsForm::BuildClubHeader(const TMldClub& club) {
    TReportFelder header(ReportWriter, TReportFelder::Header);
    header.WriteFeld(club.NrText(), Feld::ClubNr);
    header.WriteFeld(WithCount(FormatClubAbkOrt(club.Ort, club.Abk), club.Staffeln), Feld::Verein);
    header.WriteFeld(club.Nat, Feld::Nat);
    header.WriteFeld(club.ClubOrt, Feld::ClubOrt);
    header.WriteFeld(club.Region, Feld::Region);
    return header;
}

void TQVRptMldMeldungenClubsForm::WriteRecord(int clubNr, TGridRecord) {
    const TMldClub* const club = Meldungen().FindClub(clubNr);
    if (club) WriteGroup(BuildClubHeader(*club), clubNr, club->Staffeln);
}

// --- IOF XML ---

void TQVRptMldMeldungenClubsForm::InitXMLExport() {
    xmlxtHeader = IsXML3() ? "" : "ClubEntry";
}

QString TQVRptMldMeldungenClubsForm::WriteXMLRecord(int idNr) {
    if (IsXML3()) return TQVRptMldMeldungenBaseForm::WriteXMLRecord(idNr);
    return LoadExportXMLTeiln(xlEntry, *AktWK(), idNr, fld_ZeitFormat->WKZeitFormat(), ExportDBs());
}

QString TQVRptMldMeldungenClubsForm::WriteXMLGroup(int clubNr) {
    return ClubXMLElement(clubNr, ClubDB, &AdressDB);
}
