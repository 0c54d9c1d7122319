// A whole race day, from the new competition to its backup, on four PCs (RacePC.h):
//
//     Buero    prepares the competition in its own data folder; then it reads cards, takes the
//     radio
//              punches, and shows speaker, prewarning, board and live results
//     Ziel     reads cards into that folder too, and is killed in the middle
//     Strahl   takes times with a light beam, which was tried the evening before
//     Ersatz   gets nothing but the backup
//
// This process is the forest: it has the stations and the radio, and knows from the plan what has
// to come out. It never opens a table.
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
    // Without a rate, cards come as fast as the stations take them.
    explicit TRaceDay(int teams, int cardsPerSecond = 0, int legs = 4);

    void Prepare();
    void Race();
    void PublishResults();
    void RestoreElsewhere();
    void End();

    // Has it done and notes how long it took.
    QStringList Timed(const QString& what, TRacePC& pc, const QString& step,
                      const QStringList& arguments = {});

private:
    const QTemporaryDir folder_;

public:
    TRacePlan Plan;
    TRacePC Office, Finish, Beam, Spare;
    // While cards come in, the start of the large class is mistyped by a day and put right.
    bool CorrectsStart = false;

    // --- What has been measured, in milliseconds and bytes ---

    std::vector<std::pair<QString, qint64>> StepTimes;
    // From the runner's arrival at the stations to the line in the readout's log. The card that was
    // in the killed PC has none.
    std::vector<qint64> CardTimes;
    struct TFreeze {
        qint64 Time, Computing; // the rest is waiting: for the disk, a lock or a processor
        int AtCard;
    };
    struct TMeasures {
        std::vector<TFreeze> Freezes; // while cards came in
        std::vector<qint64> Memory;   // before the first card and after each quarter of them
    };
    std::map<QString, TMeasures> Measures; // by PC

private:
    struct TReader {
        TRacePC& PC;
        std::optional<TSimStation> Station;
        bool IsReady = false;
        const TPlanRunner* Runner = nullptr; // who waits there for the signal
        qint64 Since = 0;
    };
    struct TEvent {
        int Time, Code; // code 0: he comes to the stations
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
    QStringList times_; // that the beam's PC has to show
    std::optional<TTestPeer> radio_;
    std::deque<TEvent> events_;            // that are still to come
    std::deque<const TPlanRunner*> queue_; // in front of the stations
    std::map<int, qint64> unstored_;       // when they have come, by chip number
    qint64 nextArrival_ = 0;
    int arrivals_ = 0;
    int lostChipNr_ = 0;           // that was in the PC when it was killed
    std::size_t restartAfter_ = 0; // so many stored cards
    bool isRacing_ = false;
};
