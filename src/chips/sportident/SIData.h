// Decodes settings, clock and punches of SportIdent stations.
#pragma once

#include "chips/card/ControlCard.h"
#include "chips/sportident/PostenDaten.h"
#include "chips/sportident/SIFrames.h"

// Bytes of a card block, and of a station's settings. No frame contains more data.
constexpr int SIBlockSize = 128;

// Returns the card number for the three-byte number that stations and cards of type 5 store.
int SICardNumber(int storedNumber);

// Decodes the time of a punch: a day byte, the seconds since midnight or noon, and 1/256 s. A
// station's error code becomes a special value, any other invalid time Zeit::Keine.
TStempelRec DecodeSITime(int dayByte, int seconds, int fraction = 0);

TPostenDaten DecodeSISystemData(const QByteArray& data);

QDateTime DecodeSIClock(const QByteArray& clock); // invalid if there is no time
QByteArray EncodeSIClock(const QDateTime& time);

struct TSIPunch : TStempelRec {
    int ChipNr = 0;         // 0 for an impulse without a card
    int BackupAddress = -1; // -1 for a SIAC's punch by radio
};

std::optional<TSIPunch> DecodeSIPunch(const TSIFrame& frame);

constexpr int SIBackupRecordSize(bool extended) {
    return extended ? 8 : 6;
}
// Decodes a part of a station's memory. Skips erased records.
std::vector<TSIPunch> DecodeSIBackupPunches(const QByteArray& bytes, bool extended, int codeNr);
