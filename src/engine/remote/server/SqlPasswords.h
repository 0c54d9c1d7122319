// Keeps the passwords of tables out of the server's log.
#pragma once

#include <string>
#include <string_view>

namespace kartei {

// With asterisks for what stands behind ENCRYPTED WITH. The statement needn't be correct: where its
// quotes aren't closed, all behind that word goes.
std::string MaskPasswords(std::string_view sqlText);
std::string MaskPasswordsInMessage(const std::string& message, std::string_view sqlText);

} // namespace kartei
