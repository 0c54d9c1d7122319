// A card as read by a driver, with weekdays and times of day. TChipSatz converts them into
// competition times.
#pragma once

#include "framework/basics/WKZeit.h"

#include <vector>

namespace Zeit {
constexpr int Credited = AlsNull;        // a punch that the organiser has credited
constexpr int NotRecorded = AlsNull + 1; // punched, but the card has no time for it
} // namespace Zeit

// Values of ChipVersion, as stored in tables.
namespace ChipTyp {
constexpr int Daze = 1;
constexpr int SI5 = 5;
constexpr int SI6 = 6;
constexpr int SI8 = 8;
constexpr int SI9 = 9;
constexpr int SI10 = 10;
constexpr int SI11 = 11;
constexpr int SIAC = 12;
constexpr int PCard = 13;
} // namespace ChipTyp

// Special codes on Daze cards.
namespace DazeCode {
constexpr int LowBattery = 99; // the battery of the previous control is low
constexpr int Ziel = 248;
constexpr int Reader = 250; // punch of the reader itself
constexpr int Max = 254;
} // namespace DazeCode

struct TStempelRec {
    int CodeNr = 0;
    int CodeTag = -1;           // day of the week, 0 is Sunday; -1 if there is none
    int CodeZeit = Zeit::Keine; // Zeit::Keine if there is no punch

    bool operator==(const TStempelRec&) const = default;
};

struct TBaseControlCard {
    bool IsValid = true; // false for damaged cards from backup memories, which have no data
    int ChipNr = 0;
    int ChipVersion = 0;
    QDateTime LeseZeit;
    int DazeProdWeek = 0, DazeProdYear = 0;
    TStempelRec ClearStempel, CheckStempel, StartStempel, ZielStempel;
    std::vector<TStempelRec> Stempel;
};

// Sunday 0 to Saturday 6.
inline int WochenTag(QDate date) {
    return date.dayOfWeek() % 7;
}

inline int TagesZeit(QTime time) {
    return time.msecsSinceStartOfDay() / 10;
}
