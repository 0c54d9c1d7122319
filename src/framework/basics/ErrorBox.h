// How code below the controls tells people of an error: through the message box once the controls
// have put it here, until then through the log.
#pragma once

#include <QString>

#include <functional>

void SetErrorBox(std::function<void(const QString& text)> box); // an empty one is the log again
void ShowErrorBox(const QString& text);
