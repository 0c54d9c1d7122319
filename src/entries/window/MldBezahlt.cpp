// The sums that the mark "Bezahlt" means, for the focused team and in the view of clubs.
#include "data/schema/FieldNames.h"
#include "entries/rules/Rechnung.h"
#include "entries/window/QVMldTeilnehmer.h"
#include "framework/basics/ZNML.h"
#include "framework/formats/ReportValues.h"

// The team as it is stored. It is asked for beside a save, which must not fail by it.
static void
ReadStaffel(int team,
            const std::function<void(const TMldStaffel& staffel, const TRechnung& bill)>& use) try {
    AktWK()->FetchWKCfg(); // another PC may have changed the prices
    const TMeldungen meldungen = ReadMeldungen(*AktWK(), team);
    const TMldStaffel* const staffel = meldungen.FindStaffel(team);
    if (staffel) use(*staffel, StaffelRechnung(*staffel, *AktWK()));
} catch (const EDatabaseError& error) {
    qWarning().noquote() << error.what();
}

void TQVMldTeilnehmerForm::StoreBezahlt(const std::function<void()>& store) {
    const TField &idNr = WorkDB.FieldByName(Teiln::IdNr),
                 &mark = WorkDB.FieldByName(Teiln::Bezahlt);
    TCents before = 0;
    if (WorkDB.State() != dsInsert && (mark.AsBoolean() || mark.OldValue().toBool())) {
        ReadStaffel(idNr.AsInteger(), [&](auto&, auto& bill) { before = bill.Bezahlt; });
    }
    store();
    const int team = idNr.AsInteger();
    if (!mark.AsBoolean() || saved_.Team == team) return;
    saved_ = {team, before};
    PostCall(this, [this] { // the save clears the hint
        if (const QString text = BezahltText(); !text.isEmpty()) WriteHint(text);
    });
}

QString TQVMldTeilnehmerForm::BezahltText() {
    const auto [team, before] = std::exchange(saved_, {});
    QString text;
    if (team == 0) return text;
    ReadStaffel(team, [&text, before](const TMldStaffel& staffel, const TRechnung& bill) {
        const TCents more = bill.Summe() - staffel.IstStartgeld;
        // The fee stands beside the mark.
        if (bill.Bezahlt == before || (before == 0 && more == 0)) return;
        const auto betrag = [](TCents cents) { return BetragFeldToRptStr(FromCents(cents)); };
        QStringList parts{staffel.StartNr.toString(), staffel.Name(), staffel.Kat->KatKurz};
        parts.removeAll(QString());
        text = parts.join("  ") + "    " +
               MLText("Bezahlt: %1 (Startgeld %2, Leihchips und Xtra-Laeufer %3)")
                   .arg(betrag(bill.Bezahlt), betrag(staffel.IstStartgeld), betrag(more));
        if (before != 0) text += ", " + MLText("vorher %1").arg(betrag(before));
    });
    return text;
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
