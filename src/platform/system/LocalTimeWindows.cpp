#include "platform/system/LocalTime.h"

void KeepTimeZone() {}
