// Raised in place of a call that would hang: the file lies on a share that doesn't answer.
//
// It is an outage and no fault of the program, and people are told so.
#pragma once

#include "platform/files/Files.h"

class ESilentFolder : public EFileError {
public:
    explicit ESilentFolder(const QString& path) : EFileError(Message, path) {}

    static constexpr char Message[] = "Der Ordner antwortet nicht"; // native
};
