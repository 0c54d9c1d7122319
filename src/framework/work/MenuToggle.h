// An item of a menu bar that stays pressed while its window or panel is open.
#pragma once

#include "framework/controls/ZNMenus.h"

class TMenuToggle : public TZNMenuItem {
public:
    explicit TMenuToggle(QWidget* parent = nullptr) : TZNMenuItem(parent) { setCheckable(true); }

protected:
    TZNState LookState() const override {
        const TZNState state = TZNMenuItem::LookState();
        return state == csNormal && isChecked() ? csPressed : state;
    }
};
