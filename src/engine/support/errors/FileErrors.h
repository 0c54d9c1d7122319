#pragma once

namespace kartei {

// Returns whether the error comes from the file, so that all following records would fail too.
bool IsFileError(int errorCode);

} // namespace kartei
