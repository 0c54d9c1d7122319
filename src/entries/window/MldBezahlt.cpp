// What teams owe that are marked as paid. Zahlungen.h has the rules.
#include "data/rules/StaffelTables.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "entries/window/BezahltFrage.h"
#include "entries/window/QVMldTeilnehmer.h"

// It is asked for beside a save, which must not fail by it.
static TStaffelSummen ReadTeam(int team) try {
    return ReadSummen(*AktWK(), team);
} catch (const EDatabaseError& error) {
    qWarning().noquote() << error.what();
    return {};
}

// Only what is stored here counts: another PC asks for its own changes.
void TQVMldTeilnehmerForm::StoreBezahlt(const std::function<void()>& store) {
    const TField &idNr = WorkDB.FieldByName(Teiln::IdNr), &mark = WorkDB.FieldByName(Teiln::Bezahlt);
    const bool isVakant = WorkDB.FieldByName(Teiln::ClubNr).Value() == VakantClubNr;
    if (!mark.AsBoolean() && !mark.OldValue().toBool() && !isVakant) { // most have no mark
        unbezahlt_ = {};
        return store();
    }
    const bool isNew = WorkDB.State() == dsInsert;
    const TStaffelSummen before = isNew ? TStaffelSummen() : ReadTeam(idNr.AsInteger());
    store();
    const int team = idNr.AsInteger();
    const bool wasMarked = !before.empty() && before.at(team).Bezahlt;
    if (!wasMarked || team != unbezahlt_.Team) {
        unbezahlt_ = {team, 0, mark.AsBoolean() && (isNew || hatPlatz_)};
    }
    if (unbezahlt_.IstNeu) return;
    for (const TUnterschied& each : FolgeZahlungen(*AktWK(), before, team)) {
        unbezahlt_.Mehr += each.Jetzt - each.Vorher;
    }
}

void TQVMldTeilnehmerForm::RemoveTeiln(const QVariant& team, const QString& seen,
                                       const std::function<void(TStaffelTables&)>& remove) {
    const TStaffelSummen before = ReadTeam(team.toInt());
    ChangePlaetze([&](TStaffelTables& staffeln) {
        if (staffeln.LocateSeen(team, seen)) remove(staffeln);
    });
    FolgeZahlungen(*AktWK(), before, team.toInt());
    unbezahlt_ = {};
}

void TQVMldTeilnehmerForm::LeaveBezahlt() {
    if (!WorkDB.Active()) return;
    const bool isAtTeam = View() == vwTeiln && WorkDB.State() != dsInsert && !WorkDB.IsEmpty();
    if (isAtTeam && WorkDB.FieldByName(Teiln::IdNr).AsInteger() == unbezahlt_.Team) return;
    if (!isAtTeam && unbezahlt_.IstNeu) return; // the empty row behind a new team
    const auto left = std::exchange(unbezahlt_, {});
    if (left.Mehr == 0) return;
    // The grid is still on its way to another row.
    PostCall(this, [this, left] { AskBezahlt(left.Team, left.Mehr); });
}

void TQVMldTeilnehmerForm::AskBezahlt(int team, TCents mehr) {
    if (mehr == 0 || !AktWK()) return;
    for (const auto& [idNr, now] : ReadSummen(*AktWK(), team)) {
        // Somebody may have set the mark anew, or taken it.
        if (!now.Bezahlt || now.Gezahlt == now.Summe) continue;
        FrageBezahlt(this, {{idNr, now.Name, now.Summe - mehr, now.Summe}});
    }
}

void TQVMldTeilnehmerForm::AskBezahlte() {
    const std::optional<TStaffelSummen> before = std::exchange(summenVorher_, {});
    if (before) FrageBezahlt(this, FolgeZahlungen(*AktWK(), *before));
}

// The view asks for every row it draws, so all clubs are summed at once.
double TQVMldTeilnehmerForm::GetClubBezahlt(int clubNr) {
    if (!bezahlt_) {
        bezahlt_.emplace();
        for (const auto& [idNr, staffel] : ReadSummen(*AktWK())) {
            (*bezahlt_)[staffel.ClubNr] += staffel.Gezahlt;
        }
    }
    return FromCents(bezahlt_->value(clubNr));
}
