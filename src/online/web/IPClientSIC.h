// The service "SportIdent Center" returns the punches after a given id: a header and lines such as
// "id,code,card,milliseconds since 1970,…".
//
// New punches are recognized by their ids, not by their times, since a punch may arrive late.
#pragma once

#include "online/web/WebService.h"

extern const TWebService SICService;

constexpr char SICEventPlaceholder[] = "<#EventId>"; // part of the request, case-insensitive
