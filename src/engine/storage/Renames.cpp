#include "engine/storage/Renames.h"

#include <utility>

namespace kartei {

static bool IsSameFileName(const std::string& a, const std::string& b) {
    return FileNameKey(a) == FileNameKey(b);
}

TKarteiRenames::TKarteiRenames(TKarteiFileRegistry& registry, bool inMemory,
                               TKarteiErrorNames names, std::vector<TStep> steps)
    : FRegistry(registry),
      FInMemory(inMemory),
      FNames(std::move(names)),
      FSteps(std::move(steps)) {}

void TKarteiRenames::Add(const std::string& name, const std::string& newName) {
    if (!WillExist(name)) return;
    if (!IsSameFileName(name, newName) && WillExist(newName)) RaiseError(KARTEI_OSEACCES, FNames);
    FSteps.push_back({name, newName});
}

bool TKarteiRenames::WillExist(const std::string& name) const {
    for (auto step = FSteps.rbegin(); step != FSteps.rend(); ++step) {
        if (IsSameFileName(step->To, name)) return true;
        if (IsSameFileName(step->From, name)) return false;
    }
    return Exists(name);
}

void TKarteiRenames::Apply() const {
    for (const TStep& step : FSteps) Rename(step.From, step.To);
}

void TKarteiRenames::Undo() const {
    if (FSteps.empty()) return;
    std::size_t end = FSteps.size();
    // The last step gives the new data file its name. If a file with this name exists, there are
    // two cases:
    // - It is the new data file. Then all steps were done, and none is undone.
    // - It is the old data file. Then the step that renames it wasn't done, and only the steps
    //   before that step are undone.
    if (const TStep& last = FSteps.back(); Exists(last.To)) {
        end = FindStepThatFrees(last.To, end);
        if (end == FSteps.size() || !Exists(last.From)) return;
    }
    while (end-- > 0)
        if (IsDone(end)) Rename(FSteps[end].To, FSteps[end].From);
}

// Returns the first step before `end` that renames the file of this name, or else `end`.
std::size_t TKarteiRenames::FindStepThatFrees(const std::string& name, std::size_t end) const {
    std::size_t step = 0;
    while (step < end && !IsSameFileName(FSteps[step].From, name)) step++;
    return step;
}

// Returns whether the step was done. Call this only after all later steps are undone. A file with
// the new name is no proof: it may be the former file of that name, which an earlier step should
// have renamed.
bool TKarteiRenames::IsDone(std::size_t step) const {
    if (Exists(FSteps[step].From) || !Exists(FSteps[step].To)) return false;
    const std::size_t earlier = FindStepThatFrees(FSteps[step].To, step);
    return earlier == step || Exists(FSteps[earlier].To);
}

void TKarteiRenames::Rename(const std::string& name, const std::string& newName) const {
    if (const int error = FRegistry.RenameFile(name, FInMemory, newName))
        RaiseError(static_cast<std::uint16_t>(error), FNames);
}

} // namespace kartei
