// What goes over the line to and from a Daze unit, as plain functions on bytes.
//
// The maker's formats aren't published. DazeFrames.cpp has a line format of our own in their place,
// which only the simulated unit speaks; to work with real units, that one file is to be replaced.
#pragma once

#include "chips/card/ControlCard.h"

#include <QByteArray>

#include <optional>

struct TDazeStatus {
    QString Typ; // "MTR4", "ECU", "MTR5", "ETS", "ECB" …
    int MTRId = 0;
    int CodeNr = 0;
    QDateTime CurrentTime;
    int BatteryStatus = 0;                    // 0 is good
    int OldestPackage = 1, RecentPackage = 0; // the numbers of the stored messages
};

struct TDazeCommand {
    enum TKind { Status, SetTime, SetCode, Erase, Backup, Signal, Times } Kind = Status;
    QDateTime Time; // SetTime
    int CodeNr = 0; // SetCode
};

struct TDazeMessage {
    enum TKind {
        Broken,
        Status,  // answers Status
        Done,    // answers a change, and ends a backup
        Refused, // instead
        Card,
        Punch, // with ChipNr 0 an impulse without a card
        Time,  // of a timing device
    } Kind = Broken;

    TDazeStatus UnitStatus;
    TBaseControlCard CardData;   // without LeseZeit; its punches have no day
    int ChipNr = 0, CodeNr = 0;  // Punch
    int Zeit = Zeit::Keine;      // Punch and Time: time of day
    int StartNr = -1, LNr = -1;  // Time
    bool IsContactClosed = true; // Time: an ETS tells when its contact opens, too
};

QByteArray EncodeDazeCommand(const TDazeCommand& command);
// Takes the first message out of what has come; none while it isn't whole.
std::optional<TDazeMessage> DecodeNextDazeMessage(QByteArray& input);

// The unit's side.
QByteArray EncodeDazeMessage(const TDazeMessage& message);
std::optional<TDazeCommand> DecodeNextDazeCommand(QByteArray& input); // skips broken ones
