// The combinations that the runners of teams have, read in one pass over each table.
//
// A leg that several run has a map for each of them, and each place keeps its own, whoever is
// entered there. They count from 1 in the order of the places. A free place in front of others has
// none, as IOF XML enters them behind the leg's own place; it only has the one that they all have.
#pragma once

#include "data/rules/XtraLNr.h"
#include "tables/engine/KarteiTable.h"

#include <map>

// As a runner's record has it: letters, or in simple mode "A" and the number of the variant.
struct TKombi {
    static constexpr int NoTbNr = -1; // Null

    QString Var = {};
    int TbNr = NoTbNr;

    bool operator==(const TKombi&) const = default;
};
TKombi GetKombi(const TDataSet& teilnStDB); // of the runner that the table stands on

struct TLaeuferKombi {
    int IdNr = 0;
    int LNr = 0;
    TKombi Kombi = {};
    int MapNr = 1;        // which one of the leg's maps he gets; 0 is none
    bool IsNobody = true; // nobody is entered there

    int Leg() const { return SplitLNr(LNr).Leg; }
    bool IsXtra() const { return Leg() != LNr; }
};
using TLaeuferKombis = QList<TLaeuferKombi>; // of one team

// All that the table shows, by the number of their team, in the order of its legs.
QHash<int, TLaeuferKombis> ReadLaeuferKombis(TDataSet& teilnStDB);
// Those of them for whom maps are printed, in the order of lists: see SortTeilnstDB. Where the maps
// of a leg differ, that of a free place waits for somebody.
QHash<int, TLaeuferKombis> ReadRunnersWithMaps(TDataSet& teilnDB, TDataSet& teilnStDB);
// Of one team. The table shows only its runners afterwards.
TLaeuferKombis ReadLaeuferKombis(TDataSet& teilnStDB, int stIdNr);

// Unless he has this combination already.
void WriteKombi(TDataSet& teilnStDB, TLaeuferKombi& runner, const TKombi& kombi);

// The first who runs the leg; nobody when the team hasn't that leg.
TLaeuferKombi FirstRunnerOfLeg(const TLaeuferKombis& staffel, int leg);
// The leg's map of that number. Where it has none, that of all, or nothing when theirs differ: a
// guess would make him a mispuncher.
TKombi KombiOfMap(const TLaeuferKombis& staffel, int leg, int karte);
// He has a map, and those of his leg differ.
bool HasIndividualKombi(const TLaeuferKombis& staffel, const TLaeuferKombi& place);
// On each leg, however many run there with one map.
bool HaveSameKombis(const TLaeuferKombis& one, const TLaeuferKombis& other);
// To be called when places of the leg have got others: gives the free ones in front what is theirs.
void WriteKombiOfFreePlaces(TDataSet& teilnStDB, TLaeuferKombis& staffel, int leg);
// The team gets them all: a map that nobody runs with yet gets a place.
void CopyKombis(TKarteiTable& teilnStDB, int stIdNr, TLaeuferKombis staffel,
                const TLaeuferKombis& vorlage);
// For the next map of a leg with extra runners; its LNr.
int AppendXtraRunner(TKarteiTable& teilnStDB, int stIdNr, TLaeuferKombis& staffel, int leg);

// The numbers of the teams by their class, in the table's order.
QHash<int, QList<int>> ReadStaffelnByKat(TDataSet& teilnDB);

// The controls that runners have to visit; each combination of a course is looked up once.
class TSollPosten {
public:
    explicit TSollPosten(TDataSet& bahnTeilDB) : bahnTeilDB_(bahnTeilDB) {}
    const QList<int>& Of(int bahnNr, const TKombi& kombi); // none without a course

private:
    TDataSet& bahnTeilDB_;
    std::map<std::tuple<int, QString, int>, QList<int>> known_;
};
