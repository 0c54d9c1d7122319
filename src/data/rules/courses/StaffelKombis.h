// The forkings of all runners of a team.
//
// If several runners run a leg, each has a map. Maps are numbered by the places in the team,
// whoever is entered there. An empty place before an occupied one has no map; IOF XML imports leave
// such places. It gets the forking of the leg's maps if they all have the same one, otherwise none.
#pragma once

#include "data/rules/XtraLNr.h"
#include "tables/engine/KarteiTable.h"

#include <map>

// A runner's forking as stored: letters, or in simple mode "A" and the number of the part.
struct TKombi {
    static constexpr int NoTbNr = -1; // stored as Null

    QString Var = {};
    int TbNr = NoTbNr;

    bool operator==(const TKombi&) const = default;
};
TKombi GetKombi(const TDataSet& teilnStDB); // reads the current runner

struct TLaeuferKombi {
    int IdNr = 0;
    int LNr = 0;
    TKombi Kombi = {};
    int MapNr = 1;        // number of the runner's map on the leg; 0 if there is none
    bool IsNobody = true; // the place is empty

    int Leg() const { return SplitLNr(LNr).Leg; }
    bool IsXtra() const { return Leg() != LNr; }
};
using TLaeuferKombis = QList<TLaeuferKombi>; // of one team

// Returns the runners that teilnStDB's filter selects, by team number and sorted by leg.
QHash<int, TLaeuferKombis> ReadLaeuferKombis(TDataSet& teilnStDB);
// Returns the runners for whom maps are printed, by team number and sorted by leg. Includes places
// without a runner if the maps of their leg differ.
QHash<int, TLaeuferKombis> ReadRunnersWithMaps(TDataSet& teilnDB, TDataSet& teilnStDB);
// teilnStDB stays filtered to the team.
TLaeuferKombis FilterTeamAndReadKombis(TDataSet& teilnStDB, int stIdNr);

void WriteKombi(TDataSet& teilnStDB, TLaeuferKombi& runner, const TKombi& kombi);

// Returns a runner with the LNr 0 if the team doesn't have the leg.
TLaeuferKombi FirstRunnerOfLeg(const TLaeuferKombis& staffel, int leg);
// If the leg has no map with the number `karte`, returns the forking that all its maps have. If
// they differ, returns none, since a wrong guess would lead to a mispunch.
TKombi KombiOfMap(const TLaeuferKombis& staffel, int leg, int karte);
// Returns whether the runner has a forking, and the maps of the leg differ from each other.
bool HasIndividualKombi(const TLaeuferKombis& staffel, const TLaeuferKombi& place);
// Returns whether the teams have the same forkings on each leg. If all runners of a leg have the
// same forking, their number doesn't matter.
bool HaveSameKombis(const TLaeuferKombis& one, const TLaeuferKombis& other);
// Call this after forkings of the leg have changed. Empty places that have no map get the forking
// that all maps of the leg have, or none if the maps differ.
void WriteKombiOfPlacesWithoutMap(TDataSet& teilnStDB, TLaeuferKombis& staffel, int leg);
// Gives the team `staffel` the forkings of the team `vorlage`. If `vorlage` has more maps on a leg
// than `staffel`, adds places for extra runners.
void CopyKombisAndXtraPlaces(TKarteiTable& teilnStDB, int stIdNr, TLaeuferKombis staffel,
                             const TLaeuferKombis& vorlage);
// Adds an empty place for an extra runner, who gets the leg's next map. Returns the place's LNr.
int AppendEmptyXtraPlace(TKarteiTable& teilnStDB, int stIdNr, TLaeuferKombis& staffel, int leg);

QHash<int, QList<int>> ReadStaffelnByKat(TDataSet& teilnDB);

// Caches the controls that runners have to punch, by course and forking.
class TSollPosten {
public:
    explicit TSollPosten(TDataSet& bahnTeilDB) : bahnTeilDB_(bahnTeilDB) {}
    const QList<int>& Of(int bahnNr, const TKombi& kombi); // empty if bahnNr is 0

private:
    TDataSet& bahnTeilDB_;
    std::map<std::tuple<int, QString, int>, QList<int>> known_;
};
