// The steps that bring the data of older program versions to the present one.
#pragma once

#include <QString>

#include <functional>
#include <map>

class TOLWKDaten;

// Takes the folder from this version to the next one and returns that; empty for a version that no
// step knows. Within a TUpgradeLock; raises, and then the folder is as it was.
QString UpgradeStep(const QString& wkVerz, const QString& dbVersion);

// Until V120AE nothing told which result codes people had said. The program puts the rule here by
// which it guessed them: it gives TeilnSt::Gesagt by the IdNr.
extern std::function<std::map<int, QString>(const QString& wkVerz)> GuessGesagt;

// What has been paid for each team once had a table of its own. Where there still is one, the rule
// that the program puts here makes payments of the clubs out of it.
extern std::function<void(const TOLWKDaten& wk)> BookFormerPayments;
