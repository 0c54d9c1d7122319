// Cards for the simulated devices, from a line of text:
//
//     SimCard("8123456 day=0 check=9:58 31=10:05:10 32=10:09:00 finish=10:30:01.25")
//
// The number determines the type of a SportIdent card. "day" sets the weekday of the punches after
// it (0 is Sunday); the default is today. There are also "clear" and "start", and the time "now".
#pragma once

#include "chips/sportident/SICards.h"

TBaseControlCard SimCard(const QString& text);
int SimTime(const QString& text); // "10:05", "10:05:10.25", "now"; else Zeit::Keine

TSICardFamily SimFamily(int chipNr);
QByteArray SimCardBytes(int chipNr);                // the card's number as a station sends it
QByteArray SimTimeBytes(const TStempelRec& punch);  // day byte, seconds (2), 1/256 s
QByteArray SimMemory(const TBaseControlCard& card); // eight blocks; drops punches that don't fit
