#include "finish/checks/SeenPunches.h"

#include "data/competition/QVWKDaten.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"

static constexpr int ReadAhead = 200; // records

TSeenPunches::TSeenPunches(const TQVWKDaten& wk) {
    const QHash<int, TStationPunches> byChip = ReadStationPunchesByChip(wk);
    for (const TStationPunches& punches : byChip) {
        for (const TStationPunch& punch : punches) {
            stations_[punch.ChipNr].push_back(
                {GetSIModeOpTyp(punch.ModeId), punch.ChipNr, punch.WKZeit});
        }
    }

    TOwnTable spPunchDB(wk.CreateWKTable(SpPunch::Table));
    spPunchDB.SetIndexName(SpPunch::ByStLNr);
    spPunchDB.SetLocalReadSize(ReadAhead);
    const auto number = [&](const char* field) { return spPunchDB.FieldByName(field).AsInteger(); };
    for (spPunchDB.First(); !spPunchDB.Eof(); spPunchDB.Next()) {
        if (number(SpPunch::opTyp) == OpTyp::Control) continue;
        radio_[{number(SpPunch::StIdNr), number(SpPunch::LNr)}].push_back(
            {number(SpPunch::opTyp), number(SpPunch::ChipNr), number(SpPunch::WKZeit)});
    }
}

int TSeenPunches::CountAtStations(int opTyp) const {
    int count = 0;
    for (const TPunches& punches : stations_) {
        count += static_cast<int>(std::ranges::count(punches, opTyp, &TPunch::opTyp));
    }
    return count;
}

bool TSeenPunches::WasAtStation(int chipNr, int opTyp) const {
    return chipNr > 0 && std::ranges::count(stations_.value(chipNr), opTyp, &TPunch::opTyp) > 0;
}

std::optional<int> TSeenPunches::FirstAtStation(int chipNr, int opTyp) const {
    for (const TPunch& punch : StationPunches(chipNr)) {
        if (punch.opTyp == opTyp) return punch.WKZeit;
    }
    return {};
}

TSeenPunches::TPunches TSeenPunches::StationPunches(int chipNr) const {
    TPunches punches = chipNr > 0 ? stations_.value(chipNr) : TPunches();
    std::erase_if(punches, [](const TPunch& punch) { return punch.WKZeit >= Zeit::Keine; });
    return punches;
}

// Those of a leg are of all who run it. One without a chip is that of the runner who counts.
TSeenPunches::TPunches TSeenPunches::RadioPunches(const TZielLaeufer& laeufer) const {
    const auto ofLeg = radio_.find({laeufer.Staffel->IdNr, laeufer.Leg()});
    if (ofLeg == radio_.end()) return {};
    TPunches punches = ofLeg->second;
    std::erase_if(punches, [&](const TPunch& punch) {
        const bool isHis =
            punch.ChipNr > 0 ? punch.ChipNr == laeufer.ChipNr.toInt() : !laeufer.IsXtra();
        return !isHis || punch.WKZeit >= Zeit::Keine;
    });
    return punches;
}

std::optional<int> TSeenPunches::SubstituteStart(const TZielLaeufer& laeufer) const {
    for (const TPunches& punches :
         {StationPunches(laeufer.ChipNr.toInt()), RadioPunches(laeufer)}) {
        for (const int opTyp : {OpTyp::Start, OpTyp::Check, OpTyp::Clear}) {
            const auto last =
                std::ranges::find(punches.rbegin(), punches.rend(), opTyp, &TPunch::opTyp);
            if (last != punches.rend()) return last->WKZeit;
            if (laeufer.Start != Zeit::Keine) break;
        }
    }
    return {};
}

std::optional<int> TSeenPunches::SubstituteZiel(const TZielLaeufer& laeufer, int start) const {
    for (const TPunches& punches :
         {StationPunches(laeufer.ChipNr.toInt()), RadioPunches(laeufer)}) {
        for (const TPunch& punch : punches) {
            const bool isBehind = start == Zeit::Keine || punch.WKZeit > start;
            if (punch.opTyp == OpTyp::Finish && isBehind) return punch.WKZeit;
        }
    }
    return {};
}
