// What kind of punch it is: opTyp.
#pragma once

namespace OpTyp {
constexpr int Control = 0;
constexpr int Start = 1;
constexpr int Clear = 2;
constexpr int Check = 3;
constexpr int Finish = 9;
constexpr int Impuls = 255; // of a light beam or a button: a time without a chip, ChipNr is -1
} // namespace OpTyp

// The finish, where a control's code is expected. No control has it, whatever the finish station's
// own code is.
constexpr int ZielCodeNr = 999;
