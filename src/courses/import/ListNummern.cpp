#include "courses/import/ListNummern.h"

// Of several variants with these controls it is that number, if it is one of them.
static int FindPosten(const QList<int>& posten, int tbNr, const QList<TVariante>& varianten) {
    int found = 0;
    for (const TVariante& variante : varianten) {
        if (variante.Posten != posten) continue;
        if (found == 0 || variante.TbNr == tbNr) found = variante.TbNr;
    }
    return found;
}

void TListNummern::Add(int tbNr, const QList<int>& posten) {
    if (!posten.isEmpty()) posten_[tbNr].insert(posten);
}

bool TListNummern::HaveMoved(const QList<TVariante>& varianten) const {
    std::map<QList<int>, int> numbers; // that have these controls
    for (const auto& [tbNr, lists] : posten_) {
        for (const QList<int>& posten : lists) ++numbers[posten];
    }
    return std::ranges::any_of(posten_, [&](const auto& entry) {
        const auto& [tbNr, lists] = entry;
        if (lists.size() > 1 || numbers.at(*lists.begin()) > 1) return false;
        const int now = FindPosten(*lists.begin(), tbNr, varianten);
        return now != 0 && now != tbNr;
    });
}

int TListNummern::Find(int tbNr, const QList<TVariante>& varianten) {
    if (!haveMoved_) haveMoved_ = HaveMoved(varianten);
    if (!*haveMoved_) return tbNr;
    const auto lists = posten_.find(tbNr);
    if (lists == posten_.end() || lists->second.size() > 1) return 0;
    return FindPosten(*lists->second.begin(), tbNr, varianten);
}
