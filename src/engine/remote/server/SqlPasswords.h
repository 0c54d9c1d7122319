// Keeps the passwords of tables out of the server's log.
#pragma once

#include <string>
#include <string_view>

namespace kartei {

// Replaces each password after ENCRYPTED WITH by asterisks. If the statement's quotes aren't
// closed, replaces everything after the first ENCRYPTED.
std::string MaskPasswords(std::string_view sqlText);
std::string MaskPasswordsInMessage(const std::string& message, std::string_view sqlText);

} // namespace kartei
