#include "data/rules/LegResult.h"

#include "data/competition/QVWKDaten.h"
#include "data/race/RaceReader.h"
#include "data/rules/AfterCommit.h"
#include "data/rules/BahnPosten.h"
#include "data/rules/StaffelTexte.h"
#include "data/rules/Strecken.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "engine/support/ErrorCodes.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/controls/forms/Guard.h"
#include "framework/controls/forms/Unattended.h"
#include "tables/dataset/AnsiText.h"
#include "tables/dataset/RecordReader.h"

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

std::vector<int> LegsWaitingFor(TDataSet& teilnDB, TDataSet& katDB, int lNr) {
    const TRaceKat kat = ReadKatOfTeam(teilnDB, katDB);
    const TRaceLegs legs = ReadLegs(teilnDB, katDB);
    std::vector<int> waiting;
    for (int later = lNr + 1; later <= kat.AnzL; ++later) {
        const TRaceLeg& leg = legs[later];
        const bool isOpen = leg.Ziel >= Zeit::Keine && leg.Einzel.NCKen <= Wertung::NichtAngetreten;
        if (kat.IsRestartLeg(later) || kat.Notstart[later] < Zeit::Keine || !isOpen) break;
        waiting.push_back(later);
    }
    return waiting;
}

static std::optional<int> NewNCKen(const TRaceZeit& stored, const TLegResult& result) {
    const int ziel = result.Ziel.value_or(Zeit::Keine);
    if (result.NCKen || ziel >= Zeit::Keine || ziel == stored.Wert) return result.NCKen;
    return stored.NCKen == Wertung::NichtAngetreten ? std::optional(Wertung::OK) : std::nullopt;
}

TRaceZeit ResultWith(const TRaceZeit& stored, const TLegResult& result) {
    return {result.Ziel.value_or(stored.Wert), NewNCKen(stored, result).value_or(stored.NCKen)};
}

static TRaceZeit ResultIn(const TDataSet& table, const QString& ziel, const QString& ncKen) {
    const TField& zeit = table.FieldByName(ziel);
    return {zeit.IsNull() ? Zeit::Keine : zeit.AsInteger(), table.FieldByName(ncKen).AsInteger()};
}

void SetLegResult(TDataSet& teilnDB, TDataSet& katDB, int lNr, const TLegResult& result) {
    const TField& ncKen = teilnDB.FieldByName(Teiln::NCKen(lNr));
    const bool wasAbsent = ncKen.AsInteger() == Wertung::NichtAngetreten;
    const TRaceZeit stored = ResultIn(teilnDB, Teiln::Ziel(lNr), Teiln::NCKen(lNr));
    Change(teilnDB, Teiln::NCKen(lNr), NewNCKen(stored, result));
    Change(teilnDB, Teiln::Ziel(lNr), result.Ziel);
    if (wasAbsent && ncKen.AsInteger() != Wertung::NichtAngetreten) {
        for (const int later : LegsWaitingFor(teilnDB, katDB, lNr)) {
            Change(teilnDB, Teiln::NCKen(later), Wertung::OK);
        }
    }
    if (result.IsHandover && StartsAtHandover(teilnDB, katDB, lNr + 1)) {
        Change(teilnDB, Teiln::Start(lNr + 1), result.Ziel);
    }
}

// --- Starts that change later ---

std::function<TNextStart::TCheck()> TNextStart::NewCheck;

bool HasResult(const TDataSet& teilnDB, int lNr) {
    const TField& ziel = teilnDB.FieldByName(Teiln::Ziel(lNr));
    return (!ziel.IsNull() && ziel.AsInteger() < Zeit::Keine) ||
           teilnDB.FieldByName(Teiln::NCKen(lNr)).AsInteger() != 0;
}

TNextStart::TNextStart(TDataSet& teilnDB, TDataSet& katDB, int lNr) : next_(lNr + 1) {
    if (next_ > MaxLegs || !NewCheck) {
        next_ = 0;
        return;
    }
    hasResult_ = HasResult(teilnDB, next_);
    const bool hasStart = teilnDB.FieldByName(Teiln::Start(next_)).AsInteger() < Zeit::Keine;
    if (hasResult_ || hasStart) start_ = ReadLegs(teilnDB, katDB)[next_].Start;
}

// A card that was read before a wrong start has given no result, as if it had only been tried.
void TNextStart::TellChange(TDataSet& teilnDB, TDataSet& katDB) const {
    if (next_ == 0) return;
    const bool hasStart = teilnDB.FieldByName(Teiln::Start(next_)).AsInteger() < Zeit::Keine;
    if (!hasResult_ && !hasStart && start_ >= Zeit::Keine) return;
    const int start = ReadLegs(teilnDB, katDB)[next_].Start;
    if (hasResult_ ? start == start_ : std::abs(start - start_) < Zeit::Minute) return;
    NewCheck()(teilnDB.FieldByName(Teiln::IdNr).AsInteger(), next_, start_);
}

TLaterStarts::TLaterStarts(TDataSet& teilnDB, TDataSet& katDB, int lNr) {
    for (int later = lNr; later < MaxLegs; ++later) starts_.emplace_back(teilnDB, katDB, later);
}

void TLaterStarts::TellChange(TDataSet& teilnDB, TDataSet& katDB) const {
    for (const TNextStart& start : starts_) start.TellChange(teilnDB, katDB);
}

std::function<void()> TKatStartChange::OnStarts;

TKatStartChange::TKatStartChange(const TKarteiTable& katDB)
    : database_(katDB.Database()),
      verz_(katDB.DatabaseName()),
      katNr_(katDB.FieldByName(Kat::KatNr).Value()) {
    if (TNextStart::NewCheck) before_ = ReadStarts();
}

TKatStartChange::TKatStartChange(const TKarteiTable& teilnDB, std::set<int> teams)
    : database_(teilnDB.Database()), verz_(teilnDB.DatabaseName()), teams_(std::move(teams)) {
    if (TNextStart::NewCheck && !teams_.empty()) before_ = ReadStarts();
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
            starts[{team, lNr}] = {legs[lNr].Start,
                                   its.BahnNr[lNr] > 0 ? BerechneQVSollPosten(its.BahnNr[lNr], var,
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
            const std::pair place(teams.FieldByName(Teiln::IdNr).AsInteger(), lNr);
            if (HasResult(teams, lNr) || runs.contains(place)) starts[place] = legs[lNr].Start;
        }
    }
    return starts;
}

void TKatStartChange::Tell() const {
    if (before_.empty() && !OnStarts) return;
    AfterCommit(*database_, [change = *this]() mutable { change.CheckCards(); });
}

// Nobody waits long: after the first team that is locked only those are done that are free.
void TKatStartChange::CheckCards() {
    constexpr std::chrono::milliseconds noWait(0);
    constexpr int pause = 2000;
    bool isLocked = false;
    const auto run = [&](const std::function<void()>& work) {
        const TOutcome outcome = RunUnattended(isLocked ? noWait : LockWait, work);
        if (!outcome) qWarning().noquote() << "Start changed:" << outcome.Error;
        isLocked |= outcome.IsLocked;
        return !outcome.IsLocked;
    };
    TStarts starts;
    TNextStart::TCheck checkCard;
    run([&] {
        if (before_.empty()) return;
        starts = ReadStarts();
        checkCard = TNextStart::NewCheck();
    });
    for (const auto& [place, start] : starts) {
        const auto former = before_.find(place);
        if (former == before_.end()) continue;
        const auto check = [&] { checkCard(place.first, place.second, former->second); };
        if (former->second == start || run(check)) before_.erase(former);
    }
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
        Change(runners, TeilnSt::NCKen, NewNCKen(stored, result));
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
