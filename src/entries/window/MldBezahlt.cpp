// What teams owe that are marked as paid. Bezahlt.h has the rules.
#include "data/rules/StaffelTables.h"
#include "data/schema/FieldNames.h"
#include "entries/rules/Zahlungen.h"
#include "entries/window/BezahltFrage.h"
#include "entries/window/QVMldTeilnehmer.h"

// It is asked for beside a save, which must not fail by it.
static std::optional<TStaffelSumme> ReadMarked(int team) try {
    return ReadBezahlte(*AktWK(), team);
} catch (const EDatabaseError& error) {
    qWarning().noquote() << error.what();
    return {};
}

// Only what is stored here counts: another PC asks for its own changes.
void TQVMldTeilnehmerForm::StoreBezahlt(const std::function<void()>& store) {
    const bool isNew = WorkDB.State() == dsInsert;
    const bool isMarked = WorkDB.FieldByName(Teiln::Bezahlt).AsBoolean();
    const int team = WorkDB.FieldByName(Teiln::IdNr).AsInteger();
    const bool isOther = isNew || team != unbezahlt_.Team;
    if (isOther) unbezahlt_ = {team};
    const std::optional<TStaffelSumme> before =
        isNew || !isMarked ? std::nullopt : ReadMarked(team);
    store();
    if (isNew || !isMarked) {
        unbezahlt_ = {};
        if (isMarked) unbezahlt_ = {WorkDB.FieldByName(Teiln::IdNr).AsInteger(), 0, true};
        return;
    }
    const std::optional<TStaffelSumme> now = ReadMarked(team);
    // Who sets the mark means all that is owed.
    if (isOther || !before || !now) unbezahlt_.IstNeu = hatPlatz_;
    if (before && now && !unbezahlt_.IstNeu) unbezahlt_.Mehr += now->Summe - before->Summe;
}

void TQVMldTeilnehmerForm::RemoveTeiln(const QVariant& team, const QString& seen,
                                       const std::function<void(TStaffelTables&)>& remove) {
    const int idNr = team.toInt();
    const TCents toAsk = idNr == unbezahlt_.Team ? unbezahlt_.Mehr : 0;
    const TBuchungen buchungen = BuchungenOhne(*AktWK(), idNr, toAsk);
    TOwnTable clubs(ClubDB);
    const auto change = [&](TStaffelTables& staffeln) {
        if (!staffeln.LocateSeen(team, seen)) return;
        remove(staffeln);
        Buche(clubs, buchungen);
    };
    if (buchungen.empty()) return ChangePlaetze(change); // somebody may be typing a club
    ChangePlaetze(change, {&clubs});
    SaveZahlung(*AktWK(), idNr, {});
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
    const std::optional<TStaffelSumme> now = ReadBezahlte(*AktWK(), team);
    if (!now) return; // another PC has deleted it or taken the mark
    FrageBezahlt(this, {{team, now->Name, now->ClubNr, now->Summe - mehr, now->Summe}});
    if (ClClubDB.Active() && ClClubDB.State() == dsBrowse) ClClubDB.Refresh();
}

void TQVMldTeilnehmerForm::AskBezahlte() {
    const std::optional<TStaffelSummen> before = std::exchange(bezahlteVorher_, {});
    if (!before) return;
    FrageBezahlt(this, VergleicheBezahlte(*before, ReadBezahlte(*AktWK())));
    if (ClClubDB.Active() && ClClubDB.State() == dsBrowse) ClClubDB.Refresh();
}

// The view asks for every row it draws, so all clubs are summed at once.
double TQVMldTeilnehmerForm::GetClubBezahlt(int clubNr) {
    if (!bezahlt_) {
        bezahlt_.emplace();
        for (const auto& [idNr, staffel] : ReadBezahlte(*AktWK())) {
            (*bezahlt_)[staffel.ClubNr] += staffel.Summe;
        }
    }
    return FromCents(bezahlt_->value(clubNr));
}
