// The renamings by which the files of a table get other names, and how they are taken back.
//
// The table's data file leaves its name before the others do, and arrives with the last step. So
// the files themselves tell how far it has come, and a name whose data file is there stands for a
// whole table.
#pragma once

#include "engine/files/FileRegistry.h"
#include "engine/support/errors/EngineError.h"

#include <string>
#include <vector>

namespace kartei {

class TKarteiRenames {
public:
    struct TStep {
        std::string From;
        std::string To;
    };

    // The names are those that errors show.
    TKarteiRenames(TKarteiFileRegistry& registry, bool inMemory, TKarteiErrorNames names,
                   std::vector<TStep> steps = {});

    // One more step, unless no file will have that name by then. KARTEI_OSEACCES when one will have
    // the new name.
    void Add(const std::string& name, const std::string& newName);
    const std::vector<TStep>& Steps() const { return FSteps; }

    void Apply() const;
    // However far Apply has come, except to its end. It may be cut off and run again.
    void TakeBack() const;

private:
    bool Exists(const std::string& name) const { return FRegistry.FileExists(name, FInMemory); }
    bool WillExist(const std::string& name) const;
    std::size_t StepThatFrees(const std::string& name, std::size_t end) const;
    bool IsDone(std::size_t step) const;
    void Rename(const std::string& name, const std::string& newName) const;

    TKarteiFileRegistry& FRegistry;
    const bool FInMemory;
    const TKarteiErrorNames FNames;
    std::vector<TStep> FSteps;
};

} // namespace kartei
