#include "entries/reports/QVRptMldClubAdressen.h"

#include "data/competition/QVWKDaten.h"
#include "data/export/AdressExport.h"
#include "data/export/CSVWriter.h"
#include "data/export/ClubExport.h"
#include "entries/reports/ClubAdressen.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/tabledb/DBTables.h"
#include "reports/window/ReportFelder.h"

#include <QScopeGuard>

static constexpr QSize FirstSize{1220, 700}; // an address is long

TQVRptMldClubAdressenForm::TQVRptMldClubAdressenForm(QWidget* owner)
    : TBaseReportForm(owner, "QVRptMldClubAdressenForm"),
      fld_SelectAdressTyp(Named("fld_SelectAdressTyp", new TZNCheckCombobox)),
      MemDB("ClubAdressen", {{"IdNr", ftInteger},
                             {"ClubNr", ftInteger},
                             {"Club", ftString},
                             {"Abk", ftString},
                             {"Nat", ftString},
                             {"AdressTyp", ftInteger},
                             {"Name", ftString},
                             {"Vorname", ftString},
                             {"PLZ", ftString},
                             {"Strasse", ftString},
                             {"Ort", ftString},
                             {"ClubOrt", ftString},
                             {"Region", ftString}}) {
    setWindowTitle("Adressen Vereine");
    auto* panel = Named("mp_AdressTyp", new TZNMenuPanel(Qt::Horizontal));
    panel->Items->setContentsMargins(6, 0, 6, 0);
    panel->Items->addWidget(new TZNLabel("Schnellauswahl"), 0, Qt::AlignVCenter);
    fld_SelectAdressTyp->setToolTip("Schnellauswahl");
    fld_SelectAdressTyp->OnCloseUp = [this] { fld_SelectAdressTypCloseUp(); };
    panel->Items->addWidget(fld_SelectAdressTyp, 0, Qt::AlignVCenter);
    AuswahlMenu->Items->addWidget(panel);

    tvReportAuswahl->AddColumns({
        {"ClubNr", "Nr", 50},
        {"Club", "Ort", 150},
        {"Abk", "", 75},
        {"Nat", "", 40},
        {"AdressTyp", "Typ", 75},
        {"Name", "Nachname", 115},
        {"Vorname", "", 85},
        {"PLZ", "", 60},
        {"Strasse", "", 140},
        {"Ort", "Adr. Ort", 145},
        {"ClubOrt", "Club_Location", 145},
        {"Region", "", 100},
        {"IdNr", "", 60, cvHidden},
    });
    tvReportAuswahl->Column("PLZ").Alignment = Qt::AlignRight;
    tvReportAuswahl->Column("AdressTyp").Alignment = Qt::AlignLeft;
    tvReportAuswahl->Column("AdressTyp").OnGetDisplayText = [this](TGridRecord row, QString& text) {
        text = GetAdressTypText(tvReportAuswahl->Value(row, "AdressTyp").toInt());
    };
    const auto sortByName = tvReportAuswahl->OnHeaderClick;
    tvReportAuswahl->OnHeaderClick =
        [this, sortByName](TZNGridColumn& column, Qt::KeyboardModifiers modifiers, bool& handled) {
            sortByName(column, modifiers, handled);
            if (handled || column.FieldName() != "Club") return;
            SortTogether(column, tvReportAuswahl->Column("Abk"), modifiers);
            handled = true;
        };
    tvReportAuswahl->SetDataSet(&MemDB);
    AuswahlKey = "IdNr";
    resize(FirstSize);
}

void TQVRptMldClubAdressenForm::InitForm() {
    TBaseReportForm::InitForm();
    HelpContext = 2200;
    ReportWriter.SetReportId(2010006);
    LabelLayout.SetReportId(2010006);
    NameCol = &tvReportAuswahl->Column("Name");
    VornameCol = &tvReportAuswahl->Column("Vorname");
}

void TQVRptMldClubAdressenForm::ReadSettings() {
    TBaseReportForm::ReadSettings();
    fld_SelectAdressTyp->ClearCheckItems();
    for (int typ = 1; typ <= AnzClubAdressen; ++typ) {
        fld_SelectAdressTyp->AddCheckItem(GetAdressTypText(typ), false);
    }
}

// --- Tables ---

void TQVRptMldClubAdressenForm::LinkTables() {
    for (TKarteiTable* table : {&ClubDB, &AdressDB}) AktWK()->LinkDB(*table);
}

void TQVRptMldClubAdressenForm::OpenTables() {
    OpenTable(ClubDB);
    OpenTable(AdressDB);
}

void TQVRptMldClubAdressenForm::CloseTables() {
    CloseTable(ClubDB);
    CloseTable(AdressDB);
}

// --- Selection ---

void TQVRptMldClubAdressenForm::FillAuswahl() {
    const TGridUpdate still(*tvReportAuswahl);
    const auto close = qScopeGuard([this] { CloseTables(); });
    MemDB.EmptyTable();
    MemDB.Open();
    OpenTables();
    for (ClubDB.First(); !ClubDB.Eof(); ClubDB.Next()) {
        for (int typ = 1; typ <= AnzClubAdressen; ++typ) AppendAdresse(typ);
    }
}

void TQVRptMldClubAdressenForm::AppendAdresse(int typ) {
    const QVariant idNr = GetClubAdressIdNr(ClubDB, typ);
    if (idNr.toInt() <= 0 || !AdressDB.Locate("IdNr", idNr)) return;
    MemDB.Append();
    CopyRecordFields(ClubDB, MemDB);
    CopyRecordFields(AdressDB, MemDB); // Ort is the one of the address now
    MemDB.FieldByName("Club").SetValue(ClubDB.FieldByName("Ort").Value());
    MemDB.FieldByName("PLZ").SetValue(AdressDB.FieldByName("PLZ").AsString().rightJustified(10));
    MemDB.FieldByName("AdressTyp").SetValue(typ);
    MemDB.Post();
}

void TQVRptMldClubAdressenForm::CloseAuswahl() {
    MemDB.Close();
}

void TQVRptMldClubAdressenForm::fld_SelectAdressTypCloseUp() {
    if (Creating) return;
    const TWaitCursor wait;
    SelectRows([this](TGridRecord row) {
        return fld_SelectAdressTyp->IsChecked(0) ||
               fld_SelectAdressTyp->IsChecked(tvReportAuswahl->Value(row, "AdressTyp").toInt());
    });
    tvReportAuswahl->setFocus();
}

// --- Report and labels ---

TQVRptMldClubAdressenForm::TClubAdresse TQVRptMldClubAdressenForm::FindAdresse(int idNr) {
    const QVariantList found = MemDB.Lookup("IdNr", idNr, "ClubNr;AdressTyp").toList();
    if (found.isEmpty()) return {};
    return {.ClubNr = found[0], .AdressTyp = found[1].toInt()};
}

bool TQVRptMldClubAdressenForm::LoadAdresse(ILabelFields& felder, int idNr,
                                            const TClubAdresse& adresse) {
    felder.WriteFeld(GetAdressTypText(adresse.AdressTyp), 59);
    return AdressLabelLoad(felder, idNr, &AdressDB, 0, fld_NameLayout->NameLayout()) &&
           ClubLabelLoad(felder, adresse.ClubNr, ClubDB);
}

void TQVRptMldClubAdressenForm::WriteRecord(int idNr, TGridRecord row) {
    TReportFelder zeile(ReportWriter, 1);
    const TClubAdresse adresse{.ClubNr = tvReportAuswahl->Value(row, "ClubNr"),
                               .AdressTyp = tvReportAuswahl->Value(row, "AdressTyp").toInt()};
    if (LoadAdresse(zeile, idNr, adresse)) zeile.WriteList(idNr);
}

void TQVRptMldClubAdressenForm::DefineLabelFields() {
    LabelLayout.InsertCommonFeldDef();
    LabelLayout.InsertFeldDef("Adr. Bezeichnung", 59);
    ClubLabelFields(LabelLayout);
    AdressLabelFields(LabelLayout);
}

void TQVRptMldClubAdressenForm::WriteLabelFields(int idNr) {
    const TClubAdresse adresse = FindAdresse(idNr);
    if (adresse.ClubNr.isNull()) return;
    LabelPrintout->WriteFeld(WKTitel, lfWettkampf);
    LoadAdresse(*LabelPrintout, idNr, adresse);
}

// --- CSV ---

QString TQVRptMldClubAdressenForm::GetCSVHeader() {
    return AktWK()->InitCSVLabel("0005") + CSVLabels({"Adr. Bezeichnung"}) + AdressCSVLabel() +
           ClubCSVLabel(false);
}

QString TQVRptMldClubAdressenForm::GetCSVRecord(int idNr) {
    const TClubAdresse adresse = FindAdresse(idNr);
    const QString typ = adresse.ClubNr.isNull() ? QString() : GetAdressTypText(adresse.AdressTyp);
    return AktWK()->InitCSVLine() + CSVTexts({typ}) + AdressCSVLine(idNr, &AdressDB) +
           ClubCSVLine(adresse.ClubNr, ClubDB, nullptr, false);
}
