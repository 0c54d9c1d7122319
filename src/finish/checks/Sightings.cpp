#include "finish/checks/Sightings.h"

#include "chips/card/ChipSatz.h"
#include "chips/sportident/PostenDaten.h"
#include "data/competition/QVWKDaten.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/times/LegResult.h"
#include "data/schema/FieldNames.h"

namespace {

constexpr int ReadAhead = 200; // records

bool IsSightingMode(int modeId) {
    const int withoutPunches[] = {SIMode::Maintenance, SIMode::Readout, SIMode::Drucker,
                                  SIMode::AirMaintenance, SIMode::Dongle};
    return std::ranges::find(withoutPunches, modeId) == std::end(withoutPunches);
}

// Returns when the memory of each station was last read, by the station's serial number.
QHash<int, QDateTime> ReadStationLesezeiten(const TQVWKDaten& wk) {
    TTableCursor table(wk.CreateWKTable(SIStation::Table));
    QHash<int, QDateTime> read;
    for (table.First(); !table.Eof(); table.Next()) {
        QDateTime& last = read[table.FieldByName(SIStation::Boardnumber).AsInteger()];
        const QDateTime moment = table.FieldByName(SIStation::SILesezeit).AsDateTime();
        if (!last.isValid() || moment > last) last = moment;
    }
    return read;
}

} // namespace

TSightings::TSightings(const TQVWKDaten& wk, const TZielSnapshot& snapshot) : race_(wk) {
    for (const TZielStaffel& staffel : snapshot.Staffeln()) {
        for (const TZielLaeufer& laeufer : staffel.Laeufer) {
            if (laeufer.ChipNr > 0) holders_.insert(laeufer.ChipNr, &laeufer);
            latestReadout_ = std::max(latestReadout_, laeufer.LeseZeit); // invalid times are lowest
        }
    }
    TTableCursor finishLogDB(wk.CreateWKTable(FinishLog::Table));
    std::vector<TLogRow> ziele = TLogRow::ReadAll(finishLogDB);
    std::erase_if(ziele, [](const TLogRow& row) {
        return !row.Lesezeit.isValid() || row.ZTyp != LogTyp::Ziel;
    });
    for (const TLogRow& row : ziele) latestReadout_ = std::max(latestReadout_, row.Lesezeit);
    const QDateTime now = QDateTime::currentDateTime();
    if (race_.IsInRacePeriod(now) || !latestReadout_.isValid()) latestReadout_ = now;
    AddLoggedZiele(wk, ziele);
    ReadStations(wk);
    ReadRadioPunches(wk);
}

// A punch that was read on a former day doesn't belong to this race.
bool TSightings::IsOfRace(int weekday, int timeOfDay, const QDateTime& read) const {
    return IsOfRace(read) && race_.IsOfRace(weekday, timeOfDay, read);
}

void TSightings::ReadStations(const TQVWKDaten& wk) {
    const QHash<int, QDateTime> lesezeiten = ReadStationLesezeiten(wk);
    std::map<std::tuple<int, int, int>, TReadStation> stations;
    TStationPunches punches = ReadStationPunches(wk);
    std::ranges::stable_sort(punches, {}, &TStationPunch::WKZeit);
    for (const TStationPunch& punch : punches) {
        const QDateTime read = lesezeiten.value(punch.Boardnumber);
        const QDateTime seen = read.isValid() ? read : QDateTime::currentDateTime();
        const bool isOfRace = IsOfRace(punch.CodeTag, punch.CodeZeit, seen);
        TReadStation& station = stations[{punch.CodeNr, punch.Boardnumber, punch.ModeId}];
        station = {punch.Boardnumber,      punch.CodeNr,
                   punch.ModeId,           read,
                   station.PunchCount + 1, station.OldPunchCount + !isOfRace};
        if (!IsSightingMode(punch.ModeId)) continue;
        stationPunches_[punch.ChipNr].push_back(
            {.opTyp = GetSIModeOpTyp(punch.ModeId),
             .CodeNr = punch.CodeNr,
             .ChipNr = punch.ChipNr,
             .WKZeit = punch.WKZeit,
             .Moment = LastMomentAllowingFastClock(punch.CodeTag, punch.CodeZeit, seen),
             .IsSure = isOfRace});
    }
    for (const auto& [key, station] : stations) stationList_.push_back(station);
}

// Radio punches are stored without their date. A punch that seems to be in the future gets IsSure =
// false: it is from another day, or a clock is wrong.
void TSightings::ReadRadioPunches(const TQVWKDaten& wk) {
    const QDateTime now = QDateTime::currentDateTime();
    const QDateTime latest = race_.IsInRacePeriod(now) ? now.addSecs(3600) : QDateTime();
    TTableCursor spPunchDB(wk.CreateWKTable(SpPunch::Table));
    spPunchDB.SetIndexName(SpPunch::ByStLNr);
    spPunchDB.SetLocalReadSize(ReadAhead);
    const auto number = [&](const char* field) { return spPunchDB.FieldByName(field).AsInteger(); };
    for (spPunchDB.First(); !spPunchDB.Eof(); spPunchDB.Next()) {
        const int zeit = number(SpPunch::WKZeit);
        if (zeit >= Zeit::Keine) continue;
        const QDateTime moment = race_.MomentAt(zeit);
        const int team = number(SpPunch::StIdNr); // 0: nobody was entered with that card
        TSightingList& punches = team > 0 ? radioPunches_[{team, number(SpPunch::LNr)}]
                                          : stationPunches_[number(SpPunch::ChipNr)];
        punches.push_back({.opTyp = number(SpPunch::opTyp),
                           .CodeNr = number(SpPunch::CodeNr),
                           .ChipNr = number(SpPunch::ChipNr),
                           .WKZeit = zeit,
                           .Moment = moment,
                           .IsRadio = true,
                           .IsSure = !latest.isValid() || moment <= latest});
    }
}

void TSightings::AddLoggedZiele(const TQVWKDaten& wk, const std::vector<TLogRow>& ziele) {
    const TChipSatz zeiten(wk);
    for (const TLogRow& row : ziele) {
        const int tag = row.ChipStempelTag.value_or(-1);
        if (row.HasZeit()) {
            finishLog_.insert({CutZeit(row.Zeit, wk.ChipOptions.WKCalcZeitFormat), row});
        }
        const bool isOpen =
            row.AssignedBy() <= TAssignedBy::Guess || row.FCode == LogFehler::XtraOpen;
        if (isOpen && row.ChipStempel < Zeit::Keine) {
            untimed_[row.ChipNr].push_back(
                {.opTyp = OpTyp::Finish,
                 .CodeNr = row.CodeNr,
                 .ChipNr = row.ChipNr,
                 .WKZeit = zeiten.GetWKZeitsc6(tag, row.ChipStempel),
                 .Moment = LastMomentAllowingFastClock(tag, row.ChipStempel, row.Lesezeit),
                 .IsSure = IsOfRace(tag, row.ChipStempel, row.Lesezeit)});
        }
    }
}

std::vector<TLogRow> TSightings::LogRowsOfZiel(const TZielLaeufer& laeufer) const {
    std::vector<TLogRow> ziele;
    const auto [begin, end] = finishLog_.equal_range(laeufer.Ziel);
    for (auto row = begin; row != end; ++row) {
        const TLogRow& ziel = row->second;
        const bool isOfRunner = ziel.StartNr > 0
                                    ? ziel.StartNr == laeufer.Staffel->StartNr.toInt() &&
                                          SplitLNr(ziel.LNr).Leg == laeufer.Leg()
                                    : ziel.ChipNr > 0 && ziel.ChipNr == laeufer.ChipNr;
        if (isOfRunner) ziele.push_back(ziel);
    }
    return ziele;
}

bool TSightings::IsZielOfOtherDay(const TZielLaeufer& laeufer) const {
    const std::vector<TLogRow> ziele = LogRowsOfZiel(laeufer);
    return !ziele.empty() && std::ranges::none_of(ziele, [this](const TLogRow& ziel) {
        return IsOfRace(ziel.Lesezeit);
    });
}

TAssignedBy TSightings::ZielAssignedBy(const TZielLaeufer& laeufer) const {
    const std::vector<TLogRow> ziele = LogRowsOfZiel(laeufer);
    if (!ziele.empty()) {
        return std::ranges::max(ziele, {}, &TLogRow::AssignedBy).AssignedBy();
    }
    const auto isZiel = [&](int zeit) { return std::abs(zeit - laeufer.Ziel) < Zeit::Minute; };
    const bool isPunched = (laeufer.IsChipRead && isZiel(laeufer.ChipZiel)) ||
                           std::ranges::any_of(SightingsOf(laeufer), [&](const TSighting& punch) {
                               return punch.opTyp == OpTyp::Finish && isZiel(punch.WKZeit);
                           });
    return isPunched ? TAssignedBy::Device : TAssignedBy::Person;
}

bool TSightings::MayHaveSwappedFinishes(const TZielLaeufer& laeufer,
                                        const TZielLaeufer& other) const {
    const std::vector<TLogRow> ziele = LogRowsOfZiel(laeufer), others = LogRowsOfZiel(other);
    return std::ranges::any_of(ziele, [&](const TLogRow& ziel) {
        return std::ranges::any_of(
            others, [&](const TLogRow& row) { return ziel.MayHaveSwappedRunnersWith(row); });
    });
}

int TSightings::CountStationPunchesOfRace(int opTyp) const {
    int count = 0;
    for (const TReadStation& station : stationList_) {
        if (GetSIModeOpTyp(station.ModeId) == opTyp)
            count += station.PunchCount - station.OldPunchCount;
    }
    return count;
}

std::optional<int> TSightings::FindFirstStationTime(int chipNr, int opTyp) const {
    if (chipNr <= 0) return {};
    for (const TSighting& punch : stationPunches_.value(chipNr)) {
        if (punch.opTyp == opTyp && punch.IsSure && punch.WKZeit < Zeit::Keine) return punch.WKZeit;
    }
    return {};
}

bool TSightings::HasOtherHolder(int chipNr, const TZielLaeufer& laeufer) const {
    const auto [begin, end] = holders_.equal_range(chipNr);
    return std::any_of(begin, end, [&](const TZielLaeufer* other) { return other != &laeufer; });
}

bool TSightings::HasSharedChip(const TZielLaeufer& laeufer) const {
    return HasOtherHolder(laeufer.ChipNr, laeufer);
}

// Returns whether the punch belongs to another runner with the same card, who started before
// `laeufer`.
bool TSightings::IsOfEarlierHolder(const TSighting& punch, const TZielLaeufer& laeufer) const {
    const auto [begin, end] = holders_.equal_range(punch.ChipNr);
    return std::any_of(begin, end, [&](const TZielLaeufer* other) {
        const bool isFormer = other != &laeufer && other->Start < laeufer.Start;
        if (!isFormer || other->NCKen() == Wertung::NichtAngetreten) return false;
        if (other->Ziel != Zeit::Keine) return punch.WKZeit <= other->Ziel;
        if (punch.WKZeit <= other->Start) return true; // it is the other runner's check punch
        if (other->IsChipRead) return punch.Moment.isValid() && punch.Moment <= other->LeseZeit;
        return laeufer.Start == Zeit::Keine && other->NCKen() != Wertung::Aufgegeben;
    });
}

TSightings::TSightingList TSightings::SightingsOf(const TZielLaeufer& laeufer) const {
    const int chipNr = laeufer.ChipNr;
    TSightingList punches;
    if (chipNr > 0) {
        for (const TSighting& punch : stationPunches_.value(chipNr)) {
            if (!IsOfEarlierHolder(punch, laeufer)) punches.push_back(punch);
        }
    }
    // Radio punches are stored by leg, so they may be an extra runner's. A punch without a card
    // number, or of a card that nobody is entered with, goes to the runner who counts for the team.
    const auto ofLeg = radioPunches_.find({laeufer.Staffel->IdNr, laeufer.Leg()});
    for (TSighting punch : ofLeg == radioPunches_.end() ? TSightingList() : ofLeg->second) {
        const bool isOfRunner = punch.ChipNr > 0 ? punch.ChipNr == chipNr : !laeufer.Xtra;
        if (!isOfRunner && (laeufer.Xtra || HasOtherHolder(punch.ChipNr, laeufer))) continue;
        punch.IsSure = punch.IsSure && isOfRunner;
        punches.push_back(punch);
    }
    // Radio punches have no date. If the card is of another race, they may be of that race too.
    if (laeufer.IsChipRead && !IsOfRace(laeufer.LeseZeit)) {
        for (TSighting& punch : punches) punch.IsSure = punch.IsSure && !punch.IsRadio;
    }
    return punches;
}

std::optional<int> TSightings::FindSubstituteStart(const TZielLaeufer& laeufer) const {
    const TSightingList punches = SightingsOf(laeufer);
    for (const bool isRadio : {false, true}) {
        for (const int opTyp : {OpTyp::Start, OpTyp::Check, OpTyp::Clear}) {
            const auto last =
                std::find_if(punches.rbegin(), punches.rend(), [&](const TSighting& punch) {
                    return punch.opTyp == opTyp && punch.IsRadio == isRadio && punch.IsSure &&
                           punch.WKZeit < Zeit::Keine;
                });
            if (last != punches.rend()) return last->WKZeit;
            if (laeufer.Start != Zeit::Keine) break;
        }
    }
    return {};
}

bool CanBeZielAfterStart(int ziel, int start) {
    return start >= Zeit::Keine || ziel >= start + Zeit::Minute;
}

std::optional<int> TSightings::FindSubstituteZiel(const TZielLaeufer& laeufer, int start) const {
    for (const TSighting& punch : SightingsOf(laeufer)) {
        const bool isZiel = punch.opTyp == OpTyp::Finish && punch.WKZeit < Zeit::Keine;
        if (isZiel && punch.IsSure && CanBeZielAfterStart(punch.WKZeit, start)) return punch.WKZeit;
    }
    return {};
}

std::optional<TSighting>
TSightings::FindZielStempelWithoutZeitnahme(const TZielLaeufer& laeufer) const {
    std::optional<TSighting> last;
    if (laeufer.ChipNr <= 0) return last;
    for (const TSighting& punch : untimed_.value(laeufer.ChipNr)) {
        const bool isLater = !last || punch.WKZeit >= last->WKZeit;
        if (isLater && !IsOfEarlierHolder(punch, laeufer)) last = punch;
    }
    return last;
}
