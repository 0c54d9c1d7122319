#include "platform/system/LocalTime.h"

#include <cstdlib>

// Without TZ the C library looks at that file for each date.
void KeepTimeZone() {
    setenv("TZ", ":/etc/localtime", 0);
}
