// Shows errors of code that doesn't depend on windows: in a message box if SetErrorBox() has set
// one, otherwise in the log.
#pragma once

#include <QString>

#include <functional>

// Pass an empty function to write errors to the log again.
void SetErrorBox(std::function<void(const QString& text)> box);
void ShowErrorBox(const QString& text);
