#include "entries/reports/QVRptMldTeilnStAdressen.h"

#include "data/competition/QVWKDaten.h"
#include "data/export/AdressExport.h"
#include "data/export/CSVWriter.h"
#include "data/export/ClubExport.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/names/LookupTexts.h"
#include "framework/formats/ReportValues.h"

static constexpr auto ClubText = "Club"; // a field of the selection

TQVRptMldTeilnStAdressenForm::TQVRptMldTeilnStAdressenForm(QWidget* owner)
    : TListForm(owner, "QVRptMldTeilnStAdressenForm",
                {.Title = "Adressen Teilnehmer", .ReportId = 2010019, .Size = {1220, 700}}) {
    CopiesTables = true;
    DefineAuswahl();
    SetRecordTable(TeilnStDB, TeilnSt::IdNr);
    AddJoin(AdressDB, Adress::IdNr, KeyReaderForField(TeilnStDB, TeilnSt::AdressIdNr));
    AddJoin(TeilnDB, Teiln::IdNr, KeyReaderForField(TeilnStDB, TeilnSt::StIdNr));

    const TListKey katNr = KeyReaderForField(TeilnDB, Teiln::KatNr);
    Fields({
        {Feld::StartNr, Number(TeilnDB, Teiln::StartNr)},
        {Feld::KatKurz.As("Kat"), [this, katNr] { return GetKatKurz(katNr(), KatDB); }},
        {Feld::KatLang.As("Kategorie"), [this, katNr] { return GetKatLang(katNr(), KatDB); }},
        {Feld::StBez, Text(TeilnDB, Teiln::StBez)},
        {Feld::LNr, Leg(TeilnStDB)},
        AdressFelder(AdressDB, KeyReaderForField(AdressDB, Adress::IdNr)),
        ClubFelder(ClubDB, KeyReaderForField(TeilnDB, Teiln::ClubNr)),
    });
    // In the list, these fields contain the runner's name; on labels, the name in the address.
    Line(1).Add({
        {Feld::AdrName, PersonName(TeilnStDB)},
        {Feld::AdrNachname, Text(TeilnStDB, TeilnSt::Name)},
        {Feld::AdrVorname, Text(TeilnStDB, TeilnSt::Vorname)},
    });
}

// --- Selection ---

void TQVRptMldTeilnStAdressenForm::DefineAuswahl() {
    DefineMemAuswahl({{TeilnSt::IdNr, ftInteger},
                      {Teiln::StartNr, ftInteger},
                      {TeilnSt::LNr, ftInteger},
                      {ClubText, ftString},
                      {Teiln::StBez, ftString},
                      {Kat::KatKurz, ftString},
                      {TeilnSt::Name, ftString},
                      {TeilnSt::Vorname, ftString},
                      {Adress::PLZ, ftString},
                      {Adress::Strasse, ftString},
                      {Adress::Ort, ftString}},
                     {.Key = TeilnSt::IdNr,
                      .SortBy = {TeilnSt::Name, TeilnSt::Vorname},
                      .Name = TeilnSt::Name,
                      .Vorname = TeilnSt::Vorname},
                     {
                         {TeilnSt::IdNr, "Eingabereihenfolge", 60, cvHidden},
                         {TeilnSt::Name, "Nachname", 120},
                         {TeilnSt::Vorname, "", 100},
                         {Teiln::StartNr, "Startnr", 60},
                         {ClubText, "", 220},
                         {Teiln::StBez, "Bez", 80},
                         {TeilnSt::LNr, "QV_Strecke", 60},
                         {Kat::KatKurz, "Kategorie", 80},
                         {Adress::PLZ, "", 60},
                         {Adress::Strasse, "", 150},
                         {Adress::Ort, "Adr. Ort", 160},
                     });
    tvReportAuswahl->Column(Adress::PLZ).Alignment = Qt::AlignRight;
    ShowColumnAsLeg(TeilnSt::LNr);
}

void TQVRptMldTeilnStAdressenForm::FillMemAuswahl() {
    for (TeilnStDB.First(); !TeilnStDB.Eof(); TeilnStDB.Next()) {
        const int adressIdNr = TeilnStDB.FieldByName(TeilnSt::AdressIdNr).AsInteger();
        if (adressIdNr <= 0 || !AdressDB.Locate(Adress::IdNr, adressIdNr) ||
            !TeilnDB.Locate(Teiln::IdNr, TeilnStDB.FieldByName(TeilnSt::StIdNr).Value())) {
            continue;
        }
        AppendAuswahlRow(
            {&AdressDB, &TeilnDB, &TeilnStDB}, // fields with the same name come from the runner
            {{TeilnSt::LNr, SortLNr(TeilnStDB.FieldByName(TeilnSt::LNr).AsInteger())},
             {Adress::PLZ, AdressDB.FieldByName(Adress::PLZ).AsString().rightJustified(10)},
             {ClubText, GetClubText(TeilnDB.FieldByName(Teiln::ClubNr).Value(), ClubDB, false)},
             {Kat::KatKurz, GetKatKurz(TeilnDB.FieldByName(Teiln::KatNr).Value(), KatDB)}});
    }
}

// --- Labels ---

void TQVRptMldTeilnStAdressenForm::WriteLabelFields(int idNr) {
    if (LocateRecord(idNr)) TListForm::WriteLabelFields(idNr);
}

// --- CSV ---

QString TQVRptMldTeilnStAdressenForm::GetCSVHeader() {
    return AktWK()->InitCSVLabel("0019") + CSVLabels({"Stnr", "Lnr", "Bez", "Kategorie"}) +
           ClubCSVLabel(false) + AdressCSVLabel();
}

QString TQVRptMldTeilnStAdressenForm::GetCSVRecord(int idNr) {
    if (!LocateRecord(idNr)) return AktWK()->InitCSVLine() + CSVValueColumns({"???"});
    return AktWK()->InitCSVLine() +
           CSVValueColumns({IntFeldToRptStrNull(TeilnDB.FieldByName(Teiln::StartNr).Value()),
                            LegText(TeilnStDB.FieldByName(TeilnSt::LNr).AsInteger())}) +
           CSVTextColumns({TeilnDB.FieldByName(Teiln::StBez).AsString(),
                           GetKatLang(TeilnDB.FieldByName(Teiln::KatNr).Value(), KatDB)}) +
           ClubCSVLine(TeilnDB.FieldByName(Teiln::ClubNr).Value(), ClubDB, nullptr, false) +
           AdressCSVLine(TeilnStDB.FieldByName(TeilnSt::AdressIdNr).Value(), &AdressDB);
}
