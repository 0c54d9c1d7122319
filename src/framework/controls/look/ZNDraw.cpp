#include "framework/controls/ZNControlsBase.h"

#include <QWidget>

#include <cmath>

namespace {

// Converts a line width from real pixels to the units of the canvas.
double LineWidth(const QPainter& canvas, double pixels) {
    return pixels / ScaleFactor(canvas);
}

// Returns a line width that grows with the scale, but only by whole pixels.
double ScaledLineWidth(const QPainter& canvas, int width) {
    return LineWidth(canvas, std::floor(width * ScaleFactor(canvas)));
}

QRectF CentredSquare(const QRect& rect, double side) {
    QRectF square(0, 0, side, side);
    square.moveCenter(QRectF(rect).center());
    return square;
}

class TCanvasState {
public:
    explicit TCanvasState(QPainter& canvas) : canvas_(canvas) {
        canvas.save();
        canvas.setRenderHint(QPainter::Antialiasing);
    }
    ~TCanvasState() { canvas_.restore(); }

private:
    QPainter& canvas_;
};

void DrawChevronLine(QPainter& canvas, const QRectF& box, const QColor& color,
                     TArrowDirection direction) {
    const TCanvasState state(canvas);
    canvas.setPen(QPen(color, ScaledLineWidth(canvas, 2), Qt::SolidLine, Qt::FlatCap));
    // The arrow is drawn pointing down, and rotated around its centre.
    constexpr int turns[] = {180, 0, 90, -90};
    canvas.translate(box.center());
    canvas.rotate(turns[direction]);
    const double half = box.width() / 2, quarter = box.width() / 4;
    canvas.drawPolyline(QPolygonF{{-half, -quarter}, {0, quarter}, {half, -quarter}});
}

} // namespace

double ScaleFactor(const QWidget* control) {
    return control ? control->devicePixelRatioF() : 1;
}

double ScaleFactor(const QPainter& canvas) {
    return canvas.device()->devicePixelRatioF();
}

QColor GetGlyphColor(double scaleFactor) {
    return scaleFactor <= 1.25 ? DarkenColor(Look::Glyph, 25) : Look::Glyph;
}

void DrawFrame(QPainter& canvas, const QRect& rect, const QColor& color, int width,
               Qt::Edges sides) {
    const QRectF r = rect;
    const double w = LineWidth(canvas, width);
    if (sides & Qt::TopEdge) canvas.fillRect(QRectF(r.left(), r.top(), r.width(), w), color);
    if (sides & Qt::BottomEdge) {
        canvas.fillRect(QRectF(r.left(), r.bottom() - w, r.width(), w), color);
    }
    if (sides & Qt::LeftEdge) canvas.fillRect(QRectF(r.left(), r.top(), w, r.height()), color);
    if (sides & Qt::RightEdge) {
        canvas.fillRect(QRectF(r.right() - w, r.top(), w, r.height()), color);
    }
}

void FillButtonState(QPainter& canvas, const QRect& rect, TZNState state) {
    canvas.fillRect(rect, GetButtonStateColor(state));
}

void FillHeader(QPainter& canvas, const QRect& rect, bool highlight, bool withFrame,
                TZNState state) {
    QColor color = GetButtonStateColor(state);
    if (highlight && state == csNormal) color = LightenColor(color, 25);
    canvas.fillRect(rect, color);
    if (withFrame) DrawFrame(canvas, rect, Look::Frame);
}

void DrawStateFrame(QPainter& canvas, const QRect& rect, TZNState state) {
    DrawFrame(canvas, rect, GetFrameStateColor(state));
}

void DrawInnerWhiteFrame(QPainter& canvas, const QRect& rect, int count) {
    for (int i = 1; i <= count; ++i) DrawFrame(canvas, rect.adjusted(i, i, -i, -i), Qt::white);
}

void DrawArrow(QPainter& canvas, const QRect& rect, bool enabled, int size,
               TArrowDirection direction) {
    const int room = direction == adUp || direction == adDown ? rect.width() : rect.height();
    QColor color = enabled ? Look::Glyph : Look::DisabledText;
    if (ScaleFactor(canvas) <= 1.25) color = DarkenColor(color, 25);
    DrawChevronLine(canvas, CentredSquare(rect, std::min(room, size)), color, direction);
}

void DrawCheckBox(QPainter& canvas, const QRect& rect, bool checked, TZNState state) {
    const double scale = ScaleFactor(canvas);
    const bool fine = scale > 1;
    const double pen = LineWidth(canvas, fine ? 2 : 1);
    const double mark = LineWidth(canvas, fine ? std::lround(2 * scale * 0.8) : 2);
    const bool hot = state == csHot;

    canvas.fillRect(rect, hot ? GetButtonStateColor(csHot) : QColor(Qt::white));
    DrawFrame(canvas, rect, GetFrameStateColor(hot ? csHot : csNormal), fine ? 2 : 1);
    if (!checked) return;

    const TCanvasState saved(canvas);
    canvas.setPen(QPen(Qt::black, mark, Qt::SolidLine, Qt::FlatCap));
    const double inset = (pen + mark) / 2;
    const QRectF box =
        QRectF(rect).adjusted(inset, inset, -inset, -inset).translated(0, -(mark / 2 + 1));
    canvas.drawPolyline(QPolygonF{{box.left(), box.top() + box.height() * 2 / 3},
                                  {box.left() + box.width() / 3, box.bottom()},
                                  {box.right(), box.top() + box.height() / 4}});
}

void DrawLed(QPainter& canvas, const QRect& rect, int status) {
    constexpr QRgb colors[] = {0x00AE00, 0xFF0000, 0x800080, 0xFF9933, 0x000000};
    const TCanvasState saved(canvas);
    canvas.setPen(Qt::NoPen);
    canvas.setBrush(QColor(colors[std::clamp(status, 0, 4)]));
    canvas.drawEllipse(CentredSquare(rect, std::min(rect.width(), rect.height())));
}

void DrawMarkerLine(QPainter& canvas, const QRect& arrowRect, const QRect& lineRect) {
    const QColor green(0x00, 0x80, 0x00);
    const double width = ScaledLineWidth(canvas, 3);
    canvas.fillRect(
        QRectF(QRectF(lineRect).center().x() - width / 2, lineRect.top(), width, lineRect.height()),
        green);
    DrawChevronLine(canvas, CentredSquare(arrowRect, ChevronSize), green, adUp);
}

void DrawScrollBar(QPainter& canvas, const TScrollBarParts& parts) {
    const bool canScroll = parts.Enabled && !parts.Thumb.isEmpty();
    canvas.fillRect(parts.Bar, canScroll ? Look::Track : Look::DeadTrack);
    const auto fill = [&](const QRect& rect, TZNState state) {
        FillButtonState(canvas, rect, canScroll ? state : csDisabled);
    };
    fill(parts.FirstButton, parts.FirstState);
    fill(parts.LastButton, parts.LastState);
    if (canScroll) fill(parts.Thumb, parts.ThumbState);
    DrawArrow(canvas, parts.FirstButton, canScroll, SmallArrowSize,
              parts.Horizontal ? adLeft : adUp);
    DrawArrow(canvas, parts.LastButton, canScroll, SmallArrowSize,
              parts.Horizontal ? adRight : adDown);
}
