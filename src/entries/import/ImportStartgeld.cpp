// What teams have to pay that the entry import writes.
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

// In lists from elsewhere the usual fee of its class says nothing of a team: who is late pays more.
void TQVRptMldImportForm::SetStartgeld(const TImportLine& line, bool isNews) {
    TField& fee = TeilnDB.FieldByName(Teiln::IstStartgeld);
    const TField& kat = TeilnDB.FieldByName(Teiln::KatNr);
    const QVariant own = fee.Value();
    const TKatStartgelder asked = StartgelderOf(kat.Value());
    const bool isNew = TeilnDB.State() == dsInsert || own.isNull(); // or was a vacant place
    std::optional<double> stated;
    if (isNew || isNews) stated = line.Amount(TeamFeld::Startgeld);
    const bool isUsual = !stated || (!line.IsFromOwnExport() && stated == asked.FirstFee);
    double amount = isUsual ? own.toDouble() : *stated;
    if (isUsual && isNew) {
        amount = asked.FeeFor({.WithZuschlag = NeedsZuschlag(line)});
    } else if (isUsual && kat.OldValue() != kat.Value()) {
        amount = StartgeldAfterKatChange(own.toDouble(), StartgelderOf(kat.OldValue()), asked,
                                         NeedsZuschlag(line));
    }
    const bool isVakant = TeilnDB.FieldByName(Teiln::ClubNr).Value() == VakantClubNr;
    fee.SetValue(isVakant ? QVariant() : amount < 0 ? own.toDouble() : amount);
    if (!own.isNull() && fee.AsFloat() != own.toDouble()) {
        NewStartgeldList += FeeChangeText(TeamText(), own.toDouble(), fee.AsFloat());
    }
}

// Our own lists have the mark, others the amount. What was paid before may do for another fee.
void TQVRptMldImportForm::SetBezahlt(const TImportLine& line, bool isNews) {
    const TField& stored = TeilnDB.FieldByName(Teiln::IstStartgeld);
    TField& mark = TeilnDB.FieldByName(Teiln::Bezahlt);
    const double fee = stored.AsFloat();
    const double paid = line.IsFromOwnExport() ? 0 : line.Amount(TeamFeld::Bezahlt).value_or(0);
    if (paid > 0 && (isNews || stored.Value() != stored.OldValue())) {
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
    const double open = fee - std::max(paid, stored.OldValue().toDouble());
    if (ToCents(open) > 0)
        LogTeamChange("als bezahlt angekreuzt, aber jetzt teurer", FeeText(open));
}
