// A runner's address goes with him when a list has him in another team, and so does his card unless
// the list has a new one for him. His former place may be written before or after his new one, so
// they follow when all lines are written.
#pragma once

#include "data/rules/StaffelTables.h"
#include "entries/rules/Runners.h"
#include "imports/ImportLine.h"

#include <set>

class TAdressWechsel {
public:
    // Somebody else is about to be written where the table stands, and is being edited there.
    void Replace(TKarteiTable& teilnStDB);
    // The list doesn't have him in that team any more, where it had said of him what said has. That
    // is the card which he has here.
    void Leave(const TRunnerSigns& said, int chipNr) { chips_.emplace_back(said, chipNr); }
    // Addresses of those who run nowhere any more are deleted, and the protocol names them.
    void Follow(TKarteiTable& teilnStDB, TStaffelTables& staffeln, IImportProtokoll& protokoll);

private:
    void FollowChips(TKarteiTable& teilnStDB, IImportProtokoll& protokoll);

    struct TLeft {
        TRunnerSigns Runner;
        QVariant AdressIdNr, Place; // the number of his former record
    };
    std::vector<TLeft> left_;
    std::vector<std::pair<TRunnerSigns, int>> chips_;
    std::set<std::pair<int, int>> arrived_; // places of somebody new, by team and LNr
};
