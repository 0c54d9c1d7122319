// A number of which one is typed after the other. That of the entry before stands there still, and
// behind it the digits typed after a click would make the number of another team.
#pragma once

#include "framework/controls/edits/ZNNumberEdit.h"

class TNextNumberEdit : public TZNIntegerEdit {
public:
    using TZNIntegerEdit::TZNIntegerEdit;

protected:
    void MouseReleaseEvent(QMouseEvent* e) override {
        TZNIntegerEdit::MouseReleaseEvent(e);
        if (!hasSelectedText()) selectAll();
    }
};
