// Dialogs that either make a new competition or overwrite the open one say which in colour.
#pragma once

#include "framework/basics/ZNML.h"
#include "framework/controls/ZNCheckControls.h"
#include "framework/controls/ZNSimpleControls.h"

// Green while the box for a new one is checked, else red. The text is native.
inline void ShowTargetWarning(TZNCheckbox* createNew, TZNLabel* line, const QString& text) {
    QPalette colors;
    colors.setColor(QPalette::WindowText,
                    createNew->isChecked() ? QColor(0, 0x80, 0) : QColor(0xD0, 0, 0));
    createNew->setPalette(colors);
    line->setPalette(colors);
    line->setText(MLText(text));
}
