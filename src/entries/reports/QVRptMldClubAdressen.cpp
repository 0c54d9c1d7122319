/*
 * Lists each existing address of each club, for the report, for labels and for CSV. FillMemAuswahl
 * walks through the clubs, adds a row for each address and notes in adressen_ the first club and
 * type of each address number. The report takes club and type from the row itself, while labels
 * and CSV get just the address number and look it up in adressen_, so the selection must be filled
 * before. For report and labels, LocateAdresseAndClub moves both tables to the records that the
 * fields then read.
 */
#include "entries/reports/QVRptMldClubAdressen.h"

#include "data/competition/WKDatenAllg.h"
#include "data/export/AdressExport.h"
#include "data/export/CSVWriter.h"
#include "data/export/ClubExport.h"
#include "framework/grid/GridRoutines.h"

namespace ClubAdresse { // the fields of the selection that no table has
constexpr auto Club = "Club";
constexpr auto AdressTyp = "AdressTyp";
} // namespace ClubAdresse

TQVRptMldClubAdressenForm::TQVRptMldClubAdressenForm(QWidget* owner)
    : TQVRptMldClubAdressenForm(owner, "QVRptMldClubAdressenForm", {}) {
    // Set here and not in the protected constructor, so a form derived through that one keeps the
    // inherited value.
    CopiesTables = true;
}

TQVRptMldClubAdressenForm::TQVRptMldClubAdressenForm(QWidget* owner, const char* name,
                                                     const TClubTables& tables)
    : TListForm(
          owner, name,
          {.Title = "Adressen Vereine", .ReportId = 2010006, .Help = 2200, .Size = {1220, 700}}),
      ClubDB(AddTable(tables.Clubs)),
      AdressDB(AddTable(tables.Adressen)) {
    DefineAuswahl();
    fld_SelectAdressTyp = AddSchnellauswahl(
        "fld_SelectAdressTyp", "Schnellauswahl",
        {GetNativeAdressTypText(1), GetNativeAdressTypText(2), GetNativeAdressTypText(3)},
        [this](TGridRecord row) {
            return tvReportAuswahl->Value(row, ClubAdresse::AdressTyp).toInt();
        });
    // The type isn't stored in either table, so its text comes from adressTyp_, which
    // LocateAdresseAndClub sets before a line is written.
    Fields({
        {Feld::AdrTyp, [this] { return GetAdressTypText(adressTyp_); }},
        ClubFelder(ClubDB, KeyReaderForField(ClubDB, Club::ClubNr)),
        AdressFelder(AdressDB, KeyReaderForField(AdressDB, Adress::IdNr)),
    });
}

// --- Selection ---

void TQVRptMldClubAdressenForm::DefineAuswahl() {
    // The key is the address's number, but it need not be unique here. If clubs 5 and 8 share
    // address 12, two rows have the key 12.
    DefineMemAuswahl({{Adress::IdNr, ftInteger},
                      {Club::ClubNr, ftInteger},
                      {ClubAdresse::Club, ftString},
                      {Club::Abk, ftString},
                      {Club::Nat, ftString},
                      {ClubAdresse::AdressTyp, ftInteger},
                      {Adress::Name, ftString},
                      {Adress::Vorname, ftString},
                      {Adress::PLZ, ftString},
                      {Adress::Strasse, ftString},
                      {Adress::Ort, ftString},
                      {Club::ClubOrt, ftString},
                      {Club::Region, ftString}},
                     {.Key = Adress::IdNr, .Name = Adress::Name, .Vorname = Adress::Vorname},
                     {
                         {Club::ClubNr, "Nr", 50},
                         {ClubAdresse::Club, "Vereinsname", 150},
                         {Club::Abk, "", 75},
                         {Club::Nat, "", 40},
                         {ClubAdresse::AdressTyp, "Typ", 75},
                         {Adress::Name, "Nachname", 115},
                         {Adress::Vorname, "", 85},
                         {Adress::PLZ, "", 60},
                         {Adress::Strasse, "", 140},
                         {Adress::Ort, "Adr. Ort", 145},
                         {Club::ClubOrt, "Club_Location", 145},
                         {Club::Region, "", 100},
                         {Adress::IdNr, "", 60, cvHidden},
                     });
    tvReportAuswahl->Column(Adress::PLZ).Alignment = Qt::AlignRight;
    TZNGridColumn& typ = tvReportAuswahl->Column(ClubAdresse::AdressTyp);
    typ.Alignment = Qt::AlignLeft;
    // The cell keeps the number 1 to 3, which the quick selection and WriteRecord read. Only the
    // display uses the name of the type.
    typ.OnGetDisplayText = [this](TGridRecord row, QString& text) {
        text = GetAdressTypText(tvReportAuswahl->Value(row, ClubAdresse::AdressTyp).toInt());
    };
    // Copied because the next statement replaces the handler. The copy still runs first, and the
    // new code acts only on clicks that it leaves unhandled.
    const auto sortByName = tvReportAuswahl->OnHeaderClick;
    tvReportAuswahl->OnHeaderClick =
        [this, sortByName](TZNGridColumn& column, Qt::KeyboardModifiers modifiers, bool& handled) {
            sortByName(column, modifiers, handled);
            if (handled || column.FieldName() != ClubAdresse::Club) return;
            ToggleSortByBoth(column, tvReportAuswahl->Column(Club::Abk), modifiers);
            handled = true;
        };
}

void TQVRptMldClubAdressenForm::FillMemAuswahl() {
    // Entries of an earlier selection would otherwise hide the new ones, since the first entry of
    // an address wins.
    adressen_.clear();
    for (ClubDB.First(); !ClubDB.Eof(); ClubDB.Next()) {
        for (int typ = 1; typ <= AnzClubAdressen; ++typ) {
            const QVariant idNr = GetClubAdressIdNr(ClubDB, typ);
            // Null converts to 0, so this skips missing numbers as well as numbers without an
            // address record. Locate also moves AdressDB to the address that the new row is filled
            // from.
            if (idNr.toInt() <= 0 || !AdressDB.Locate(Adress::IdNr, idNr)) continue;
            // The postal code is padded on the left to ten characters, so that sorting it as text
            // puts shorter codes first: "8000" comes before "10115", which would be the other way
            // round without the spaces.
            AppendAuswahlRow(
                {&ClubDB, &AdressDB}, // both have Ort; the address's Ort is used
                {{ClubAdresse::Club, ClubDB.FieldByName(Club::Ort).Value()},
                 {Adress::PLZ, AdressDB.FieldByName(Adress::PLZ).AsString().rightJustified(10)},
                 {ClubAdresse::AdressTyp, typ}});
            // Keeps the first club. If clubs 5 and 8 share address 12 and club 5 comes first,
            // labels and CSV use club 5 for it.
            if (adressen_.contains(idNr.toInt())) continue;
            adressen_[idNr.toInt()] = {idNr.toInt(), ClubDB.FieldByName(Club::ClubNr).Value(), typ};
        }
    }
}

// --- Report and labels ---

bool TQVRptMldClubAdressenForm::LocateAdresseAndClub(const TClubAdresse& adresse) {
    adressTyp_ = adresse.AdressTyp;
    // A Null club number ends the check before either table is moved.
    return !adresse.ClubNr.isNull() && AdressDB.Locate(Adress::IdNr, adresse.IdNr) &&
           ClubDB.Locate(Club::ClubNr, adresse.ClubNr);
}

bool TQVRptMldClubAdressenForm::LocateRecord(int idNr) {
    // For an unknown number, value() returns an entry whose ClubNr is Null, so the result is
    // false.
    return LocateAdresseAndClub(adressen_.value(idNr));
}

// Uses the row's club and address type, since several clubs may share an address.
void TQVRptMldClubAdressenForm::WriteRecord(int idNr, TGridRecord row) {
    if (LocateAdresseAndClub(
            {.IdNr = idNr,
             .ClubNr = tvReportAuswahl->Value(row, Club::ClubNr),
             .AdressTyp = tvReportAuswahl->Value(row, ClubAdresse::AdressTyp).toInt()})) {
        WriteLine(1, idNr);
    }
}

void TQVRptMldClubAdressenForm::WriteLabelFields(int idNr) {
    if (LocateRecord(idNr)) TListForm::WriteLabelFields(idNr);
}

// --- CSV ---

QString TQVRptMldClubAdressenForm::GetCSVHeader() {
    // The columns must stay in the order of GetCSVRecord: type, address, club. The false for the
    // club's part has to be the same in both.
    return WKOrArchivDaten().InitCSVLabel("0005") + CSVLabels({"Adr. Bezeichnung"}) +
           AdressCSVLabel() + ClubCSVLabel(false);
}

QString TQVRptMldClubAdressenForm::GetCSVRecord(int idNr) {
    const TClubAdresse adresse = adressen_.value(idNr);
    // An address that isn't in the selection gets an empty type instead of a name made from type
    // 0.
    const QString typ = adresse.ClubNr.isNull() ? QString() : GetAdressTypText(adresse.AdressTyp);
    return WKOrArchivDaten().InitCSVLine() + CSVTextColumns({typ}) +
           AdressCSVLine(idNr, &AdressDB) + ClubCSVLine(adresse.ClubNr, ClubDB, nullptr, false);
}
