// Shows by colour whether a dialog creates a new competition or overwrites the open one.
#pragma once

#include "framework/basics/ZNML.h"
#include "framework/controls/ZNCheckControls.h"
#include "framework/controls/ZNSimpleControls.h"

// Translates `text` and shows it in `line`.
inline void ShowTargetWarning(TZNCheckbox* createNew, TZNLabel* line, const QString& text) {
    QPalette colors;
    colors.setColor(QPalette::WindowText,
                    createNew->isChecked() ? QColor(0, 0x80, 0) : QColor(0xD0, 0, 0));
    createNew->setPalette(colors);
    line->setPalette(colors);
    line->setText(MLText(text));
}
