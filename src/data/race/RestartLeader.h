// The total from which the starts of a restart were made, as most of them tell it. That of the team
// in front may have been corrected since, or it was disqualified; the others still go by what it
// was.
#pragma once

#include "framework/basics/WKZeit.h"

#include <map>

class TRestartLeader {
public:
    explicit TRestartLeader(int restartZ) : restartZ_(restartZ) {}

    // The team's total before the restart and its start in it; nothing when one of them is no time.
    void Add(int gesamt, int start) {
        if (gesamt >= Zeit::Keine || start >= Zeit::Keine || start < restartZ_) return;
        const int leader = gesamt - (start - restartZ_);
        TVotes& sign = votes_[leader];
        ++sign.Teams;
        sign.IsInFront |= start == restartZ_;
        if (gesamt_ == Zeit::Keine || sign >= votes_[gesamt_]) gesamt_ = leader;
    }
    // Of several that are told alike the last one; Zeit::Keine without any.
    int Gesamt() const { return gesamt_; }

private:
    struct TVotes {
        int Teams = 0;
        bool IsInFront = false; // a team that has this very total started first
        auto operator<=>(const TVotes&) const = default;
    };

    const int restartZ_;
    std::map<int, TVotes> votes_;
    int gesamt_ = Zeit::Keine;
};
