/*
 * Keeps one factory per portal; a portal without a registered factory yields null, so callers must
 * check the result.
 */
#include "shell/WebPortal.h"

#include <array>

static std::array<TPortalFactory, PortalCount> factories;

void SetPortalFactory(TPortal portal, TPortalFactory create) {
    factories[portal] = std::move(create);
}

std::unique_ptr<IWebPortal> CreatePortal(TPortal portal, const QString& wkVerz) {
    return factories[portal] ? factories[portal](wkVerz) : nullptr;
}
