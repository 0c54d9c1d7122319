// The system's time zone.
#pragma once

void KeepTimeZone(); // once, before anything else runs: local times are quick from then on
