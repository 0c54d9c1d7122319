// What teams owe that are marked as paid. Zahlungen.h has the rules.
#include "data/rules/StaffelTables.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "entries/window/BezahltFrage.h"
#include "entries/window/QVMldTeilnehmer.h"
#include "framework/basics/ZNML.h"
#include "framework/formats/ReportValues.h"

// It is asked for beside a save, which must not fail by it.
TStaffelSummen TQVMldTeilnehmerForm::ReadBezahlt(int team) try {
    AktWK()->FetchWKCfg(); // another PC may have changed the prices
    // Each opening would read the head of the table anew.
    if (!ZahlungDB.Active() && ZahlungDB.Exists()) ZahlungDB.Open();
    return NoteMarks(*AktWK(), team);
} catch (const EDatabaseError& error) {
    qWarning().noquote() << error.what();
    return {};
}

// Only what is stored here counts: another PC asks for its own changes.
void TQVMldTeilnehmerForm::StoreBezahlt(const std::function<void()>& store) {
    const TField &idNr = WorkDB.FieldByName(Teiln::IdNr),
                 &mark = WorkDB.FieldByName(Teiln::Bezahlt);
    paidBefore_.reset();
    if (mark.AsBoolean() && !mark.OldValue().toBool()) paidBefore_ = 0;
    const bool hasJustCome = unbezahlt_.IstNeu && idNr.AsInteger() == unbezahlt_.Team;
    if (WorkDB.State() == dsInsert || edited_.HatPlatz || hasJustCome) {
        if (unbezahlt_.IstNeu && !hasJustCome) AskBezahlt(); // the new team before this one
        store();
        unbezahlt_ = {idNr.AsInteger(), true};
        return;
    }
    const bool isVakant = WorkDB.FieldByName(Teiln::ClubNr).Value() == VakantClubNr;
    if (!mark.AsBoolean() && !mark.OldValue().toBool() && !isVakant) return store(); // as most
    const int team = idNr.AsInteger();
    const TStaffelSummen before = ReadBezahlt(team);
    if (paidBefore_ && before.contains(team)) paidBefore_ = before.at(team).Gezahlt;
    store();
    if (!NewlyOpen(*AktWK(), before, team).empty()) unbezahlt_ = {team, false};
}

void TQVMldTeilnehmerForm::RemoveTeiln(const QVariant& team, const QString& seen,
                                       const std::function<void(TStaffelTables&)>& remove) {
    ChangeTeams([&](TStaffelTables& staffeln) {
        if (staffeln.LocateSeen(team, seen)) remove(staffeln);
    });
}

void TQVMldTeilnehmerForm::LeaveBezahlt() {
    if (!WorkDB.Active()) return;
    const bool isAtTeam = View() == vwTeiln && WorkDB.State() != dsInsert && !WorkDB.IsEmpty();
    if (isAtTeam && WorkDB.FieldByName(Teiln::IdNr).AsInteger() == unbezahlt_.Team) return;
    if (!isAtTeam && unbezahlt_.IstNeu) return; // the empty row behind a new team
    // The grid is still on its way to another row.
    if (unbezahlt_.Team != 0) PostCall(this, [this] { AskBezahlt(); });
}

void TQVMldTeilnehmerForm::AskBezahlt() {
    const auto left = std::exchange(unbezahlt_, {});
    if (left.Team == 0 || !AktWK()) return;
    TStaffelSummen team = ReadBezahlt(left.Team);
    // Somebody may have set the mark anew, or taken it.
    std::erase_if(team, [](const auto& each) {
        return !each.second.Bezahlt || each.second.Gezahlt == each.second.Summe;
    });
    if (left.IstNeu) {
        BezahleRest(*AktWK(), team);
        TellBezahlt(team);
    } else {
        FrageBezahlt(this, team);
    }
    bezahlt_.reset(); // the view of the clubs may have been drawn behind the question
    tvClubDB->RefreshTexts();
}

void TQVMldTeilnehmerForm::TellBezahlt(const TStaffelSummen& team, TCents before) {
    for (const auto& [idNr, its] : team) {
        const TCents more = its.Summe - its.Startgeld;
        if (!its.Bezahlt || (more == 0 && before == 0)) continue;
        const auto text = [](TCents cents) { return BetragFeldToRptStr(FromCents(cents)); };
        WriteHint(its.Name + "    " +
                  MLText("Bezahlt: %1 (Startgeld %2, Leihchips und Xtra-Laeufer %3)")
                      .arg(text(its.Summe), text(its.Startgeld), text(more)) +
                  (before != 0 ? ", " + MLText("davon vorher %1").arg(text(before)) : ""));
    }
}

// The view asks for every row it draws, so all clubs are summed at once.
double TQVMldTeilnehmerForm::GetClubBezahlt(int clubNr) {
    if (!bezahlt_) {
        bezahlt_.emplace();
        for (const auto& [idNr, staffel] : ReadKonten(*AktWK())) {
            (*bezahlt_)[staffel.ClubNr] += staffel.Gezahlt;
        }
    }
    return FromCents(bezahlt_->value(clubNr));
}
