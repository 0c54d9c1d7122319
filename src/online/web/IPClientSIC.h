// The service "SportIdent Center" returns a header and lines such as "id,code,card,milliseconds
// since 1970,…". A request contains the user's key and the last id.
//
// TWebCfg::Start, before which punches don't count, never advances, since a punch may reach the
// service after later ones.
#pragma once

#include "online/web/WebService.h"

extern const TWebService SICService;

constexpr char SICEventPlaceholder[] = "<#EventId>"; // part of the request, case-insensitive
