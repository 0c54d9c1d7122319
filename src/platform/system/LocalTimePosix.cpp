#include "platform/system/LocalTime.h"

#include <cstdlib>

// Sets TZ, since without it the C library checks /etc/localtime for each date.
void CacheTimeZone() {
    setenv("TZ", ":/etc/localtime", 0);
}
