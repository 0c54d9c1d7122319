// What the mark "Bezahlt" means: all that the team costs now is paid.
#include "data/rules/Strecken.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "entries/rules/Rechnung.h"
#include "entries/window/QVMldTeilnehmer.h"
#include "framework/basics/ZNML.h"
#include "framework/formats/ReportValues.h"

static QString Betrag(TCents cents) {
    return BetragFeldToRptStr(FromCents(cents));
}

void TQVMldTeilnehmerForm::FrageUnterschied(IEingabeCheck& check) {
    const TField &fee = WorkDB.FieldByName(Teiln::IstStartgeld),
                 &rented = TeilnStDB.FieldByName(TeilnSt::MietChip);
    TField& mark = WorkDB.FieldByName(Teiln::Bezahlt);
    if (!mark.AsBoolean() || !mark.OldValue().toBool()) return;
    AktWK()->FetchWKCfg(); // another PC may have changed the prices
    TCents more = ToCents(fee.AsFloat()) - ToCents(fee.OldValue().toDouble());
    if (IsDetailEdited()) {
        more += (rented.AsBoolean() - rented.OldValue().toBool()) * ToCents(AktWK()->MietChipPreis);
        const bool isXtra = TeilnStDB.FieldByName(TeilnSt::Xtra).AsBoolean() &&
                            TLaeufer::Edited(TeilnStDB).IsLeer() && !TLaeufer(TeilnStDB).IsLeer();
        const QVariant kat = WorkDB.FieldByName(Teiln::KatNr).Value();
        if (isXtra) more += ToCents(KatDB.Lookup(Kat::KatNr, kat, Kat::StartgeldXtra).toDouble());
    }
    if (more == 0) return;
    if (more > 0) {
        const QString question =
            MLText("Ist der Unterschied (%1) auch bezahlt?").arg(Betrag(more)) + '\n' +
            MLText("Bei \"Nein\" fehlt er beim Verein unter \"Bezahlt\".");
        edited_.AnVerein = check.FrageNein({}, question) ? 0 : -more;
    } else { // what is missing there goes again with the card that is given back
        const QVariant clubNr = WorkDB.FieldByName(Teiln::ClubNr).Value();
        const double paid = TOwnTable(ClubDB).Lookup(Club::ClubNr, clubNr, Club::SG(1)).toDouble();
        edited_.AnVerein = std::clamp<TCents>(-ToCents(paid), 0, -more);
    }
    if (edited_.AnVerein == 0) return;
    check.CheckEingabe(WorkDB, Teiln::ClubNr);
    check.CheckFehler();
    mark.SetValue(true); // so that the team is stored too
}

QString TQVMldTeilnehmerForm::BezahltText(const TDataSet& table) const try {
    if (&table == &KlKatDB) return {};
    const QVariant clubNr = table.FieldByName(Club::ClubNr).Value();
    const TCents club =
        ToCents(TOwnTable(ClubDB).Lookup(Club::ClubNr, clubNr, Club::SG(1)).toDouble());
    if (&table == &ClClubDB) {
        if (edited_.Gezahlt == 0 || edited_.Gezahlt == club) return {};
        return MLText("Bezahlt: %1, vorher %2").arg(Betrag(club), Betrag(edited_.Gezahlt));
    }
    if (!table.FieldByName(Teiln::Bezahlt).AsBoolean()) return {};
    AktWK()->FetchWKCfg();
    const int team = table.FieldByName(Teiln::IdNr).AsInteger();
    const TCents fee = ToCents(table.FieldByName(Teiln::IstStartgeld).AsFloat()),
                 paid = StaffelRechnung(team, *AktWK()).Bezahlt;
    if (paid == fee && club == 0) return {}; // the fee stands beside the mark
    return MLText("Bezahlt: %1 (Startgeld %2, Leihchips und Xtra-Laeufer %3), beim Verein dazu %4")
        .arg(Betrag(paid), Betrag(fee), Betrag(paid - fee), Betrag(club));
} catch (const EDatabaseError& error) { // it is saved, whatever fails here
    qWarning().noquote() << error.what();
    return {};
}

// The view asks for every row it draws, so all clubs are summed at once.
double TQVMldTeilnehmerForm::GetClubBezahlt(int clubNr) {
    if (!bezahlt_) {
        bezahlt_.emplace();
        const TMeldungen meldungen = ReadMeldungen(*AktWK());
        for (const auto& [idNr, staffel] : meldungen.Staffeln()) {
            (*bezahlt_)[staffel.Club->ClubNr] += StaffelRechnung(staffel, *AktWK()).Bezahlt;
        }
    }
    return FromCents(bezahlt_->value(clubNr));
}
