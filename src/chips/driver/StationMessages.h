// Messages that the dialogs for stations send to their owner, in addition to TChipErrorMsg.
#pragma once

#include "framework/controls/forms/Messages.h"

struct TStationResultMsg : TZNMessageOf<0x40B> {
    // CodeOrRejectedCount is one of these codes or, after storing a station's cards, the number of
    // failures.
    static constexpr int Erased = -1;
    static constexpr int ClockChecked = -3; // Value is 1 if the clock is right
    static constexpr int ClockSet = -4;     // Value is 1 if the clock is right
    static constexpr int CodeNrSet = -5;    // Value is the new code

    TStationResultMsg(int codeOrRejectedCount, int value)
        : CodeOrRejectedCount(codeOrRejectedCount), Value(value) {}
    int CodeOrRejectedCount;
    int Value; // after cards were stored, their number
};

// Sent when a dialog begins to read a station's memory. TStationResultMsg or TChipErrorMsg ends it.
struct TStationReadBeginsMsg : TZNMessageOf<0x40C> {};

// Sent when a station's cards were read, but aren't stored yet.
struct TStationCardsMsg : TZNMessageOf<0x40D> {
    TStationCardsMsg(int unusable, int cards) : Unusable(unusable), Cards(cards) {}
    int Unusable; // entries without a card
    int Cards;
};
