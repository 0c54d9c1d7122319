// The steps that bring the data of older program versions to the present one.
#pragma once

#include <QString>

#include <functional>

class TOLWKDaten;

// Takes the folder from this version to the next one and returns that; empty for a version that no
// step knows. Within a TUpgradeLock; raises, and then the folder is as it was.
QString UpgradeStep(const QString& wkVerz, const QString& dbVersion);

// What has been paid for each team once had a table of its own. Where there still is one, the rule
// that the program puts here makes payments of the clubs out of it.
extern std::function<void(const TOLWKDaten& wk)> BookFormerPayments;
