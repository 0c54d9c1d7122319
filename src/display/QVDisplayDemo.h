// A window that simulates a display board. It shows the texts unchanged.
#pragma once

#include "framework/basics/WKZeit.h"

#include <QGroupBox>
#include <QLineEdit>
#include <QListWidget>
#include <QTimer>

#include <array>

class TQVDisplayDemoForm : public QWidget {
public:
    TQVDisplayDemoForm();

    static constexpr int ListRows = 6, Legs = 4, MaxPrewarnings = 10;

    struct TTeamFields {
        QLineEdit *Platz, *StartNr, *Zeit, *Name, *Club, *Nat;

        void Show(const QString& platz, const QString& startNr, const QString& zeit,
                  const QString& name, const QString& club, const QString& nat) const;
    };

    QGroupBox* gb_Board;
    QLineEdit *fld_KatKurz, *fld_LNr, *fld_Posten;
    TTeamFields Leader;

    void ClearBoard(); // keeps the time of day

    void ShowClock(const QString& time);
    void StartClock(); // shows the time of this PC
    void ClearClock();
    void ShowRunnerTime(const QString& time, const QString& diff);
    void StartRunnerClock(const QString& time, const QString& diff, TWKZeitFormat format);
    void StopRunnerClock() { RunnerClockTimer.stop(); }

    // Ignores legs that the board doesn't have.
    void AddPrewarning(int leg, const QString& line);
    void ClearPrewarnings();
    void ShowFinishedNumber(int leg, const QString& count);

    // `lines` are those of a list file, including its header.
    void ShowCurrentList(const QStringList& lines); // shows the last teams
    void ShowList(const QStringList& lines);
    void ClearList();
    void ScrollList(int pages);

protected:
    void showEvent(QShowEvent* e) override;
    void resizeEvent(QResizeEvent* e) override;

private:
    void BuildBoard();
    void AdvanceRunnerClock();
    void MoveAboveBottomEdge();

    QLineEdit *fld_Clock, *fld_KatZeit, *fld_KatZeitDiff;
    std::array<TTeamFields, ListRows> rows_;
    std::array<QLineEdit*, Legs> fld_AnzFertig;
    std::array<QListWidget*, Legs> lb_Leg;
    QListWidget* ListGrid;
    int topRow_ = 0;

    QTimer ClockTimer, RunnerClockTimer;
    TWKZeit RunnerTime, RunnerDiff;
};
