// A file on disk that is written beside another one, to take its place when it is complete.
#pragma once

#include "engine/files/EngineFile.h"

namespace kartei {

class TKarteiNewFile {
public:
    TKarteiNewFile(TKarteiFileRegistry& registry, std::string fileName); // which needn't exist
    ~TKarteiNewFile(); // nothing is left of a file that hasn't taken its place

    TKarteiEngineFile& File() { return FFile; } // open; messages name the place it is to take
    void TakePlace();                           // after a failure the old file is as it was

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
