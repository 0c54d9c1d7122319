// A bar whose items can be scrolled if they don't fit. The menu bar is such a bar.
#pragma once

#include "framework/controls/GraphicButton.h"

class TZNToolBar : public TGuardedArea<QScrollArea> {
public:
    // A horizontal bar is 35 pixels high. A vertical one fills its place.
    explicit TZNToolBar(Qt::Orientation orientation, QWidget* parent = nullptr);

    QBoxLayout* Items; // from the left or top; items behind a stretch are at the other end

    void SetFill(const QColor& color); // the default is transparent

protected:
    bool Event(QEvent* e) override;
    void PaintEvent(QPaintEvent* e) override;

private:
    void UpdateScrollButtons(); // shows the buttons if the items don't fit
    QScrollBar* UsedScrollBar() const;

    const Qt::Orientation orientation_;
    QColor fill_ = Qt::transparent;
    TZNGraphicButton* back_ = nullptr;
    TZNGraphicButton* forward_ = nullptr;
};

class TZNMenuBar : public TZNToolBar {
public:
    explicit TZNMenuBar(QWidget* parent = nullptr);
};
