// Shows errors of code that can't use the controls. The controls set a function that shows a
// message box. Until then, errors are written to the log.
#pragma once

#include <QString>

#include <functional>

// An empty function restores the log.
void SetErrorBox(std::function<void(const QString& text)> box);
void ShowErrorBox(const QString& text);
