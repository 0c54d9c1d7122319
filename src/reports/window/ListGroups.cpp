/*
 * Builds groups of report fields that lists add to their lines and labels. For classes, clubs and
 * addresses, a group pairs a function that declares the fields with one that loads their values at
 * output. The person fields read whatever record their table is at. The functions hold references
 * to the tables, so the tables must outlive the fields.
 */
#include "reports/window/ListGroups.h"

#include "data/export/AdressExport.h"
#include "data/export/ClubExport.h"
#include "data/export/KatExport.h"
#include "data/rules/XtraLNr.h"
#include "data/schema/FieldNames.h"
#include "framework/formats/ReportValues.h"

// isArchiv reaches only the declaration of the fields. Loading doesn't depend on it.
TListField KatFelder(TDataSet& katDB, TListKey katNr, bool isArchiv) {
    return {[isArchiv](ILabelFieldDefs& defs) { KatLabelFields(defs, isArchiv); },
            [&katDB, katNr](ILabelFields& to, const TListFormats&, int) {
                // The key is read at each output, not when the list is declared, so it follows the
                // current record of the table it comes from.
                KatLabelLoad(to, katNr(), katDB);
            }};
}

TListField ClubFelder(TDataSet& clubDB, TListKey clubNr) {
    return {ClubLabelFields, [&clubDB, clubNr](ILabelFields& to, const TListFormats&, int) {
                ClubLabelLoad(to, clubNr(), clubDB);
            }};
}

TListField AdressFelder(TDataSet& adressDB, TListKey idNr) {
    return {AdressLabelFields,
            [&adressDB, idNr](ILabelFields& to, const TListFormats& formats, int occurrence) {
                // The name layout comes from the formats of the current output, so a changed
                // setting needs no new declaration.
                AdressLabelLoad(to, idNr(), &adressDB, occurrence, formats.NameLayout);
            }};
}

TListValue Leg(TDataSet& teilnStDB) {
    // An LNr that is null or not a number reaches LegText as 0.
    return FormattedField(teilnStDB, TeilnSt::LNr,
                          [](const QVariant& lNr) { return LegText(lNr.toInt()); });
}

std::vector<TListField> PersonFelder(TDataSet& teilnStDB) {
    return {
        {Feld::Name, PersonName(teilnStDB)},
        {Feld::Nachname, Text(teilnStDB, TeilnSt::Name)},
        {Feld::Vorname, Text(teilnStDB, TeilnSt::Vorname)},
        {Feld::Jgg, FormattedField(teilnStDB, TeilnSt::Jgg, Int2FeldToRptStr)},
        {Feld::Geschlecht, FormattedField(teilnStDB, TeilnSt::Maennlich, GeschlechtFeldToRptStr)},
        {Feld::DBIdNr, Text(teilnStDB, TeilnSt::DBIdNr)},
        {Feld::IOFIdNr, Text(teilnStDB, TeilnSt::IOFIdNr)},
        {Feld::ChipNr, PositiveNumber(teilnStDB, TeilnSt::ChipNr)},
    };
}

std::vector<TListField> LaeuferFelder(TDataSet& teilnStDB) {
    std::vector<TListField> felder = PersonFelder(teilnStDB);
    // The leg goes in front of the fields from PersonFelder. The two chip fields below follow at
    // the end.
    felder.emplace(felder.begin(), Feld::LNr, Leg(teilnStDB));
    felder.emplace_back(Feld::ChipNrBck, PositiveNumber(teilnStDB, TeilnSt::ChipNrBck));
    felder.emplace_back(Feld::MietChip, CrossIfTrue(teilnStDB, TeilnSt::MietChip));
    return felder;
}
