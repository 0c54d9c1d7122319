// The combinations that the runners of teams have, read in one pass over each table.
#pragma once

#include "data/rules/XtraLNr.h"
#include "tables/dataset/Dataset.h"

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

    int Leg() const { return SplitLNr(LNr).Leg; }
    bool IsXtra() const { return Leg() != LNr; }
};
using TLaeuferKombis = QList<TLaeuferKombi>; // of one team

// All that the table shows, by the number of their team.
QHash<int, TLaeuferKombis> ReadLaeuferKombis(TDataSet& teilnStDB);
// Those of them for whom maps are printed, in the order of lists: see SortTeilnstDB.
QHash<int, TLaeuferKombis> ReadKartenLaeufer(TDataSet& teilnDB, TDataSet& teilnStDB);
// Of one team. The table shows only its runners afterwards.
TLaeuferKombis ReadLaeuferKombis(TDataSet& teilnStDB, int stIdNr);

// Of that one record, unless it has this combination already.
void WriteKombi(TDataSet& teilnStDB, const TLaeuferKombi& runner, const TKombi& kombi);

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
