// The program's logo and icon.
#pragma once

#include "framework/controls/forms/GuardedWidget.h"

class TLogo : public TGuarded<QWidget> {
public:
    explicit TLogo(QWidget* parent = nullptr);

protected:
    void PaintEvent(QPaintEvent* e) override;
};

QIcon ProgramIcon();
