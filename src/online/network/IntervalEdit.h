// An edit for the minutes and seconds between two runs of a timer. 0:00 counts as empty.
#pragma once

#include "framework/controls/edits/ZNWKZeitEdit.h"

#include <chrono>

class TIntervalEdit : public TZNWKZeitEdit {
public:
    TIntervalEdit() {
        SetWKZeitFormat(MMMSS);
        SetWKNullzeit(0);
        setFixedWidth(70);
    }

    bool IsNull() const override { return TZNWKZeitEdit::IsNull() || Wert() < Zeit::Sekunde; }
    // A day at most.
    std::chrono::milliseconds Interval() const {
        return std::chrono::milliseconds(std::min(Wert(), Zeit::Tag) * 10);
    }
};
