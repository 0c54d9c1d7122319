// The fees and payments of teams in the entry import.
#include "data/competition/QVWKDaten.h"
#include "entries/import/QVRptMldImport.h"
#include "framework/basics/XMLAllg.h"
#include "imports/FeeTexts.h"

TKatStartgelder TQVRptMldImportForm::StartgelderOf(const QVariant& katNr) {
    return KatStartgelder(katNr, KatDB, ZuschlagOf(*AktWK()));
}

bool TQVRptMldImportForm::NeedsZuschlag(const TImportLine& line) const {
    const QString entryTime = IsXMLImport() ? line.Text(TeamFeld::EntryTime) : QString();
    const QDate entered = XMLStrToDateTime(entryTime).date(), late = AktWK()->MldLateDatum.date();
    return UseStgAdd && !(entered.isValid() && late.isValid() && entered < late);
}

// Stores the team's fee. If another program's list has just the usual fee of the class, computes
// the fee instead, since the list may lack the surcharge for late entries.
void TQVRptMldImportForm::SetStartgeld(const TImportLine& line, bool usesFileFeeForExisting) {
    TField& fee = TeilnDB.FieldByName(Teiln::IstStartgeld);
    const TField& kat = TeilnDB.FieldByName(Teiln::KatNr);
    const QVariant formerFee = fee.Value();
    const TKatStartgelder katFees = StartgelderOf(kat.Value());
    // A vacant place has no fee, so a team that takes it pays like a new team.
    const bool isNew = TeilnDB.State() == dsInsert || formerFee.isNull();
    std::optional<double> fileFee;
    if (isNew || usesFileFeeForExisting) fileFee = line.Amount(TeamFeld::Startgeld);
    const bool isUsual = !fileFee || (!line.IsFromOwnExport() && fileFee == katFees.FirstFee);
    double amount = isUsual ? formerFee.toDouble() : *fileFee;
    if (isUsual && isNew) {
        amount = katFees.FeeFor({.WithZuschlag = NeedsZuschlag(line)});
    } else if (isUsual && kat.OldValue() != kat.Value()) {
        amount = StartgeldAfterKatChange(formerFee.toDouble(), StartgelderOf(kat.OldValue()),
                                         katFees, NeedsZuschlag(line));
    }
    const bool isVakant = TeilnDB.FieldByName(Teiln::ClubNr).Value() == VakantClubNr;
    fee.SetValue(isVakant ? QVariant() : amount < 0 ? formerFee.toDouble() : amount);
    if (!formerFee.isNull() && fee.AsFloat() != formerFee.toDouble()) {
        NewStartgeldList += FeeChangeText(TeamText(), formerFee.toDouble(), fee.AsFloat());
    }
}

// Other programs' lists contain the paid amount instead of the mark "Bezahlt". Sets the mark if
// this amount covers the fee, and the amount or the fee has changed.
void TQVRptMldImportForm::MarkIfFullyPaid(const TImportLine& line, bool isPaymentNewInList) {
    const TField& stored = TeilnDB.FieldByName(Teiln::IstStartgeld);
    TField& mark = TeilnDB.FieldByName(Teiln::Bezahlt);
    const double fee = stored.AsFloat();
    const double paid = line.IsFromOwnExport() ? 0 : line.Amount(TeamFeld::Bezahlt).value_or(0);
    if (paid > 0 && (isPaymentNewInList || stored.Value() != stored.OldValue())) {
        if (ToCents(paid) >= ToCents(fee)) {
            mark.SetValue(true);
        } else {
            PartialPaymentList +=
                TeamText() + ": " + MLText("%1 von %2").arg(FeeText(paid), FeeText(fee));
        }
    }
    if (!mark.AsBoolean()) return;
    if (!mark.OldValue().toBool()) {
        const QVariant clubNr = TeilnDB.FieldByName(Teiln::ClubNr).Value();
        const double club = ClubDB.Lookup(Club::ClubNr, clubNr, Club::SG(1)).toDouble();
        return LogTeamChange("jetzt als bezahlt angekreuzt",
                             MLText("%1, beim Verein dazu %2").arg(FeeText(fee), FeeText(club)));
    }
    const double unpaid = fee - std::max(paid, stored.OldValue().toDouble());
    if (ToCents(unpaid) > 0)
        LogTeamChange("als bezahlt angekreuzt, aber jetzt teurer", FeeText(unpaid));
}
