/*
 * Offers the archive's runners one by one in a selection that is built in memory, since its rows
 * combine runner, address, club and class. DefineAuswahl declares the fields, and FillMemAuswahl
 * fills them by the same names, so a new field must be added in both. AdressIdNr is an internal
 * column of each row, by which the button "Nur Adressen" finds the runners with an address.
 */
#include "archive/lists/OLRptArchivTeilnehmer.h"

#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/grid/GridEditors.h"
#include "tables/dataset/RecordReader.h"

static constexpr auto ClubText = "Club"; // a field of the selection

TOLRptArchivTeilnehmerForm::TOLRptArchivTeilnehmerForm(QWidget* owner)
    : TOLRptArchivTeilnBaseForm(owner, "OLRptArchivTeilnehmerForm", "Archiv - Teilnehmer einzeln",
                                8010005) {
    // Replaces the width of 1040 set by the base, to make room for the many columns.
    SetListInfo({.Size = {1340, 700}});
    DefineAuswahl();
    btn_SelectAdressen = Named("btn_SelectAdressen", new TZNButton);
    btn_SelectAdressen->setText("Nur Adressen");
    btn_SelectAdressen->setToolTip("Nur die Teilnehmer mit Adressen auswaehlen");
    btn_SelectAdressen->OnClick = [this] { btn_SelectAdressenClick(); };
    AuswahlMenu->Items->addWidget(btn_SelectAdressen, 0, Qt::AlignVCenter);
    // Adds to the line that the base constructor has already filled. The address is found through
    // the number in TeilnDB's current runner.
    Line(1).Add({AdressFelder(AdressDB, KeyReaderForField(TeilnDB, ArTeiln::AdressIdNr))});
}

void TOLRptArchivTeilnehmerForm::DefineAuswahl() {
    // Shows the ranking points with three decimals. It is passed to the column RangPunkte below.
    const TGridCells points(ftFloat, [](TZNGridColumn& column) {
        column.SetProperties<TGridCurrencyProperties>().Decimals = 3;
    });
    // The first list declares the stored fields with their types, the last one the columns with
    // title and width. ClubText and KatKurz are not fields of the runners' table, so
    // FillMemAuswahl must supply them itself.
    DefineMemAuswahl({{ArTeiln::IdNr, ftInteger},
                      {ArTeiln::Name, ftString},
                      {ArTeiln::Vorname, ftString},
                      {ClubText, ftString},
                      {ArKat::KatKurz, ftString},
                      {ArTeiln::ChipNr, ftInteger},
                      {ArTeiln::ChipNrDaze, ftInteger},
                      {ArTeiln::DBIdNr, ftString},
                      {ArTeiln::IOFIdNr, ftString},
                      {ArTeiln::Rang, ftInteger},
                      {ArTeiln::RangPunkte, ftFloat},
                      {Adress::PLZ, ftString},
                      {Adress::Ort, ftString},
                      {Adress::Strasse, ftString},
                      {ArTeiln::AdressIdNr, ftInteger}},
                     {.Key = ArTeiln::IdNr,
                      .SortBy = {ArTeiln::Name, ArTeiln::Vorname},
                      .Name = ArTeiln::Name,
                      .Vorname = ArTeiln::Vorname},
                     {
                         {ArTeiln::IdNr, "Eingabereihenfolge", 110},
                         {ArTeiln::Name, "Nachname", 120},
                         {ArTeiln::Vorname, "", 90},
                         {ClubText, "Verein", 150},
                         {ArKat::KatKurz, "Kategorie", 70},
                         {ArTeiln::ChipNr, "Chipnr SI", 80},
                         {ArTeiln::ChipNrDaze, "Chipnr Daze", 95},
                         {ArTeiln::DBIdNr, "DB Id", 75},
                         {ArTeiln::IOFIdNr, "IOF Id", 60},
                         {ArTeiln::Rang, "", 50},
                         {ArTeiln::RangPunkte, "Ranglistenpunkte", 110, cvShown, points},
                         {Adress::PLZ, "", 55},
                         {Adress::Ort, "Adr. Ort", 105},
                         {Adress::Strasse, "", 120},
                         {ArTeiln::AdressIdNr, "", 60, cvInternal},
                     });
}

void TOLRptArchivTeilnehmerForm::FillMemAuswahl() {
    // Reads all addresses once into a hash by number, so that the loop over the runners needs no
    // search in the address table.
    QHash<int, TAuswahlValues> adressen;
    for (TRecordReader adresse(AdressDB); adresse.Next();) {
        adressen[adresse[Adress::IdNr].toInt()] = {{Adress::PLZ, adresse[Adress::PLZ]},
                                                   {Adress::Ort, adresse[Adress::Ort]},
                                                   {Adress::Strasse, adresse[Adress::Strasse]}};
    }
    // The field follows TeilnDB's current record, so it is fetched once and read anew for each
    // runner.
    const TField& adressIdNr = TeilnDB.FieldByName(ArTeiln::AdressIdNr);
    for (TeilnDB.First(); !TeilnDB.Eof(); TeilnDB.Next()) {
        TAuswahlValues values;
        // A number that is not in the hash gives an empty list, so the runner still gets a row,
        // just without address. value() returns a copy, so adding club and class below doesn't
        // change the address for another runner with the same number.
        if (adressIdNr.AsInteger() > 0) values = adressen.value(adressIdNr.AsInteger());
        // The selection uses OrtAbk, while the printed line of the base uses AbkOrt.
        values.emplace_back(ClubText, ClubTexteOfCurrentRunner().OrtAbk);
        values.emplace_back(ArKat::KatKurz, KatTexteOfCurrentRunner().Kurz);
        // The fields that are not in values, such as name and card number, come from TeilnDB's
        // current runner.
        AppendAuswahlRow({&TeilnDB}, values);
    }
}

void TOLRptArchivTeilnehmerForm::btn_SelectAdressenClick() {
    const TWaitCursor wait;
    SelectRows([this](TGridRecord row) {
        // Uses the same test as FillMemAuswahl: an empty number or 0 means no address.
        return tvReportAuswahl->Value(row, ArTeiln::AdressIdNr).toInt() > 0;
    });
    // The click has moved the focus to the button. Back in the grid, the user can go on changing
    // the selection with the keyboard.
    tvReportAuswahl->setFocus();
}
