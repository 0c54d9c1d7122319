// The rulers of the layout editors, and the box that scrolls a layout along them.
#pragma once

#include "framework/controls/ZNPanels.h"

class TZNRuler : public TGuarded<QWidget> {
public:
    static constexpr int Thickness = 20;

    // The horizontal one spans the column of the vertical one too: its 0 is at Thickness.
    explicit TZNRuler(Qt::Orientation orientation);

    int ScrollOffset() const { return scrollOffset_; } // how far the layout is scrolled, in pixels
    void SetScrollOffset(int position);

protected:
    void PaintEvent(QPaintEvent* e) override;

private:
    QPoint PointAt(int along, int across) const;

    const Qt::Orientation orientation_;
    int scrollOffset_ = 0;
};

class TZNLayoutScroller : public TZNScrollbox {
public:
    explicit TZNLayoutScroller(QWidget* form); // resets the zoom

    // A ruler that follows the scrolling from now on; the window gives it its place.
    TZNRuler* CreateRuler(Qt::Orientation orientation);
    void Skaliere(double faktor); // the zoom

protected:
    void WheelEvent(QWheelEvent* e) override;
    // Tab doesn't scroll sideways to the middle of a wide line.
    bool focusNextPrevChild(bool next) override { return QWidget::focusNextPrevChild(next); }

private:
    std::vector<TZNRuler*> rulers_;
};
