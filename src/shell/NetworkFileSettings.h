// Competition folders in the network are only safe when Windows doesn't cache shared files.
#pragma once

#include "platform/system/Registry.h"

// Tells the user once when its settings are others. Nothing is changed, and nothing said where
// there is no registry.
void CheckNetworkFileSettings();

bool AreNetworkFileSettingsRight(const TRegistryReader& registry);
