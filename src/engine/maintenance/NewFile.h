// A file that is written under another name, and replaces an old one when it is complete.
#pragma once

#include "engine/files/EngineFile.h"

namespace kartei {

class TKarteiNewFile {
public:
    TKarteiNewFile(TKarteiFileRegistry& registry, std::string fileName); // the file needn't exist
    ~TKarteiNewFile(); // deletes the file if it hasn't replaced the old one

    TKarteiEngineFile& File() { return FFile; } // open; errors have the old file's name
    void ReplaceOldFile();                      // keeps the old file if it fails

private:
    class TFile : public TKarteiEngineFile {
    public:
        using TKarteiEngineFile::TKarteiEngineFile;
        std::string ProperFileName() const override { return ProperName; }
        std::string ProperName;
    };

    TKarteiFileRegistry& FRegistry;
    const std::string FFileName;
    const std::string FFreeName;
    TFile FFile;
};

} // namespace kartei
