#include "chips/daze/DazeTreiber.h"
#include "chips/sportident/SITreiber.h"

std::unique_ptr<TBaseChipTreiber> CreateChipTreiber(int chipSystem,
                                                    const TChipTreiberOptions& options) {
    if (chipSystem != 0) return std::make_unique<TSITreiber>(options);
    return std::make_unique<TDazeTreiber>(options);
}
