// What SportIdent stations send beside cards, from bytes: settings, clock and punches.
#pragma once

#include "chips/card/ControlCard.h"
#include "chips/sportident/PostenDaten.h"
#include "chips/sportident/SIFrames.h"

constexpr int SIBlockSize = 128; // of cards, of the settings, and the most that a frame carries

// From the three bytes by which stations and cards 5 name a card.
int SICardNumber(int bytes);

// From a day byte, the seconds of the half day and 1/256 seconds. A station's error becomes its
// mark, and what is no time at all Zeit::Keine.
TStempelRec DecodeSITime(int dayByte, int seconds, int fraction = 0);

TPostenDaten DecodeSISystemData(const QByteArray& data);

QDateTime DecodeSIClock(const QByteArray& clock); // invalid when it is none
QByteArray EncodeSIClock(const QDateTime& time);

struct TSIPunch : TStempelRec {
    int ChipNr = 0;         // 0 for an impulse without a card
    int BackupAddress = -1; // none when a SIAC has sent it by radio
};

std::optional<TSIPunch> DecodeSIPunch(const TSIFrame& frame);

constexpr int SIBackupRecordSize(bool extended) {
    return extended ? 8 : 6;
}
// The punches in a piece of the memory of the station with that code; erased places are left out.
std::vector<TSIPunch> DecodeSIBackupPunches(const QByteArray& bytes, bool extended, int codeNr);
