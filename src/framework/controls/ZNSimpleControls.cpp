/*
 * Draws labels, progress bars, track bars and pictures in the program's look, while Qt's base
 * classes keep texts, values and ranges. Labels and progress bars shorten their text with
 * ShortenText() at each painting, so the full text stays stored and reappears when there is room.
 * The track bar converts positions to pixels in ThumbCentre() and back in MoveThumbTo(); both must
 * use the same geometry, or the thumb would not stay under the mouse.
 */
#include "framework/controls/ZNSimpleControls.h"

#include "framework/controls/ZNControlsBase.h"

// --- Shortened texts ---

QString ShortenText(const QFontMetrics& metrics, const QString& text, TEllipsisKind kind,
                    int width) {
    if (kind == ekNone || metrics.horizontalAdvance(text) <= width) return text;
    const auto slash = std::max(text.lastIndexOf('/'), text.lastIndexOf('\\'));
    // A slash at index 0 has no folders before it that could be shortened, so such a path is
    // treated like one without a slash.
    if (kind == ekPath && slash > 0) {
        const QString last = text.mid(slash);
        // If 200 pixels are available and "/Altdorf" takes 60, the folders get 140. If not even an
        // ellipsis fits into the rest, the result is empty and the whole path is shortened below.
        const int room = width - metrics.horizontalAdvance(last);
        const QString folders = metrics.elidedText(text.left(slash), Qt::ElideRight, room);
        if (!folders.isEmpty()) return folders + last;
    }
    // Shortens paths in the middle, because files in a list differ in their last parts.
    return metrics.elidedText(text, kind == ekPath ? Qt::ElideMiddle : Qt::ElideRight, width);
}

// --- TZNLabel ---

TZNLabel::TZNLabel(QWidget* parent) : TZNLabel(QString(), parent) {}

TZNLabel::TZNLabel(const QString& text, QWidget* parent) : TGuarded(parent) {
    setTextFormat(Qt::PlainText);
    setText(text);
}

void TZNLabel::SetEllipsis(TEllipsisKind kind) {
    ellipsis_ = kind;
    // The layout must ask again, because minimumSizeHint() depends on the kind of ellipsis.
    updateGeometry();
    update();
}

QSize TZNLabel::minimumSizeHint() const {
    const QSize size = TGuarded::minimumSizeHint();
    // A minimum width of 0 lets the layout make the label narrower than its text. The height of
    // the line is still required.
    return ellipsis_ == ekNone ? size : QSize(0, size.height());
}

void TZNLabel::PaintEvent(QPaintEvent*) {
    QPainter canvas(this);
    canvas.setPen(isEnabled() ? palette().color(QPalette::WindowText) : Look::DisabledText);
    const QRect room = contentsRect();
    // ShortenText() measures the text as a single line, so a label with word wrap must keep
    // ekNone.
    canvas.drawText(room, alignment() | (wordWrap() ? Qt::TextWordWrap : 0),
                    ShortenText(canvas.fontMetrics(), text(), ellipsis_, room.width()));
}

// --- TZNProgressbar ---

namespace {
constexpr int AnimationInterval = 40; // ms
constexpr int AnimationSteps = 50;    // from one end to the other
} // namespace

TZNProgressbar::TZNProgressbar(QWidget* parent) : TGuarded(parent) {
    setAlignment(Qt::AlignCenter);
    Connect(&animation_, &QTimer::timeout, this, [this] {
        // Runs from 0 to 49 and starts again, so one pass takes 50 * 40 ms = 2 seconds.
        step_ = (step_ + 1) % AnimationSteps;
        update();
    });
}

void TZNProgressbar::SetStatusText(const QString& text) {
    statusText_ = text;
    update();
}

void TZNProgressbar::SetEllipsis(TEllipsisKind kind) {
    ellipsis_ = kind;
    update();
}

void TZNProgressbar::StartAnimation() {
    step_ = 0;
    animation_.start(AnimationInterval);
    update();
}

void TZNProgressbar::StopAnimation() {
    animation_.stop();
    update();
}

void TZNProgressbar::PaintEvent(QPaintEvent*) {
    QPainter canvas(this);
    canvas.fillRect(rect(), TrackColor);
    const double range = maximum() - minimum();
    // An empty range counts as nothing done and avoids a division by zero. After reset(), Qt's
    // value is below the minimum, which clamp() turns into 0. In a range from 0 to 200, the value
    // 50 fills a quarter of the bar.
    const double done = range > 0 ? std::clamp((value() - minimum()) / range, 0.0, 1.0) : 0;
    canvas.fillRect(QRectF(0, 0, width() * done, height()), ProgressColor);
    if (animation_.isActive()) {
        const double light = width() / 4.0;
        // The light starts just outside the left end and leaves at the right. In a bar 100 pixels
        // wide, it is 25 wide and begins at -25 in step 0, at 37.5 in step 25 and at 97.5 in step
        // 49.
        const double left = (width() + light) * step_ / AnimationSteps - light;
        canvas.fillRect(QRectF(left, 0, light, height()), LightenColor(ProgressColor, 30));
    }
    const QRect room = rect().adjusted(3, 0, -3, 0);
    canvas.setPen(GetEnabledFontColor(isEnabled()));
    canvas.drawText(room, alignment() | Qt::AlignVCenter | Qt::TextSingleLine,
                    ShortenText(canvas.fontMetrics(), statusText_, ellipsis_, room.width()));
}

// --- TZNTrackBar ---

namespace {
constexpr int TrackSize = 5;
constexpr int ThumbSize = 15;
} // namespace

TZNTrackBar::TZNTrackBar(QWidget* parent) : TGuarded(Qt::Horizontal, parent) {
    setAttribute(Qt::WA_Hover);
}

// The centre stays half a thumb away from both ends. With a width of 150 and a range from 0 to
// 100, it moves from 7.5 to 142.5, and position 50 is at 75. The range is at least 1, so that
// equal limits don't divide by zero.
double TZNTrackBar::ThumbCentre() const {
    const int range = std::max(1, maximum() - minimum());
    return ThumbSize / 2.0 +
           (width() - ThumbSize) * static_cast<double>(sliderPosition() - minimum()) / range;
}

// The inverse of ThumbCentre(): with the same numbers, x = 75 gives (75 - 7.5) / 135 = 0.5 and
// position 50. Places beyond the ends give the minimum or maximum.
void TZNTrackBar::MoveThumbTo(int x) {
    const double way = std::max(1, width() - ThumbSize);
    const double part = std::clamp((x - ThumbSize / 2.0) / way, 0.0, 1.0);
    setSliderPosition(minimum() + qRound((maximum() - minimum()) * part));
}

void TZNTrackBar::MousePressEvent(QMouseEvent* e) {
    if (e->button() != Qt::LeftButton) return;
    // Must come before the move, because Qt emits sliderMoved() only while the slider is down.
    setSliderDown(true);
    MoveThumbTo(e->position().toPoint().x());
}

void TZNTrackBar::MouseMoveEvent(QMouseEvent* e) {
    if (isSliderDown()) MoveThumbTo(e->position().toPoint().x());
}

void TZNTrackBar::MouseReleaseEvent(QMouseEvent*) {
    setSliderDown(false);
    // The thumb has no hover colour while it is dragged, so it may need another colour now.
    update();
}

void TZNTrackBar::PaintEvent(QPaintEvent*) {
    TZNState thumb = csNormal;
    if (!isEnabled()) {
        thumb = csDisabled;
    } else if (underMouse() && !isSliderDown()) {
        thumb = csHot;
    }
    QPainter canvas(this);
    canvas.setRenderHint(QPainter::Antialiasing);
    canvas.setPen(Qt::NoPen);
    QRectF track(0, (height() - TrackSize) / 2.0, width(), TrackSize);
    canvas.setBrush(GetButtonStateColor(csNormal));
    canvas.drawRoundedRect(track, TrackSize / 2.0, TrackSize / 2.0);
    track.setRight(ThumbCentre());
    if (isEnabled()) {
        canvas.setBrush(QColor(0x33, 0xE0, 0x33));
        canvas.drawRoundedRect(track, TrackSize / 2.0, TrackSize / 2.0);
    }
    // Indexed by TZNState, so the order must match the enumeration.
    const QColor colors[] = {Look::Frame, GetButtonStateColor(csHot), Look::Frame, Look::Frame,
                             Look::DisabledText};
    canvas.setBrush(colors[thumb]);
    canvas.setPen(QPen(GetFrameStateColor(hasFocus() ? csFocused : thumb), 1));
    // The radius of 7 leaves room for the outline: with its pen of 1 pixel, the thumb is 15 pixels
    // wide.
    canvas.drawEllipse(QPointF(ThumbCentre(), height() / 2.0), ThumbSize / 2.0 - 0.5,
                       ThumbSize / 2.0 - 0.5);
}

// --- TZNImage ---

TZNImage::TZNImage(QWidget* parent) : TGuarded(parent) {}

void TZNImage::SetPicture(const QIcon& picture) {
    picture_ = picture;
    update();
}

void TZNImage::PaintEvent(QPaintEvent*) {
    QPainter canvas(this);
    picture_.paint(&canvas, rect(), Qt::AlignCenter, isEnabled() ? QIcon::Normal : QIcon::Disabled);
}

// --- TZNSplitter ---

TZNSplitter::TZNSplitter(Qt::Orientation orientation, QWidget* parent)
    : TGuarded(orientation, parent) {
    setHandleWidth(5);
    // Stops a dragged handle at the minimum size of a child instead of hiding the child.
    setChildrenCollapsible(false);
}
