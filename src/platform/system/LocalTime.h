// The system's time zone.
#pragma once

void KeepTimeZone(); // makes local times fast; call it once, before anything else
