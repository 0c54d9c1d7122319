// Finds the leader's total from which the starts of a restart were calculated, even if it was
// corrected since. Each team's total and start give a leader's total, and the most frequent one
// counts.
#pragma once

#include "framework/basics/WKZeit.h"

#include <map>

class TRestartLeader {
public:
    explicit TRestartLeader(int restartZ) : restartZ_(restartZ) {}

    // Adds a team's total before the restart and its start in the restart. Does nothing if either
    // is missing.
    void Add(int gesamt, int start) {
        if (gesamt >= Zeit::Keine || start >= Zeit::Keine || start < restartZ_) return;
        const int leader = gesamt - (start - restartZ_);
        TVotes& sign = votes_[leader];
        ++sign.Teams;
        sign.IsInFront |= start == restartZ_;
        if (gesamt_ == Zeit::Keine || sign >= votes_[gesamt_]) gesamt_ = leader;
    }
    // Returns the leader's total that explains the most starts, or Zeit::Keine if there are no
    // starts. On a tie, prefers the total of a team that started first, then the one found last.
    int Gesamt() const { return gesamt_; }

private:
    struct TVotes {
        int Teams = 0;
        bool IsInFront = false; // a team with this total started first
        auto operator<=>(const TVotes&) const = default;
    };

    const int restartZ_;
    std::map<int, TVotes> votes_;
    int gesamt_ = Zeit::Keine;
};
