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
    int BaudRate = 38400; // ignores input at any other rate
    QByteArray Firmware = "657";
    qint64 ClockAhead = 0;            // ms
    void SetUp(int mode, int codeNr); // with autosend, except for readers

    // --- What people do ---

    void Insert(const TBaseControlCard& card); // removes the former card
    void Remove();
    // chipNr 0 is the light beam. tag is the weekday, by default today.
    void Punch(int chipNr, int zeit, int tag = -1);
    void StoreCard(const TBaseControlCard& card); // into the backup, as if read before
    void Store(const QByteArray& bytes);

    // --- Faults ---

    bool IsSilent = false;    // neither answers nor sends, but stores punches
    bool IsOlder = false;     // refuses every command
    int Refusals = 0;         // number of commands to refuse
    int DamagedFrames = 0;    // number of frames to damage
    int PullAfterBlocks = -1; // removes the card after that many blocks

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
    int chipNr_ = 0; // of the inserted card, or 0
    QByteArray card_;
};
