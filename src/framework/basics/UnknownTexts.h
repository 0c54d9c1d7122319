// Finds texts that are missing in the text table.
#pragma once

#include <QString>

#include <functional>

// Sets a function that gets every text without an entry in the text table. Names and texts that are
// already translated are among them.
void WatchUnknownTexts(std::function<void(const QString& text)> watcher);
