// Runs another program while the windows of this one stay responsive.
#pragma once

#include <QStringList>

struct TProgramEnd {
    enum { NotStarted, Ended, StillRuns } State;
    int ExitCode = -1; // -1 also if the program has crashed
};

// Processes events until the other program has ended. If this one ends first, the other one
// continues.
TProgramEnd RunOtherProgram(const QString& program, const QStringList& arguments);
