// A finish time and result code that an official has typed for a runner.
#pragma once

#include "framework/basics/WKZeit.h"
#include "tables/engine/KarteiTable.h"

#include <functional>

struct TManualResult {
    int Ziel = Zeit::Keine;
    int NCKen = 0;

    bool IsEmpty() const { return Ziel == Zeit::Keine && NCKen == 0; }
    // "OK" without a time takes a result code back, and the finish stays.
    bool Withdraws(const TManualResult& stored) const;
    // It would take that one back, rather than correct it: the official is asked first.
    bool Clears(const TManualResult& stored) const;
};

// Of the runner that teilnStDB stands on, with teilnDB on his team and katDB on its class. A result
// code without a time keeps his finish, and so does withdrawing one. When he hasn't started,
// neither have those after him who have no finish.
//
// It is on the disk afterwards; when it raises, nothing has changed. isValid is asked when nobody
// can change teams or settings any more: with false nothing is stored.
bool StoreManualResult(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TDataSet& katDB,
                       const TManualResult& typed, const std::function<bool()>& isValid);
