// Where runners were seen without their cards: in the memories of stations that were read out, by
// radio, and in the finish log. The tables are read in one pass; failures are raised.
//
// Memories still hold the punches of earlier events, clocks are wrong, and two runners may have the
// same chip. So a punch tells whether it is surely of this race (RaceDay.h) and of this runner. One
// that isn't may still mean that somebody is out.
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
    QDateTime Moment = {}; // as the clock had it; invalid when the day isn't known
    bool IsRadio = false;
    bool IsSure = true;
};

struct TReadStation {
    int Boardnumber = 0;
    int CodeNr = 0;
    int ModeId = 0;
    QDateTime LeseZeit = {};
    int PunchCount = 0;    // of its punches
    int OldPunchCount = 0; // of them not surely of this race
};

// Whether a finish can be that of somebody who started then, if that is known. A mate who runs with
// his card sends him off with its finish, and one of the two may be typed, some seconds beside it.
bool IsZielAfterStart(int ziel, int start);

class TSightings {
public:
    // stand says who has which chip, and must outlive this.
    TSightings(const TQVWKDaten& wk, const TZielSnapshot& stand);

    // --- Of stations. opTyp says what they were set to: start, check, clear or finish ---

    const std::vector<TReadStation>& Stations() const { return stationList_; }
    int CountStationPunches(int opTyp) const; // of this race, also those without a time
    std::optional<int> FindFirstStationTime(int chipNr, int opTyp) const;

    // --- Of stations and radio controls ---

    using TSightingList = std::vector<TSighting>;
    TSightingList SightingsOf(const TZielLaeufer& laeufer) const; // of stations and then by radio
    bool HasSharedChip(const TZielLaeufer& laeufer) const;

    // His last start punch. Who has no start time gets that of his check, or else of his clearing.
    std::optional<int> FindSubstituteStart(const TZielLaeufer& laeufer) const;
    // His first finish punch behind that start: one before it is of a team mate with the same chip.
    std::optional<int> FindSubstituteZiel(const TZielLaeufer& laeufer, int start) const;
    // The last punch of the finish log without a time or with a guess, or whose time waits until
    // somebody chooses between the runners of the leg.
    std::optional<TSighting> FindUntimedZielStempel(const TZielLaeufer& laeufer) const;

    // --- Days ---

    // A card or a finish of then counts. After the race that is judged by what came in last.
    bool IsOfRace(const QDateTime& read) const { return race_.IsOfRace(read, latestReadout_); }
    // The finish log has his finish, and only from another day.
    bool IsZielOfOtherDay(const TZielLaeufer& laeufer) const;
    // Who says his finish. Device also where it is from his card, from a station or by radio.
    TAssignedBy ZielAssignedBy(const TZielLaeufer& laeufer) const;
    bool CanFinishesBeSwapped(const TZielLaeufer& laeufer, const TZielLaeufer& other) const;

private:
    void ReadStations(const TQVWKDaten& wk);
    void ReadRadioPunches(const TQVWKDaten& wk);
    void AddLoggedZiele(const TQVWKDaten& wk, const std::vector<TLogRow>& ziele);
    bool IsOfRace(int weekday, int timeOfDay, const QDateTime& read) const;
    std::vector<TLogRow> LoggedZieleOf(const TZielLaeufer& laeufer) const;
    bool HasOtherHolder(int chipNr, const TZielLaeufer& laeufer) const;
    bool IsOfOtherHolder(const TSighting& punch, const TZielLaeufer& laeufer) const;

    const TRaceDay race_;
    QDateTime latestReadout_;
    std::vector<TReadStation> stationList_;
    QHash<int, TSightingList> stationPunches_; // by chip, in the order of their times
    std::map<std::pair<int, int>, TSightingList> radioPunches_; // by team and leg
    QMultiHash<int, const TZielLaeufer*> holders_;              // by chip
    std::multimap<int, TLogRow> finishLog_;                     // by time
    QHash<int, TSightingList> untimed_;                         // of the finish log, by chip
};
