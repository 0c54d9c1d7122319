/*
 * Lists the clubs, each followed by a line for every address type that is checked, and prints
 * labels and CSV from them. Report and labels loop over the checked types and put each into
 * adressTyp_. The fields of the address line then take the address of this type from ClubDB's
 * current record. ClubDB must therefore be on the right club before an address line is written.
 */
#include "entries/reports/QVRptMldClubs.h"

#include "data/competition/WKDatenAllg.h"
#include "data/export/ClubExport.h"
#include "data/schema/OLTables.h"
#include "framework/controls/AddControls.h"
#include "reports/window/AuswahlColumns.h"
#include "reports/window/ChosenLabels.h"

static constexpr int AdressLine = 2;

TQVRptMldClubsForm::TQVRptMldClubsForm(QWidget* owner)
    : TQVRptMldClubsForm(owner, "QVRptMldClubsForm") {
    CopiesTables = true;
}

TQVRptMldClubsForm::TQVRptMldClubsForm(QWidget* owner, const char* name, const TClubTables& tables)
    : TListForm(owner, name,
                {.Title = "Vereine", .ReportId = 2010002, .Help = 2200, .Size = {990, 680}}),
      ClubDB(AddTable(tables.Clubs)),
      AdressDB(AddTable(tables.Adressen)) {
    // Must exist before the checkboxes, which AddAdressCheckbox puts into it.
    gb_Adressen = AddGroup(gb_Settings, "gb_Adressen", "Adressen mit ausgeben");
    fld_ShowAdresse1 = AddAdressCheckbox("fld_ShowAdresse1", 1);
    fld_ShowAdresse2 = AddAdressCheckbox("fld_ShowAdresse2", 2);
    fld_ShowAdresse3 = AddAdressCheckbox("fld_ShowAdresse3", 3);

    DefineTableAuswahl(tables.Clubs,
                       {.Key = Club::ClubNr,
                        .Without = BckClubNr,
                        .SortBy = {Club::ClubNr},
                        .Name = Club::Ort,
                        .Vorname = Club::Abk},
                       ClubColumns());
    SetRecordTable(ClubDB, Club::ClubNr);
    Fields({
        {Feld::Num1.As("Club_Num1"), Number(ClubDB, Club::Num1)},
        {Feld::Num2.As("Club_Num2"), Number(ClubDB, Club::Num2)},
        {Feld::Text1.As("Club_Text1"), Text(ClubDB, Club::Text1)},
        {Feld::Text2.As("Club_Text2"), Text(ClubDB, Club::Text2)},
        ClubFelder(ClubDB, KeyReaderForField(ClubDB, Club::ClubNr)),
    });
    // The address number is worked out from the current club and adressTyp_ at each call, so one
    // definition serves all three types.
    Line(AdressLine)
        .Add({
            {Feld::AdrTyp, [this] { return GetAdressTypText(adressTyp_); }},
            AdressFelder(AdressDB, [this] { return GetClubAdressIdNr(ClubDB, adressTyp_); }),
        });
}

TZNCheckbox* TQVRptMldClubsForm::AddAdressCheckbox(const char* name, int typ) {
    // Each type has its own setting, such as "Adr2" for type 2. The value typ == 1 is true for the
    // first type alone.
    return FormSettings.Bind(AddCheckbox(gb_Adressen, name, GetNativeAdressTypText(typ)),
                             "Adr" + QString::number(typ), typ == 1, objectName());
}

std::vector<int> TQVRptMldClubsForm::SelectedAdressTypen() const {
    // Filled in ascending order, which also decides the order of the lines and of the addresses on
    // a label.
    std::vector<int> typen;
    if (fld_ShowAdresse1->isChecked()) typen.push_back(1);
    if (fld_ShowAdresse2->isChecked()) typen.push_back(2);
    if (fld_ShowAdresse3->isChecked()) typen.push_back(3);
    return typen;
}

// --- Report and labels ---

void TQVRptMldClubsForm::SetListTitel() {
    TListForm::SetListTitel();
    ReportWriter.HTMLColorZeile[1] = true;
}

void TQVRptMldClubsForm::WriteRecord(int clubNr, TGridRecord) {
    if (!LocateRecord(clubNr)) return;
    WriteLine(1, clubNr);
    for (const int typ : SelectedAdressTypen()) {
        adressTyp_ = typ;
        const int idNr = GetClubAdressIdNr(ClubDB, typ).toInt();
        // A club without this address still gets the line, with the number 0. With types 1 and 2
        // checked, each club thus has two address lines.
        WriteLine(AdressLine, AdressDB.Locate(Adress::IdNr, idNr) ? idNr : 0);
    }
}

void TQVRptMldClubsForm::DefineLabelFields() {
    TListForm::DefineLabelFields();
    // Makes the fields of the address line available to the label layout, in addition to those
    // that the base class defines.
    Line(AdressLine).InsertFeldDefsInto(LabelLayout);
}

// If the labels have address fields, clubs without a selected address get no label.
bool TQVRptMldClubsForm::GetsLabel(int clubNr) {
    if (clubNr == VakantClubNr) return false;
    const std::vector<int> typen = SelectedAdressTypen();
    // A layout counts as addressed if it contains the street or the town of an address.
    const bool isAddressed = std::ranges::any_of(LabelLayout.FeldListe, [](const auto& feld) {
        return feld.FeldId == Feld::Strasse || feld.FeldId == Feld::AdrOrt;
    });
    // With types 1 and 3 checked, a club that has only address 3 gets an addressed label, and one
    // that has only address 2 gets none. If no type is checked, nothing is filtered. The club must
    // be located first, because the address number is read from ClubDB's current record.
    return !isAddressed || typen.empty() || std::ranges::any_of(typen, [&](int typ) {
        return LocateRecord(clubNr) &&
               AdressDB.Locate(Adress::IdNr, GetClubAdressIdNr(ClubDB, typ));
    });
}

void TQVRptMldClubsForm::WriteLabels() {
    // Needs a name, so that it lives until the base class has written the labels.
    const TChosenLabels labels(*this, [this](int clubNr) { return GetsLabel(clubNr); });
    TListForm::WriteLabels();
}

// The first selected address fills the label's first address fields, the second one the next.
void TQVRptMldClubsForm::WriteLabelFields(int clubNr) {
    TListForm::WriteLabelFields(clubNr);
    if (!LocateRecord(clubNr)) return;
    int occurrence = 0;
    for (const int typ : SelectedAdressTypen()) {
        adressTyp_ = typ;
        // Counts the checked types, not the type numbers: with types 1 and 3 checked, address 3 is
        // the second occurrence. It stays the second even if the club has no address 1.
        WriteOnLabel(Line(AdressLine), ++occurrence);
    }
}

// --- CSV ---

QString TQVRptMldClubsForm::GetCSVHeader() {
    // Here and in GetCSVRecord the club's part is requested with true, so that header and lines
    // have the same columns.
    return WKOrArchivDaten().InitCSVLabel(CSVId) + ClubCSVLabel(true);
}

QString TQVRptMldClubsForm::GetCSVRecord(int clubNr) {
    return WKOrArchivDaten().InitCSVLine() + ClubCSVLine(clubNr, ClubDB, &AdressDB, true);
}
