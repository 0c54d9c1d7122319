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

// Stands for the finish wherever a control's code is expected. No control has this number.
constexpr int ZielCodeNr = 999;
