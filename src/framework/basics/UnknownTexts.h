// Finds the texts that the text table lacks.
#pragma once

#include <QString>

#include <functional>

// The watcher gets every text that MLText has no entry for. Among them are names and texts that
// were translated before.
void WatchUnknownTexts(std::function<void(const QString& text)> watcher);
