// The format of a server's configuration file: the version, then the rest compressed and encrypted.
#pragma once

#include "engine/remote/protocol/ConfigData.h"
#include "engine/support/Compression.h"

namespace kartei {

class TKarteiEngineManager;

TKarteiBytes EncodeConfiguration(const TKarteiConfigData& data, const TKarteiEngineManager& engine,
                                 const std::string& password);
// Throws if the file is damaged, has another password or is older than version 4.00.
TKarteiConfigData DecodeConfiguration(TKarteiBytes bytes, const TKarteiEngineManager& engine,
                                      const std::string& password);

} // namespace kartei
