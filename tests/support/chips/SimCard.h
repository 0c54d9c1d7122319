// Cards for the simulated devices, from a line of text:
//
//     SimCard("8123456 day=0 check=9:58 31=10:05:10 32=10:09:00 finish=10:30:01.25")
//
// The number tells the kind of a SportIdent card. "day" is the weekday of what follows, Sunday 0;
// before it, it is today's. "clear" and "start" are there too, and the time "now".
#pragma once

#include "chips/sportident/SICards.h"

TBaseControlCard SimCard(const QString& text);
int SimTime(const QString& text); // "10:05", "10:05:10.25", "now"; else Zeit::Keine

TSICardFamily SimFamily(int chipNr);
QByteArray SimCardBytes(int chipNr);                // the four by which a station names it
QByteArray SimTimeBytes(const TStempelRec& punch);  // day byte, seconds (2), 1/256 s
QByteArray SimMemory(const TBaseControlCard& card); // eight blocks; what doesn't fit is left out
