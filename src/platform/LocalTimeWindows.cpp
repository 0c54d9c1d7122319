#include "platform/LocalTime.h"

void KeepTimeZone() {}
