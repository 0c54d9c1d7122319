// Finds the leading team's total before a chasing start, even if it was corrected later.
#pragma once

#include "framework/basics/WKZeit.h"

#include <map>

class TRestartLeader {
public:
    explicit TRestartLeader(int restartZ) : restartZ_(restartZ) {}

    // Calculates the leading team's total from the total and the start of any team. Ignores a team
    // if either is missing.
    void Add(int gesamt, int start) {
        if (gesamt >= Zeit::Keine || start >= Zeit::Keine || start < restartZ_) return;
        // Each team starts as much later as it was behind.
        const int leader = gesamt - (start - restartZ_);
        TVotes& sign = votes_[leader];
        ++sign.Teams;
        sign.IsInFront |= start == restartZ_;
        if (gesamt_ == Zeit::Keine || sign >= votes_[gesamt_]) gesamt_ = leader;
    }
    // Returns the leading team's total that Add() found most often, or Zeit::Keine without any
    // team. On a tie, prefers that of a team that started first, then the latest one.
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
