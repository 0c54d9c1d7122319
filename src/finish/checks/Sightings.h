// Finds where runners were seen without their cards: in the memories of stations, by radio
// controls, and in the finish log.
//
// Memories still contain punches of earlier events, clocks may be wrong, and two runners may have
// the same card. So TSighting::IsSure tells whether a punch surely belongs to this race (RaceDay.h)
// and to this runner. Even an unsure punch may mean that the runner is still out.
#pragma once

#include "data/rules/times/RaceDay.h"
#include "finish/checks/ZielSnapshot.h"
#include "finish/stations/StationPunches.h"
#include "finish/timing/log/LogRow.h"

#include <QHash>

#include <optional>

struct TSighting {
    int opTyp = 0; // OpTyp
    int CodeNr = 0;
    int ChipNr = 0;
    int WKZeit = Zeit::Keine;
    QDateTime Moment = {}; // by the device's clock; invalid if the day isn't known
    bool IsRadio = false;
    bool IsSure = true;
};

struct TReadStation {
    int Boardnumber = 0;
    int CodeNr = 0;
    int ModeId = 0;
    QDateTime LeseZeit = {};
    int PunchCount = 0;
    int OldPunchCount = 0; // punches that aren't surely of this race
};

// Returns false if the finish is less than a minute after the start. Such a finish may be the
// handover, punched by a teammate with the same card.
bool CanBeZielAfterStart(int ziel, int start);

class TSightings {
public:
    // `snapshot` must outlive this object.
    TSightings(const TQVWKDaten& wk, const TZielSnapshot& snapshot);

    // --- Of stations. opTyp says what they were set to: start, check, clear or finish ---

    const std::vector<TReadStation>& Stations() const { return stationList_; }
    int CountStationPunchesOfRace(int opTyp) const; // also those without a time
    std::optional<int> FindFirstStationTime(int chipNr, int opTyp) const;

    // --- Of stations and radio controls ---

    using TSightingList = std::vector<TSighting>;
    TSightingList SightingsOf(const TZielLaeufer& laeufer) const; // by stations, then by radio
    bool HasSharedChip(const TZielLaeufer& laeufer) const;

    // Returns the runner's last start punch. If he has neither a start punch nor a start time,
    // returns his last check or clear punch.
    std::optional<int> FindSubstituteStart(const TZielLaeufer& laeufer) const;
    // Returns a substitute for a missing finish time: the runner's first finish punch after
    // `start`. An earlier finish punch belongs to a teammate with the same card.
    std::optional<int> FindSubstituteZiel(const TZielLaeufer& laeufer, int start) const;
    // Returns the runner's last finish punch whose time in the finish log is missing or guessed.
    std::optional<TSighting> FindZielStempelWithoutZeitnahme(const TZielLaeufer& laeufer) const;

    // --- Days ---

    // Returns whether a card or finish received at `read` counts for this race.
    bool IsOfRace(const QDateTime& read) const { return race_.IsOfRace(read, latestReadout_); }
    // Returns whether the finish log has the runner's finish, but only from another day.
    bool IsZielOfOtherDay(const TZielLaeufer& laeufer) const;
    // Returns who assigned the finish time to the runner, according to the finish log. If the log
    // doesn't have this time, returns Device if the runner also punched at the finish at about this
    // time, otherwise Person.
    TAssignedBy ZielAssignedBy(const TZielLaeufer& laeufer) const;
    bool MayHaveSwappedFinishes(const TZielLaeufer& laeufer, const TZielLaeufer& other) const;

private:
    void ReadStations(const TQVWKDaten& wk);
    void ReadRadioPunches(const TQVWKDaten& wk);
    void AddLoggedZiele(const TQVWKDaten& wk, const std::vector<TLogRow>& ziele);
    bool IsOfRace(int weekday, int timeOfDay, const QDateTime& read) const;
    std::vector<TLogRow> LogRowsOfZiel(const TZielLaeufer& laeufer) const;
    bool HasOtherHolder(int chipNr, const TZielLaeufer& laeufer) const;
    bool IsOfEarlierHolder(const TSighting& punch, const TZielLaeufer& laeufer) const;

    const TRaceDay race_;
    QDateTime latestReadout_; // of a card or finish; during the race, the current time
    std::vector<TReadStation> stationList_;
    QHash<int, TSightingList> stationPunches_; // by chip, in the order of their times
    std::map<std::pair<int, int>, TSightingList> radioPunches_; // by team and leg
    QMultiHash<int, const TZielLaeufer*> holders_;              // by chip
    std::multimap<int, TLogRow> finishLog_;                     // by time
    QHash<int, TSightingList> untimed_; // finish punches whose time is missing or guessed, by chip
};
