// Thrown if a network folder doesn't answer, since calls to it would hang. The message shows users
// that the program isn't at fault.
#pragma once

#include "platform/files/Files.h"

class ESilentFolder : public EFileError {
public:
    explicit ESilentFolder(const QString& path) : EFileError(Message, path) {}

    static constexpr char Message[] = "Der Ordner antwortet nicht";
};
