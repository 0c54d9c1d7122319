// A relay as it will be run: its classes, courses and teams, when every runner punches, and the
// times and places that follow. It is calculated here from the rules of a relay, without any code
// of the program, and is the same at every run.
//
// Times are seconds since midnight. Legs count from 0.
#pragma once

#include <QStringList>

#include <vector>

struct TPlanClass {
    QString Name;
    int Start;
    std::vector<int> MassStart; // of the legs after the first
    int Restart = 0;            // of the last leg; 0 is none
    int LargestGap = 0;         // who is further behind the leader goes into the mass start
};

struct TPlanPunch {
    int Code, Time;
    bool operator==(const TPlanPunch&) const = default;
};

struct TPlanRunner {
    QString Name;
    int ChipNr = 0;
    int Start = 0, Finish = 0;
    std::vector<TPlanPunch> Punches; // as on his card
    bool IsMispunched = false;       // his first punch is that of a wrong fork
    // Of yesterday's training: he hasn't cleared the card, and all his controls are on it.
    std::vector<TPlanPunch> Trained;

    int Time() const { return Finish - Start; }
};

struct TPlanTeam {
    QString Club;
    int Number = 0; // within the club
    int Class = 0;  // among the plan's classes
    int StartNr = 0;
    std::vector<TPlanRunner> Runners;
    int Place = 0; // 0 is none

    QString Name() const { return Club + ' ' + QString::number(Number); }
    int TimeAfter(int legs) const; // waiting for a mass start or restart doesn't count
    bool IsClassifiedAfter(int legs) const;
};

class TRacePlan {
public:
    static constexpr int ZeroTime = 10 * 3600;
    static constexpr int RadioControl = 50, PrewarningControl = 100;
    static constexpr int MassStartClass = 0, RestartClass = 1;
    // The teams take these in turn, by their start numbers: a variant of each part, for each leg.
    std::vector<QStringList> Forkings;

    explicit TRacePlan(int teams, int legs = 4); // at least 16, and at least 4

    // The files that the organiser gets.
    QByteArray ClassesXml() const;
    QByteArray EntriesXml() const;
    QByteArray CoursesCsv() const;

    void Run(); // once the teams have their start numbers

    const int Legs;
    std::vector<TPlanClass> Classes;
    std::vector<TPlanTeam> Teams;

    // One unit fails to punch a card, and the organiser credits the control.
    static constexpr int UnluckyTeam = 2, UnluckyLeg = 1, FailingControl = 61;

private:
    void InsertLeg();
    void SetStarts(int leg);
    void RunLeg(int team, int leg);
    void Rank();
};

QString ClockText(int seconds);    // "1:05:09"
QString DurationText(int seconds); // the same, but "59:09"
