// Files that only this user may read, and that are replaced rather than written in place.
#pragma once

#include "engine/files/SysFiles.h"

namespace kartei {

// A new one, beside that whose place it is to take. Fails when there is one of that name.
TSysFile SysCreatePrivateFile(const std::string& name);
// In one step, whoever reads the old file.
bool SysReplaceFile(const std::string& name, const std::string& newName);

} // namespace kartei
