// Plans a relay: classes, courses, teams, all punches, and the resulting times and places. The plan
// is computed from the rules of a relay without the program's code, and is always the same.
//
// Times are seconds since midnight. Legs count from 0.
#pragma once

#include <QStringList>

#include <vector>

struct TPlanClass {
    QString Name;
    int Start;
    std::vector<int> MassRestart; // of each leg after the first
    int Restart = 0;              // of the last leg; 0 if none
    int LargestGap = 0;           // teams further behind start in the mass restart
};

struct TPlanPunch {
    int Code, Time;
    bool operator==(const TPlanPunch&) const = default;
};

struct TPlanRunner {
    QString Name;
    int ChipNr = 0;
    int Start = 0, Finish = 0;
    std::vector<TPlanPunch> Punches; // as stored on the card
    bool IsMispunched = false;       // the first punch belongs to another forking
    // Yesterday's punches on a card that wasn't cleared. They include all controls of the course.
    std::vector<TPlanPunch> Trained;

    int Time() const { return Finish - Start; }
};

struct TPlanTeam {
    QString Club;
    int Number = 0; // within the club
    int Class = 0;  // index in Classes
    int StartNr = 0;
    std::vector<TPlanRunner> Runners;
    int Place = 0; // 0 if none

    QString Name() const { return Club + ' ' + QString::number(Number); }
    int TimeAfter(int legs) const; // without waiting for a mass restart or chasing start
    bool IsClassifiedAfter(int legs) const;
};

class TRacePlan {
public:
    static constexpr int ZeroTime = 10 * 3600;
    static constexpr int RadioControl = 50, PrewarningControl = 100;
    static constexpr int MassRestartClass = 0, RestartClass = 1;
    // One list for each team, in order of bib numbers. If a class has more teams than lists, the
    // first list follows again. A list has one forking for each leg, such as "ABA".
    std::vector<QStringList> Forkings;

    explicit TRacePlan(int teams, int legs = 4); // at least 16 teams and 4 legs

    // Return the files that the organiser imports.
    QByteArray ClassesXml() const;
    QByteArray EntriesXml() const;
    QByteArray CoursesCsv() const;

    void Run(); // call it once the teams have bib numbers

    const int Legs;
    std::vector<TPlanClass> Classes;
    std::vector<TPlanTeam> Teams;

    // The runner of UnluckyTeam on UnluckyLeg gets no punch at FailingControl, because the station
    // fails. The organiser credits him with the control.
    static constexpr int UnluckyTeam = 2, UnluckyLeg = 1, FailingControl = 61;

private:
    void InsertLeg();
    void SetStarts(int leg);
    void RunLeg(int team, int leg);
    void Rank();
};

QString ClockText(int seconds);    // "1:05:09"
QString DurationText(int seconds); // "59:09", "1:05:09"
