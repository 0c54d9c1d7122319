// The system's time zone.
#pragma once

void CacheTimeZone(); // makes local times fast; call it once, before anything else
