#include "framework/basics/ReservePosten.h"

#include <algorithm>

int TReservePostenListe::AddObject(int orgCodeNr, int resCodeNr) {
    items_.push_back({orgCodeNr, resCodeNr});
    return Count() - 1;
}

void TReservePostenListe::SortList() {
    std::sort(items_.begin(), items_.end());
}

bool TReservePostenListe::HasRp(int orgCodeNr, int resCodeNr) const {
    return std::find(items_.begin(), items_.end(), TReservePosten{orgCodeNr, resCodeNr}) !=
           items_.end();
}
