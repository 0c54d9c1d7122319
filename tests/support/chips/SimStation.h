// A simulated SportIdent station. It answers while events are processed.
//
//     TSimStation reader;                            // the program finds the port "ttySI0"
//     …
//     reader.Insert(SimCard("8123456 31=10:05 finish=10:30"));
//     ASSERT_TRUE(Eventually([&] { return reader.Confirmed == 1; }));
//
//     TSimStation radio("ttySI1");
//     radio.SetUp(SIMode::Posten, 31);               // in autosend mode
//     radio.Punch(8123456, SimTime("10:05:10"));
#pragma once

#include "support/chips/SimCard.h"
#include "support/chips/SimPort.h"

class TSimStation {
public:
    explicit TSimStation(const QString& portName = "ttySI0");

    TSimPort Port;

    int Mode = SIMode::Readout;
    int CodeNr = 10;
    bool Autosend = false;
    int BaudRate = 38400; // at any other it hears nothing
    QByteArray Firmware = "657";
    qint64 ClockAhead = 0;            // ms
    void SetUp(int mode, int codeNr); // all but readers send their punches by themselves

    // --- What people do ---

    void Insert(const TBaseControlCard& card); // the former one is taken out
    void Remove();
    // Card 0 is the light beam. Without a day it is today.
    void Punch(int chipNr, int zeit, int tag = -1);
    void StoreCard(const TBaseControlCard& card); // into the backup, as if it had been read before
    void Store(const QByteArray& bytes);

    // --- Faults ---

    bool IsSilent = false;    // it neither answers nor sends, but stores its punches
    bool IsOlder = false;     // it refuses every command
    int Refusals = 0;         // so many of the next commands
    int DamagedFrames = 0;    // so many of the next that it sends
    int PullAfterBlocks = -1; // the card is pulled out when so many have been read

    // --- What has happened ---

    int Confirmed = 0; // cards
    std::function<void(int chipNr)> OnConfirmed;
    bool IsOff = false;
    int BackupPointer = 0x100;
    bool IsOverflow = false;

private:
    void Receive(const QByteArray& bytes);
    void Answer(const TSIFrame& request);
    void ReadCard(const TSIFrame& request);
    void Send(int command, const QByteArray& payload);
    QByteArray SystemData() const;
    QByteArray Clock() const;

    QByteArray input_;
    QByteArray backup_;
    int chipNr_ = 0; // of the card in it
    QByteArray card_;
};
