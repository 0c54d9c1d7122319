#include "finish/timing/log/LogTeams.h"

#include "data/rules/LegResult.h"
#include "data/rules/LookupTexts.h"
#include "data/rules/QVZeiten.h"
#include "data/rules/Strecken.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "finish/protocol/HandoverDoubt.h"
#include "framework/basics/DatasetTexts.h"

TLogTeam::TLeg TLogTeam::LegOf(int lNr) const {
    const int leg = SplitLNr(lNr).Leg;
    return leg >= 1 && leg <= MaxLegs ? Legs[leg - 1] : TLeg();
}

TLogTeams::TLogTeams(const TQVWKDaten& wk)
    : wk_(wk),
      teilnDB_(wk.aktWKVerz, Teiln::Table),
      teilnStDB_(wk.aktWKVerz, TeilnSt::Table),
      refTeilnStDB_(wk.aktWKVerz, TeilnSt::Table),
      katDB_(wk.aktWKVerz, Kat::Table),
      clubDB_(wk.aktWKVerz, Club::Table) {
    refTeilnStDB_.SetIndexName(TeilnSt::ByStLNr);
}

// --- Tables ---

std::array<TKarteiTable*, 5> TLogTeams::Tables() {
    return {&teilnDB_, &teilnStDB_, &refTeilnStDB_, &katDB_, &clubDB_};
}

void TLogTeams::Open() {
    for (TKarteiTable* table : Tables()) {
        if (table->Active()) {
            table->Refresh();
        } else {
            table->Open();
        }
    }
}

void TLogTeams::Close() noexcept {
    for (TKarteiTable* table : Tables()) {
        TryChanges(*table, [table] { table->Close(); });
    }
}

bool TLogTeams::LocateRunner(int lNr) {
    const QVariant team = teilnDB_.FieldByName(Teiln::IdNr).Value();
    return teilnStDB_.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr), QVariantList{team, lNr});
}

void TLogTeams::ShowRunnersOfTeam() {
    const QVariant team = teilnDB_.FieldByName(Teiln::IdNr).Value();
    refTeilnStDB_.SetRange({team}, {team});
}

// --- Reading ---

const TLogTeam* TLogTeams::Find(int startNr) const {
    const auto found = teams_.constFind(startNr);
    return found == teams_.constEnd() ? nullptr : &*found;
}

TLogTeam TLogTeams::ReadTeam(TQVZeiten& zeiten) {
    TLogTeam team;
    team.IdNr = teilnDB_.FieldByName(Teiln::IdNr).AsInteger();
    team.Staffel = GetTeamBezText(teilnDB_, clubDB_);
    for (const char* field :
         {Teiln::Num1, Teiln::Num2, Teiln::Num3, Teiln::Text1, Teiln::Text2, Teiln::Text3}) {
        team.ExtraFelder += teilnDB_.FieldByName(field).Value();
    }
    const QVariant katNr = teilnDB_.FieldByName(Teiln::KatNr).Value();
    team.Kat = GetKatKurz(katNr, katDB_);
    const bool hasKat = katDB_.FieldByName(Kat::KatNr).Value() == katNr;
    const int anzL = hasKat ? katDB_.FieldByName(Kat::AnzL).AsInteger() : 0;
    for (int leg = 1; leg <= MaxLegs; ++leg) {
        team.Legs[leg - 1] = {zeiten.CalcStartzeit(leg),
                              zeiten.CalcZielzeit(leg, false, SSMMSS).Wert,
                              leg <= anzL && katDB_.FieldByName(Kat::Xtra(leg)).AsBoolean(),
                              IsOutBefore(teilnDB_, leg)};
    }
    return team;
}

void TLogTeams::AddRunner(TLogTeam& team, TDataSet& teilnStDB) const {
    const int lNr = teilnStDB.FieldByName(TeilnSt::LNr).AsInteger();
    int ziel = team.LegOf(lNr).Ziel;
    if (lNr > MaxLegs) {
        const TField& own = teilnStDB.FieldByName(TeilnSt::Ziel);
        ziel = own.IsNull() ? Zeit::Keine : own.AsInteger();
    }
    team.Runners.insert(lNr, {GetNameStr(teilnStDB, NameLayout), ziel});
}

void TLogTeams::ReadAll() {
    QHash<int, TLogTeam> teams;
    QHash<int, int> startNrs; // by IdNr
    TQVZeiten zeiten(wk_.NullZeit, teilnDB_, katDB_);
    for (teilnDB_.First(); !teilnDB_.Eof(); teilnDB_.Next()) {
        const int startNr = teilnDB_.FieldByName(Teiln::StartNr).AsInteger();
        if (startNr <= 0 || teams.contains(startNr)) continue;
        startNrs.insert(teams.insert(startNr, ReadTeam(zeiten))->IdNr, startNr);
    }
    for (teilnStDB_.First(); !teilnStDB_.Eof(); teilnStDB_.Next()) {
        const int startNr = startNrs.value(teilnStDB_.FieldByName(TeilnSt::StIdNr).AsInteger());
        if (startNr > 0) AddRunner(teams[startNr], teilnStDB_);
    }
    teams_ = std::move(teams);
}

// teilnDB_ stands on the team afterwards, if there is one.
void TLogTeams::Read(int startNr) {
    if (startNr <= 0 || !teilnDB_.Locate(Teiln::StartNr, startNr)) {
        teams_.remove(startNr);
        return;
    }
    TQVZeiten zeiten(wk_.NullZeit, teilnDB_, katDB_);
    TLogTeam team = ReadTeam(zeiten);
    ShowRunnersOfTeam();
    for (refTeilnStDB_.First(); !refTeilnStDB_.Eof(); refTeilnStDB_.Next()) {
        AddRunner(team, refTeilnStDB_);
    }
    teams_.insert(startNr, std::move(team));
}

// --- Results ---

int TLogTeams::Check(const TLogRow& row) const {
    const TLogTeam* const team = Find(row.StartNr);
    if (!team) return LogFehler::StartNr;
    if (!team->Runners.contains(row.LNr)) return LogFehler::Leg;
    const int zeit = CutZeit(row.Zeit, wk_.ChipOptions.WKCalcZeitFormat);
    const int start = team->LegOf(row.LNr).Start;
    // A handover that was missed must not cost the later legs their finishes; the row warns of it.
    const bool lacksHandover = start == Zeit::Keine && SplitLNr(row.LNr).Leg > 1;
    const bool isEarly = row.ZTyp == LogTyp::Ziel && start >= zeit && !lacksHandover;
    return isEarly ? LogFehler::BeforeStart : LogFehler::None;
}

void TLogTeams::ApplyLegResult(TLogRow& row, bool isChosen) {
    if (row.StartNr <= 0) {
        row.FCode = row.ChipNr > 0 ? LogFehler::Chip : LogFehler::Unchecked;
        return;
    }
    if (const TLegOfLNr split = SplitLNr(row.LNr); split.XtraNr == 0) row.LNr = split.Leg;
    Read(row.StartNr);
    row.FCode = Check(row);
    if (row.FCode == LogFehler::StartNr || row.FCode == LogFehler::Leg) return;
    if (row.LNr <= MaxLegs && Find(row.StartNr)->LegOf(row.LNr).HasXtras && !isChosen) {
        row.LNr = XtraLNr(row.LNr, 0);
        row.FCode = LogFehler::XtraOpen;
        return;
    }
    if (row.ZTyp != LogTyp::Ziel || !row.HasZeit()) row.FCode = LogFehler::Unchecked;
    if (row.ZTyp != LogTyp::Ziel || !LocateRunner(row.LNr)) return;
    if (const int chipNr = teilnStDB_.FieldByName(TeilnSt::ChipNr).AsInteger(); chipNr > 0) {
        row.ChipNr = chipNr;
    }
    if (row.FCode != LogFehler::None) return;
    WriteRunnerResult(teilnDB_, teilnStDB_, katDB_,
                      {.Ziel = CutZeit(row.Zeit, wk_.ChipOptions.WKCalcZeitFormat)});
}

bool TLogTeams::ClearLegResult(const TLogRow& row) {
    if (row.ZTyp != LogTyp::Ziel || !row.HasZeit()) return false;
    Read(row.StartNr);
    const TLogTeam* const team = Find(row.StartNr);
    const int zeit = CutZeit(row.Zeit, wk_.ChipOptions.WKCalcZeitFormat);
    if (!team || team->Runners.value(row.LNr).Ziel != zeit || !LocateRunner(row.LNr)) return false;
    WriteRunnerResult(teilnDB_, teilnStDB_, katDB_, {.Ziel = Zeit::Keine});
    return true;
}

// --- Who it was ---

std::optional<TChipOwners> TLogTeams::FindChip(int chipNr, bool byDazetag) {
    if (chipNr <= 0) return {};
    const char* field = TeilnSt::ChipNr;
    if (!teilnStDB_.Locate(field, chipNr)) {
        field = TeilnSt::Num2;
        if (!byDazetag || !teilnStDB_.Locate(field, chipNr)) return {};
    }
    if (!teilnDB_.Locate(Teiln::IdNr, teilnStDB_.FieldByName(TeilnSt::StIdNr).Value())) return {};
    const int entered = teilnStDB_.FieldByName(TeilnSt::ChipNr).AsInteger();
    const int startNr = teilnDB_.FieldByName(Teiln::StartNr).AsInteger();
    TChipOwners owners{startNr > 0 ? startNr : -1, entered > 0 ? entered : chipNr, {}};
    ShowRunnersOfTeam();
    for (const TTeilnStZeile& runner : SortTeilnstDB(refTeilnStDB_)) {
        if (teilnStDB_.Lookup(TeilnSt::IdNr, runner.IdNr, field).toInt() == chipNr) {
            owners.LNrs.push_back(runner.LNr);
        }
    }
    if (owners.LNrs.empty()) owners.LNrs = {teilnStDB_.FieldByName(TeilnSt::LNr).AsInteger()};
    return owners;
}

// Of the runner that teilnStDB_ stands on.
void TLogTeams::KeepResultOfLeg() {
    TKarteiTable chipDB(wk_.aktWKVerz, Chip::Table);
    TOwnTable teams(teilnDB_), runners(teilnStDB_), cards(chipDB);
    TTableTransaction transaction({&teams, &runners, &cards});
    teilnDB_.Refresh();
    CheckXtraLeg(teilnDB_, teilnStDB_, cards, katDB_);
    transaction.Commit();
    teilnStDB_.Refresh();
}

std::vector<TXtraCandidate> TLogTeams::XtraCandidates(int startNr, int leg) {
    std::vector<TXtraCandidate> candidates;
    Read(startNr);
    const TLogTeam* const team = Find(startNr);
    if (!team) return candidates;
    for (const TTeilnStZeile& runner : SortTeilnstDB(refTeilnStDB_)) {
        if (SplitLNr(runner.LNr).Leg != leg || !LocateRunner(runner.LNr)) continue;
        const auto value = [this](const char* field) {
            return teilnStDB_.FieldByName(field).Value();
        };
        TXtraCandidate candidate{runner.LNr, value(TeilnSt::Name).toString(),
                                 value(TeilnSt::Vorname).toString(), value(TeilnSt::ChipNr),
                                 team->Runners.value(runner.LNr).Ziel};
        if (runner.LNr == leg) {
            KeepResultOfLeg();
            if (LocateOtherRecord(teilnStDB_)) candidate.LNr = value(TeilnSt::LNr).toInt();
        }
        candidates.push_back(candidate);
    }
    return candidates;
}
