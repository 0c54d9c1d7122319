// Whom people have typed over in the entry window, with what no name tells: ids and address. So
// they correct a wrong name, and exchange two runners. Whoever was in the team before gets his own
// back.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <map>
#include <optional>

class TFormerRunners {
public:
    // What only he has.
    struct TOwn {
        QVariant DBIdNr, IOFIdNr;
        std::map<QString, QString> Adresse; // by field; empty: he has none
    };

    // A runner is about to be stored under another name; teilnStDB is editing him. Notes who stands
    // there, and finds the new one: on another leg, or as he was when he was typed over. None for
    // somebody whom the team hasn't had.
    std::optional<TOwn> Exchange(const TKarteiTable& teilnStDB, const TKarteiTable& adressDB);

private:
    struct TFormer {
        QString Key; // his name as it is compared
        int Place;   // the IdNr of his record
        TOwn Own;
    };
    std::map<std::pair<QString, int>, std::vector<TFormer>> teams_; // by competition and IdNr
};
