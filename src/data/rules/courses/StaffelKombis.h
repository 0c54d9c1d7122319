// The forkings of a team's runners.
//
// If several runners run a leg, each has a map. The leg's maps are numbered in the order of the
// runners' records. An IOF XML import may leave a record without a runner before other runners'
// records. This record has no map, but if all maps of the leg have the same forking, it gets this
// forking too.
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
TKombi GetKombi(const TDataSet& teilnStDB);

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
QHash<int, TLaeuferKombis> ReadKombisByTeam(TDataSet& teilnStDB);
// Returns the runners for whom maps are printed, by team number and sorted by leg. If a leg has
// maps with different forkings, includes its places without a runner.
QHash<int, TLaeuferKombis> ReadRunnersWithMaps(TDataSet& teilnDB, TDataSet& teilnStDB);
// teilnStDB stays filtered to the team.
TLaeuferKombis FilterTeamAndReadKombis(TDataSet& teilnStDB, int stIdNr);

void WriteKombi(TDataSet& teilnStDB, TLaeuferKombi& runner, const TKombi& kombi);

// Returns a runner with the LNr 0 if the team doesn't have the leg.
TLaeuferKombi FirstRunnerOfLeg(const TLaeuferKombis& staffel, int leg);
// Returns the forking of the leg's map number `karte`. If there is no such map, returns the forking
// that all maps of the leg have. If the maps differ, returns none: a guess could cause a mispunch.
TKombi KombiOfMap(const TLaeuferKombis& staffel, int leg, int karte);
// Returns whether the runner has a forking, and the maps of the leg differ from each other.
bool HasKombiAndLegMapsDiffer(const TLaeuferKombis& staffel, const TLaeuferKombi& place);
// Returns whether the teams have the same forkings on each leg. If all runners of a leg have the
// same forking, the number of runners may differ.
bool HaveSameKombis(const TLaeuferKombis& one, const TLaeuferKombis& other);
// Call this after forkings of the leg have changed. If all maps of the leg have the same forking,
// the places without a map get it too. Otherwise these places get none.
void WriteKombiOfPlacesWithoutMap(TDataSet& teilnStDB, TLaeuferKombis& staffel, int leg);
// Gives the team `staffel` the forkings of the team `vorlage`. If `vorlage` has more maps on a leg
// than `staffel`, adds places for extra runners.
void CopyKombisAndXtraPlaces(TKarteiTable& teilnStDB, int stIdNr, TLaeuferKombis staffel,
                             const TLaeuferKombis& vorlage);
// Adds an empty place for an extra runner, who gets the leg's next map. Returns the place's LNr.
int AppendEmptyXtraPlace(TKarteiTable& teilnStDB, int stIdNr, TLaeuferKombis& staffel, int leg);

QHash<int, QList<int>> ReadStaffelnByKat(TDataSet& teilnDB);

// Caches the controls that runners must punch, by course and forking.
class TSollPosten {
public:
    explicit TSollPosten(TDataSet& bahnTeilDB) : bahnTeilDB_(bahnTeilDB) {}
    const QList<int>& Of(int bahnNr, const TKombi& kombi); // empty if bahnNr is 0

private:
    TDataSet& bahnTeilDB_;
    std::map<std::tuple<int, QString, int>, QList<int>> known_;
};
