// Upgrades the data of older program versions step by step.
#pragma once

#include <QString>

// Upgrades the folder from the version `dbVersion` to the next one. Returns the new version, or an
// empty text if no step begins with `dbVersion`. The caller must hold a TUpgradeLock. If it throws,
// the folder is unchanged.
QString UpgradeByOneStep(const QString& wkVerz, const QString& dbVersion);
