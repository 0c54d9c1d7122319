#include "data/rules/StaffelTables.h"

#include "data/competition/QVWKDaten.h"
#include "data/rules/AfterCommit.h"
#include "data/rules/Strecken.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "engine/support/errors/ErrorCodes.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/controls/forms/Unattended.h"
#include "tables/dataset/DatasetGuards.h"
#include "tables/dataset/FilterText.h"
#include "tables/dataset/RecordReader.h"

#include <QScopedValueRollback>

#include <set>

const QStringList RaceDataTables{Chip::Table, SIStation::Table, SIPunch::Table, SpPunch::Table,
                                 FinishLog::Table};

// Error codes (FCode) of the finish log.
static constexpr int StartNrUnknown = 1;
static constexpr int ChipNotFound = 4;

TStaffelTables::TStaffelTables(const QString& wkVerz)
    : Teiln(TKarteiTable(wkVerz, Teiln::Table)),
      TeilnSt(TKarteiTable(wkVerz, TeilnSt::Table)),
      Adress(TKarteiTable(wkVerz, Adress::Table)),
      Chip(TKarteiTable(wkVerz, Chip::Table)),
      SpPunch(TKarteiTable(wkVerz, SpPunch::Table)),
      FinishLog(TKarteiTable(wkVerz, FinishLog::Table)) {
    TeilnSt.BeforeDelete = [this](TDataSet&) { DeleteRecordsOfLaeufer(); };
    // AdjustRunnerCountToKat() ignores errors, so these events record them.
    const auto note = [this](TDataSet&, const EDatabaseError&, TDataAction&) {
        failure_ = std::current_exception();
    };
    TeilnSt.OnEditError = TeilnSt.OnPostError = TeilnSt.OnDeleteError = note;
    TeilnSt.AfterPost = [this](TDataSet&) { failure_ = nullptr; }; // a second attempt has succeeded
}

bool TStaffelTables::LocateOrThrowIfChanged(const QVariant& team, const QString& seen) {
    if (!Teiln.Locate(Teiln::IdNr, team)) return false;
    if (Teiln.RecordHash() != seen) {
        throw EKarteiEngineError(kartei::KARTEI_KEYORRECDELETED, {.TableName = Teiln::Table});
    }
    return true;
}

void TStaffelTables::AdjustTeamToKat(TDataSet& katDB) {
    failure_ = nullptr;
    AdjustRunnerCountToKat(katDB, Teiln, TeilnSt);
    if (failure_) std::rethrow_exception(failure_);
}

void TStaffelTables::AdjustTeamsOfKat(TDataSet& katDB) {
    const TFilterGuard filter(Teiln);
    Teiln.SetFilter(FilterText(Teiln::KatNr, katDB.FieldByName(Kat::KatNr).Value()));
    Teiln.SetFiltered(true);
    for (; !Teiln.Eof(); Teiln.Next()) AdjustTeamToKat(katDB);
}

// --- Deleting ---

// Calls `change` for the first record that matches the filter, until none does.
static void ChangeUntilNoneMatches(TDataSet& table, const QString& filter,
                                   const std::function<void()>& change) {
    const TFilterGuard guard(table);
    table.SetFilter(filter);
    table.SetFiltered(true);
    for (table.First(); !table.IsEmpty(); table.First()) change();
}

// Returns the bib number by which the finish log identifies the team, or 0 if another team has
// the same number.
static int UnsharedStartNrOf(const TKarteiTable& teilnDB, const QVariant& team) {
    TTableCursor teams(teilnDB);
    const auto isChipTeam = [&] {
        return teams.FieldByName(Teiln::ClubNr).AsInteger() == BckClubNr;
    };
    if (!teams.Locate(Teiln::IdNr, team) || isChipTeam()) return 0;
    const int startNr = teams.FieldByName(Teiln::StartNr).AsInteger();
    if (startNr <= 0) return 0;
    teams.SetIndexName(Teiln::ByStartNr);
    for (teams.SetRange({startNr}, {startNr}); !teams.Eof(); teams.Next()) {
        if (teams.FieldByName(Teiln::IdNr).Value() != team && !isChipTeam()) return 0;
    }
    return startNr;
}

void TStaffelTables::DeleteStaffel() {
    DeleteLaeuferOfTeam();
    Teiln.Delete();
}

void TStaffelTables::DeleteLaeuferOfTeam() {
    const QScopedValueRollback whole(isDeletingTeam_, true);
    const QVariant team = Teiln.FieldByName(Teiln::IdNr).Value();
    DeleteRunnersOfTeam(Teiln, TeilnSt);
    ChangeUntilNoneMatches(SpPunch, FilterText(SpPunch::StIdNr, team),
                           [this] { SpPunch.Delete(); });
    if (const int startNr = UnsharedStartNrOf(Teiln, team); startNr > 0) {
        ReassignOrUnassignTimes(FilterText(FinishLog::StartNr, startNr));
    }
}

void TStaffelTables::DeleteRecordsOfLaeufer() {
    const int runner = TeilnSt.FieldByName(TeilnSt::IdNr).AsInteger();
    while (Chip.Locate(Chip::IdNr, runner)) Chip.Delete();
    DeleteUnsharedAdresseOfLaeufer();
    if (isDeletingTeam_) return;
    DeletePunchesOfLegOrXtra();
    ReassignOrUnassignTimesOfLaeufer();
}

// A runner may have two records (Strecken.h). Returns the LNr of the other one, or Null.
static QVariant LNrOfDuplicateRecord(const TKarteiTable& teilnStDB) {
    TTableCursor runners(teilnStDB);
    if (!runners.Locate(TeilnSt::IdNr, teilnStDB.FieldByName(TeilnSt::IdNr).Value())) return {};
    return LocateDuplicateRecord(runners) ? runners.FieldByName(TeilnSt::LNr).Value() : QVariant();
}

void TStaffelTables::DeleteUnsharedAdresseOfLaeufer() {
    const QVariant adresse = TeilnSt.FieldByName(TeilnSt::AdressIdNr).Value();
    if (adresse.isNull() || IsAdresseSharedInTeam(TeilnSt) ||
        !LNrOfDuplicateRecord(TeilnSt).isNull())
        return;
    if (Adress.Locate(Adress::IdNr, adresse)) Adress.Delete();
}

// Deletes the punches of an extra runner. For a regular runner, deletes all punches of his leg,
// since the leg is being deleted.
void TStaffelTables::DeletePunchesOfLegOrXtra() {
    const auto [leg, xtraNr] = SplitLNr(TeilnSt.FieldByName(TeilnSt::LNr).AsInteger());
    QString filter = FilterText(SpPunch::StIdNr, TeilnSt.FieldByName(TeilnSt::StIdNr).Value()) +
                     " and " + FilterText(SpPunch::LNr, leg);
    if (xtraNr > 0) {
        const QVariant chipNr = TeilnSt.FieldByName(TeilnSt::ChipNr).Value();
        if (chipNr.isNull() || !LNrOfDuplicateRecord(TeilnSt).isNull()) return;
        filter += " and " + FilterText(SpPunch::ChipNr, chipNr);
    }
    ChangeUntilNoneMatches(SpPunch, filter, [this] { SpPunch.Delete(); });
}

void TStaffelTables::ReassignOrUnassignTimesOfLaeufer() {
    const QVariant team = TeilnSt.FieldByName(TeilnSt::StIdNr).Value();
    const int lNr = TeilnSt.FieldByName(TeilnSt::LNr).AsInteger();
    const auto [leg, xtraNr] = SplitLNr(lNr);
    const QVariant otherLNr = xtraNr > 0 ? LNrOfDuplicateRecord(TeilnSt) : QVariant();
    if (const int startNr = UnsharedStartNrOf(Teiln, team); startNr > 0) {
        const QString startNrFilter = FilterText(FinishLog::StartNr, startNr) + " and ";
        ReassignOrUnassignTimes(startNrFilter + FilterText(FinishLog::LNr, lNr), otherLNr);
        // If it isn't known which runner of the leg has a time, the time has the LNr 200, 300 …
        if (xtraNr == 0)
            ReassignOrUnassignTimes(startNrFilter + FilterText(FinishLog::LNr, XtraLNr(leg, 0)));
    }
}

static void UnassignFinishTime(TDataSet& finishLogDB) {
    const bool hasChip = finishLogDB.FieldByName(FinishLog::ChipNr).AsInteger() > 0;
    finishLogDB.Edit();
    finishLogDB.FieldByName(FinishLog::StartNr).Clear();
    finishLogDB.FieldByName(FinishLog::LNr).Clear();
    finishLogDB.FieldByName(FinishLog::FCode).SetValue(hasChip ? ChipNotFound : QVariant());
    finishLogDB.Post();
}

void TStaffelTables::ReassignOrUnassignTimes(const QString& filter, const QVariant& newLNr) {
    ChangeUntilNoneMatches(FinishLog, filter, [&] {
        if (newLNr.isNull()) return UnassignFinishTime(FinishLog);
        FinishLog.StoreValues(FinishLog.FieldList(FinishLog::LNr), {newLNr});
    });
}

void TStaffelTables::ChangeLNrOfLaeufer(int lNr) {
    const QVariant team = TeilnSt.FieldByName(TeilnSt::StIdNr).Value();
    const QVariant former = TeilnSt.FieldByName(TeilnSt::LNr).Value();
    TeilnSt.StoreValues(TeilnSt.FieldList(TeilnSt::LNr), {lNr});
    if (const int startNr = UnsharedStartNrOf(Teiln, team); startNr > 0 && former != lNr) {
        ReassignOrUnassignTimes(FilterText(FinishLog::StartNr, startNr) + " and " +
                                    FilterText(FinishLog::LNr, former),
                                lNr);
    }
}

// After the commit, calls `move` with the tables Teiln and FinishLog and the team's bib number.
static void RunWithFinishLogAfterCommit(
    const TKarteiTable& teilnDB,
    const std::function<void(TTableCursor&, TTableCursor&, int startNr)>& move) {
    const auto run = [verz = teilnDB.DatabaseName(), move,
                      team = teilnDB.FieldByName(Teiln::IdNr).Value()] {
        const TOutcome outcome = RunUnattended(LockWait, [&] {
            TTableCursor teams(TKarteiTable(verz, Teiln::Table));
            const int startNr = UnsharedStartNrOf(teams, team);
            if (startNr <= 0) return;
            TTableCursor times(TKarteiTable(verz, FinishLog::Table));
            move(teams, times, startNr);
        });
        if (!outcome) qWarning().noquote() << "Taken times stay where they were:" << outcome.Error;
    };
    RunAfterCommit(*teilnDB.Database(), run);
}

void MoveFinishTimesAfterCommit(const TKarteiTable& teilnDB, const std::map<int, int>& lNrs) {
    RunWithFinishLogAfterCommit(teilnDB, [lNrs](TTableCursor&, TTableCursor& times, int startNr) {
        times.SetFilter(FilterText(FinishLog::StartNr, startNr));
        times.SetFiltered(true);
        TField& lNr = times.FieldByName(FinishLog::LNr);
        const auto goToNext = [&] {
            while (!times.Eof() && !lNrs.contains(lNr.AsInteger())) times.Next();
            return !times.Eof();
        };
        if (!goToNext()) return; // most teams have no such times
        TTableTransaction transaction({&times});
        for (times.First(); goToNext(); times.Next()) {
            times.StoreValues({&lNr}, {lNrs.at(lNr.AsInteger())});
        }
        transaction.Commit();
    });
}

void MoveFinishTimesAfterCommit(const TKarteiTable& teilnDB, int formerStartNr) {
    RunWithFinishLogAfterCommit(
        teilnDB, [formerStartNr](TTableCursor& teams, TTableCursor& times, int startNr) {
            if (teams.Locate(Teiln::StartNr, formerStartNr)) return;
            const auto has = [&](int nr) { return times.Locate(FinishLog::StartNr, nr); };
            if (!has(formerStartNr) && !has(startNr)) return;
            TTableTransaction transaction({&times});
            // Leaves out times with the error StartNrUnknown: their bib number may be a typing
            // error.
            const auto timesOfTeam = [](int nr) {
                return FilterText(FinishLog::StartNr, nr) + " and " +
                       FilterText(FinishLog::FCode, StartNrUnknown, "<>");
            };
            // The team that had this number before has no number now, so its times belong to no
            // runner.
            ChangeUntilNoneMatches(times, timesOfTeam(startNr), [&] { UnassignFinishTime(times); });
            ChangeUntilNoneMatches(times, timesOfTeam(formerStartNr), [&] {
                times.StoreValues(times.FieldList(FinishLog::StartNr), {startNr});
            });
            transaction.Commit();
        });
}

// --- All of them ---

// Returns when the time was taken. Rows of older versions only have the punch's weekday and time of
// day.
static QDateTime MomentOfFinishTime(const TDataSet& finishLogDB, const QDateTime& now) {
    const auto value = [&](const char* field) { return finishLogDB.FieldByName(field).Value(); };
    const QDateTime taken = finishLogDB.FieldByName(FinishLog::ChipLesezeit).AsDateTime();
    if (taken.isValid()) return taken;
    return LastMomentAllowingFastClock(VarToInt(value(FinishLog::ChipStempelTag)),
                                       VarToInt(value(FinishLog::ChipStempel)), now);
}

static void DeleteAdressenOfAllRunners(TDataSet& teilnStDB, TDataSet& adressDB) {
    std::set<int> adressen;
    for (TRecordReader runner(teilnStDB); runner.Next();) {
        const QVariant adresse = runner[TeilnSt::AdressIdNr];
        if (!adresse.isNull()) adressen.insert(adresse.toInt());
    }
    for (const int adresse : adressen) {
        if (adressDB.Locate(Adress::IdNr, adresse)) adressDB.Delete();
    }
}

void DeleteAllStaffelnAndRaceData(const TQVWKDaten& wk) {
    std::map<QString, TTableCursor> tables;
    std::vector<TTableCursor*> changed;
    for (const QString& name :
         QStringList{Teiln::Table, TeilnSt::Table, Adress::Table} + RaceDataTables) {
        changed.push_back(&tables.try_emplace(name, wk.CreateWKTable(name)).first->second);
    }
    TTableTransaction transaction(changed);
    for (TTableCursor* table : changed) table->Refresh();
    DeleteAdressenOfAllRunners(tables.at(TeilnSt::Table), tables.at(Adress::Table));
    for (auto& [name, table] : tables) {
        if (name == Adress::Table || name == FinishLog::Table) continue;
        for (table.First(); !table.IsEmpty();) table.Delete();
    }
    // Keeps the times of today, or in a race over several days those since its first day.
    const QDateTime now = QDateTime::currentDateTime();
    const QDateTime today = TRaceDay(wk).EarliestRaceMoment(now);
    TTableCursor& times = tables.at(FinishLog::Table);
    for (times.First(); !times.Eof();) {
        const QDateTime taken = MomentOfFinishTime(times, now);
        if (!taken.isValid() || taken >= today) {
            UnassignFinishTime(times);
            times.Next();
        } else {
            times.Delete();
        }
    }
    transaction.Commit();
}

// --- Classes ---

void DeleteKatAndFunkposten(TKarteiTable& katDB) {
    TTableCursor kats(katDB);
    TTableCursor controls(TKarteiTable(katDB.DatabaseName(), SpKat::Table));
    const QVariant katNr = katDB.FieldByName(Kat::KatNr).Value();
    TTableTransaction transaction({&kats, &controls});
    if (!kats.Locate(Kat::KatNr, katNr)) return; // another PC has deleted the class
    if (kats.RecordHash() != katDB.RecordHash()) {
        throw EKarteiEngineError(kartei::KARTEI_KEYORRECDELETED, {.TableName = Kat::Table});
    }
    kats.Delete();
    ChangeUntilNoneMatches(controls, FilterText(SpKat::KatNr, katNr), [&] { controls.Delete(); });
    transaction.Commit();
}

void MoveFunkpostenToKat(const TKarteiTable& katDB, int formerKatNr) {
    TTableCursor controls(TKarteiTable(katDB.DatabaseName(), SpKat::Table));
    const QVariant katNr = katDB.FieldByName(Kat::KatNr).Value();
    if (katNr == formerKatNr) return;
    TTableTransaction transaction({&controls});
    ChangeUntilNoneMatches(controls, FilterText(SpKat::KatNr, formerKatNr), [&] {
        controls.StoreValues(controls.FieldList(SpKat::KatNr), {katNr});
    });
    transaction.Commit();
}

bool IsAdresseSharedInTeam(const TKarteiTable& teilnStDB) {
    const QVariant runner = teilnStDB.FieldByName(TeilnSt::IdNr).Value();
    const QVariant otherLNr = LNrOfDuplicateRecord(teilnStDB);
    TTableCursor runners(teilnStDB);
    runners.SetFilter(
        FilterText(TeilnSt::StIdNr, teilnStDB.FieldByName(TeilnSt::StIdNr).Value()) + " and " +
        FilterText(TeilnSt::AdressIdNr, teilnStDB.FieldByName(TeilnSt::AdressIdNr).Value()));
    runners.SetFiltered(true);
    for (runners.First(); !runners.Eof(); runners.Next()) {
        const bool isSameRunner = runners.FieldByName(TeilnSt::IdNr).Value() == runner ||
                                  runners.FieldByName(TeilnSt::LNr).Value() == otherLNr;
        if (!isSameRunner) return true;
    }
    return false;
}
