// An edit for a timer's interval in minutes and seconds. 0:00 counts as empty.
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
    std::chrono::milliseconds Interval() const {
        return std::chrono::milliseconds(std::min(Wert(), Zeit::Tag) * 10);
    }
};
