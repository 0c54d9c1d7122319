// The bytes of a server's configuration file: the version, then the rest compressed and enciphered.
#pragma once

#include "engine/remote/protocol/ConfigData.h"
#include "engine/support/Compression.h"

namespace kartei {

class TKarteiEngineManager;

TKarteiBytes EncodeConfiguration(const TKarteiConfigData& data, const TKarteiEngineManager& engine,
                                 const std::string& password);
// Raises for a damaged file, another password, and versions before 4.00.
TKarteiConfigData DecodeConfiguration(TKarteiBytes bytes, const TKarteiEngineManager& engine,
                                      const std::string& password);

} // namespace kartei
