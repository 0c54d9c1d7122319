// Finds texts of the program that have no translation.
#pragma once

#include <QString>

#include <functional>

// The watcher gets every text without an entry in the text table, including names and translated
// texts.
void WatchUnknownTexts(std::function<void(const QString& text)> watcher);
