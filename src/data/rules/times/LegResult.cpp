#include "data/rules/times/LegResult.h"

#include "data/competition/QVWKDaten.h"
#include "data/race/RaceReader.h"
#include "data/rules/AfterCommit.h"
#include "data/rules/Strecken.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/schema/FieldNames.h"
#include "engine/support/errors/ErrorCodes.h"
#include "framework/basics/AllgemeinText.h"
#include "tables/dataset/AnsiText.h"
#include "tables/dataset/RecordReader.h"

int CutZeit(int zeit, TWKZeitFormat calcFormat) {
    TWKZeit cut;
    cut.Init(zeit, calcFormat).RoundTime();
    return cut.Wert;
}

static void EditIfDifferent(TDataSet& table, const QString& fieldName, int value) {
    TField& field = table.FieldByName(fieldName);
    if (field.Value() == QVariant(value)) return;
    table.Edit();
    field.SetValue(value);
}

static bool StartsAtHandover(TDataSet& teilnDB, TDataSet& katDB, int lNr) {
    if (lNr > MaxLegs) return false;
    if (teilnDB.FieldByName(Teiln::Start(lNr)).AsInteger() == Zeit::Notstart) return false;
    return !ReadKatOfTeam(teilnDB, katDB).IsRestartLeg(lNr);
}

static TRaceZeit ReadResult(const TDataSet& table, const QString& ziel, const QString& ncKen) {
    const TField& zeit = table.FieldByName(ziel);
    return {zeit.IsNull() ? Zeit::Keine : zeit.AsInteger(), table.FieldByName(ncKen).AsInteger()};
}

static TRaceZeit ResultOfLeg(const TDataSet& teilnDB, int lNr) {
    return ReadResult(teilnDB, Teiln::Ziel(lNr), Teiln::NCKen(lNr));
}

TRaceZeit StoredResult(const TDataSet& teilnDB, const TDataSet& teilnStDB) {
    const int lNr = teilnStDB.FieldByName(TeilnSt::LNr).AsInteger();
    return lNr <= MaxLegs ? ResultOfLeg(teilnDB, lNr)
                          : ReadResult(teilnStDB, TeilnSt::Ziel, TeilnSt::NCKen);
}

std::vector<int> LegsWaitingFor(TDataSet& teilnDB, TDataSet& katDB, int lNr) {
    const TRaceKat kat = ReadKatOfTeam(teilnDB, katDB);
    std::vector<int> waiting;
    for (int later = lNr + 1; later <= kat.AnzL; ++later) {
        const TRaceZeit ziel = ResultOfLeg(teilnDB, later);
        const bool isOpen = ziel.Wert >= Zeit::Keine && ziel.NCKen <= Wertung::NichtAngetreten;
        if (kat.IsRestartLeg(later) || kat.Notstart[later] < Zeit::Keine || !isOpen) break;
        waiting.push_back(later);
    }
    return waiting;
}

TRaceZeit MergeResult(const TRaceZeit& stored, const TLegResult& result) {
    const bool hasStarted =
        stored.NCKen == Wertung::NichtAngetreten && result.Ziel.value_or(Zeit::Keine) < Zeit::Keine;
    const int ncKen = result.NCKen.value_or(hasStarted ? int(Wertung::OK) : stored.NCKen);
    return TRaceZeit{result.Ziel.value_or(stored.Wert), ncKen}.EffectiveResult();
}

void SetResultAndUpdateLaterLegs(TDataSet& teilnDB, TDataSet& katDB, int lNr,
                                 const TLegResult& result) {
    const TRaceZeit former = ResultOfLeg(teilnDB, lNr), now = MergeResult(former, result);
    EditIfDifferent(teilnDB, Teiln::NCKen(lNr), now.NCKen);
    if (result.Ziel) EditIfDifferent(teilnDB, Teiln::Ziel(lNr), *result.Ziel);
    if (former.NCKen == Wertung::NichtAngetreten && now.NCKen != former.NCKen) {
        for (const int later : LegsWaitingFor(teilnDB, katDB, lNr)) {
            EditIfDifferent(teilnDB, Teiln::NCKen(later), Wertung::OK);
        }
    }
    const bool isHandover =
        result.IsHandover && (result.Ziel || now.Wert != former.EffectiveResult().Wert);
    if (isHandover && StartsAtHandover(teilnDB, katDB, lNr + 1)) {
        EditIfDifferent(teilnDB, Teiln::Start(lNr + 1), now.Wert);
    }
}

bool HasResult(const TDataSet& teilnDB, int lNr) {
    return ResultOfLeg(teilnDB, lNr) != TRaceZeit();
}

// --- Cards that were read before a change ---

std::function<void(const std::set<int>& teams)> OnRecheckCards;

void RecheckTeamCardsAfterCommit(TKarteiDatabase& database, const std::set<int>& teams) {
    if (!OnRecheckCards || teams.empty()) return;
    RunAfterCommit(database, [teams] { OnRecheckCards(teams); });
}

void RecheckKatCardsAfterCommit(const TKarteiTable& katDB) {
    const QVariant katNr = katDB.FieldByName(Kat::KatNr).Value();
    TTableCursor table(TKarteiTable(katDB.DatabaseName(), Teiln::Table));
    table.SetIndexName(Teiln::ByKatNr);
    table.SetRange({katNr}, {katNr});
    std::set<int> teams;
    for (TRecordReader team(table); team.Next();) {
        teams.insert(team[Teiln::IdNr].toInt());
    }
    RecheckTeamCardsAfterCommit(*katDB.Database(), teams);
}

// --- One runner ---

static void LocateSameOrThrow(TTableCursor& table, const TDataSet& seen) {
    if (table.Locate(table.Fields(0).FieldName(), seen.Fields(0).Value())) return;
    kartei::RaiseError(kartei::KARTEI_KEYORRECDELETED, {.TableName = ToAnsi(table.TableName())});
}

void StoreRunnerResult(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TDataSet& katDB,
                       const TLegResult& result) {
    TTableCursor teams(teilnDB);
    TTableCursor runners(teilnStDB);
    TTableTransaction transaction({&teams, &runners});
    LocateSameOrThrow(teams, teilnDB);
    LocateSameOrThrow(runners, teilnStDB);
    const int lNr = GetTeilnStLNr(runners);
    const bool isXtra = runners.FieldByName(TeilnSt::Xtra).AsBoolean();
    const auto setOwnResult = [&] {
        const TRaceZeit stored = ReadResult(runners, TeilnSt::Ziel, TeilnSt::NCKen);
        EditIfDifferent(runners, TeilnSt::NCKen, MergeResult(stored, result).NCKen);
        if (result.Ziel) EditIfDifferent(runners, TeilnSt::Ziel, *result.Ziel);
        runners.PostPendingEdit();
    };
    if (isXtra) setOwnResult();
    const bool isBoth = LocateDuplicateRecord(runners);
    if (!isXtra && isBoth) setOwnResult();
    if (!isXtra || isBoth) {
        SetResultAndUpdateLaterLegs(teams, katDB, lNr, result);
        teams.PostPendingEdit();
    }
    transaction.Commit();
    teilnDB.Refresh();
    teilnStDB.Refresh();
}
