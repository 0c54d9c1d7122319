// The service "SportIdent Center" returns a header and lines such as "id,code,card,milliseconds
// since 1970,…". A request contains the user's key and the last id.
//
// Punches before TWebCfg::Start don't count. Start never advances, since punches may reach the
// service late.
#pragma once

#include "online/web/WebService.h"

extern const TWebService SICService;

constexpr char SICEventPlaceholder[] = "<#EventId>"; // part of the request, case-insensitive
