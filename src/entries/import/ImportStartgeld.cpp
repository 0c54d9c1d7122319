// What teams have to pay that the entry import writes.
#include "data/competition/QVWKDaten.h"
#include "entries/import/QVRptMldImport.h"
#include "framework/basics/XMLAllg.h"
#include "imports/FeeTexts.h"

TKatStartgelder TQVRptMldImportForm::StartgelderOf(const QVariant& katNr) {
    return KatStartgelder(katNr, KatDB, ZuschlagOf(*AktWK()));
}

double TQVRptMldImportForm::CalcStartgeld(const QVariant& katNr, const QString& entryTime) {
    const QDate entered = XMLStrToDateTime(entryTime).date(), late = AktWK()->MldLateDatum.date();
    const bool isEarly = entered.isValid() && late.isValid() && entered < late;
    return StartgelderOf(katNr).Of({.MitZuschlag = UseStgAdd && !isEarly});
}

// Whether the class asks for it. One without a fee asks for nothing.
bool TQVRptMldImportForm::IsStartgeldOfKat(const QVariant& katNr, double amount) {
    const TKatStartgelder kat = StartgelderOf(katNr);
    const std::optional<TStartgeldArt> art = kat.ArtOf(amount);
    return art && kat.Of({art->IstZweites}) > 0;
}

// That of the class itself is none, when the list names it only now.
bool TQVRptMldImportForm::IsFeeNews(const TImportLine& news, const TImportLine& former) {
    const QString fee = news.Text(TeamFeld::Startgeld);
    const QVariant katNr = TeilnDB.FieldByName(Teiln::KatNr).Value();
    return !fee.isEmpty() &&
           (!former.Text(TeamFeld::Startgeld).isEmpty() || !IsStartgeldOfKat(katNr, AmountOf(fee)));
}

void TQVRptMldImportForm::SetStartgeld(const TImportLine& line, bool isNews) {
    TField& fee = TeilnDB.FieldByName(Teiln::IstStartgeld);
    const TField &kat = TeilnDB.FieldByName(Teiln::KatNr),
                 &club = TeilnDB.FieldByName(Teiln::ClubNr);
    const QVariant own = fee.Value(), katNr = kat.Value();
    const bool isNew = TeilnDB.State() == dsInsert;
    // In another class a team stays late, or in time, and takes only along what was decided.
    std::optional<TStartgeldArt> art;
    if (!own.isNull() && kat.OldValue() != katNr) {
        art = StartgelderOf(kat.OldValue()).ArtOf(own.toDouble());
    }
    // A place that was vacant has none yet.
    const bool isOpen = isNew || (own.isNull() && club.OldValue().toInt() <= 0) || art;
    std::optional<double> amount = line.Amount(TeamFeld::Startgeld);
    // Where neither the list nor the class has a fee, it is what was paid.
    const double paid = line.IsOwn() ? 0 : line.Amount(TeamFeld::Bezahlt).value_or(0);
    if (!amount && StartgelderOf(katNr).Erstes <= 0 && paid > own.toDouble()) {
        amount = paid;
        isNews = true;
    }
    fee.SetValue(amount.value_or(0));
    const double stated = fee.AsFloat();
    // Whoever changes a class by its short name alone leaves number and fee of the former one. Nor
    // does another list know of a class that the desk has changed.
    const int lineKatNr =
        line.IsOwn() ? line.Int(TeamFeld::KatNr) : FindKatOfTeam(KatDB, line).value_or(0);
    KatDB.Locate(Kat::KatNr, katNr);
    const bool isLeft = lineKatNr != katNr.toInt() && IsStartgeldOfKat(lineKatNr, stated);
    const TKatStartgelder asked = StartgelderOf(katNr);
    // Whoever knows no late fee names the usual one, to which the surcharge is added.
    const bool isUsual = (art ? art->MitZuschlag : UseStgAdd) && (isNew || !line.IsOwn()) &&
                         stated > 0 && stated == asked.Erstes;
    const bool isStated = amount && !isLeft && !isUsual;
    if (!isStated) {
        const QString entryTime = IsXMLImport() ? line.Text(TeamFeld::EntryTime) : QString();
        const double calculated = art ? asked.Of(*art) : CalcStartgeld(katNr, entryTime);
        fee.SetValue(club.Value() == VakantClubNr ? QVariant() : std::max(calculated, 0.0));
    }
    if (isOpen || isNews || (line.IsOwn() && isStated && !IsStartgeldOfKat(katNr, stated))) {
        if (!own.isNull() && fee.AsFloat() != own.toDouble()) {
            StartgeldNeuList += NewFeeText(TeamText(), own.toDouble(), fee.AsFloat());
        }
    } else {
        fee.SetValue(own);
        if (isStated && stated != own.toDouble()) {
            StartgeldBleibtList += KeptFeeText(TeamText(), own.toDouble(), stated);
        }
    }
}

// Our own lists have the mark, others the amount. What was paid before may do for another fee.
void TQVRptMldImportForm::SetBezahlt(const TImportLine& line, bool isNews) {
    const TField& stored = TeilnDB.FieldByName(Teiln::IstStartgeld);
    TField& mark = TeilnDB.FieldByName(Teiln::Bezahlt);
    const double fee = stored.AsFloat();
    const double paid = line.IsOwn() ? 0 : line.Amount(TeamFeld::Bezahlt).value_or(0);
    if (paid > 0 && (isNews || stored.Value() != stored.OldValue())) {
        if (ToCents(paid) >= ToCents(fee)) {
            mark.SetValue(true);
        } else {
            TeilzahlungList +=
                TeamText() + ": " + MLText("%1 von %2").arg(FeeText(paid), FeeText(fee));
        }
    }
    if (!mark.AsBoolean()) return;
    if (!mark.OldValue().toBool()) {
        const QVariant clubNr = TeilnDB.FieldByName(Teiln::ClubNr).Value();
        const double club = ClubDB.Lookup(Club::ClubNr, clubNr, Club::SG(1)).toDouble();
        return TellTeam("jetzt als bezahlt angekreuzt",
                        MLText("%1, beim Verein dazu %2").arg(FeeText(fee), FeeText(club)));
    }
    const double open = fee - std::max(paid, stored.OldValue().toDouble());
    if (ToCents(open) > 0) TellTeam("als bezahlt angekreuzt, aber jetzt teurer", FeeText(open));
}
