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

void TZNRuler::SetPosition(int position) {
    position_ = position;
    update();
}

QPoint TZNRuler::Place(int along, int across) const {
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
    canvas.drawLine(Place(0, base), Place(extent, base));
    for (int mm = FirstMMFrom(position_); MMToPix(mm) < extent + position_; ++mm) {
        const int along = MMToPix(mm) - position_;
        canvas.drawLine(Place(along, base), Place(along, base - TickLength(mm)));
        if (mm % 10 != 0) continue;
        canvas.drawText(QRect(Place(along + 2, 1), QSize()), Qt::TextDontClip,
                        QString::number(mm / 10));
    }
}

// --- TZNLayoutScroller ---

TZNLayoutScroller::TZNLayoutScroller(QWidget* form) : TZNScrollbox(form) {
    setFrameShape(NoFrame);
    ResetZoom(logicalDpiX());
}

TZNRuler* TZNLayoutScroller::NewRuler(Qt::Orientation orientation) {
    auto* ruler = rulers_.emplace_back(new TZNRuler(orientation));
    Connect(orientation == Qt::Horizontal ? horizontalScrollBar() : verticalScrollBar(),
            &QScrollBar::valueChanged, ruler, [ruler](int value) { ruler->SetPosition(value); });
    return ruler;
}

void TZNLayoutScroller::Skaliere(double faktor) {
    ChangeZoom(logicalDpiX(), faktor);
    for (TZNRuler* ruler : rulers_) ruler->update();
}

void TZNLayoutScroller::WheelEvent(QWheelEvent* e) {
    TGuardedArea::WheelEvent(e); // nothing in a layout has a use for it
}
