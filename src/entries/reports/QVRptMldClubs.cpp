#include "entries/reports/QVRptMldClubs.h"

#include "data/competition/QVWKDaten.h"
#include "data/export/AdressExport.h"
#include "data/export/ClubExport.h"
#include "data/schema/OLTables.h"
#include "entries/reports/ClubAdressen.h"
#include "framework/tabledb/DBTables.h"
#include "platform/IniFile.h"
#include "reports/window/ReportFelder.h"
#include "tables/dataset/FilterText.h"

static constexpr QSize FirstSize{990, 680}; // a whole page beside the settings

TQVRptMldClubsForm::TQVRptMldClubsForm(QWidget* owner)
    : TBaseReportForm(owner, "QVRptMldClubsForm"),
      gb_Adressen(Named("gb_Adressen", new TZNGroupbox("Adressen mit ausgeben"))),
      fld_ShowAdresse1(Named("fld_ShowAdresse1", new TZNCheckbox)),
      fld_ShowAdresse2(Named("fld_ShowAdresse2", new TZNCheckbox)),
      fld_ShowAdresse3(Named("fld_ShowAdresse3", new TZNCheckbox)) {
    setWindowTitle("Vereine");
    gb_Settings->Items->addWidget(gb_Adressen);
    for (TZNCheckbox* box : {fld_ShowAdresse1, fld_ShowAdresse2, fld_ShowAdresse3}) {
        gb_Adressen->Items->addWidget(box);
    }
    fld_ShowAdresse1->setText("Club_Address1");
    fld_ShowAdresse2->setText("Club_Address2");
    fld_ShowAdresse3->setText("Club_Address3");

    tvReportAuswahl->AddColumns({
        {"ClubNr", "Nr", 50},
        {"Abk", "", 90},
        {"Ort", "", 200},
        {"Nat", "", 45},
        {"ClubOrt", "Club_Location", 175},
        {"Region", "", 140},
    });
    tvReportAuswahl->Column("ClubNr").SetSortOrder(soAscending);
    tvReportAuswahl->SetDataSet(&AuswClubDB);
    AuswahlKey = "ClubNr";
    AuswClubDB.SetFilter(FilterText("ClubNr", BckClubNr, "<>"));
    AuswClubDB.SetFiltered(true);
    resize(FirstSize);
}

void TQVRptMldClubsForm::InitForm() {
    TBaseReportForm::InitForm();
    HelpContext = 2200;
    ReportWriter.SetReportId(2010002);
    LabelLayout.SetReportId(2010002);
    NameCol = &tvReportAuswahl->Column("Ort");
    VornameCol = &tvReportAuswahl->Column("Abk");
}

// --- Settings ---

void TQVRptMldClubsForm::ReadSettings() {
    TBaseReportForm::ReadSettings();
    const IniFile ini(ReportIniDateiName);
    fld_ShowAdresse1->setChecked(ini.ReadBool(objectName(), "Adr1", true));
    fld_ShowAdresse2->setChecked(ini.ReadBool(objectName(), "Adr2", false));
    fld_ShowAdresse3->setChecked(ini.ReadBool(objectName(), "Adr3", false));
}

void TQVRptMldClubsForm::WriteSettings() {
    TBaseReportForm::WriteSettings();
    IniFile ini(ReportIniDateiName);
    ini.WriteBool(objectName(), "Adr1", fld_ShowAdresse1->isChecked());
    ini.WriteBool(objectName(), "Adr2", fld_ShowAdresse2->isChecked());
    ini.WriteBool(objectName(), "Adr3", fld_ShowAdresse3->isChecked());
    ini.Save();
}

std::vector<int> TQVRptMldClubsForm::GetAdressTypen() const {
    std::vector<int> typen;
    if (fld_ShowAdresse1->isChecked()) typen.push_back(1);
    if (fld_ShowAdresse2->isChecked()) typen.push_back(2);
    if (fld_ShowAdresse3->isChecked()) typen.push_back(3);
    return typen;
}

// --- Tables ---

void TQVRptMldClubsForm::LinkTables() {
    for (TKarteiTable* table : {&AuswClubDB, &ClubDB, &AdressDB}) AktWK()->LinkDB(*table);
}

void TQVRptMldClubsForm::FillAuswahl() {
    OpenTable(AuswClubDB);
}

void TQVRptMldClubsForm::CloseAuswahl() {
    CloseTable(AuswClubDB);
}

void TQVRptMldClubsForm::OpenTables() {
    OpenTable(ClubDB);
    OpenTable(AdressDB);
}

void TQVRptMldClubsForm::CloseTables() {
    CloseTable(ClubDB);
    CloseTable(AdressDB);
}

// --- Report and labels ---

bool TQVRptMldClubsForm::LoadClub(ILabelFields& felder, int clubNr) {
    if (!ClubLabelLoad(felder, clubNr, ClubDB)) return false;
    const TOLClubExport club = LoadClubExport(clubNr, ClubDB);
    felder.WriteFeld(club.Num1, 40);
    felder.WriteFeld(club.Num2, 41);
    felder.WriteFeld(club.Text1, 43);
    felder.WriteFeld(club.Text2, 44);
    return true;
}

int TQVRptMldClubsForm::LoadAdresse(ILabelFields& felder, int typ, int index) {
    felder.WriteFeld(GetAdressTypText(typ), 59, index);
    const QVariant idNr = GetClubAdressIdNr(ClubDB, typ);
    const int nameLayout = fld_NameLayout->NameLayout();
    return AdressLabelLoad(felder, idNr, &AdressDB, index, nameLayout) ? idNr.toInt() : 0;
}

void TQVRptMldClubsForm::SetListTitel() {
    TBaseReportForm::SetListTitel();
    ReportWriter.HTMLColorZeile[1] = true;
}

void TQVRptMldClubsForm::WriteRecord(int clubNr, TGridRecord) {
    TReportFelder club(ReportWriter, 1);
    if (!LoadClub(club, clubNr)) return;
    club.WriteList(clubNr);
    for (const int typ : GetAdressTypen()) {
        TReportFelder adresse(ReportWriter, 2);
        const int idNr = LoadAdresse(adresse, typ, 0);
        adresse.WriteList(idNr);
    }
}

void TQVRptMldClubsForm::DefineLabelFields() {
    LabelLayout.InsertCommonFeldDef();
    LabelLayout.InsertFeldDef("Club_Num1", 40);
    LabelLayout.InsertFeldDef("Club_Num2", 41);
    LabelLayout.InsertFeldDef("Club_Text1", 43);
    LabelLayout.InsertFeldDef("Club_Text2", 44);
    LabelLayout.InsertFeldDef("Adr. Bezeichnung", 59);
    ClubLabelFields(LabelLayout);
    AdressLabelFields(LabelLayout);
}

// The first wanted address goes into the first fields of their kind on the label, and so on.
void TQVRptMldClubsForm::WriteLabelFields(int clubNr) {
    LabelPrintout->WriteFeld(WKTitel, lfWettkampf);
    if (!LoadClub(*LabelPrintout, clubNr)) return;
    int index = 0;
    for (const int typ : GetAdressTypen()) LoadAdresse(*LabelPrintout, typ, ++index);
}

// --- CSV ---

QString TQVRptMldClubsForm::GetCSVHeader() {
    return AktWK()->InitCSVLabel("0004") + ClubCSVLabel(true);
}

QString TQVRptMldClubsForm::GetCSVRecord(int clubNr) {
    return AktWK()->InitCSVLine() + ClubCSVLine(clubNr, ClubDB, &AdressDB, true);
}
