// Finds the total that the leading team had when a chasing start was calculated. Later corrections
// of this team's result don't change the total.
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
        // The leader starts at restartZ_, and each other team later by its gap to the leader. So
        // the team's total without this gap is the leader's total.
        const int leader = gesamt - (start - restartZ_);
        TVotes& sign = votes_[leader];
        ++sign.Teams;
        sign.IsInFront |= start == restartZ_;
        if (gesamt_ == Zeit::Keine || sign >= votes_[gesamt_]) gesamt_ = leader;
    }
    // Each team's start time yields a total for the leader. Corrected results can make these totals
    // differ. Returns the total that most teams yield, or Zeit::Keine if there is none.
    //
    // If two totals are equally frequent, returns the one from a team that started at the beginning
    // of the chasing start, or else the one that was calculated last.
    int Gesamt() const { return gesamt_; }

private:
    struct TVotes {
        int Teams = 0;
        bool IsInFront = false; // one of these teams started at restartZ_
        auto operator<=>(const TVotes&) const = default;
    };

    const int restartZ_;
    std::map<int, TVotes> votes_;
    int gesamt_ = Zeit::Keine;
};
