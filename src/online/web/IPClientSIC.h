// "SportIdent Center": below a head, lines of "id,code,card,milliseconds since 1970,…", asked for
// with the user's key by the last id.
//
// The start stays as it was entered: a punch may reach the service after later ones.
#pragma once

#include "online/web/WebService.h"

extern const TWebService SICService;

constexpr char SICEventPlaceholder[] = "<#EventId>"; // in the request, in any case of letters
