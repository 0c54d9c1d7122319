// "ROC olresultat": lines of "id;code;card;2024-05-18 09:07:12", asked for by the last id and the
// moment of the last punch taken.
#pragma once

#include "online/web/WebService.h"

extern const TWebService ROCService;
