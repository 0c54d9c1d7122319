#include "data/rules/Ranking.h"

// What SortList puts behind all others.
static constexpr int NotRanked = 9999;

void TRangliste::Add(int idNr, const TWKZeit& zeit, bool isAK, bool afterTheOthers) {
    const bool isRanked = zeit.ncKen == 0 && zeit.Wert <= Zeit::Max && !isAK;
    // Code 1 comes after every regular result.
    zeiten_.AddObject(idNr, zeit.Wert, !isRanked ? NotRanked : afterTheOthers ? 1 : 0);
}

std::vector<TRangliste::TPlatz> TRangliste::Plaetze() {
    zeiten_.SortList();
    std::vector<TPlatz> plaetze;
    int place = 0;
    for (int i = 0; i < zeiten_.Count(); ++i) {
        const TWKZeitItem& item = zeiten_[i];
        if (item.ncKen == NotRanked) {
            plaetze.push_back({item.IdNr, 0, Zeit::Keine});
            continue;
        }
        if (i == 0 || item.Wert != zeiten_[i - 1].Wert) place = i + 1;
        const int diff = item.Wert - zeiten_[0].Wert;
        plaetze.push_back({item.IdNr, place, diff < 0 ? Zeit::Keine : diff});
    }
    return plaetze;
}
