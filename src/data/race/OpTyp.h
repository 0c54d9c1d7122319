// Kinds of punches: the values of the field opTyp.
#pragma once

namespace OpTyp {
constexpr int Control = 0;
constexpr int Start = 1;
constexpr int Clear = 2;
constexpr int Check = 3;
constexpr int Finish = 9;
constexpr int Impuls = 255; // a time from a light beam or button, without a card: ChipNr is -1
} // namespace OpTyp

// Stands for the finish wherever the code of a control is expected. No control has this number, and
// the finish station's own code doesn't matter.
constexpr int ZielCodeNr = 999;
