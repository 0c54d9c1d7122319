// Whether a runner's card was read, by the first record of his card (TbNr 1): what it counts as
// readings, and the number of the card.
#pragma once

constexpr bool WasCardRead(int chipCnt, int chipNr) {
    return chipCnt > 0 && chipNr > 0;
}
