// Competition folders on a network drive are only safe if Windows doesn't cache shared files.
#pragma once

#include "platform/system/Registry.h"

// Warns the user if the Windows settings for shared files are wrong.
void CheckNetworkFileSettings();

bool AreNetworkFileSettingsRight(const TRegistryReader& registry);
