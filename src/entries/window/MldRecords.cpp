// Saves, creates and deletes teams, classes and clubs in the entry window. MldChecks.h has the
// rules.
#include "base/Abort.h"
#include "data/rules/StaffelTables.h"
#include "data/rules/Verluste.h"
#include "data/rules/names/ArchivClub.h"
#include "data/rules/names/ClubSearch.h"
#include "data/rules/names/LookupTexts.h"
#include "data/rules/names/NamedRecords.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/schema/FieldNames.h"
#include "entries/panels/StoreInTransaction.h"
#include "entries/rules/Rechnung.h"
#include "entries/rules/TeamFollowUp.h"
#include "entries/window/QVMldTeilnehmer.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/controls/forms/Guard.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/CommandWait.h"
#include "framework/tabledb/DBErrors.h"
#include "framework/tabledb/DBKeys.h"
#include "framework/work/SpaltenCheck.h"
#include "tables/dataset/DatasetGuards.h"
#include "tables/dataset/FilterText.h"

namespace {

void SetValues(TDataSet& table, const std::vector<std::pair<const char*, QVariant>>& values) {
    for (const auto& [field, value] : values) table.FieldByName(field).SetValue(value);
}

// Throws if one of the team's runners is being edited. Within a transaction, nobody can begin to
// edit these runners afterwards.
void CheckNobodyEdits(TTableCursor& runners, const QVariant& team) {
    const TFilterGuard filter(runners);
    runners.SetFilter(FilterText(TeilnSt::StIdNr, team));
    runners.SetFiltered(true);
    for (runners.First(); !runners.Eof(); runners.Next()) {
        runners.Edit();
        runners.Cancel();
    }
}

} // namespace

void TQVMldTeilnehmerForm::ConnectRecordEvents() {
    WorkDB.AfterEdit = [this](TDataSet&) {
        edited_ = {.KatNr = FormerNr(WorkDB, Teiln::KatNr),
                   .ClubNr = FormerNr(WorkDB, Teiln::ClubNr),
                   .KatStartgeld = WorkDB.FieldByName(Teiln::IstStartgeld).Value()};
        if (teamBezahlt_ != 0 && WorkDB.FieldByName(Teiln::Bezahlt).AsBoolean()) return;
        // Only a hint uses this amount, so a failure isn't reported.
        (void)RunUnattended(LockWait, [this] { teamBezahlt_ = ComputeTeamBezahlt(); });
    };
    WorkDB.OnStore = [this](const std::function<void()>& store) { StoreTeiln(store); };
    ClClubDB.AfterEdit = [this](TDataSet&) {
        edited_ = {.Gezahlt = ToCents(ClClubDB.FieldByName(Club::SG(1)).AsFloat())};
    };
    KlKatDB.AfterEdit = [this](TDataSet&) { edited_ = {.KatNr = FormerNr(KlKatDB, Kat::KatNr)}; };
}

// --- Saving ---

void TQVMldTeilnehmerForm::PostRecord() {
    const auto done = qScopeGuard([this] { isTeilnChecked_ = false; });
    isTeilnChecked_ = false;
    TBaseWorkForm::PostRecord();
}

void TQVMldTeilnehmerForm::CancelRecord() {
    TBaseWorkForm::CancelRecord();
    UpdatePanels();
}

void TQVMldTeilnehmerForm::ValidateRecord() {
    switch (View()) {
    case vwTeiln:
        if (!std::exchange(isTeilnChecked_, false)) CheckConfirmAndCompleteTeiln();
        if (!spClubDetails->IsGeaendert() && !spClubDetails->IsNewRecord()) return;
        spClubDetails->Save();
        return ClClubDB.Refresh();
    case vwClub: {
        TSpaltenCheck check(*this, *tvClubDB);
        TField& clubNr = ClClubDB.FieldByName(Club::ClubNr);
        if (ClClubDB.State() == dsInsert && edited_.IsNrProposed) {
            TTableCursor clubs(ClClubDB);
            clubNr.SetValue(UnusedClubNr(clubs, clubNr.AsInteger()));
        }
        CheckAndConfirmClub(check, ClClubDB, WorkDB);
        return spClubDetails->Save();
    }
    case vwKat:
        return ConfirmKatAndUpdateTeams();
    }
}

bool TQVMldTeilnehmerForm::IsOnEmptyNewRecord() const {
    return TBaseWorkForm::IsOnEmptyNewRecord() && !spClubDetails->IsGeaendert() &&
           !spClubDetails->IsNewRecord();
}

// Rejects a new team in which nothing was typed, since the user may have pressed Enter once too
// often. If the focus has left the first column, accepts the team with the proposed values.
void TQVMldTeilnehmerForm::RejectUntouchedTeiln(IEingabeCheck& check) const {
    const TZNGridColumn* const focused = tvWorkGridDB->FocusedColumn();
    if (!IsOnEmptyNewRecord() || !focused || focused != tvWorkGridDB->VisibleColumns().front())
        return;
    check.SetFehler(focused->FieldName(),
                    "Noch nichts eingegeben. Esc beendet die Neueingabe; Tab und dann Eingabe "
                    "speichern noch eine solche Staffel.");
    check.CheckFehler();
}

void TQVMldTeilnehmerForm::CheckConfirmAndCompleteTeiln() {
    TSpaltenCheck check(*this, *tvWorkGridDB);
    RejectUntouchedTeiln(check);
    const bool withStartNr = tvWorkGridDB->Column(Teiln::StartNr).Visible();
    RejectEditOfZusatzChipTeam(check, WorkDB);
    if (withStartNr) CheckAndConfirmMissingStartNr(check, WorkDB);
    spClubDetails->CheckClubAndLinkIfNew();
    const TField& clubNr = WorkDB.FieldByName(Teiln::ClubNr);
    if (edited_.ClubNr == VakantClubNr && clubNr.AsInteger() != VakantClubNr)
        SetFeeAndPaidForTakenPlace();
    const bool isNrTyped = withStartNr && (WorkDB.State() != dsInsert || !edited_.IsNrProposed);
    CheckTeilnAndClearVakantFee(check, WorkDB, KatDB, ClubDB, isNrTyped,
                                spClubDetails->IsNewRecord());
    const bool isOtherClub = edited_.ClubNr > VakantClubNr && clubNr.Value() != edited_.ClubNr;
    if (isOtherClub) ConfirmClubChange(check, VerlusteIfDeleted());
    ConfirmDuplicateTeamName(check, WorkDB);
    ConfirmKatChange(check, WorkDB, KatDB, *AktWK(), IsEditingDetail() ? &TeilnStDB : nullptr);
    ConfirmStartNrChange(check, WorkDB, *AktWK());
}

// Stores the team and everything that depends on it, or nothing. If another PC has taken the
// proposed bib number, the team gets another one.
void TQVMldTeilnehmerForm::StoreTeiln(const std::function<void()>& store) {
    const TField &idNr = WorkDB.FieldByName(Teiln::IdNr), &katNr = WorkDB.FieldByName(Teiln::KatNr),
                 &startNr = WorkDB.FieldByName(Teiln::StartNr);
    const int formerNr = startNr.OldValue().toInt(), typedNr = startNr.AsInteger();
    const bool isNew = WorkDB.State() == dsInsert;
    const bool isOtherKat = !isNew && katNr.Value() != edited_.KatNr;
    const bool isVakant = WorkDB.FieldByName(Teiln::ClubNr).Value() == VakantClubNr;
    const bool isMoved = isOtherKat || isVakant != (edited_.ClubNr == VakantClubNr);
    // After a crash, a team may have no runners.
    const bool needsLaeufer = isNew || isOtherKat || TeilnStDB.IsEmpty();
    std::optional<TTeamFollowUp> folgen;
    if (isMoved) folgen.emplace(WorkDB);
    if (needsLaeufer) {
        TTableCursor kat(KatDB);
        TStaffelTables staffeln(*AktWK());
        RunWithLockRetry(staffeln.TeilnSt, [&] {
            TTableTransaction transaction = staffeln.Begin();
            if (isNew) WorkDB.Fields(0).SetValue(GetNewIdNr(staffeln.Teiln));
            if (isNew && edited_.IsNrProposed) ReplaceTakenStartNr(WorkDB);
            if (isNew) store();
            if (kat.Locate(Kat::KatNr, katNr.Value()) &&
                staffeln.Teiln.Locate(Teiln::IdNr, idNr.Value())) {
                staffeln.AdjustTeamToKat(kat);
            }
            if (!isNew) {
                CheckNobodyEdits(staffeln.TeilnSt, idNr.Value());
                store(); // last, since it can't be repeated after a failure
            }
            if (folgen) folgen->Apply(staffeln.Teiln, kat);
            transaction.Commit();
        });
    } else {
        store();
        if (folgen) Guarded([&] { folgen->Apply(WorkDB, KatDB); });
    }
    if (isNew && startNr.AsInteger() != typedNr) edited_.TakenStartNr = typedNr;
    if (!isNew && formerNr > 0 && typedNr != formerNr) MoveFinishTimesAfterCommit(WorkDB, formerNr);
}

void TQVMldTeilnehmerForm::ConfirmKatAndUpdateTeams() {
    TSpaltenCheck check(*this, *tvKatDB);
    CheckKatFelder(check, KlKatDB, WorkDB);
    spKatTyp->Check();
    CheckConfirmAndCompleteXtra(check, KlKatDB);
    const bool changesLaeufer = MustAdjustTeams(KlKatDB, WorkDB);
    if (changesLaeufer) ConfirmAdjustTeams(check, KlKatDB, WorkDB, *AktWK());
    const TNewStartgelder fees = NewStartgelderIfConfirmed(check, KlKatDB, WorkDB, TypedStgAdd());

    spKatTyp->Save();
    if (!changesLaeufer && fees.empty()) return;
    RunInTransactionOrAbort([&](TStaffelTables& staffeln) {
        if (changesLaeufer) staffeln.AdjustTeamsOfKat(KlKatDB);
        StoreStartgelder(staffeln.Teiln, fees);
    });
    WorkDB.Refresh();
}

void TQVMldTeilnehmerForm::RunInTransactionOrAbort(
    const std::function<void(TStaffelTables&)>& change) {
    const TWaitCursor wait;
    try {
        RunWithLockRetry(WorkDB, [&] {
            TStaffelTables staffeln(*AktWK());
            TTableTransaction transaction = staffeln.Begin();
            change(staffeln);
            transaction.Commit();
        });
    } catch (const EDatabaseError& error) {
        ShowDatabaseError(this, error, TeilnStDB.TableName());
        Abort();
    }
}

void TQVMldTeilnehmerForm::RunWithTeamFollowUpOrAbort(
    const std::function<void(TStaffelTables&)>& change) {
    const TTeamFollowUp folgen(WorkDB);
    RunInTransactionOrAbort([&](TStaffelTables& staffeln) {
        change(staffeln);
        folgen.Apply(staffeln.Teiln, KatDB);
    });
}

void TQVMldTeilnehmerForm::RemoveOrAbortIfChanged(
    const QVariant& team, const QString& seen, const std::function<void(TStaffelTables&)>& remove) {
    RunWithTeamFollowUpOrAbort([&](TStaffelTables& staffeln) {
        if (staffeln.LocateOrThrowIfChanged(team, seen)) remove(staffeln);
    });
}

void TQVMldTeilnehmerForm::WorkDBAfterPost(TDataSet& table) {
    const QString paid = BezahltChangeText(table); // read before the next record can begin
    if (&table == &WorkDB) {
        RefreshTeilnStAfterSave();
        ReportIfStartNrWasTaken();
    }
    if (&table == &KlKatDB && edited_.KatNr > 0) {
        Guarded([this] { MoveFunkpostenToKat(KlKatDB, edited_.KatNr); });
    }
    TBaseWorkForm::WorkDBAfterPost(table);
    if (!paid.isEmpty()) WriteHint(paid);
    RefreshLists(table);
}

// Rereads the team's runners if its class has changed: saving has adjusted them to the new class.
void TQVMldTeilnehmerForm::RefreshTeilnStAfterSave() {
    const int katNr = WorkDB.FieldByName(Teiln::KatNr).AsInteger();
    if (std::exchange(edited_.KatNr, katNr) == katNr && !TeilnStDB.IsEmpty()) return;
    RefreshTeilnSt();
}

// If another PC has taken the bib number that was proposed for a new team, shows the user which
// number the team got instead. He may have written down the proposed one.
void TQVMldTeilnehmerForm::ReportIfStartNrWasTaken() {
    if (const int startNr = edited_.TakenStartNr) {
        ShowNonModalMeldung(
            this, MLText("Startnummer inzwischen vergeben"),
            MLText("Statt %1 jetzt %2").arg(QString::number(startNr), CurrentRecordText()));
    }
}

void TQVMldTeilnehmerForm::RefreshLists(const TDataSet& changed) {
    if (&changed == &KlKatDB) {
        KatDB.Refresh();
        KatTypListeDB.Refresh();
    } else if (&changed == &ClClubDB) {
        ClubDB.Refresh();
    }
    UpdatePanels();
}

// --- New records ---

int TQVMldTeilnehmerForm::NextClubNr() {
    return std::max(GetNextClubNr(ClClubDB), usesArchivClubNrs_ ? FirstClubNrBeyondArchiv : 0);
}

void TQVMldTeilnehmerForm::BeforeInsert() {
    const TDataSet& active = *WorkGrid->ActiveView()->DataSet();
    const auto currentValue = [&](const char* field) {
        return active.IsEmpty() ? QVariant() : active.FieldByName(field).Value();
    };
    switch (View()) {
    case vwTeiln:
        neuKatNr = currentValue(Teiln::KatNr);
        neuClubNr = currentValue(Teiln::ClubNr);
        break;
    case vwClub:
        neuClubNr = NextClubNr();
        break;
    case vwKat:
        neuKatNr = UnusedKatNr(KlKatDB, 0);
        neuKatKurz = currentValue(Kat::KatKurz).toString();
        neuKatLang = currentValue(Kat::KatLang).toString();
        neuAnzL = active.IsEmpty() ? 3 : currentValue(Kat::AnzL);
        neuStartgeld = currentValue(Kat::Startgeld);
        neuStartgeld2 = currentValue(Kat::Startgeld2);
        neuKatTyp = currentValue(Kat::KatTyp1);
        break;
    }
}

void TQVMldTeilnehmerForm::InitNewRecord() {
    edited_ = {.IsNrProposed = true};
    switch (View()) {
    case vwTeiln:
        InitTeilnRec(WorkDB);
        SetValues(WorkDB, {{Teiln::KatNr, neuKatNr},
                           {Teiln::ClubNr, neuClubNr},
                           {Teiln::Bezahlt, fld_MldSetBezahlt->isChecked()}});
        SetStartgeldFromKat();
        if (tvWorkGridDB->Column(Teiln::StartNr).Visible()) {
            WorkDB.FieldByName(Teiln::StartNr).SetValue(GetNextIdNr(WorkDB, Teiln::StartNr, 1));
        }
        break;
    case vwClub:
        InitClubRec(ClClubDB);
        ClClubDB.FieldByName(Club::ClubNr).SetValue(neuClubNr);
        break;
    case vwKat:
        InitKatRec(KlKatDB);
        SetValues(KlKatDB, {{Kat::KatNr, neuKatNr},
                            {Kat::KatKurz, neuKatKurz},
                            {Kat::KatLang, neuKatLang},
                            {Kat::AnzL, neuAnzL},
                            {Kat::Startgeld, neuStartgeld},
                            {Kat::Startgeld2, neuStartgeld2},
                            {Kat::KatTyp1, neuKatTyp}});
        break;
    }
}

// --- Deleting ---

void TQVMldTeilnehmerForm::BeforeDelete() {
    TSpaltenCheck check(*this, *WorkGrid->ActiveView());
    switch (View()) {
    case vwTeiln:
        return CheckDeleteTeiln(check, WorkDB);
    case vwClub:
        return CheckDeleteClub(check, ClClubDB, WorkDB);
    case vwKat:
        return CheckDeleteKat(check, KlKatDB, WorkDB);
    }
}

// Returns "12  OLG Altdorf 1  H21", for example.
QString TQVMldTeilnehmerForm::CurrentRecordText() const {
    if (View() != vwTeiln) return TBaseWorkForm::CurrentRecordText();
    TTableCursor teams(WorkDB), clubs(ClubDB), kats(KatDB);
    if (!teams.Locate(Teiln::IdNr, WorkDB.FieldByName(Teiln::IdNr).Value())) return {};
    return GetStartNrAndTeamBez(teams, clubs) + "  " +
           GetKatKurz(WorkDB.FieldByName(Teiln::KatNr).Value(), kats);
}

// The team may be deleted already, so the text comes from the grid.
QString TQVMldTeilnehmerForm::FocusedRecordText(const TDataSet& table) const {
    if (&table != &WorkDB) return TBaseWorkForm::FocusedRecordText(table);
    QStringList parts;
    for (const char* field : {Teiln::StartNr, Teiln::ClubNr, Teiln::StBez, Teiln::KatNr}) {
        const TZNGridColumn& column = tvWorkGridDB->Column(field);
        const QString text = tvWorkGridDB->DisplayText(tvWorkGridDB->FocusedRecord(), column);
        if (!text.isEmpty()) parts += text;
    }
    return parts.join("  ");
}

QString TQVMldTeilnehmerForm::VerlusteIfDeleted() const {
    if (View() == vwClub) return ClubVerluste(ClClubDB).Text();
    if (View() != vwTeiln) return {};
    const int idNr = WorkDB.FieldByName(Teiln::IdNr).AsInteger();
    TVerluste verluste = StaffelVerluste(*AktWK(), [idNr](int team) { return team == idNr; });
    verluste[TVerluste::Staffeln] = 0; // the question names the team already
    const TCents gezahlt = StaffelRechnung(idNr, *AktWK()).Bezahlt;
    verluste[TVerluste::Payments] = gezahlt != 0;
    verluste.PaidAmountText = BetragText(gezahlt);
    return verluste.Text();
}

void TQVMldTeilnehmerForm::DeleteFocusedRecord() {
    if (WorkGrid->ActiveView()->FocusedRecord() == TGridRecord::None) return;
    if (View() == vwTeiln) {
        DeleteTeiln();
    } else if (View() == vwClub) {
        ConfirmAndDeleteClub();
    } else {
        ConfirmAndDeleteKat();
    }
}

// WorkDB.Delete() would delete only the team, not its runners.
void TQVMldTeilnehmerForm::DeleteTeiln() {
    WorkDB.PostPendingEdit();
    const QVariant team = WorkDB.FieldByName(Teiln::IdNr).Value();
    const QString seen = WorkDB.RecordHash();
    ConfirmDeletionOrAbort(WorkDB);
    RemoveOrAbortIfChanged(team, seen, [](TStaffelTables& staffeln) { staffeln.DeleteStaffel(); });
    WorkDB.Refresh();
    EnableControls();
    UpdatePanels();
}

void TQVMldTeilnehmerForm::ConfirmAndDeleteKat() {
    KlKatDB.PostPendingEdit();
    ConfirmDeletionOrAbort(KlKatDB);
    try {
        DeleteKatAndFunkposten(KlKatDB);
    } catch (const EDatabaseError& error) {
        ShowDatabaseError(this, error, KlKatDB.TableName());
        Abort();
    }
    KlKatDB.Refresh();
    EnableControls();
    RefreshLists(KlKatDB);
}

void TQVMldTeilnehmerForm::ConfirmAndDeleteClub() {
    ClClubDB.PostPendingEdit();
    ConfirmDeletionOrAbort(ClClubDB);
    DeleteWithAdressenOrAbort(this, ClClubDB, AdressDB);
    RefreshLists(ClClubDB);
}
