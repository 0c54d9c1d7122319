// Finds the leading team's total from which a chasing start was calculated, even if this total was
// corrected later.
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
    // Each team's start gives a total for the leading team. Returns the most frequent total, or
    // Zeit::Keine without any team. On a tie, prefers the total of a team that started first, then
    // the last one found.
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
