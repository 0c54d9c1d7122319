// A simulated Daze unit. It answers while events are processed.
#pragma once

#include "chips/daze/DazeFrames.h"
#include "support/chips/SimCard.h"
#include "support/chips/SimPort.h"

class TSimDaze {
public:
    explicit TSimDaze(const QString& typ = "MTR4", const QString& portName = "ttyDaze0");

    TSimPort Port;
    TDazeStatus Status;    // clock and package numbers are set at each request
    qint64 ClockAhead = 0; // ms
    bool IsSilent = false; // neither answers nor sends, but stores
    bool RefusesChanges = false;
    int Confirmed = 0;
    std::vector<TDazeMessage> Backup;

    // These functions send and store a message. A card's finish becomes a punch with
    // DazeCode::Ziel.
    void Insert(TBaseControlCard card);
    void Punch(int chipNr, int zeit); // chipNr 0 is the light beam
    void Time(int zeit, int startNr = -1, int lNr = -1, bool isContactClosed = true);

private:
    void Answer(const TDazeCommand& command);
    void Send(const TDazeMessage& message);
    void SendAndStore(const TDazeMessage& message);

    QByteArray input_;
};
