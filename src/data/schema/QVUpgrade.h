// The steps that bring the data of older program versions to the present one.
#pragma once

#include <QString>

// Takes the folder from this version to the next one and returns that; empty for a version that no
// step knows. Within a TUpgradeLock; raises, and then the folder is as it was.
QString RunUpgradeStep(const QString& wkVerz, const QString& dbVersion);
