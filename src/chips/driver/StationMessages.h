// Messages that the dialogs for stations send to their owner, in addition to TChipErrorMsg.
#pragma once

#include "framework/controls/forms/Messages.h"

struct TStationResultMsg : TZNMessageOf<0x40B> {
    // CodeOrRejectedCount is one of these values or, after a backup was stored, the number of
    // rejected cards.
    static constexpr int Erased = -1;
    static constexpr int ClockChecked = -3; // Value: 1 if the clock is right
    static constexpr int ClockSet = -4;     // Value: 1 if the clock is right
    static constexpr int CodeNrSet = -5;    // Value: the new code

    TStationResultMsg(int codeOrRejectedCount, int value)
        : CodeOrRejectedCount(codeOrRejectedCount), Value(value) {}
    int CodeOrRejectedCount;
    int Value; // after a backup, the number of stored cards
};

// Sent when a dialog begins to read a station's memory. TStationResultMsg or TChipErrorMsg ends it.
struct TStationReadBeginsMsg : TZNMessageOf<0x40C> {};

// Sent when the cards in a station's memory were read, but aren't stored yet.
struct TStationCardsMsg : TZNMessageOf<0x40D> {
    TStationCardsMsg(int unusable, int cards) : Unusable(unusable), Cards(cards) {}
    int Unusable; // entries without a card
    int Cards;
};
