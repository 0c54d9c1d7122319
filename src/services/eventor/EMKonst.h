// The names of the installations of the online service Eventor, and the data of an event there.
#pragma once

#include "framework/basics/WKZeit.h"
#include "framework/config/OLAppCfg.h"
#include "services/link/LinkField.h"

inline constexpr const char* EventorInstallNames[]{"IOF", "Sverige", "Australia"};
inline constexpr int EventorCfgHelp = 83010; // of the settings dialog and its lists

struct TEventorEvent {
    int EvIdNr = -1; // 0 or less: no event
    QString EvWKBez, EvWKTyp;
    QDate EvNzDatum;
    int EvNullZeit = Zeit::Keine;
    TRaceIds EvRaceIdNr = NoRaceIds;
};
