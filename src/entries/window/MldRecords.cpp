// How the entry window saves, makes and deletes teams, classes and clubs. MldChecks.h has the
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
#include "entries/panels/StoreDetails.h"
#include "entries/rules/Rechnung.h"
#include "entries/rules/TeamFolgen.h"
#include "entries/window/QVMldTeilnehmer.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/controls/forms/Guard.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/formats/ReportValues.h"
#include "framework/tabledb/CommandWait.h"
#include "framework/tabledb/DBErrors.h"
#include "framework/tabledb/DBKeys.h"
#include "framework/work/SpaltenCheck.h"

namespace {

void SetValues(TDataSet& table, const std::vector<std::pair<const char*, QVariant>>& values) {
    for (const auto& [field, value] : values) table.FieldByName(field).SetValue(value);
}

// In a transaction, so that it stays so. Raises for the first of the team's runners who is locked.
void CheckNobodyEdits(TOwnTable& runners, const QVariant& team) {
    const QString place = Keys(TeilnSt::StIdNr, TeilnSt::LNr);
    for (int lNr = 1; runners.Locate(place, QVariantList{team, lNr}); ++lNr) {
        runners.Edit();
        runners.Cancel();
    }
}

} // namespace

void TQVMldTeilnehmerForm::ConnectRecords() {
    WorkDB.AfterEdit = [this](TDataSet&) {
        edited_ = {.KatNr = FormerNr(WorkDB, Teiln::KatNr),
                   .ClubNr = FormerNr(WorkDB, Teiln::ClubNr),
                   .KatStartgeld = WorkDB.FieldByName(Teiln::IstStartgeld).Value()};
        if (teamBezahlt_ != 0 && WorkDB.FieldByName(Teiln::Bezahlt).AsBoolean()) return;
        // Only a hint needs it, so a failure shows no box.
        (void)RunUnattended(LockWait, [this] { teamBezahlt_ = ReadBezahlt(); });
    };
    WorkDB.OnStore = [this](const std::function<void()>& store) { StoreTeiln(store); };
    ClClubDB.AfterEdit = [this](TDataSet&) {
        edited_ = {.Gezahlt = ToCents(ClClubDB.FieldByName(Club::SG(1)).AsFloat())};
    };
    KlKatDB.AfterEdit = [this](TDataSet&) { edited_ = {.KatNr = FormerNr(KlKatDB, Kat::KatNr)}; };
}

// --- Saving ---

// Runner and team are one record to the user: the runner's save may have checked the team already.
void TQVMldTeilnehmerForm::PostRecord() {
    const auto done = qScopeGuard([this] { isTeilnChecked_ = false; });
    isTeilnChecked_ = false;
    TBaseWorkForm::PostRecord();
}

void TQVMldTeilnehmerForm::CancelRecord() {
    TBaseWorkForm::CancelRecord();
    ShowPanels();
}

void TQVMldTeilnehmerForm::ValidateRecord() {
    switch (View()) {
    case vwTeiln:
        if (!std::exchange(isTeilnChecked_, false)) CheckTeiln();
        if (!spClubDetails->IsGeaendert() && !spClubDetails->IsNeu()) return;
        spClubDetails->Save();
        return ClClubDB.Refresh();
    case vwClub: {
        TSpaltenCheck check(*this, *tvClubDB);
        TField& clubNr = ClClubDB.FieldByName(Club::ClubNr);
        if (ClClubDB.State() == dsInsert && edited_.IstNrVorgeschlagen) {
            TOwnTable clubs(ClClubDB);
            clubNr.SetValue(FreeClubNr(clubs, clubNr.AsInteger()));
        }
        CheckClubFelder(check, ClClubDB, WorkDB);
        return spClubDetails->Save();
    }
    case vwKat:
        return CheckKat();
    }
}

bool TQVMldTeilnehmerForm::IsNextLeer() const {
    return TBaseWorkForm::IsNextLeer() && !spClubDetails->IsGeaendert() && !spClubDetails->IsNeu();
}

// One Enter too many after a save, and the next row would be one more team with its fee. Whoever
// has gone on from its first cell has looked, and wants another one like the one before.
void TQVMldTeilnehmerForm::CheckNextTeiln(IEingabeCheck& check) const {
    const TZNGridColumn* const focused = tvWorkGridDB->FocusedColumn();
    if (!IsNextLeer() || !focused || focused != tvWorkGridDB->VisibleColumns().front()) return;
    check.SetFehler(focused->FieldName(),
                    "Noch nichts eingegeben. Esc beendet die Neueingabe; Tab und dann Eingabe "
                    "speichern noch eine solche Staffel.");
    check.CheckFehler();
}

void TQVMldTeilnehmerForm::CheckTeiln() {
    TSpaltenCheck check(*this, *tvWorkGridDB);
    CheckNextTeiln(check);
    const bool withStartNr = tvWorkGridDB->Column(Teiln::StartNr).Visible();
    CheckZusatzTeam(check, WorkDB);
    if (withStartNr) FrageStartNr(check, WorkDB);
    spClubDetails->Check();
    const TField& clubNr = WorkDB.FieldByName(Teiln::ClubNr);
    if (edited_.ClubNr == VakantClubNr && clubNr.AsInteger() != VakantClubNr) TakeVakantplatz();
    const bool isNrTyped =
        withStartNr && (WorkDB.State() != dsInsert || !edited_.IstNrVorgeschlagen);
    CheckTeilnFelder(check, WorkDB, KatDB, ClubDB, isNrTyped, spClubDetails->IsNeu());
    const bool isOtherClub = edited_.ClubNr > VakantClubNr && clubNr.Value() != edited_.ClubNr;
    if (isOtherClub) FrageClubWechsel(check, DeletedVerluste());
    FrageNamensvetter(check, WorkDB);
    FrageKatWechsel(check, WorkDB, KatDB, *AktWK(), IsDetailEdited() ? &TeilnStDB : nullptr);
    FrageGabelungen(check, WorkDB, *AktWK());
}

// With what follows from it: all of it is stored, or none. Of two PCs that were proposed the same
// number the second one gets another, also when both save at the same moment.
void TQVMldTeilnehmerForm::StoreTeiln(const std::function<void()>& store) {
    const TField &idNr = WorkDB.FieldByName(Teiln::IdNr), &katNr = WorkDB.FieldByName(Teiln::KatNr),
                 &startNr = WorkDB.FieldByName(Teiln::StartNr);
    const int formerNr = startNr.OldValue().toInt(), typedNr = startNr.AsInteger();
    const bool isNew = WorkDB.State() == dsInsert;
    const bool isOtherKat = !isNew && katNr.Value() != edited_.KatNr;
    const bool isVakant = WorkDB.FieldByName(Teiln::ClubNr).Value() == VakantClubNr;
    const bool isMoved = isOtherKat || isVakant != (edited_.ClubNr == VakantClubNr);
    // A crash may have left a team without runners.
    const bool needsLaeufer = isNew || isOtherKat || TeilnStDB.IsEmpty();
    std::optional<TTeamFolgen> folgen;
    if (isMoved) folgen.emplace(WorkDB);
    if (needsLaeufer) {
        TOwnTable kat(KatDB);
        TStaffelTables staffeln(*AktWK());
        RunBesideCommands(staffeln.TeilnSt, [&] {
            TTableTransaction transaction = staffeln.Begin();
            if (isNew) WorkDB.Fields(0).SetValue(GetNewIdNr(staffeln.Teiln));
            if (isNew && edited_.IstNrVorgeschlagen) ErneuereStartNr(WorkDB);
            if (isNew) store();
            if (kat.Locate(Kat::KatNr, katNr.Value()) &&
                staffeln.Teiln.Locate(Teiln::IdNr, idNr.Value())) {
                staffeln.AdjustLaeufer(kat);
            }
            if (!isNew) {
                CheckNobodyEdits(staffeln.TeilnSt, idNr.Value());
                store(); // it can't be repeated
            }
            if (folgen) folgen->Follow(staffeln.Teiln, kat);
            transaction.Commit();
        });
    } else {
        store();
        if (folgen) Guarded([&] { folgen->Follow(WorkDB, KatDB); });
    }
    if (isNew && startNr.AsInteger() != typedNr) edited_.VergebeneStartNr = typedNr;
    if (!isNew && formerNr > 0 && typedNr != formerNr) MoveTimes(WorkDB, formerNr);
}

void TQVMldTeilnehmerForm::CheckKat() {
    TSpaltenCheck check(*this, *tvKatDB);
    CheckKatFelder(check, KlKatDB, WorkDB);
    spKatTyp->Check();
    CheckKatStartgeldXtra(check, KlKatDB);
    const bool changesLaeufer = FrageKatLaeufer(check, KlKatDB, WorkDB, *AktWK());
    const TNeueStartgelder fees = FrageStartgelder(check, KlKatDB, WorkDB, TypedStgAdd());

    spKatTyp->Save();
    if (!changesLaeufer && fees.empty()) return;
    ChangeStaffeln([&](TStaffelTables& staffeln) {
        if (changesLaeufer) staffeln.AdjustKategorie(KlKatDB);
        SetStartgelder(staffeln.Teiln, fees);
    });
    WorkDB.Refresh();
}

// All of it is stored, or none, and then the user is told.
void TQVMldTeilnehmerForm::ChangeStaffeln(const std::function<void(TStaffelTables&)>& change) {
    const TWaitCursor wait;
    try {
        RunBesideCommands(WorkDB, [&] {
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

void TQVMldTeilnehmerForm::ChangeTeams(const std::function<void(TStaffelTables&)>& change) {
    const TTeamFolgen folgen(WorkDB);
    ChangeStaffeln([&](TStaffelTables& staffeln) {
        change(staffeln);
        folgen.Follow(staffeln.Teiln, KatDB);
    });
}

void TQVMldTeilnehmerForm::RemoveTeiln(const QVariant& team, const QString& seen,
                                       const std::function<void(TStaffelTables&)>& remove) {
    ChangeTeams([&](TStaffelTables& staffeln) {
        if (staffeln.LocateSeen(team, seen)) remove(staffeln);
    });
}

void TQVMldTeilnehmerForm::WorkDBAfterPost(TDataSet& table) {
    const QString paid = BezahltText(table); // the next record may begin
    if (&table == &WorkDB) ShowSavedTeiln();
    if (&table == &KlKatDB && edited_.KatNr > 0) {
        Guarded([this] { MoveFunkposten(KlKatDB, edited_.KatNr); });
    }
    TBaseWorkForm::WorkDBAfterPost(table);
    if (!paid.isEmpty()) WriteHint(paid);
    RefreshLists(table);
}

// It may have other runners now.
void TQVMldTeilnehmerForm::ShowSavedTeiln() {
    const int katNr = WorkDB.FieldByName(Teiln::KatNr).AsInteger();
    if (std::exchange(edited_.KatNr, katNr) == katNr && !TeilnStDB.IsEmpty()) return;
    RefreshTeilnSt();
    // People may have written the proposed one on papers.
    if (const int startNr = edited_.VergebeneStartNr) {
        ShowNotiz(this, MLText("Startnummer inzwischen vergeben"),
                  MLText("Statt %1 jetzt %2").arg(QString::number(startNr), DeletedRecord()));
    }
}

// What other views and lists show of the table.
void TQVMldTeilnehmerForm::RefreshLists(const TDataSet& changed) {
    if (&changed == &KlKatDB) {
        KatDB.Refresh();
        KatTypListeDB.Refresh();
    } else if (&changed == &ClClubDB) {
        ClubDB.Refresh();
    }
    ShowPanels();
}

// --- New records ---

int TQVMldTeilnehmerForm::NextClubNr() {
    return std::max(GetNextClubNr(ClClubDB), usesArchivClubNrs_ ? FirstOwnClubNr : 0);
}

void TQVMldTeilnehmerForm::BeforeInsert() {
    const TDataSet& active = *WorkGrid->ActiveView()->DataSet();
    const auto present = [&](const char* field) {
        return active.IsEmpty() ? QVariant() : active.FieldByName(field).Value();
    };
    switch (View()) {
    case vwTeiln:
        neuKatNr = present(Teiln::KatNr);
        neuClubNr = present(Teiln::ClubNr);
        break;
    case vwClub:
        neuClubNr = NextClubNr();
        break;
    case vwKat:
        neuKatNr = FreeKatNr(KlKatDB, 0);
        neuKatKurz = present(Kat::KatKurz).toString();
        neuKatLang = present(Kat::KatLang).toString();
        neuAnzL = active.IsEmpty() ? 3 : present(Kat::AnzL);
        neuStartgeld = present(Kat::Startgeld);
        neuStartgeld2 = present(Kat::Startgeld2);
        neuKatTyp = present(Kat::KatTyp1);
        break;
    }
}

void TQVMldTeilnehmerForm::InitNewRecord() {
    edited_ = {.IstNrVorgeschlagen = true};
    switch (View()) {
    case vwTeiln:
        InitTeilnRec(WorkDB);
        SetValues(WorkDB, {{Teiln::KatNr, neuKatNr},
                           {Teiln::ClubNr, neuClubNr},
                           {Teiln::Bezahlt, fld_MldSetBezahlt->isChecked()}});
        SetStartgeld();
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

// As people call a team: "12  OLG Altdorf 1  H21".
QString TQVMldTeilnehmerForm::DeletedRecord() const {
    if (View() != vwTeiln) return TBaseWorkForm::DeletedRecord();
    TOwnTable teams(WorkDB), clubs(ClubDB), kats(KatDB);
    if (!teams.Locate(Teiln::IdNr, WorkDB.FieldByName(Teiln::IdNr).Value())) return {};
    return GetStaffelText(teams, clubs) + "  " +
           GetKatKurz(WorkDB.FieldByName(Teiln::KatNr).Value(), kats);
}

// The same of a team that may be gone already.
QString TQVMldTeilnehmerForm::RecordText(const TDataSet& table) const {
    if (&table != &WorkDB) return TBaseWorkForm::RecordText(table);
    QStringList parts;
    for (const char* field : {Teiln::StartNr, Teiln::ClubNr, Teiln::StBez, Teiln::KatNr}) {
        const TZNGridColumn& column = tvWorkGridDB->Column(field);
        const QString text = tvWorkGridDB->DisplayText(tvWorkGridDB->FocusedRecord(), column);
        if (!text.isEmpty()) parts += text;
    }
    return parts.join("  ");
}

QString TQVMldTeilnehmerForm::DeletedVerluste() const {
    if (View() == vwClub) return ClubVerluste(ClClubDB).Text();
    if (View() != vwTeiln) return {};
    const int idNr = WorkDB.FieldByName(Teiln::IdNr).AsInteger();
    TVerluste verluste = StaffelVerluste(*AktWK(), [idNr](int team) { return team == idNr; });
    verluste[TVerluste::Staffeln] = 0; // the question names it
    const TCents gezahlt = StaffelRechnung(idNr, *AktWK()).Bezahlt;
    verluste[TVerluste::Zahlungen] = gezahlt != 0;
    verluste.Gezahlt = BetragFeldToRptStr(FromCents(gezahlt));
    return verluste.Text();
}

void TQVMldTeilnehmerForm::DeleteFocusedRecord() {
    if (WorkGrid->ActiveView()->FocusedRecord() == TGridRecord::None) return;
    if (View() == vwTeiln) {
        DeleteTeiln();
    } else if (View() == vwClub) {
        DeleteClub();
    } else {
        DeleteKat();
    }
}

// A team goes together with its runners or not at all, so it isn't the dataset that deletes it.
void TQVMldTeilnehmerForm::DeleteTeiln() {
    WorkDB.CheckBrowseMode();
    const QVariant team = WorkDB.FieldByName(Teiln::IdNr).Value();
    const QString seen = WorkDB.RecordHash();
    WorkDBBeforeDelete(WorkDB);
    RemoveTeiln(team, seen, [](TStaffelTables& staffeln) { staffeln.DeleteStaffel(); });
    WorkDB.Refresh();
    EnableControls();
    ShowPanels();
}

void TQVMldTeilnehmerForm::DeleteKat() {
    KlKatDB.CheckBrowseMode();
    WorkDBBeforeDelete(KlKatDB);
    try {
        DeleteKategorie(KlKatDB);
    } catch (const EDatabaseError& error) {
        ShowDatabaseError(this, error, KlKatDB.TableName());
        Abort();
    }
    KlKatDB.Refresh();
    EnableControls();
    RefreshLists(KlKatDB);
}

void TQVMldTeilnehmerForm::DeleteClub() {
    ClClubDB.CheckBrowseMode();
    WorkDBBeforeDelete(ClClubDB);
    DeleteOwner(this, ClClubDB, AdressDB);
    RefreshLists(ClClubDB);
}
