// The rulers of the layout editors, and the scroll area that moves them with the layout.
#pragma once

#include "framework/controls/ZNPanels.h"

class TZNRuler : public TGuarded<QWidget> {
public:
    static constexpr int Thickness = 20;

    // A horizontal ruler also covers the corner above the vertical ruler, so its position 0 is
    // `Thickness` pixels from its left end.
    explicit TZNRuler(Qt::Orientation orientation);

    int ScrollOffset() const { return scrollOffset_; } // pixels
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

    // The caller adds the ruler to the window.
    TZNRuler* CreateRuler(Qt::Orientation orientation);
    void Skaliere(double faktor); // multiplies the zoom

protected:
    void WheelEvent(QWheelEvent* e) override;
    // Doesn't call the base class, which would scroll sideways to the middle of a wide line.
    bool focusNextPrevChild(bool next) override { return QWidget::focusNextPrevChild(next); }

private:
    std::vector<TZNRuler*> rulers_;
};
