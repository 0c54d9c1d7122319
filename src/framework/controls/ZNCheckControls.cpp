#include "framework/controls/ZNCheckControls.h"

namespace {

constexpr int Spacing = 5;
constexpr int MinHeight = 25;

TZNState DrawnStateOf(const QAbstractButton& button) {
    if (!button.isEnabled()) return csDisabled;
    if (button.isDown()) return csPressed;
    if (button.underMouse()) return csHot;
    return button.hasFocus() ? csFocused : csNormal;
}

QPen FlatCapPen(const QColor& color, double width) {
    return QPen(color, width, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin);
}

} // namespace

// --- TZNMarkButton ---

template <class QtButton>
TZNMarkButton<QtButton>::TZNMarkButton(QWidget* parent) : TGuarded<QtButton>(parent) {
    this->setAttribute(Qt::WA_Hover);
    InitCheckBoxOptions(Options, false);
    Options.Frame[csFocused] = GetFrameStateColor(csFocused);
}

template <class QtButton>
QSize TZNMarkButton<QtButton>::sizeHint() const {
    const QSize caption = this->fontMetrics().size(Qt::TextShowMnemonic, this->text());
    const int width = this->text().isEmpty() ? 0 : caption.width() + Spacing;
    return {Options.ShapeSize + 2 + width, std::max(MinHeight, caption.height() + 4)};
}

template <class QtButton>
void TZNMarkButton<QtButton>::PaintEvent(QPaintEvent*) {
    QPainter canvas(this);
    InitCheckMarkColors(Options, ScaleFactor(canvas));
    const int size = Options.ShapeSize;
    const QRect box(1, (this->height() - size) / 2, size, size);
    canvas.save();
    DrawBoxAndMark(canvas, box, DrawnStateOf(*this));
    canvas.restore();

    canvas.setPen(this->isEnabled() ? this->palette().color(QPalette::WindowText)
                                    : Look::DisabledText);
    canvas.drawText(this->rect().adjusted(box.right() + 1 + Spacing, 0, 0, 0),
                    Qt::AlignLeft | Qt::AlignVCenter | Qt::TextShowMnemonic, this->text());
}

template class TZNMarkButton<QCheckBox>;
template class TZNMarkButton<QRadioButton>;

// --- TZNCheckbox ---

TZNCheckbox::TZNCheckbox(QWidget* parent) : TZNMarkButton(parent) {
    Connect(this, &QCheckBox::clicked, this, [this] {
        if (!readOnly_) OnClick();
    });
}

void TZNCheckbox::SetReadOnly(bool readOnly) {
    readOnly_ = readOnly;
    InitCheckBoxOptions(Options, readOnly);
    if (!readOnly) Options.Frame[csFocused] = GetFrameStateColor(csFocused);
    update();
}

void TZNCheckbox::nextCheckState() {
    if (!readOnly_) QCheckBox::nextCheckState();
}

void TZNCheckbox::KeyPressEvent(QKeyEvent* e) {
    if (e->key() == Qt::Key_Space) {
        TZNMarkButton::KeyPressEvent(e);
    } else {
        e->ignore();
        OnKeyDown(e->key(), e->modifiers());
    }
}

void TZNCheckbox::DrawBoxAndMark(QPainter& canvas, const QRectF& box, TZNState state) {
    canvas.fillRect(box, Options.Fill[state]);
    DrawFrame(canvas, box.toRect(), Options.Frame[state]);
    if (!isChecked()) return;
    const QRectF mark = box.adjusted(4, 4, -4, -4);
    canvas.setRenderHint(QPainter::Antialiasing);
    canvas.setPen(FlatCapPen(Options.CheckMark[state], 2));
    canvas.drawPolyline(QPolygonF{{mark.left(), mark.center().y()},
                                  {mark.left() + mark.width() * 0.4, mark.bottom() - 1},
                                  {mark.right(), mark.top() + 1}});
}

// --- TZNRadioButton ---

TZNRadioButton::TZNRadioButton(QWidget* parent) : TZNMarkButton(parent) {
    Connect(this, &QRadioButton::clicked, this, [this] { OnClick(); });
}

void TZNRadioButton::DrawBoxAndMark(QPainter& canvas, const QRectF& box, TZNState state) {
    canvas.setRenderHint(QPainter::Antialiasing);
    canvas.setPen(FlatCapPen(Options.Frame[state], 1));
    canvas.setBrush(Options.Fill[state]);
    canvas.drawEllipse(box.adjusted(0.5, 0.5, -0.5, -0.5));
    if (!isChecked()) return;
    canvas.setPen(Qt::NoPen);
    canvas.setBrush(Options.CheckMark[state]);
    canvas.drawEllipse(box.adjusted(5, 5, -5, -5));
}

// --- TZNSwitch ---

TZNSwitch::TZNSwitch(QWidget* parent) : TGuarded(parent) {
    setAttribute(Qt::WA_Hover);
    setMinimumSize(36, 18);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    Connect(this, &QAbstractButton::toggled, this, [this] { OnChangeState(); });
}

void TZNSwitch::PaintEvent(QPaintEvent*) {
    const TZNState state = DrawnStateOf(*this);
    QColor frame = GetFrameStateColor(state == csPressed ? csHot : state);
    QColor track =
        state == csHot || state == csPressed ? GetButtonStateColor(csHot) : Qt::transparent;
    QColor thumb = isChecked() ? QColor(0x00, 0xE0, 0x00) : QColor(0xE0, 0x00, 0x00);
    if (state == csHot) thumb = LightenColor(thumb, 10);
    // The pressed thumb needs another colour than the track.
    if (state == csPressed) thumb = GetFrameStateColor(csHot);
    if (state == csDisabled) thumb.setAlpha(127);

    QPainter canvas(this);
    canvas.setRenderHint(QPainter::Antialiasing);
    QRectF capsule(0, 0, std::max(36, width()), height());
    canvas.setPen(FlatCapPen(frame, 2));
    canvas.setBrush(track);
    const double radius = capsule.height() / 2;
    canvas.drawRoundedRect(capsule.adjusted(1, 1, -1, -1), radius - 1, radius - 1);

    QRectF circle(0, 0, capsule.height(), capsule.height());
    if (isChecked()) circle.moveRight(capsule.right());
    canvas.setPen(Qt::NoPen);
    canvas.setBrush(thumb);
    canvas.drawEllipse(circle.adjusted(5, 5, -5, -5));
}
