// Classes of the competition that an import deletes and may make anew. Radio controls go with their
// class, and come back when the same run makes one of that name.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <map>

class TKatErneuerung {
public:
    TKatErneuerung(TKarteiTable& katDB, TKarteiTable& spKatDB) : katDB_(katDB), spKatDB_(spKatDB) {}

    void Delete(); // the class that katDB stands on; it has no teams
    void BringBack();

private:
    TKarteiTable& katDB_;
    TKarteiTable& spKatDB_;                                   // in the order SpKat::ByKatNr
    std::map<QString, std::vector<QVariantList>> funkposten_; // by the short name of their class
};
