// Simulates a share that hangs: while the object lives, system calls for the folder don't return.
#pragma once

#include <string>

class TSilentFolder {
public:
    explicit TSilentFolder(const std::string& folder); // must end with "/"
    ~TSilentFolder();
    TSilentFolder(const TSilentFolder&) = delete;
};
