// Encodes and decodes the messages to and from a Daze unit.
//
// The maker's formats aren't published. To support real units, replace DazeFrames.cpp, whose line
// format only the simulated unit of the tests understands.
#pragma once

#include "chips/card/ControlCard.h"

#include <QByteArray>

#include <optional>

struct TDazeStatus {
    QString Typ; // "MTR4", "ECU", "MTR5", "ETS", "ECB" …
    int MTRId = 0;
    int CodeNr = 0;
    QDateTime CurrentTime;
    int BatteryStatus = 0;                    // 0 means OK
    int OldestPackage = 1, RecentPackage = 0; // numbers of the stored messages
};

struct TDazeCommand {
    enum TKind { Status, SetTime, SetCode, Erase, Backup, Signal, Times } Kind = Status;
    QDateTime Time; // for SetTime
    int CodeNr = 0; // for SetCode
};

struct TDazeMessage { // UnitStatus is set if Kind is Status, CardData if it is Card
    enum TKind {
        Broken,
        Status,
        Done,    // answer to a successful change, and the end of a backup
        Refused, // answer to a refused change
        Card,
        Punch, // ChipNr is 0 for an impulse without a card
        Time,  // from a timing device
    } Kind = Broken;

    TDazeStatus UnitStatus;
    TBaseControlCard CardData;   // has no LeseZeit, and its punches no day
    int ChipNr = 0, CodeNr = 0;  // for Punch
    int Zeit = Zeit::Keine;      // time of day, for Punch and Time
    int StartNr = -1, LNr = -1;  // for Time
    bool IsContactClosed = true; // false if an ETS reports that its contact opens
};

QByteArray EncodeDazeCommand(const TDazeCommand& command);
// Removes the first message from the input. Returns std::nullopt if it isn't complete yet.
std::optional<TDazeMessage> DecodeNextDazeMessage(QByteArray& input);

// For the simulated unit of the tests.
QByteArray EncodeDazeMessage(const TDazeMessage& message);
std::optional<TDazeCommand> DecodeNextDazeCommand(QByteArray& input); // skips damaged commands
