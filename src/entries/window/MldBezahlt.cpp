// Payments in the entry window. The mark "Bezahlt" means that everything the team owes now is paid.
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "entries/rules/Rechnung.h"
#include "entries/window/QVMldTeilnehmer.h"
#include "framework/basics/ZNML.h"

TCents TQVMldTeilnehmerForm::ComputeTeamBezahlt() const {
    if (!WorkDB.FieldByName(Teiln::Bezahlt).AsBoolean()) return 0;
    AktWK()->ReadWKCfgOrThrow(); // another PC may have changed the prices
    return StaffelRechnung(WorkDB.FieldByName(Teiln::IdNr).AsInteger(), *AktWK()).Bezahlt;
}

QString TQVMldTeilnehmerForm::BezahltChangeText(const TDataSet& table) const try {
    if (&table == &ClClubDB) {
        const TCents before = edited_.Gezahlt;
        const TCents paid = ToCents(table.FieldByName(Club::SG(1)).AsFloat());
        if (before == 0 || before == paid) return {};
        return MLText("Bezahlt: %1, vorher %2").arg(BetragText(paid), BetragText(before));
    }
    if (&table != &WorkDB || !table.FieldByName(Teiln::Bezahlt).AsBoolean()) return {};
    const TCents before = teamBezahlt_, paid = ComputeTeamBezahlt();
    if (paid == before) return {};
    if (before != 0) {
        return MLText(paid > before ? "Bezahlt: %1, vorher %2: %3 kassieren"
                                    : "Bezahlt: %1, vorher %2: %3 zurueckgeben")
            .arg(BetragText(paid), BetragText(before), BetragText(std::abs(paid - before)));
    }
    const TCents fee = ToCents(table.FieldByName(Teiln::IstStartgeld).AsFloat());
    const QVariant clubNr = table.FieldByName(Teiln::ClubNr).Value();
    const TCents club =
        ToCents(TTableCursor(ClubDB).Lookup(Club::ClubNr, clubNr, Club::SG(1)).toDouble());
    if (paid == fee && club == 0) return {}; // the fee is visible beside the mark
    return MLText("Bezahlt: %1 (Startgeld %2, Leihchips und Xtra-Laeufer %3), beim Verein dazu %4")
        .arg(BetragText(paid), BetragText(fee), BetragText(paid - fee), BetragText(club));
} catch (const EDatabaseError& error) { // the record is saved already
    qWarning().noquote() << error.what();
    return {};
}

void TQVMldTeilnehmerForm::ShowTeamBezahltHint() {
    ShowDefaultHint();
    if (const QString paid = BezahltChangeText(WorkDB); !paid.isEmpty()) WriteHint(paid);
}

// Adds up all clubs' payments at once, since the view asks for each row that it draws.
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
