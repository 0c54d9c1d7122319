// The driver of the display board: a library that is loaded while the program runs. There is one
// for all windows. docs/display-board.md describes its functions.
//
// A call does nothing while no library is loaded or when it lacks the function; what a function
// throws is swallowed.
#pragma once

#include "framework/basics/WKZeit.h"

class QWidget;

constexpr quint8 PrewarnMode = 'c'; // every other mode is the number of a display window's point

constexpr char DisplayDriverSection[] = "DisplayDriver", DisplayDLLKey[] = "DisplayDLL";
QString ShippedDisplayDLLName();
QString ReadDisplayDLLName(const QString& iniFileName); // the shipped one unless it names another

// What goes wrong is told in one box. A missing file changes nothing. Otherwise all who hold the
// former board leave it and hold the new one; after a library that can't be loaded there is none.
bool LoadDisplayDriver(QWidget* owner, const QString& fileName);
// Another number whenever the board is another one, which knows nothing of what was shown so far.
int DisplayDriverGeneration();

// A window's share in the board, which stays open as long as anybody has one.
class TDisplayHold {
public:
    TDisplayHold() = default;
    TDisplayHold(const TDisplayHold&) = delete;
    ~TDisplayHold() { Release(); }

    void Acquire(); // InitDevice, unless it is held already
    void Release(); // CloseDevice, if it is held
    bool IsHeld() const { return isHeld_; }

private:
    bool isHeld_ = false;
};

void DisplayDrawDisplay(quint8 mode);
void DisplayClearDisplay(quint8 mode);
void DisplayShowClockTime(const QString& time);
void DisplayStartClockTime(const QString& time);
void DisplayClearClock();
void DisplayShowDescription(const QString& kat, const QString& leg, const QString& control,
                            quint8 kind);
void DisplayShowRunnerTime(const QString& time, const QString& behind);
void DisplayStartRunnerTime(const QString& time, const QString& behind, TWKZeitFormat format);
void DisplayStopRunnerTime();
void DisplayShowFinishedNumber(const QString& kat, const QString& leg, const QString& count);
void DisplayShowLeadingRunner(const QString& place, const QString& startNr, const QString& time,
                              const QString& behind, const QString& name, const QString& team,
                              const QString& nation);
void DisplayShowRunnerPrewarning(const QString& startNr, const QString& leg, const QString& time,
                                 const QString& name, const QString& team);
void DisplayShowList(const QString& fileName, quint8 mode);
void DisplayShowCurrentList(const QString& fileName, quint8 mode);
void DisplayClearList(quint8 mode);
void DisplayListPgUp();
void DisplayListPgDn();
