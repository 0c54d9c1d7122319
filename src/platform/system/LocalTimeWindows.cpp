#include "platform/system/LocalTime.h"

void CacheTimeZone() {}
