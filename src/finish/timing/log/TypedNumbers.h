// Whose time a start number means that people type. Some type it behind the time, others before it,
// and two who take turns do both; a time may be that of a spectator, and a number be mistyped. One
// of these would give everybody after it the time of a neighbour.
//
// So the last times and numbers are laid beside each other in the likeliest order-keeping way, as
// somebody would have typed them who mostly does it after about the same pause, behind or ahead or
// both; which of these he is shows in the same comparison. Any time or number may stay alone. The
// matches made before are no evidence, so one mistake doesn't bring the next, and a later number
// may still show that it was one.
#pragma once

#include <vector>

// Its moments and those of the times are in hundredths.
struct TTypedNumber {
    int At = 0;
    int Time = -1; // the one that it has, or -1: it waits
    bool IsFixed = false;
};

// The times that the numbers should have. punched is how many times between them needed none, as a
// finish punch said whose they were: then others may do without one, too.
std::vector<int> MatchTyped(const std::vector<int>& times, const std::vector<TTypedNumber>& numbers,
                            int now, int punched);
