// Bars whose items scroll when they don't fit: the menu bar, and the column of group boxes in a
// slide panel or in the list of windows.
#pragma once

#include "framework/controls/GraphicButton.h"

class TZNToolBar : public TGuardedArea<QScrollArea> {
public:
    // A horizontal bar is 35 high; a vertical one fills its place.
    explicit TZNToolBar(Qt::Orientation orientation, QWidget* parent = nullptr);

    QBoxLayout* Items; // from the left or the top; a stretch moves the rest to the other end

    void SetFill(const QColor& color); // transparent without

protected:
    bool Event(QEvent* e) override;
    void PaintEvent(QPaintEvent* e) override;

private:
    void UpdateScrollButtons(); // when the items don't fit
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
