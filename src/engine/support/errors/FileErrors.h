#pragma once

namespace kartei {

// Returns whether the error comes from the file and not from a single record, so that all following
// records would fail too.
bool IsFileError(int errorCode);

} // namespace kartei
