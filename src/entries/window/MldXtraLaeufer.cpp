// Moves, adds and deletes a team's runners, and turns teams into vacant places, by the rules of
// XtraLaeufer.h.
#include "data/rules/times/LegResult.h"
#include "data/schema/FieldNames.h"
#include "entries/rules/XtraLaeufer.h"
#include "entries/window/QVMldTeilnehmer.h"
#include "framework/basics/ZNML.h"
#include "framework/tabledb/DBErrors.h"
#include "framework/work/ConfirmVerluste.h"
#include "framework/work/SpaltenCheck.h"
#include "platform/system/System.h"

// --- Runners ---

bool TQVMldTeilnehmerForm::PrepareLaeuferChange(bool isForXtra) {
    if (!CheckGeaendert()) return false;
    AbortOnceIfRecordReplaced(TeilnStDB);
    if (TeilnStDB.IsEmpty() || TeilnStDB.FieldByName(TeilnSt::Xtra).AsBoolean() != isForXtra) {
        SystemBeep();
        return false;
    }
    EditRecordOrAbort(TeilnStDB); // reads the runner again: another PC may have replaced him
    TeilnStDB.Cancel();
    TSpaltenCheck check(*this, *tvWorkGridDB);
    RejectEditOfZusatzChipTeam(check, WorkDB);
    return true;
}

// Runs `change`. Then focuses the runner with this LNr or, if there is none, the previous runner.
void TQVMldTeilnehmerForm::ChangeLaeuferAndFocus(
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
    RunInTransactionOrAbort(change);
}

void TQVMldTeilnehmerForm::btn_MoveClick(int direction) {
    if (!PrepareLaeuferChange(false)) return;
    const int runner = TeilnStDB.FieldByName(TeilnSt::IdNr).AsInteger();
    const int lNr = TeilnStDB.FieldByName(TeilnSt::LNr).AsInteger() + direction;
    if (TeilnStDB.Lookup(TeilnSt::LNr, lNr, TeilnSt::IdNr).isNull()) return SystemBeep();
    TSwapped swapped = TSwapped::NamesAndChips;
    ChangeLaeuferAndFocus(
        lNr, [&](auto& staffeln) { swapped = SwapLaeuferAndUnusedChips(staffeln, runner, lNr); });
    if (swapped == TSwapped::NamesAndChips) return ShowDefaultHint();
    for (const int place : {lNr - direction, lNr}) {
        const auto textOf = [&](const char* field) {
            return TeilnStDB.Lookup(TeilnSt::LNr, place, field).toString();
        };
        if (HasResult(WorkDB, place) || textOf(TeilnSt::ChipNr).isEmpty()) continue;
        // The runners have exchanged their names, but not their cards. Tells the user which card
        // belongs to the runner who hasn't run yet.
        return WriteHint(
            MLText("Nur die Namen sind getauscht, denn ein Chip ist schon ausgelesen. "
                   "%1 hat jetzt den Chip %2.")
                .arg((textOf(TeilnSt::Vorname) + ' ' + textOf(TeilnSt::Name)).trimmed(),
                     textOf(TeilnSt::ChipNr)));
    }
    WriteHint("Nur die Namen sind getauscht, denn ein Chip ist schon ausgelesen. Die Chips tauscht "
              "\"Chips zuordnen\".");
}

void TQVMldTeilnehmerForm::btn_XtraInsertClick() {
    if (!PrepareLaeuferChange(true)) return;
    TSpaltenCheck check(*this, *tvTeilnSt);
    const int runner = TeilnStDB.FieldByName(TeilnSt::IdNr).AsInteger();
    const int lNr = UnusedXtraLNrOrReject(check, TeilnStDB);
    ChangeLaeuferAndFocus(
        lNr, [=](TStaffelTables& staffeln) { AddXtraToTeamOf(staffeln, runner, lNr); });
}

void TQVMldTeilnehmerForm::btn_XtraDeleteClick() {
    if (!PrepareLaeuferChange(true)) return;
    TSpaltenCheck check(*this, *tvTeilnSt);
    const int runner = TeilnStDB.FieldByName(TeilnSt::IdNr).AsInteger();
    const int lNr = TeilnStDB.FieldByName(TeilnSt::LNr).AsInteger();
    if (!ConfirmDeleteXtra(check, TeilnStDB, ChipDB)) return;
    ChangeLaeuferAndFocus(lNr, [=](TStaffelTables& staffeln) { DeleteXtra(staffeln, runner); });
    ShowTeamBezahltHint();
}

// --- Vacant places ---

void TQVMldTeilnehmerForm::miVakantClick() {
    if (!CheckGeaendert() || WorkDB.IsEmpty()) return;
    AbortOnceIfRecordReplaced(WorkDB);
    TSpaltenCheck check(*this, *tvWorkGridDB);
    RejectEditOfZusatzChipTeam(check, WorkDB);
    CheckCanBecomeVakant(check, WorkDB, KatDB);
    const QVariant team = WorkDB.FieldByName(Teiln::IdNr).Value();
    const QString seen = WorkDB.RecordHash();
    constexpr char question[] = "Die Staffel wird auf einen Vakantplatz zurueckgesetzt.";
    if (!check.FrageNein({}, VerlusteQuestionText(question, VerlusteIfDeleted()))) return;
    try {
        TTableCursor clubs(ClubDB);
        EnsureVakantClub(clubs);
    } catch (const EDatabaseError&) {
        check.RejectAndAbort("Der Verein fuer die Vakantplaetze konnte nicht automatisch erzeugt "
                             "werden.");
    }
    const auto show = qScopeGuard([this] {
        RefreshData();
        tvTeilnSt->MarkFocusedRecordAsSeen(); // the user knows that the place has new runners
    });
    RemoveOrAbortIfChanged(team, seen, [this](TStaffelTables& staffeln) {
        TTableCursor kat(KatDB);
        const QVariant katNr = staffeln.Teiln.FieldByName(Teiln::KatNr).Value();
        if (kat.Locate(Kat::KatNr, katNr)) ConvertTeamToVakantPlace(staffeln, kat);
    });
}
