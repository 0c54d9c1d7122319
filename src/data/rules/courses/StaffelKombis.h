// The combinations that the runners of teams have, read in one pass over each table.
#pragma once

#include "data/rules/XtraLNr.h"
#include "tables/engine/KarteiTable.h"

#include <map>

// As a runner's record has it: letters, or in simple mode "A" and the number of the variant.
struct TKombi {
    static constexpr int KeinTbNr = -1; // Null

    QString Var = {};
    int TbNr = KeinTbNr;

    bool operator==(const TKombi&) const = default;
};
TKombi GetKombi(const TDataSet& teilnStDB); // of the runner that the table stands on

struct TLaeuferKombi {
    int IdNr;
    int LNr;
    TKombi Kombi;
    int Karte = 1;       // which one of the leg's maps is his
    bool IsLeer = false; // nobody is entered there

    int Leg() const { return SplitLNr(LNr).Leg; }
    bool IsXtra() const { return Leg() != LNr; }
};
using TLaeuferKombis = QList<TLaeuferKombi>; // of one team

// All that the table shows, by the number of their team, in the order of their maps: the leg's are
// for those who run it, one after the other, and then for places where nobody is entered.
QHash<int, TLaeuferKombis> ReadLaeuferKombis(TDataSet& teilnStDB);
// Those of them for whom maps are printed, in the order of lists: see SortTeilnstDB.
QHash<int, TLaeuferKombis> ReadKartenLaeufer(TDataSet& teilnDB, TDataSet& teilnStDB);
// Of one team. The table shows only its runners afterwards.
TLaeuferKombis ReadLaeuferKombis(TDataSet& teilnStDB, int stIdNr);

// Of that one record, unless it has this combination already.
void WriteKombi(TDataSet& teilnStDB, const TLaeuferKombi& runner, const TKombi& kombi);

// Whose map he gets when his team gets those of another one: the first of the leg, where that has
// fewer. Null without any.
const TLaeuferKombi* FindVorlage(const TLaeuferKombis& vorlage, const TLaeuferKombi& runner);
// The team gets them all: a map that nobody runs with yet gets a place.
void CopyKombis(TKarteiTable& teilnStDB, int stIdNr, TLaeuferKombis staffel,
                const TLaeuferKombis& vorlage);
// For the next map of a leg with extra runners.
TLaeuferKombi AddPlatz(TKarteiTable& teilnStDB, int stIdNr, const TLaeuferKombis& staffel, int leg);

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
