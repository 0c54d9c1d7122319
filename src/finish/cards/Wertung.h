// The result codes that the finish gives by itself.
#pragma once

namespace Wertung {
constexpr int OK = 0;
constexpr int NichtAngetreten = 1;
constexpr int Aufgegeben = 2;
constexpr int Fehlstempel = 3;
constexpr int Disqu = 4; // also of a complete card without its finish punch
} // namespace Wertung
