// Functions that System.cpp and IniFile.cpp need from SystemPosix.cpp or SystemWindows.cpp, which
// also implement the rest of System.h.
#pragma once

#include "platform/system/System.h"

class QLocale;

int LanguageNumber(const QLocale& locale); // see UserLocale::Language
bool AcquireInstanceLock();                // returns false if another process has the lock
void PlayBeep(Beep kind);

extern const char* const SystemLineEnd;
