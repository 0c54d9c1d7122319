// Punches as they travel between PCs: records of 36 bytes, numbers with the low byte first.
//
//      0  length of ClientName    21  opTyp     24  ChipNr    28  CodeTag, or StartNr and LNr
//      1  its 20 letters          22  CodeNr                  32  CodeZeit
//
// Timing devices and other programs send and read them too, so the layout never changes.
#pragma once

#include "framework/basics/WKZeit.h"

#include <QByteArray>

constexpr int OnlineStempelSize = 36;

struct TOnlineStempelRec {
    QString ClientName; // the sender's computer; its first 20 letters travel
    int opTyp = 0;
    int CodeNr = 0;
    int ChipNr = 0;
    int CodeTag = -1;           // day of the week, Sunday 0
    int CodeZeit = Zeit::Keine; // time of day

    QByteArray ToBytes() const;
    static TOnlineStempelRec FromBytes(const QByteArray& bytes); // missing bytes count as 0
    bool operator==(const TOnlineStempelRec&) const = default;
};

// A stored punch that is passed on with its runner. Never enciphered.
struct TOnlineStempelRecExt {
    QString ClientName;
    int opTyp = 0;
    int CodeNr = 0;
    int ChipNr = 0;
    int StartNr = 0; // these two have 16 bits
    int LNr = 0;
    int CodeZeit = Zeit::Keine; // time of day

    QByteArray ToBytes() const;
    static TOnlineStempelRecExt FromBytes(const QByteArray& bytes);
    bool operator==(const TOnlineStempelRecExt&) const = default;
};

// In place, with the key "OnlinePunches" of defaults.ini.
void EncryptOnlineStempel(QByteArray& record);
void DecryptOnlineStempel(QByteArray& record);
