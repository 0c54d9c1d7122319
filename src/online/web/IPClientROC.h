// The service "ROC olresultat" returns lines such as "id;code;card;2024-05-18 09:07:12". A request
// contains the last id and the start time.
#pragma once

#include "online/web/WebService.h"

extern const TWebService ROCService;
