// The combinations of all runners of a team.
//
// If several runners run a leg, each has a map. Maps belong to places in the team, whoever is
// entered there, and are numbered in the order of the places. An empty place before an occupied one
// has no map: IOF XML imports leave such places, and nobody runs there. Such a place only gets a
// combination if all maps of the leg have the same one.
#pragma once

#include "data/rules/XtraLNr.h"
#include "tables/engine/KarteiTable.h"

#include <map>

// A combination as stored in a runner's record: letters, or in simple mode "A" and the number of
// the variant.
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

// Returns the runners that the table shows, by team number and sorted by leg.
QHash<int, TLaeuferKombis> ReadLaeuferKombis(TDataSet& teilnStDB);
// Returns the runners for whom maps are printed, by team and in the order of lists. If the maps of
// a leg differ, empty places are included.
QHash<int, TLaeuferKombis> ReadRunnersWithMaps(TDataSet& teilnDB, TDataSet& teilnStDB);
// Returns the runners of one team. The table shows only this team afterwards.
TLaeuferKombis FilterTeamAndReadKombis(TDataSet& teilnStDB, int stIdNr);

void WriteKombi(TDataSet& teilnStDB, TLaeuferKombi& runner, const TKombi& kombi);

// Returns the leg's first runner, or one with the LNr 0 if the team doesn't have the leg.
TLaeuferKombi FirstRunnerOfLeg(const TLaeuferKombis& staffel, int leg);
// Returns the combination of the leg's map number `karte`. If there is no such map, returns the
// combination that all maps of the leg have, or an empty one if the maps differ: a wrong guess
// would lead to a mispunch.
TKombi KombiOfMap(const TLaeuferKombis& staffel, int leg, int karte);
// Returns whether the runner has a combination, and the maps of the leg differ.
bool HasIndividualKombi(const TLaeuferKombis& staffel, const TLaeuferKombi& place);
// Returns whether the teams have the same combinations on each leg. If all maps of a leg are the
// same, the number of maps doesn't matter.
bool HaveSameKombis(const TLaeuferKombis& one, const TLaeuferKombis& other);
// Call this after runners of the leg have got other combinations. If all maps of the leg have the
// same combination, gives it to places without a map.
void WriteKombiOfPlacesWithoutMap(TDataSet& teilnStDB, TLaeuferKombis& staffel, int leg);
// Copies the combinations of the team `vorlage`. If `vorlage` has more maps on a leg, adds places
// for extra runners.
void CopyKombisAndXtraPlaces(TKarteiTable& teilnStDB, int stIdNr, TLaeuferKombis staffel,
                             const TLaeuferKombis& vorlage);
// Adds an empty place for an extra runner, who gets the leg's next map. Returns the place's LNr.
int AppendEmptyXtraPlace(TKarteiTable& teilnStDB, int stIdNr, TLaeuferKombis& staffel, int leg);

QHash<int, QList<int>> ReadStaffelnByKat(TDataSet& teilnDB);

// Caches the controls that runners have to punch, by course and combination.
class TSollPosten {
public:
    explicit TSollPosten(TDataSet& bahnTeilDB) : bahnTeilDB_(bahnTeilDB) {}
    const QList<int>& Of(int bahnNr, const TKombi& kombi); // empty if bahnNr is 0

private:
    TDataSet& bahnTeilDB_;
    std::map<std::tuple<int, QString, int>, QList<int>> known_;
};
