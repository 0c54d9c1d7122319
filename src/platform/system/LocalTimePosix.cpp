#include "platform/system/LocalTime.h"

#include <cstdlib>

// If TZ isn't set, the C library checks /etc/localtime for each date.
void CacheTimeZone() {
    setenv("TZ", ":/etc/localtime", 0);
}
