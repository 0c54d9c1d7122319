// The service "ROC olresultat" returns the punches after a given id and time, in lines such as
// "id;code;card;2024-05-18 09:07:12".
#pragma once

#include "online/web/WebService.h"

extern const TWebService ROCService;
