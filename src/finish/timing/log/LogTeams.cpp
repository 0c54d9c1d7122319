#include "finish/timing/log/LogTeams.h"

#include "data/race/RaceReader.h"
#include "data/rules/Strecken.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/XtraWertung.h"
#include "data/rules/cards/HolderReader.h"
#include "data/rules/names/LookupTexts.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/ManualDecision.h"
#include "finish/manual/ManualResult.h"
#include "framework/basics/AllgemeinText.h"
#include "tables/dataset/RecordReader.h"

TLogTeams::TLogTeams(const TQVWKDaten& wk)
    : wk_(wk),
      teilnDB_(wk.aktWKVerz, Teiln::Table),
      teilnStDB_(wk.aktWKVerz, TeilnSt::Table),
      refTeilnStDB_(wk.aktWKVerz, TeilnSt::Table),
      katDB_(wk.aktWKVerz, Kat::Table),
      clubDB_(wk.aktWKVerz, Club::Table),
      chipDB_(wk.aktWKVerz, Chip::Table) {
    refTeilnStDB_.SetIndexName(TeilnSt::ByStLNr);
}

// --- Tables ---

std::array<TKarteiTable*, 6> TLogTeams::Tables() {
    return {&teilnDB_, &teilnStDB_, &refTeilnStDB_, &katDB_, &clubDB_, &chipDB_};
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

void TLogTeams::FilterRunnersByTeam() {
    const QVariant team = teilnDB_.FieldByName(Teiln::IdNr).Value();
    refTeilnStDB_.SetRange({team}, {team});
}

// --- Reading ---

const TRaceTeam* TLogTeams::Find(int startNr) const {
    return race_.Team(idNrs_.value(startNr, -1));
}

void TLogTeams::ReadAll() {
    QHash<int, int> idNrs, lastControls;
    for (TRecordReader card(chipDB_); card.Next();) {
        if (card[Chip::ChipLastPosten].isNull()) continue;
        lastControls.insert(card[Chip::IdNr].toInt(), card[Chip::ChipLastPosten].toInt());
    }
    TRace race = ReadRace({teilnDB_, teilnStDB_, katDB_, clubDB_},
                          {.NameLayout = NameLayout, .AllTeams = true});
    for (const auto& [idNr, team] : race.Teams) {
        const int startNr = team.StartNr.toInt();
        if (startNr > 0 && !idNrs.contains(startNr)) idNrs.insert(startNr, idNr);
    }
    race_ = std::move(race);
    idNrs_ = std::move(idNrs);
    lastControls_ = std::move(lastControls);
}

// Makes the team the current record of teilnDB_, if it exists.
void TLogTeams::Read(int startNr) {
    if (startNr <= 0 || !teilnDB_.Locate(Teiln::StartNr, startNr)) {
        idNrs_.remove(startNr);
        return;
    }
    FilterRunnersByTeam();
    RefreshCurrentTeam(race_, {teilnDB_, refTeilnStDB_, katDB_, clubDB_},
                       {.NameLayout = NameLayout});
    idNrs_.insert(startNr, teilnDB_.FieldByName(Teiln::IdNr).AsInteger());
}

QStringList TLogTeams::StartNrsOf(int chipNr) const {
    QStringList startNrs;
    for (const auto& [idNr, team] : race_.Teams) {
        const bool hasIt = std::ranges::count(team.Runners, chipNr, &TRaceRunner::ChipNr) > 0;
        if (hasIt && !team.IsReserve()) startNrs += team.StartNr.toString();
    }
    return startNrs;
}

bool TLogTeams::IsZielFarFromLastPosten(const TLogRow& row) const {
    const TRaceTeam* const team = Find(row.StartNr);
    const TRaceRunner* const runner = team ? team->Runner(row.LNr) : nullptr;
    return runner && runner->Einzel.NCKen == Wertung::OK && row.HasZeit() &&
           ::IsZielFarFromLastPosten(row.Zeit + wk_.NullZeit,
                                     lastControls_.value(runner->IdNr, Zeit::Keine));
}

TLogTeams::TMarks TLogTeams::OpenAndReadChangeMarks() {
    for (TKarteiTable* table : {&teilnDB_, &teilnStDB_, &chipDB_}) {
        table->Active() ? table->Refresh() : table->Open();
    }
    return {ChangeMark(teilnDB_), ChangeMark(teilnStDB_), ChangeMark(chipDB_)};
}

// --- Results ---

int TLogTeams::ComputeLogFehler(const TLogRow& row) const {
    const TRaceTeam* const team = Find(row.StartNr);
    if (!team) return LogFehler::UnknownStartNr;
    if (!team->Runner(row.LNr)) return LogFehler::UnknownLeg;
    const int zeit = CutZeit(row.Zeit, wk_.ChipOptions.WKCalcZeitFormat);
    int start = team->Leg(SplitLNr(row.LNr).Leg).Start;
    // If no handover is known, the finish must be after the start of the class.
    if (start >= Zeit::Keine && team->Kat) start = team->Kat->StartZ1;
    const bool isEarly = start >= zeit || TRaceDay(wk_).IsBeforeNullzeit(zeit, row.Lesezeit);
    return row.ZTyp == LogTyp::Ziel && start < Zeit::Keine && isEarly ? LogFehler::BeforeStart
                                                                      : LogFehler::None;
}

int TLogTeams::StoredZielOf(const TLogRow& row) const {
    const TRaceTeam* const team = Find(row.StartNr);
    return team ? team->ZielOf(row.LNr) : Zeit::Keine;
}

// The finish may have been cut to any of these time formats.
static bool MatchesZielzeit(const TLogRow& row, int finish) {
    return std::ranges::any_of(std::array{SSMMSS, SSMMSSZ, SSMMSSHH}, [&](TWKZeitFormat format) {
        return CutZeit(row.Zeit, format) == finish;
    });
}

bool TLogTeams::MatchesStoredZiel(const TLogRow& row) const {
    return MatchesZielzeit(row, StoredZielOf(row));
}

void TLogTeams::CheckAndCompleteRow(TLogRow& row, bool isRunnerChosen) {
    if (row.StartNr <= 0) {
        row.FCode = row.ChipNr > 0 ? LogFehler::UnknownChip : LogFehler::Unchecked;
        return;
    }
    if (const TLegOfLNr split = SplitLNr(row.LNr); split.XtraNr == 0) row.LNr = split.Leg;
    Read(row.StartNr);
    row.FCode = ComputeLogFehler(row);
    if (row.FCode == LogFehler::UnknownStartNr || row.FCode == LogFehler::UnknownLeg) return;
    if (row.LNr <= MaxLegs && Find(row.StartNr)->HasXtra(row.LNr) && !isRunnerChosen) {
        row.LNr = XtraLNr(row.LNr, 0);
        row.FCode = LogFehler::XtraOpen;
        return;
    }
    if (row.ZTyp != LogTyp::Ziel || !row.HasZeit()) row.FCode = LogFehler::Unchecked;
    if (row.ZTyp != LogTyp::Ziel || !LocateRunner(row.LNr)) return;
    if (const int chipNr = teilnStDB_.FieldByName(TeilnSt::ChipNr).AsInteger(); chipNr > 0) {
        row.ChipNr = chipNr;
    }
}

void TLogTeams::ApplyLegResult(TLogRow& row, bool isRunnerChosen) {
    CheckAndCompleteRow(row, isRunnerChosen);
    if (row.FCode != LogFehler::None || !LocateRunner(row.LNr)) return;
    const int ziel = CutZeit(row.Zeit, wk_.ChipOptions.WKCalcZeitFormat);
    const TRaceZeit stored = StoredResult(teilnDB_, teilnStDB_);
    if (stored.NCKen == Wertung::NichtAngetreten) {
        if (stored.Wert == ziel) return; // people have set "N Ang" since this time was stored
        row.ChipCnt |= LogFlag::WasNotStarted;
    }
    StoreResultAndPromoteBest(teilnDB_, teilnStDB_, chipDB_, katDB_,
                              StoreManualAndAddNCKen(teilnDB_, teilnStDB_, {.Ziel = ziel}));
    row.LNr = teilnStDB_.FieldByName(TeilnSt::LNr).AsInteger();
}

bool TLogTeams::ClearLegResult(const TLogRow& row) {
    if (row.ZTyp != LogTyp::Ziel || !row.HasZeit()) return false;
    Read(row.StartNr);
    if (!Find(row.StartNr) || !LocateRunner(row.LNr)) return false;
    const TRaceZeit stored = StoredResult(teilnDB_, teilnStDB_);
    if (!MatchesZielzeit(row, stored.Wert)) return false;
    const bool isRead = IsChipRead(teilnStDB_.FieldByName(TeilnSt::IdNr).AsInteger(), chipDB_);
    TLegResult result{.Ziel = Zeit::Keine};
    if (isRead) result = StoreManualAndAddNCKen(teilnDB_, teilnStDB_, result);
    StoreResultAndPromoteBest(teilnDB_, teilnStDB_, chipDB_, katDB_, result);
    const bool wasAbsent = row.ChipCnt & LogFlag::WasNotStarted && stored.NCKen == Wertung::OK;
    if (wasAbsent && !isRead) {
        StoreManualResult(teilnDB_, teilnStDB_, katDB_, {.NCKen = Wertung::NichtAngetreten},
                          [] { return true; });
    }
    return stored.EffectiveResult().Wert < Zeit::Keine; // a finish beside "N Ang" didn't count
}

// --- Finding runners ---

bool TChipOwner::HasTeamAndLegOf(const TLogRow& row) const {
    return row.StartNr > 0 && row.StartNr == StartNr && SplitLNr(row.LNr).Leg == SplitLNr(LNr).Leg;
}

const TChipOwner* FindOwnerAt(std::span<const TChipOwner> owners, int zeit) {
    // If two runners with this card may be on the course, the owner is unknown. But if their
    // classes started at least 30 minutes apart, the earlier runner probably never started, and the
    // later one has got the card.
    constexpr int sameStart = 30 * Zeit::Minute;
    std::vector<TCardHolder> holders;
    for (const TChipOwner& owner : owners) holders.emplace_back(owner.Run).Punch = zeit;
    const std::optional<std::size_t> runner = FindLikeliestHolder(holders);
    if (!runner) return nullptr;
    const TChipOwner& found = owners[*runner];
    const auto isUnderWay = [zeit](const TCardHolder& one) {
        return !one.IsOut && one.Start <= zeit &&
               (one.Ziel >= Zeit::Keine || zeit < one.Ziel + MaxSameRunGap);
    };
    const bool isDoubtful = std::ranges::any_of(owners, [&](const TChipOwner& other) {
        return other.StartNr != found.StartNr && isUnderWay(other.Run) && isUnderWay(found.Run) &&
               std::abs(other.Run.KatStart - found.Run.KatStart) < sameStart;
    });
    return isDoubtful ? nullptr : &found;
}

std::vector<TChipOwner> TLogTeams::FindChipOwners(int chipNr, bool elseByDazetag) {
    std::vector<TChipOwner> owners;
    if (chipNr <= 0) return owners;
    const auto add = [&] {
        const int startNr = teilnDB_.FieldByName(Teiln::StartNr).AsInteger();
        const int entered = teilnStDB_.FieldByName(TeilnSt::ChipNr).AsInteger();
        owners.push_back({startNr > 0 ? startNr : -1, entered > 0 ? entered : chipNr,
                          teilnStDB_.FieldByName(TeilnSt::LNr).AsInteger(),
                          ReadCardHolder(teilnStDB_, teilnDB_, katDB_)});
    };
    ForEachCardHolder(teilnStDB_, teilnDB_, katDB_, chipNr, add);
    if (owners.empty() && elseByDazetag) {
        ForEachCardHolder(teilnStDB_, teilnDB_, katDB_, chipNr, add, TeilnSt::Num2);
    }
    return owners;
}

// teilnStDB_'s current record must be the runner who counts for the leg. Ensures that he also has a
// record as an extra runner, and returns the LNr of that record, such as 201.
int TLogTeams::EnsureXtraLNrOfCountingRunner() {
    const int idNr = teilnStDB_.FieldByName(TeilnSt::IdNr).AsInteger();
    TTableCursor teams(teilnDB_), runners(teilnStDB_), cards(chipDB_);
    TTableTransaction transaction({&teams, &runners, &cards});
    teilnDB_.Refresh();
    CheckXtraLeg(teilnDB_, teilnStDB_, cards, katDB_);
    transaction.Commit();
    teilnStDB_.Refresh();
    runners.Locate(TeilnSt::IdNr, idNr);
    if (!LocateDuplicateRecord(runners)) runners.Locate(TeilnSt::IdNr, idNr);
    return runners.FieldByName(TeilnSt::LNr).AsInteger();
}

bool TLogTeams::HasChipOfRunner(const TLogRow& row) {
    if (row.StartNr <= 0 || row.ChipNr <= 0) return false;
    Read(row.StartNr);
    return Find(row.StartNr) && LocateRunner(row.LNr) &&
           teilnStDB_.FieldByName(TeilnSt::ChipNr).AsInteger() == row.ChipNr;
}

bool TLogTeams::IsPunchOnCard(const TLogRow& row) {
    return HasChipOfRunner(row) &&
           IsChipRead(teilnStDB_.FieldByName(TeilnSt::IdNr).AsInteger(), chipDB_) &&
           chipDB_.FieldByName(Chip::ChipNr).AsInteger() == row.ChipNr &&
           std::abs(chipDB_.FieldByName(Chip::ChipZiel).AsInteger() - row.ChipStempel) <
               Zeit::Sekunde;
}

std::optional<int> TLogTeams::FindLesezeitAfterFinish(const TChipOwner& owner) {
    if (owner.StartNr <= 0) return {};
    Read(owner.StartNr);
    const TRaceTeam* const team = Find(owner.StartNr);
    if (!team || !LocateRunner(owner.LNr)) return {};
    if (!IsChipRead(teilnStDB_.FieldByName(TeilnSt::IdNr).AsInteger(), chipDB_)) return {};
    const int read = TRaceDay(wk_).ZeitAt(chipDB_.FieldByName(Chip::ChipLesezeit).AsDateTime());
    return team->ZielOf(owner.LNr) < read ? std::optional(read) : std::nullopt;
}

bool TLogTeams::HasResultOK(const TChipOwner& owner) const {
    const TRaceTeam* const team = Find(owner.StartNr);
    const TRaceRunner* const runner = team ? team->Runner(owner.LNr) : nullptr;
    return runner && runner->Einzel.NCKen == Wertung::OK;
}

void TLogTeams::EnsureXtraLNrInRow(TLogRow& row) {
    if (!IsInRange(row.LNr, 1, MaxLegs) || row.FCode == LogFehler::XtraOpen) return;
    Read(row.StartNr);
    const TRaceTeam* const team = Find(row.StartNr);
    if (team && team->HasXtra(row.LNr) && LocateRunner(row.LNr))
        row.LNr = EnsureXtraLNrOfCountingRunner();
}

std::vector<TXtraCandidate> TLogTeams::EnsureXtraLNrOfRunners(int startNr, int leg) {
    std::vector<TXtraCandidate> candidates;
    Read(startNr);
    const TRaceTeam* const team = Find(startNr);
    if (!team) return candidates;
    for (const TTeilnStZeile& runner : SortTeilnstDB(refTeilnStDB_)) {
        if (SplitLNr(runner.LNr).Leg != leg || !LocateRunner(runner.LNr)) continue;
        const auto value = [this](const char* field) {
            return teilnStDB_.FieldByName(field).Value();
        };
        TXtraCandidate candidate{runner.LNr, value(TeilnSt::Name).toString(),
                                 value(TeilnSt::Vorname).toString(), value(TeilnSt::ChipNr),
                                 team->ZielOf(runner.LNr)};
        if (runner.LNr == leg) candidate.LNr = EnsureXtraLNrOfCountingRunner();
        candidates.push_back(candidate);
    }
    return candidates;
}
