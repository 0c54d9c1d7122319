// A runner's address goes with him when a list has him in another team, and so does his card unless
// the list has a new one for him. His former place may be written before or after his new one, so
// they follow when all lines are written.
#pragma once

#include "data/rules/StaffelTables.h"
#include "entries/rules/Runners.h"
#include "imports/ImportLine.h"

#include <map>
#include <set>

class TAdressWechsel {
public:
    // Somebody else is about to be written where the table stands, and is being edited there.
    void Replace(TKarteiTable& teilnStDB);
    // What somebody has whom the list doesn't have in his team any more.
    struct TCard {
        TRunnerSigns Said; // by the former list
        int ChipNr;
        bool IsRented;
        int Place; // the number of his former record
    };
    void Leave(const TCard& his) { cards_.push_back(his); }
    // Whether his rented card stays in that place for now. The list has another one for whoever
    // comes there, or none.
    bool KeepsRented(int place, int listed);
    // Addresses of those who run nowhere any more are deleted, and the protocol names them.
    void Follow(TKarteiTable& teilnStDB, TStaffelTables& staffeln, IImportProtokoll& protokoll);

private:
    void FollowChips(TKarteiTable& teilnStDB, IImportProtokoll& protokoll);

    struct TLeft {
        TRunnerSigns Runner;
        QVariant AdressIdNr, Place; // the number of his former record
    };
    std::vector<TLeft> left_;
    std::vector<TCard> cards_;
    std::map<int, int> listed_;             // by place, where a rented card has stayed
    std::set<std::pair<int, int>> arrived_; // places of somebody new, by team and LNr
};
