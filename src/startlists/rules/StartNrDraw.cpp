#include "startlists/rules/StartNrDraw.h"

#include "data/race/ListClub.h"
#include "data/rules/AfterCommit.h"
#include "data/rules/Strecken.h"
#include "data/rules/courses/StartNrKombis.h"
#include "data/rules/names/LookupTexts.h"
#include "data/rules/names/VakantClub.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "tables/dataset/DatasetGuards.h"
#include "tables/dataset/FilterText.h"
#include "tables/dataset/RecordReader.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <map>

namespace {

constexpr int NoRange = 999999999; // sorts after every first number

// The bib numbers of a class's teams. Some may be outside the planned range.
struct TRange {
    int KatNr;
    QString KatLang;
    int First; // the lowest of StartNrs; if there are none, the planned first number or NoRange
    std::set<int> StartNrs;
    int NumberedTeamCount = 0; // teams with a number
    // How far the class has to move to share no number with the classes before it.
    int Offset = 0;
    std::vector<TNewStartNr> Doubles = {}; // teams whose number is taken in their class

    int NextNr() const { return (StartNrs.empty() ? First : *StartNrs.rbegin()) + Offset + 1; }
};

// Gives each team with a duplicate bib number the lowest free number of its class. If all numbers
// up to the next class are taken, the team gets the number after the highest of all classes.
void ComputeNewNrsOfDoubles(std::vector<TRange>& ranges, std::set<int>& usedNrs) {
    for (TRange& range : ranges) {
        int startNr = range.First + range.Offset;
        for (TNewStartNr& change : range.Doubles) {
            const auto isOther = [&](const TRange& other) {
                return &other != &range && other.First + other.Offset == startNr;
            };
            while (usedNrs.contains(startNr) && std::ranges::none_of(ranges, isOther)) ++startNr;
            if (usedNrs.contains(startNr)) startNr = *usedNrs.rbegin() + 1;
            usedNrs.insert(change.After = startNr);
        }
    }
}

void ComputeKatMoves(std::vector<TRange>& ranges) {
    std::set<int> taken;
    int nextNr = 1;
    for (TRange& range : ranges) {
        if (range.First == NoRange) break;
        const bool isConflict = std::ranges::any_of(
            range.StartNrs, [&](int startNr) { return taken.contains(startNr); });
        if (isConflict) range.Offset = nextNr - range.First;
        for (const int startNr : range.StartNrs) taken.insert(startNr + range.Offset);
        nextNr = std::max(nextNr, range.NextNr());
    }
    ComputeNewNrsOfDoubles(ranges, taken);
}

std::vector<TRange> ComputeConflictResolution(const TStartData& field) {
    std::vector<TRange> ranges;
    for (const TStartKat& kat : field.Kats) {
        if (kat.IsReserve() || kat.Teams.empty()) continue;
        TRange range{kat.KatNr, kat.KatLang, kat.FirstNr() > 0 ? kat.FirstNr() : NoRange, {}};
        for (const TStartTeam& team : kat.Teams) {
            if (team.StartNr.value_or(0) <= 0) continue;
            const bool isFirst = range.StartNrs.insert(*team.StartNr).second;
            if (!isFirst) range.Doubles.push_back({team.IdNr, team.StartNr, 0});
            ++range.NumberedTeamCount;
        }
        if (!range.StartNrs.empty()) range.First = *range.StartNrs.begin();
        ranges.push_back(range);
    }
    std::ranges::sort(ranges, {},
                      [](const TRange& range) { return std::pair(range.First, range.KatNr); });
    ComputeKatMoves(ranges);
    return ranges;
}

class TValueFilter : TFilterGuard {
public:
    TValueFilter(TDataSet& table, const QString& field, int value) : TFilterGuard(table) {
        table.SetFilter(FilterText(field, value));
        table.SetFiltered(true);
    }
};

} // namespace

TStartNrDraw::TStartNrDraw(const TUrWKDaten& wk, TVakantPosition platz, TRandomSource random)
    : wk_(wk),
      staffeln_(wk),
      kats_(wk.CreateWKTable(Kat::Table)),
      clubs_(wk.CreateWKTable(Club::Table)),
      settings_(wk.CreateWKTable(WKCfg::Table)),
      platz_(platz),
      random_(std::move(random)) {}

// --- Tables ---

TTableTransaction TStartNrDraw::BeginTransaction() {
    return TTableTransaction({&kats_, &clubs_, &settings_, &staffeln_.Teiln, &staffeln_.TeilnSt,
                              &staffeln_.Adress, &staffeln_.Chip, &staffeln_.SpPunch,
                              &staffeln_.FinishLog});
}

void TStartNrDraw::RunKeepingKombisOfStartNrs(const std::function<void()>& change) {
    if (isRenumbering_) return change();
    const QScopedValueRollback renumbering(isRenumbering_, true);
    TTableTransaction transaction = BeginTransaction();
    for (TTableCursor* table : {&kats_, &clubs_, &staffeln_.Teiln, &staffeln_.TeilnSt})
        table->Refresh();
    TStartNrKombis kombis(staffeln_);
    change();
    kombis.RestoreKombisOfStartNrs();
    transaction.Commit();
}

int TStartNrDraw::CountStartNrsWithChangedMaps(const std::function<void(TStartNrDraw&)>& command) {
    TStartNrDraw trial(wk_, platz_);
    const TTableTransaction undone = trial.BeginTransaction();
    TStartNrKombis before(trial.staffeln_);
    command(trial);
    return before.CountStartNrsWithChangedKombis();
}

void TStartNrDraw::StoreNumberingMode(bool byClass, int firstNr) {
    settings_.Refresh();
    settings_.StoreValues({&settings_.FieldByName(WKCfg::WKStlStartNrKat),
                           &settings_.FieldByName(WKCfg::WKStlStartNr1)},
                          {byClass, firstNr});
}

void TStartNrDraw::Progress(int done, std::size_t count, const QString& name) const {
    if (OnProgress) OnProgress(done, static_cast<int>(count), name);
}

bool TStartNrDraw::LocateKat(int katNr) {
    kats_.Refresh();
    return kats_.Locate(Kat::KatNr, katNr);
}

std::vector<TStartTeam> TStartNrDraw::TeamsOf(int katNr) {
    const TValueFilter only(staffeln_.Teiln, Teiln::KatNr, katNr);
    return ReadStartTeams(staffeln_.Teiln);
}

void TStartNrDraw::StoreStartNr(int idNr, int startNr) {
    TTableCursor& teams = staffeln_.Teiln;
    if (!teams.Locate(Teiln::IdNr, idNr)) return;
    teams.StoreValues({&teams.FieldByName(Teiln::StartNr)}, {startNr > 0 ? startNr : QVariant()});
}

void TStartNrDraw::StoreStartNr1OfCurrentKat(int startNr) {
    kats_.StoreValues({&kats_.FieldByName(Kat::StartNr1)}, {startNr});
}

// --- Vacant places ---

TStartNrDraw::TAdjusted TStartNrDraw::AdjustVakantCountToPlan() {
    const int katNr = kats_.FieldByName(Kat::KatNr).AsInteger();
    const TField& plan = kats_.FieldByName(Kat::Vakant);
    if (plan.IsNull() || katNr == ReserveKatNr) return {};
    try {
        EnsureVakantClub(clubs_);
    } catch (const EDatabaseError&) {
        throw EVakantClubError(
            "Der Verein fuer die Vakantplaetze konnte nicht automatisch erzeugt werden.");
    }
    std::vector<TStartTeam> places = TeamsOf(katNr);
    std::erase_if(places, [](const TStartTeam& team) { return !team.IsVakant(); });
    const int diff = std::max(0, plan.AsInteger()) - static_cast<int>(places.size());
    if (diff > 0) AddVakant(diff);
    for (const TStartTeam& place : ChooseVakantToDelete(places, -diff)) {
        if (staffeln_.Teiln.Locate(Teiln::IdNr, place.IdNr)) staffeln_.DeleteStaffel();
    }
    return {diff, places.empty()};
}

void TStartNrDraw::AddVakant(int count) {
    TTableCursor& teams = staffeln_.Teiln;
    for (int i = 0; i < count; ++i) {
        teams.Append();
        InitTeilnRec(teams);
        teams.FieldByName(Teiln::KatNr).SetValue(kats_.FieldByName(Kat::KatNr).Value());
        teams.FieldByName(Teiln::ClubNr).SetValue(VakantClubNr);
        PostWithNewIdNr(teams);
        staffeln_.AdjustTeamToKat(kats_);
    }
}

std::vector<TStartTeam> TStartNrDraw::ChooseVakantToDelete(std::vector<TStartTeam> places,
                                                           int count) {
    if (count <= 0) return {};
    std::ranges::stable_partition(places, [this](const TStartTeam& place) {
        return place.FirstZielLNr == 0 && HasNoRunners(place.IdNr);
    });
    places.resize(count);
    return places;
}

TVerluste TStartNrDraw::CountDrawVerluste(const std::function<bool(int)>& kats, bool withStartNr,
                                          bool withVakant) {
    const TStartData field = ReadStartKatsAndTeams(kats_, staffeln_.Teiln);
    int startNrs = 0;
    std::set<int> surplus;
    for (const TStartKat& kat : field.Kats) {
        if (!kats(kat.KatNr)) continue;
        if (withStartNr) {
            startNrs += static_cast<int>(std::ranges::count_if(
                kat.Teams, [](const TStartTeam& team) { return team.StartNr.has_value(); }));
        }
        if (!withVakant || !kat.Vakant || kat.IsReserve()) continue;
        std::vector<TStartTeam> places = kat.Teams;
        std::erase_if(places, [](const TStartTeam& team) { return !team.IsVakant(); });
        const int count = static_cast<int>(places.size()) - std::max(0, *kat.Vakant);
        for (const TStartTeam& place : ChooseVakantToDelete(places, count))
            surplus.insert(place.IdNr);
    }
    TVerluste verluste = CountDeleteVakantVerluste(surplus);
    verluste[TVerluste::StartNrs] = startNrs;
    return verluste;
}

TVerluste TStartNrDraw::CountDeleteVakantVerluste(const std::set<int>& idNrs) {
    if (idNrs.empty()) return {};
    TVerluste verluste = StaffelVerluste(wk_, [&](int idNr) { return idNrs.contains(idNr); });
    verluste[TVerluste::Staffeln] = 0; // an empty vacant place isn't a loss
    return verluste;
}

TVerluste TStartNrDraw::CountShiftVerluste(int katNr, int firstNr) {
    TVerluste verluste;
    if (!LocateKat(katNr)) return verluste;
    const int by = firstNr - kats_.FieldByName(Kat::StartNr1).AsInteger();
    for (const TStartTeam& team : TeamsOf(katNr)) {
        verluste[TVerluste::StartNrs] += team.StartNr && *team.StartNr + by < 1;
    }
    return verluste;
}

TVerluste TStartNrDraw::CountResolveConflictsVerluste() {
    const std::vector<TRange> ranges =
        ComputeConflictResolution(ReadStartKatsAndTeams(kats_, staffeln_.Teiln));
    if (ranges.empty() || ranges.front().First == NoRange) return {};
    std::set<int> drawn;
    int moved = 0;
    for (const TRange& range : ranges) {
        if (range.First == NoRange) drawn.insert(range.KatNr);
        moved +=
            range.Offset != 0 ? range.NumberedTeamCount : static_cast<int>(range.Doubles.size());
    }
    TVerluste verluste =
        CountDrawVerluste([&](int katNr) { return drawn.contains(katNr); }, false, true);
    verluste[TVerluste::StartNrs] = moved;
    return verluste;
}

bool TStartNrDraw::HasNoRunners(int idNr) {
    TTableCursor& runners = staffeln_.TeilnSt;
    const TValueFilter only(runners, TeilnSt::StIdNr, idNr);
    for (runners.First(); !runners.Eof(); runners.Next()) {
        if (!TeilnStLeer(runners)) return false;
    }
    return true;
}

void TStartNrDraw::ReportVakantChange(TAdjusted adjusted) {
    if (adjusted.Diff == 0 || adjusted.IsFirstTime) return;
    const TVakantChange change{kats_.FieldByName(Kat::KatLang).AsString(), adjusted.Diff};
    RunAfterCommit(*kats_.Database(), [this, change] { VakantChanges.push_back(change); });
}

int TStartNrDraw::AnpassenVakant(int katNr) {
    TTableTransaction transaction = BeginTransaction();
    if (!LocateKat(katNr)) return 0;
    const TAdjusted adjusted = AdjustVakantCountToPlan();
    transaction.Commit();
    ReportVakantChange(adjusted);
    return adjusted.Diff;
}

void TStartNrDraw::AdjustAllVakantCountsToPlan() {
    const std::vector<TStartKat> kats = ReadStartKatsButNoTeams(kats_);
    for (int done = 0; const TStartKat& kat : kats) {
        Progress(done++, kats.size(), kat.KatKurz);
        AnpassenVakant(kat.KatNr);
    }
}

// --- By class ---

void TStartNrDraw::LosKategorie(int katNr, int& nextNr) {
    RunKeepingKombisOfStartNrs([&] {
        if (!LocateKat(katNr)) return;
        StoreStartNr1OfCurrentKat(nextNr);
        const TAdjusted adjusted = AdjustVakantCountToPlan();
        for (const TLos& los : DrawLots(TeamsOf(katNr), platz_, random_)) {
            StoreStartNr(los.IdNr, nextNr++);
        }
        ReportVakantChange(adjusted);
    });
}

void TStartNrDraw::DrawAllKats(int firstNr) {
    RunKeepingKombisOfStartNrs([&] {
        StoreNumberingMode(true, firstNr);
        const std::vector<TStartKat> kats = ReadStartKatsButNoTeams(kats_);
        int nextNr = firstNr;
        for (int done = 0; const TStartKat& kat : kats) {
            Progress(done++, kats.size(), kat.KatKurz);
            LosKategorie(kat.KatNr, nextNr);
        }
    });
}

void TStartNrDraw::VerschiebenKategorie(int katNr, int firstNr) {
    RunKeepingKombisOfStartNrs([&] {
        if (!LocateKat(katNr)) return;
        const int before = kats_.FieldByName(Kat::StartNr1).AsInteger();
        if (before <= 0 || before == firstNr) return;
        StoreStartNr1OfCurrentKat(firstNr);
        ShiftStartNrs(katNr, firstNr - before);
    });
}

void TStartNrDraw::ShiftStartNrs(int katNr, int offset) {
    for (const TStartTeam& team : TeamsOf(katNr)) {
        if (team.StartNr) StoreStartNr(team.IdNr, *team.StartNr + offset);
    }
}

void TStartNrDraw::ResolveConflictsAndDrawMissing() {
    RunKeepingKombisOfStartNrs([this] {
        const std::vector<TRange> ranges =
            ComputeConflictResolution(ReadStartKatsAndTeams(kats_, staffeln_.Teiln));
        if (ranges.empty() || ranges.front().First == NoRange) return;
        int nextNr = 1; // after all numbers in use
        for (int done = 0; const TRange& range : ranges) {
            Progress(done++, ranges.size(), range.KatLang);
            if (range.First == NoRange) {
                LosKategorie(range.KatNr, nextNr);
                continue;
            }
            nextNr = std::max(nextNr, range.NextNr());
            for (const TNewStartNr& change : range.Doubles) {
                nextNr = std::max(nextNr, change.After + 1);
            }
            if (range.Offset == 0 && range.Doubles.empty()) continue;
            if (!LocateKat(range.KatNr)) continue;
            const int before = kats_.FieldByName(Kat::StartNr1).AsInteger();
            StoreStartNr1OfCurrentKat((before > 0 ? before : range.First) + range.Offset);
            ShiftStartNrs(range.KatNr, range.Offset);
            for (const TNewStartNr& change : range.Doubles) StoreStartNr(change.IdNr, change.After);
        }
    });
}

bool TStartNrDraw::RenumberOrDeleteTeamsIfUnchanged(const std::vector<TNewStartNr>& changes) {
    bool isUnchanged = false;
    RunKeepingKombisOfStartNrs([&] {
        isUnchanged = std::ranges::all_of(changes, [this](const TNewStartNr& change) {
            const TValueFilter filter(staffeln_.Teiln, Teiln::IdNr, change.IdNr);
            const std::vector<TStartTeam> teams = ReadStartTeams(staffeln_.Teiln);
            return !teams.empty() && teams[0].StartNr == change.Before &&
                   teams[0].FirstZielLNr == 0 && (change.After > 0 || teams[0].IsVakant());
        });
        if (!isUnchanged) return;
        // Deletes vacant places first: their times are stored by bib number, and would otherwise
        // go to the team that gets the number.
        for (const TNewStartNr& change : changes) {
            if (change.After < 1) DeleteVakantAndReducePlan(change.IdNr);
        }
        for (const TNewStartNr& change : changes) {
            if (change.After > 0) StoreStartNr(change.IdNr, change.After);
        }
    });
    return isUnchanged;
}

TVerluste TStartNrDraw::CountRenumberVerluste(const std::vector<TNewStartNr>& changes) {
    std::set<int> places;
    for (const TNewStartNr& change : changes) {
        if (change.After < 1) places.insert(change.IdNr);
    }
    return CountDeleteVakantVerluste(places);
}

void TStartNrDraw::DeleteVakantAndReducePlan(int idNr) {
    if (!staffeln_.Teiln.Locate(Teiln::IdNr, idNr)) return;
    const int katNr = staffeln_.Teiln.FieldByName(Teiln::KatNr).AsInteger();
    staffeln_.DeleteStaffel();
    if (!LocateKat(katNr)) return;
    TField& plan = kats_.FieldByName(Kat::Vakant);
    if (plan.AsInteger() > 0) kats_.StoreValues({&plan}, {plan.AsInteger() - 1});
}

// --- By club ---

void TStartNrDraw::NumberByClub(int firstNr, bool adjustsVakantToPlan) {
    RunKeepingKombisOfStartNrs([&] {
        StoreNumberingMode(false, firstNr);
        if (adjustsVakantToPlan) AdjustAllVakantCountsToPlan();
        const std::vector<TNamedClub> clubs = ReadClubs();
        std::map<int, std::vector<int>> teams;
        for (const TStartTeam& team : ReadStartTeams(staffeln_.Teiln)) {
            const bool isKnown = std::ranges::count(clubs, team.ClubNr, &TNamedClub::first) > 0;
            if (!isKnown && team.KatNr == ReserveKatNr) continue; // only holds an unknown card
            teams[isKnown ? team.ClubNr : NoClubGroupNr].push_back(team.IdNr);
        }
        int nextNr = firstNr;
        for (int done = 0; const auto& [clubNr, name] : clubs) {
            Progress(done++, clubs.size(), name);
            for (const int idNr : teams[clubNr]) StoreStartNr(idNr, nextNr++);
        }
    });
}

// Returns the clubs, then a group for teams without a club, and last the club of the vacant places.
std::vector<TStartNrDraw::TNamedClub> TStartNrDraw::ReadClubs() {
    std::vector<TNamedClub> clubs;
    for (TRecordReader club(clubs_); club.Next();) {
        if (club[Club::ClubNr].toInt() < 0) continue;
        clubs.emplace_back(
            club[Club::ClubNr].toInt(),
            FormatClubAbkOrt(club[Club::Ort].toString(), club[Club::Abk].toString()));
    }
    clubs.emplace_back(NoClubGroupNr, MLText(NoClubGroupText));
    std::ranges::stable_partition(clubs,
                                  [](const auto& club) { return club.first != VakantClubNr; });
    return clubs;
}

void SetzeStartNr1(TKarteiTable& katDB, TDataSet& teilnDB) {
    std::optional<TTableTransaction> transaction; // usually there is nothing to write
    for (const TStartKat& kat : ReadStartKatsAndTeams(katDB, teilnDB).Kats) {
        std::optional<int> lowest;
        // Whether a team still has the first number of the class.
        bool isHeld = false;
        for (const TStartTeam& team : kat.Teams) {
            if (!team.StartNr) continue;
            isHeld |= team.StartNr == kat.StartNr1;
            if (!lowest || team.StartNr < lowest) lowest = team.StartNr;
        }
        if (!lowest || isHeld) continue;
        if (!transaction) transaction.emplace(katDB);
        if (!katDB.Locate(Kat::KatNr, kat.KatNr)) continue;
        katDB.Edit();
        katDB.FieldByName(Kat::StartNr1).SetValue(*lowest);
        katDB.Post();
    }
    if (transaction) transaction->Commit();
}
