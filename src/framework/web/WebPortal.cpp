/*
 * Keeps one factory per service, indexed by TPortal, and calls it on demand; an unregistered
 * service yields null.
 */
#include "framework/web/WebPortal.h"

#include <array>

static std::array<TPortalFactory, PortalCount> factories;

TPortalFactory SetPortalFactory(TPortal portal, TPortalFactory create) {
    return std::exchange(factories[portal], std::move(create));
}

std::unique_ptr<IWebPortal> CreatePortal(TPortal portal, const QString& wkVerz) {
    return factories[portal] ? factories[portal](wkVerz) : nullptr;
}
