// What the dialogs that work with a station tell their owner, beside TChipErrorMsg.
#pragma once

#include "framework/controls/forms/Messages.h"

// Sent when something is done.
struct TStationResultMsg : TZNMessageOf<0x40B> {
    // What: from 0 on a backup has been stored, and so many of its cards were rejected.
    static constexpr int Erased = -1;
    static constexpr int ClockChecked = -3; // Value 1: it is right
    static constexpr int ClockSet = -4;     // the same
    static constexpr int CodeNrSet = -5;    // Value: the new code

    TStationResultMsg(int what, int value) : CodeOrRejectedCount(what), Value(value) {}
    int CodeOrRejectedCount;
    int Value; // of a backup: the cards that were stored
};

// Sent when the reading of a backup begins. It ends with TStationResultMsg or TChipErrorMsg.
struct TStationReadBeginsMsg : TZNMessageOf<0x40C> {};

// Sent when its cards are known, before they are stored.
struct TStationCardsMsg : TZNMessageOf<0x40D> {
    TStationCardsMsg(int unusable, int cards) : Unusable(unusable), Cards(cards) {}
    int Unusable; // entries of the memory that gave no card
    int Cards;
};
