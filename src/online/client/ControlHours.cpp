#include "online/client/ControlHours.h"

#include "chips/card/ControlCard.h"

static constexpr int MostHours = 2; // UTC in summer

int TControlHours::AheadOf(int codeNr, int uhrzeit, QTime now) {
    constexpr int halfDay = Zeit::Tag / 2;
    const int later = (uhrzeit - TagesZeit(now) + halfDay + Zeit::Tag) % Zeit::Tag - halfDay;
    const int hours = qRound(double(later) / Zeit::Stunde);
    const bool isNow =
        std::abs(hours) <= MostHours && std::abs(later - hours * Zeit::Stunde) < Drift;
    int& ahead = ahead_.try_emplace(codeNr, isNow ? hours : 0).first->second;
    if (isNow && hours >= 0) {
        ahead = hours;
    } else if (later - ahead * Zeit::Stunde >= Drift) {
        ahead = 0; // it would be still to come
    }
    return ahead;
}
