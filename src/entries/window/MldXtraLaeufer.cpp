// What people do with the order of a team's runners. XtraLaeufer.h has the rules.
#include "data/rules/times/LegResult.h"
#include "data/schema/FieldNames.h"
#include "entries/rules/XtraLaeufer.h"
#include "entries/window/QVMldTeilnehmer.h"
#include "framework/basics/ZNML.h"
#include "framework/tabledb/DBErrors.h"
#include "framework/work/SpaltenCheck.h"
#include "framework/work/VerlustFrage.h"
#include "platform/system/System.h"

// --- Runners ---

bool TQVMldTeilnehmerForm::CanChangeLaeufer(bool isXtra) {
    if (!CheckGeaendert()) return false;
    CheckReplaced(TeilnStDB);
    if (TeilnStDB.IsEmpty() || TeilnStDB.FieldByName(TeilnSt::Xtra).AsBoolean() != isXtra) {
        SystemBeep();
        return false;
    }
    EditRecord(TeilnStDB); // another PC may have entered somebody else there
    TeilnStDB.Cancel();
    TSpaltenCheck check(*this, *tvWorkGridDB);
    CheckZusatzTeam(check, WorkDB);
    return true;
}

// Afterwards the focus is on the runner with that LNr, or on the one before.
void TQVMldTeilnehmerForm::ChangeLaeufer(
    int lNr, const std::function<void(TStaffelTables& staffeln)>& change) {
    const auto show = qScopeGuard([this, lNr] {
        Guarded([&] {
            AdressDB.Refresh();
            ShowTeilnSt();
            if (!TeilnStDB.Locate(TeilnSt::LNr, lNr)) TeilnStDB.Locate(TeilnSt::LNr, lNr - 1);
            ShowAdresse();
            FocusDetails();
        });
    });
    ChangeStaffeln(change);
}

void TQVMldTeilnehmerForm::btn_MoveClick(int direction) {
    if (!CanChangeLaeufer(false)) return;
    const int runner = TeilnStDB.FieldByName(TeilnSt::IdNr).AsInteger();
    const int lNr = TeilnStDB.FieldByName(TeilnSt::LNr).AsInteger() + direction;
    if (TeilnStDB.Lookup(TeilnSt::LNr, lNr, TeilnSt::IdNr).isNull()) return SystemBeep();
    bool withChips = true;
    ChangeLaeufer(lNr, [&](auto& staffeln) { withChips = SwapLaeufer(staffeln, runner, lNr); });
    if (withChips) return ShowHint();
    for (const int place : {lNr - direction, lNr}) {
        const auto his = [&](const char* field) {
            return TeilnStDB.Lookup(TeilnSt::LNr, place, field).toString();
        };
        if (HasResult(WorkDB, place) || his(TeilnSt::ChipNr).isEmpty()) continue;
        // He is still out, maybe with his own.
        return WriteHint(MLText("Nur die Namen sind getauscht, denn ein Chip ist schon ausgelesen. "
                                "%1 hat jetzt den Chip %2.")
                             .arg((his(TeilnSt::Vorname) + ' ' + his(TeilnSt::Name)).trimmed(),
                                  his(TeilnSt::ChipNr)));
    }
    WriteHint("Nur die Namen sind getauscht, denn ein Chip ist schon ausgelesen. Die Chips tauscht "
              "\"Chips zuordnen\".");
}

void TQVMldTeilnehmerForm::btn_XtraInsertClick() {
    if (!CanChangeLaeufer(true)) return;
    TSpaltenCheck check(*this, *tvTeilnSt);
    const int runner = TeilnStDB.FieldByName(TeilnSt::IdNr).AsInteger();
    const int lNr = CheckAddXtra(check, TeilnStDB);
    ChangeLaeufer(lNr, [=](TStaffelTables& staffeln) { AddXtra(staffeln, runner, lNr); });
}

void TQVMldTeilnehmerForm::btn_XtraDeleteClick() {
    if (!CanChangeLaeufer(true)) return;
    TSpaltenCheck check(*this, *tvTeilnSt);
    const int runner = TeilnStDB.FieldByName(TeilnSt::IdNr).AsInteger();
    const int lNr = TeilnStDB.FieldByName(TeilnSt::LNr).AsInteger();
    if (!FrageDeleteXtra(check, TeilnStDB, ChipDB)) return;
    ChangeLaeufer(lNr, [=](TStaffelTables& staffeln) { DeleteXtra(staffeln, runner); });
}

// --- Vacant places ---

void TQVMldTeilnehmerForm::miVakantClick() {
    if (!CheckGeaendert() || WorkDB.IsEmpty()) return;
    CheckReplaced(WorkDB);
    TSpaltenCheck check(*this, *tvWorkGridDB);
    CheckZusatzTeam(check, WorkDB);
    CheckVakant(check, WorkDB, KatDB);
    const QVariant team = WorkDB.FieldByName(Teiln::IdNr).Value();
    const QString seen = WorkDB.RecordHash();
    constexpr char question[] = "Die Staffel wird auf einen Vakantplatz zurueckgesetzt.";
    if (!check.FrageNein({}, VerlustText(question, DeletedVerluste()))) return;
    try {
        TOwnTable clubs(ClubDB);
        CheckVakantClub(clubs);
    } catch (const EDatabaseError&) {
        check.Ablehnen("Der Verein fuer die Vakantplaetze konnte nicht automatisch erzeugt "
                       "werden.");
    }
    const auto show = qScopeGuard([this] {
        RefreshData();
        tvTeilnSt->Enter(); // people know that the place has new runners
    });
    RemoveTeiln(team, seen, [this](TStaffelTables& staffeln) {
        TOwnTable kat(KatDB);
        const QVariant katNr = staffeln.Teiln.FieldByName(Teiln::KatNr).Value();
        if (kat.Locate(Kat::KatNr, katNr)) SetVakant(staffeln, kat);
    });
}
