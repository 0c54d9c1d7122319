// The driver of the display board: a library that is loaded at run time and shared by all windows.
// docs/display-board.md describes its functions.
//
// A call does nothing if no library is loaded or the library lacks the function. Exceptions of the
// library are swallowed.
#pragma once

#include "framework/basics/WKZeit.h"

class QWidget;

constexpr quint8 PrewarnMode = 'c'; // mode of prewarning windows; others pass their point's number

constexpr char DisplayDriverSection[] = "DisplayDriver", DisplayDLLKey[] = "DisplayDLL";
QString ShippedDisplayDLLName();
// Returns the shipped library if the file names none.
QString ReadDisplayDLLName(const QString& iniFileName);

// Loads the display board's driver library for all windows. If the file doesn't exist, the former
// library stays. If it can't be loaded, there is no board. Both cases show a message and return
// false.
bool LoadDisplayDriver(QWidget* owner, const QString& fileName);
// Returns a number that changes whenever another driver library is loaded. The windows must then
// send their content again.
int DisplayDriverChangeCount();

// A window's connection to the display board. The board stays open while any window is connected.
class TBoardConnection {
public:
    TBoardConnection() = default;
    TBoardConnection(const TBoardConnection&) = delete;
    ~TBoardConnection() { Release(); }

    void Acquire(); // calls InitDevice unless the board is held already
    void Release(); // calls CloseDevice if the board is held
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
