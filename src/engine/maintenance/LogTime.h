// The time in the lines of a log.
#pragma once

#include <string>

namespace kartei {

std::string LogTimeText(); // now, as the user's system writes it

} // namespace kartei
