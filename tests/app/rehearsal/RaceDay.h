// A whole race day, from the new competition to its backup, on four PCs (RacePC.h):
//
// - Buero prepares the competition in its own data folder. Later it reads cards, receives radio
//   punches, and shows speaker, prewarning, board and live results.
// - Ziel reads cards into the same folder, and is killed halfway.
// - Strahl takes times with a light beam, which was tested the evening before.
// - Ersatz gets only the backup.
//
// This process simulates the forest: it operates the stations and the radio, and compares the
// results with the plan. It never opens a table.
#pragma once

#include "RacePC.h"
#include "RacePlan.h"
#include "support/chips/SimStation.h"
#include "support/online/Peer.h"

#include <QElapsedTimer>
#include <QTemporaryDir>

#include <deque>

class TRaceDay {
public:
    // If cardsPerSecond is 0, cards arrive as fast as the stations read them.
    explicit TRaceDay(int teams, int cardsPerSecond = 0, int legs = 4);

    void Prepare();
    void Race();
    void PublishResults();
    void RestoreElsewhere();
    void End();

    // Runs a step and records how long it took.
    QStringList Timed(const QString& what, TRacePC& pc, const QString& step,
                      const QStringList& arguments = {});

private:
    const QTemporaryDir folder_;

public:
    TRacePlan Plan;
    TRacePC Office, Finish, Beam, Spare;
    // While cards arrive, the start of the large class is set to a wrong day and corrected.
    bool CorrectsStart = false;

    // --- What has been measured, in milliseconds and bytes ---

    std::vector<std::pair<QString, qint64>> StepTimes;
    // The time that each card took from the runner's arrival at the stations until the readout
    // logged it as stored. The card that was lost when a PC was killed is missing.
    std::vector<qint64> CardTimes;
    struct TFreeze {
        qint64 Time, Computing; // the rest is spent waiting for disks, locks or the CPU
        int AtCard;
    };
    struct TMeasures {
        std::vector<TFreeze> Freezes; // while cards arrived
        std::vector<qint64> Memory;   // before the first card and after each quarter
    };
    std::map<QString, TMeasures> Measures; // by PC

private:
    struct TReader {
        TRacePC& PC;
        std::optional<TSimStation> Station;
        bool IsReady = false;
        const TPlanRunner* Runner = nullptr; // waits there for the signal
        qint64 Since = 0;
    };
    struct TEvent {
        int Time, Code; // code 0 is the arrival at the stations
        const TPlanRunner* Runner;
    };

    QString File(const QString& name, const QByteArray& content = {}) const;
    void EnterTeams();
    void SetStarts();
    void ReadStartNumbers();
    void TryBeam(const QStringList& share);
    void CorrectStart();
    void OpenWindows();
    void PlugIn(TReader& reader);
    void PlugInBeam();
    void CrossBeam(const TPlanRunner& runner);
    void CheckTimes();
    void Hear(TRacePC& pc, const QStringList& news);

    void RunUntil(int time);
    [[nodiscard]] std::unique_ptr<QTimer> Forest(int until);
    void Advance(int until);
    void Serve(TReader& reader);
    void Confirmed(TReader& reader);
    void NoteMemory();
    void CheckSpeaker();

    const int cardInterval_;
    QElapsedTimer clock_;
    TReader readers_[2];
    std::optional<TSimStation> beam_;
    QStringList times_; // expected on the beam's PC
    std::optional<TTestPeer> radio_;
    std::deque<TEvent> events_;            // still to come
    std::deque<const TPlanRunner*> queue_; // waiting at the stations
    std::map<int, qint64> unstored_;       // times of arrival by chip number
    qint64 nextArrival_ = 0;
    int arrivals_ = 0;
    int lostChipNr_ = 0;           // in the PC when it was killed
    std::size_t restartAfter_ = 0; // number of stored cards
    bool isRacing_ = false;
};
