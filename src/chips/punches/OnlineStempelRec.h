// Punches as they are sent between PCs: records of 36 bytes, with little-endian numbers.
//
//      0  length of ClientName    21  opTyp     24  ChipNr    28  CodeTag, or StartNr and LNr
//      1  its 20 letters          22  CodeNr                  32  CodeZeit
//
// Timing devices and other programs also use this layout, so never change it.
#pragma once

#include "framework/basics/WKZeit.h"

#include <QByteArray>

constexpr int OnlineStempelSize = 36;

struct TOnlineStempelRec {
    QString ClientName; // the sender's computer; cut to 20 letters
    int opTyp = 0;
    int CodeNr = 0;
    int ChipNr = 0;
    int CodeTag = -1;           // day of the week, 0 is Sunday
    int CodeZeit = Zeit::Keine; // time of day

    QByteArray ToBytes() const;
    static TOnlineStempelRec FromBytes(const QByteArray& bytes); // missing bytes count as 0
    bool operator==(const TOnlineStempelRec&) const = default;
};

// A punch with its runner, as a server forwards it to other PCs. It is never encrypted.
struct TOnlineStempelRecExt {
    QString ClientName;
    int opTyp = 0;
    int CodeNr = 0;
    int ChipNr = 0;
    int StartNr = 0; // stored in 16 bits, as is LNr
    int LNr = 0;
    int CodeZeit = Zeit::Keine; // time of day

    QByteArray ToBytes() const;
    static TOnlineStempelRecExt FromBytes(const QByteArray& bytes);
    bool operator==(const TOnlineStempelRecExt&) const = default;
};

void EncryptOnlineStempel(QByteArray& record);
void DecryptOnlineStempel(QByteArray& record);
