#include "data/rules/times/LegResult.h"

#include "data/competition/QVWKDaten.h"
#include "data/race/RaceReader.h"
#include "data/rules/AfterCommit.h"
#include "data/rules/Strecken.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/courses/BahnPosten.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "engine/support/errors/ErrorCodes.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/controls/forms/Guard.h"
#include "framework/controls/forms/Unattended.h"
#include "tables/dataset/AnsiText.h"
#include "tables/dataset/RecordReader.h"

#include <QThread>

int CutZeit(int zeit, TWKZeitFormat calcFormat) {
    TWKZeit cut;
    cut.Init(zeit, calcFormat).RoundTime();
    return cut.Wert;
}

static void Change(TDataSet& table, const QString& fieldName, std::optional<int> value) {
    TField& field = table.FieldByName(fieldName);
    if (!value || field.Value() == QVariant(*value)) return;
    table.Edit();
    field.SetValue(*value);
}

static bool StartsAtHandover(TDataSet& teilnDB, TDataSet& katDB, int lNr) {
    if (lNr > MaxLegs) return false;
    if (teilnDB.FieldByName(Teiln::Start(lNr)).AsInteger() == Zeit::Notstart) return false;
    return !ReadKatOfTeam(teilnDB, katDB).IsRestartLeg(lNr);
}

static TRaceZeit ResultIn(const TDataSet& table, const QString& ziel, const QString& ncKen) {
    const TField& zeit = table.FieldByName(ziel);
    return {zeit.IsNull() ? Zeit::Keine : zeit.AsInteger(), table.FieldByName(ncKen).AsInteger()};
}

static TRaceZeit ResultOfLeg(const TDataSet& teilnDB, int lNr) {
    return ResultIn(teilnDB, Teiln::Ziel(lNr), Teiln::NCKen(lNr));
}

TRaceZeit StoredResult(const TDataSet& teilnDB, const TDataSet& teilnStDB) {
    const int lNr = teilnStDB.FieldByName(TeilnSt::LNr).AsInteger();
    return lNr <= MaxLegs ? ResultOfLeg(teilnDB, lNr)
                          : ResultIn(teilnStDB, TeilnSt::Ziel, TeilnSt::NCKen);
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

TRaceZeit ResultWith(const TRaceZeit& stored, const TLegResult& result) {
    const bool hasStarted =
        stored.NCKen == Wertung::NichtAngetreten && result.Ziel.value_or(Zeit::Keine) < Zeit::Keine;
    const int ncKen = result.NCKen.value_or(hasStarted ? int(Wertung::OK) : stored.NCKen);
    return TRaceZeit{result.Ziel.value_or(stored.Wert), ncKen}.Shown();
}

void SetLegResult(TDataSet& teilnDB, TDataSet& katDB, int lNr, const TLegResult& result) {
    const TRaceZeit former = ResultOfLeg(teilnDB, lNr), now = ResultWith(former, result);
    Change(teilnDB, Teiln::NCKen(lNr), now.NCKen);
    Change(teilnDB, Teiln::Ziel(lNr), result.Ziel);
    if (former.NCKen == Wertung::NichtAngetreten && now.NCKen != former.NCKen) {
        for (const int later : LegsWaitingFor(teilnDB, katDB, lNr)) {
            Change(teilnDB, Teiln::NCKen(later), Wertung::OK);
        }
    }
    const bool isHandover = result.IsHandover && (result.Ziel || now.Wert != former.Shown().Wert);
    if (isHandover && StartsAtHandover(teilnDB, katDB, lNr + 1)) {
        Change(teilnDB, Teiln::Start(lNr + 1), now.Wert);
    }
}

// --- Starts that change later ---

std::function<TLaterStarts::TCheck()> TLaterStarts::NewCheck;

bool HasResult(const TDataSet& teilnDB, int lNr) {
    return ResultOfLeg(teilnDB, lNr) != TRaceZeit();
}

static bool HasStart(const TDataSet& teilnDB, int lNr) {
    return teilnDB.FieldByName(Teiln::Start(lNr)).AsInteger() < Zeit::Keine;
}

TLaterStarts::TLaterStarts(TDataSet& teilnDB, TDataSet& katDB, int lNr) {
    std::optional<TRaceLegs> legs;
    for (int later = lNr + 1; NewCheck && later <= MaxLegs; ++later) {
        const bool hasResult = HasResult(teilnDB, later);
        const bool isKnown = hasResult || HasStart(teilnDB, later);
        if (isKnown && !legs) legs = ReadLegs(teilnDB, katDB);
        starts_.push_back({later, hasResult, isKnown ? (*legs)[later].Start : Zeit::Keine});
    }
}

// A card that was read before a wrong start has given no result, as if it had only been tried.
void TLaterStarts::TellChange(TDataSet& teilnDB, TDataSet& katDB) const {
    std::optional<TRaceLegs> legs;
    TFormerLegs changed;
    for (const auto& [lNr, hasResult, former] : starts_) {
        if (!hasResult && !HasStart(teilnDB, lNr) && former >= Zeit::Keine) continue;
        if (!legs) legs = ReadLegs(teilnDB, katDB);
        const int start = (*legs)[lNr].Start;
        const bool isOther = hasResult ? start != former : std::abs(start - former) >= Zeit::Minute;
        if (isOther) changed.emplace(lNr, former);
    }
    if (!changed.empty()) NewCheck()(teilnDB.FieldByName(Teiln::IdNr).AsInteger(), changed);
}

std::function<void()> TKatStartChange::OnStarts;

TKatStartChange::TKatStartChange(const TKarteiTable& katDB)
    : database_(katDB.Database()),
      verz_(katDB.DatabaseName()),
      katNr_(katDB.FieldByName(Kat::KatNr).Value()) {
    if (TLaterStarts::NewCheck) before_ = ReadStarts();
}

TKatStartChange::TKatStartChange(const TKarteiTable& teilnDB, std::set<int> teams)
    : database_(teilnDB.Database()), verz_(teilnDB.DatabaseName()), teams_(std::move(teams)) {
    if (TLaterStarts::NewCheck && !teams_.empty()) before_ = ReadStarts();
}

// With the controls of each leg, whether it has a result or not: its card may lack a finish.
TKatStartChange::TStarts TKatStartChange::ReadTeams() const {
    TOwnTable kat(TKarteiTable(verz_, Kat::Table)), teams(TKarteiTable(verz_, Teiln::Table)),
        runners(TKarteiTable(verz_, TeilnSt::Table)), teile(TKarteiTable(verz_, BahnTeil::Table));
    runners.SetIndexName(TeilnSt::ByStLNr);
    TStarts starts;
    for (const int team : teams_) {
        if (!teams.Locate(Teiln::IdNr, team)) continue;
        const TRaceLegs legs = ReadLegs(teams, kat);
        const TRaceKat its = ReadKatOfTeam(teams, kat);
        for (int lNr = 1; lNr <= its.AnzL; ++lNr) {
            if (!runners.FindKey({team, lNr})) continue;
            const QVariant tbNr = runners.FieldByName(TeilnSt::TbNr).Value();
            const QString var = runners.FieldByName(TeilnSt::Var).AsString();
            starts[team][lNr] = {legs[lNr].Start, its.BahnNr[lNr] > 0
                                                      ? BerechneQVSollPosten(its.BahnNr[lNr], var,
                                                                             VarToInt(tbNr), teile)
                                                      : QList<int>()};
        }
    }
    return starts;
}

// By team and leg: where a card was read, whatever it has given.
static std::set<std::pair<int, int>> ReadRuns(const QString& verz) {
    TOwnTable cards(TKarteiTable(verz, Chip::Table)), runners(TKarteiTable(verz, TeilnSt::Table));
    std::set<int> readers;
    for (TRecordReader card(cards, QStringList{Chip::IdNr}); card.Next();) {
        readers.insert(card.Value(0).toInt());
    }
    std::set<std::pair<int, int>> runs;
    if (readers.empty()) return runs;
    TRecordReader runner(runners, QStringList{TeilnSt::IdNr, TeilnSt::StIdNr, TeilnSt::LNr});
    while (runner.Next()) {
        if (!readers.contains(runner.Value(0).toInt())) continue;
        runs.emplace(runner.Value(1).toInt(), SplitLNr(runner.Value(2).toInt()).Leg);
    }
    return runs;
}

TKatStartChange::TStarts TKatStartChange::ReadStarts() const {
    if (!teams_.empty()) return ReadTeams();
    TKarteiTable kat(verz_, Kat::Table), teams(verz_, Teiln::Table);
    kat.Open();
    teams.SetIndexName(Teiln::ByKatNr);
    teams.Open();
    teams.SetRange({katNr_}, {katNr_});
    const std::set<std::pair<int, int>> runs = ReadRuns(verz_);
    TStarts starts;
    for (teams.First(); !teams.Eof(); teams.Next()) {
        const TRaceLegs legs = ReadLegs(teams, kat);
        for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
            const int team = teams.FieldByName(Teiln::IdNr).AsInteger();
            if (!HasResult(teams, lNr) && !runs.contains({team, lNr})) continue;
            starts[team][lNr] = legs[lNr].Start;
        }
    }
    return starts;
}

void TKatStartChange::Tell() const {
    if (before_.empty() && !OnStarts) return;
    AfterCommit(*database_, [change = *this]() mutable { change.CheckCards(); });
}

void TKatStartChange::LeaveChanged() {
    const TStarts starts = ReadStarts();
    TStarts changed;
    for (const auto& [team, legs] : starts) {
        for (const auto& [lNr, start] : legs) {
            const auto former = before_[team].find(lNr);
            const bool isOther = former != before_[team].end() && former->second != start;
            if (isOther) changed[team].insert(*former);
        }
    }
    before_ = std::move(changed);
}

// Nobody waits long: a batch is short, and who stores cards elsewhere gets his turn behind it. What
// fails in one is done again without the team that was to blame, and once one was locked only those
// are done that are free.
void TKatStartChange::CheckCards() {
    using namespace std::chrono_literals;
    constexpr auto noWait = 0ms, batchTime = 100ms, turnOfOthers = 5ms;
    constexpr int pause = 2000;
    bool isLocked = false;
    const auto run = [&](const std::function<void()>& work) {
        const TOutcome outcome = RunUnattended(isLocked ? noWait : LockWait, work);
        if (!outcome) qWarning().noquote() << "Start changed:" << outcome.Error;
        isLocked |= outcome.IsLocked;
        return outcome;
    };
    TStarts locked;
    const auto checkAll = [&] {
        TOwnTable teams(TKarteiTable(verz_, Teiln::Table)),
            runners(TKarteiTable(verz_, TeilnSt::Table)), cards(TKarteiTable(verz_, Chip::Table));
        const TLaterStarts::TCheck check = TLaterStarts::NewCheck();
        while (!before_.empty()) {
            auto team = before_.begin(), next = team;
            const TOutcome outcome = run([&] {
                TTableTransaction transaction({&teams, &runners, &cards});
                const QDeadlineTimer end(batchTime);
                do {
                    team = next++;
                    check(team->first, team->second);
                } while (next != before_.end() && !end.hasExpired());
                transaction.Commit();
            });
            if (outcome) {
                before_.erase(before_.begin(), next);
                QThread::msleep(turnOfOthers.count());
                continue;
            }
            if (outcome.IsLocked) locked.insert(*team);
            before_.erase(team);
        }
    };
    if (!before_.empty() && run([this] { LeaveChanged(); }) && !before_.empty()) run(checkAll);
    before_.merge(locked);
    if (OnStarts) run(OnStarts);
    if (!isLocked) return;
    PostCallAfter(qApp, pause, [change = *this]() mutable {
        if (AktWK() && AktWK()->aktWKVerz == change.verz_) change.CheckCards();
    });
}

// --- One runner ---

static void GoToSame(TOwnTable& table, const TDataSet& seen) {
    if (table.Locate(table.Fields(0).FieldName(), seen.Fields(0).Value())) return;
    kartei::RaiseError(kartei::KARTEI_KEYORRECDELETED, {.TableName = ToAnsi(table.TableName())});
}

void WriteRunnerResult(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TDataSet& katDB,
                       const TLegResult& result) {
    TOwnTable teams(teilnDB);
    TOwnTable runners(teilnStDB);
    TTableTransaction transaction({&teams, &runners});
    GoToSame(teams, teilnDB);
    GoToSame(runners, teilnStDB);
    const int lNr = GetTeilnStLNr(runners);
    const bool isXtra = runners.FieldByName(TeilnSt::Xtra).AsBoolean();
    const auto setOwnResult = [&] {
        const TRaceZeit stored = ResultIn(runners, TeilnSt::Ziel, TeilnSt::NCKen);
        Change(runners, TeilnSt::NCKen, ResultWith(stored, result).NCKen);
        Change(runners, TeilnSt::Ziel, result.Ziel);
        runners.CheckBrowseMode();
    };
    if (isXtra) setOwnResult();
    const bool isBoth = LocateOtherRecord(runners);
    if (!isXtra && isBoth) setOwnResult();
    if (!isXtra || isBoth) {
        const TLaterStarts before(teams, katDB, lNr);
        SetLegResult(teams, katDB, lNr, result);
        teams.CheckBrowseMode();
        before.TellChange(teams, katDB);
    }
    transaction.Commit();
    teilnDB.Refresh();
    teilnStDB.Refresh();
}
