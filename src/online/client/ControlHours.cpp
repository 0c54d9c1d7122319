#include "online/client/ControlHours.h"

#include "chips/card/ControlCard.h"

static constexpr int MostHours = 2; // if a clock shows UTC in summer
// How far a correctly set clock may be off, including the time of the transfer.
static constexpr int Drift = 2 * Zeit::Minute;

int TControlHours::ReportNewHourOffset(int codeNr, int uhrzeit, const QDateTime& now) {
    constexpr int halfDay = Zeit::Tag / 2;
    const int difference =
        (uhrzeit - TagesZeit(now.time()) + halfDay + Zeit::Tag) % Zeit::Tag - halfDay;
    const int hours = qRound(double(difference) / Zeit::Stunde);
    TClock& clock = clocks_[codeNr];
    if (std::abs(hours) > MostHours || std::abs(difference - hours * Zeit::Stunde) >= Drift) {
        clock.Since = {};
        return 0;
    }
    if (!clock.Since.isValid() || hours != clock.Ahead) {
        clock.Ahead = hours;
        clock.Since = now;
    }
    if (now - clock.Since < ObservationTime) return 0;
    return std::exchange(clock.ReportedHours, hours) == hours ? 0 : hours;
}
