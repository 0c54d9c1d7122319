#pragma once

namespace kartei {

// Whether the error is no record's own fault, and would cost all that follow as well.
bool IsFileError(int errorCode);

} // namespace kartei
