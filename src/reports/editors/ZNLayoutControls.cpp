#include "reports/editors/ZNLayoutControls.h"

#include "reports/editors/LayoutZoom.h"

namespace {

const QColor RulerColor{0xFF, 0xFF, 0xC0};
constexpr int NumberHeight = 11; // pixels

int TickLength(int mm) {
    return mm % 10 == 0 ? 11 : mm % 5 == 0 ? 8 : 5;
}

} // namespace

// --- TZNRuler ---

TZNRuler::TZNRuler(Qt::Orientation orientation) : orientation_(orientation) {
    if (orientation == Qt::Horizontal) {
        setFixedHeight(Thickness);
    } else {
        setFixedWidth(Thickness);
    }
}

void TZNRuler::SetScrollOffset(int position) {
    scrollOffset_ = position;
    update();
}

QPoint TZNRuler::PointAt(int along, int across) const {
    return orientation_ == Qt::Horizontal ? QPoint(along + Thickness, across)
                                          : QPoint(across, along);
}

void TZNRuler::PaintEvent(QPaintEvent*) {
    QPainter canvas(this);
    canvas.fillRect(rect(), RulerColor);
    QFont font = GetStdFont();
    font.setPixelSize(NumberHeight);
    canvas.setFont(font);
    canvas.setPen(Qt::black);

    constexpr int base = Thickness - 1;
    const int extent = orientation_ == Qt::Horizontal ? width() : height();
    canvas.drawLine(PointAt(0, base), PointAt(extent, base));
    for (int mm = PixToMMRoundedUp(scrollOffset_); MMToPix(mm) < extent + scrollOffset_; ++mm) {
        const int along = MMToPix(mm) - scrollOffset_;
        canvas.drawLine(PointAt(along, base), PointAt(along, base - TickLength(mm)));
        if (mm % 10 != 0) continue;
        canvas.drawText(QRect(PointAt(along + 2, 1), QSize()), Qt::TextDontClip,
                        QString::number(mm / 10));
    }
}

// --- TZNLayoutScroller ---

TZNLayoutScroller::TZNLayoutScroller(QWidget* form) : TZNScrollbox(form) {
    setFrameShape(NoFrame);
    ResetZoom(logicalDpiX());
}

TZNRuler* TZNLayoutScroller::CreateRuler(Qt::Orientation orientation) {
    auto* ruler = rulers_.emplace_back(new TZNRuler(orientation));
    Connect(orientation == Qt::Horizontal ? horizontalScrollBar() : verticalScrollBar(),
            &QScrollBar::valueChanged, ruler,
            [ruler](int value) { ruler->SetScrollOffset(value); });
    return ruler;
}

void TZNLayoutScroller::Skaliere(double faktor) {
    ChangeZoom(logicalDpiX(), faktor);
    for (TZNRuler* ruler : rulers_) ruler->update();
}

void TZNLayoutScroller::WheelEvent(QWheelEvent* e) {
    TGuardedArea::WheelEvent(e); // no control in a layout uses the wheel
}
