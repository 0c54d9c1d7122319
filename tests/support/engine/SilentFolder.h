// A share that hangs: as long as it lives, whoever asks the system for the folder gets no answer.
#pragma once

#include <string>

class TSilentFolder {
public:
    explicit TSilentFolder(const std::string& folder); // with "/" at its end
    ~TSilentFolder();
    TSilentFolder(const TSilentFolder&) = delete;
};
