// Renames the files of a table in several steps, and can undo them.
//
// The first step renames the old data file, and the last step gives the new data file its name. So
// the existing files show how many steps were done, and a table with a data file has all its files.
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

    // Error messages show `names`.
    TKarteiRenames(TKarteiFileRegistry& registry, bool inMemory, TKarteiErrorNames names,
                   std::vector<TStep> steps = {});

    // Adds a step. If the previous steps leave no file `name`, does nothing. If the previous steps
    // leave another file `newName`, throws KARTEI_OSEACCES.
    void Add(const std::string& name, const std::string& newName);
    const std::vector<TStep>& Steps() const { return FSteps; }

    void Apply() const;
    // Undoes the steps of Apply(), unless it has finished. Can be called again after an
    // interruption.
    void Undo() const;

private:
    bool Exists(const std::string& name) const { return FRegistry.FileExists(name, FInMemory); }
    bool WillExist(const std::string& name) const;
    std::size_t FindStepThatFrees(const std::string& name, std::size_t end) const;
    bool IsDone(std::size_t step) const;
    void Rename(const std::string& name, const std::string& newName) const;

    TKarteiFileRegistry& FRegistry;
    const bool FInMemory;
    const TKarteiErrorNames FNames;
    std::vector<TStep> FSteps;
};

} // namespace kartei
