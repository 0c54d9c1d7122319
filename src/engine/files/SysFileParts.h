// What SysFiles.cpp takes from the file of the one system.
#pragma once

#include "engine/files/SysFiles.h"

namespace kartei {

bool SysIsHidden(const std::string& name);

} // namespace kartei
