// Returns whether a runner's card was read. Pass the values of the card's first record (TbNr 1).
#pragma once

constexpr bool WasCardRead(int chipCnt, int chipNr) {
    return chipCnt > 0 && chipNr > 0;
}
