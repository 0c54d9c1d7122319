// What System.cpp and IniFile.cpp take from the file of the one system; the rest of System.h is
// there whole.
#pragma once

#include "platform/system/System.h"

class QLocale;

int LanguageNumber(const QLocale& locale); // as UserLocale::Language
bool TakeRunningMark();                    // false when another process has it
void PlayBeep(Beep kind);

extern const char* const SystemLineEnd;
