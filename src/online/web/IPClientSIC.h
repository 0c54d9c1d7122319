// The service "SportIdent Center" returns a header and lines such as "id,code,card,milliseconds
// since 1970,…". A request contains the user's key and the last id.
//
// Punches before TWebCfg::Start don't count. Start stays the same when punches arrive, since older
// punches may reach the service later.
#pragma once

#include "online/web/WebService.h"

extern const TWebService SICService;

constexpr char SICEventPlaceholder[] = "<#EventId>"; // part of the request, case-insensitive
