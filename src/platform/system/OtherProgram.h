// Running another program while the windows stay alive.
#pragma once

#include <QStringList>

struct TProgramEnd {
    enum { NotStarted, Ended, StillRuns } State;
    int ExitCode = -1; // also of one that has crashed
};

// Lets events through until it has ended. When this program ends first, the other goes on.
TProgramEnd RunOtherProgram(const QString& program, const QStringList& arguments);
