// Whom people have typed over in the entry window, with what no name tells: ids and address. So
// they correct a wrong name, and exchange two runners. Whoever was in the team before gets his own
// back, also when another PC enters him.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <map>
#include <optional>

// What only he has.
struct TOwnOfRunner {
    QVariant DBIdNr, IOFIdNr;
    std::map<QString, QString> Adresse; // by field; empty: he has none
};

// A runner is about to be stored under another name; teilnStDB is editing him. Finds the new one:
// on another leg, or as he was when he was typed over. None for somebody whom the team hasn't had.
//
// Notes who stands there, unless he is only spelt otherwise: then isOther is false, and he goes on
// having what is his.
std::optional<TOwnOfRunner> ExchangeRunner(const TKarteiTable& teilnStDB,
                                           const TKarteiTable& adressDB, bool isOther);
