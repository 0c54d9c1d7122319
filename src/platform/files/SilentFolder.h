// Thrown instead of a call that would hang, since the file's share doesn't answer. Users see that
// this is an outage, not a fault of the program.
#pragma once

#include "platform/files/Files.h"

class ESilentFolder : public EFileError {
public:
    explicit ESilentFolder(const QString& path) : EFileError(Message, path) {}

    static constexpr char Message[] = "Der Ordner antwortet nicht";
};
