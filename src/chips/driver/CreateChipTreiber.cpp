#include "chips/daze/DazeTreiber.h"
#include "chips/sportident/SITreiber.h"

std::unique_ptr<TBaseChipTreiber> CreateChipTreiber(TChipSystem chipSystem,
                                                    const TChipTreiberOptions& options) {
    if (chipSystem == TChipSystem::SportIdent) return std::make_unique<TSITreiber>(options);
    return std::make_unique<TDazeTreiber>(options);
}
