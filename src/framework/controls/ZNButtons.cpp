#include "framework/controls/ZNButtons.h"

namespace {

void SetBackgroundAlpha(TZNButtonOptions& options, TZNState state, int alpha) {
    options.Fill[state].setAlpha(alpha);
    options.Frame[state].setAlpha(alpha);
}

} // namespace

// --- TZNButton ---

TZNButton::TZNButton(QWidget* parent) : TZNGraphicButton(parent) {}

void TZNButton::SetLinkButton(bool link) {
    link_ = link;
    InitButtonOptions(Options, true);
    if (link) {
        InitFlatButtonOptions(Options);
        SetBackgroundAlpha(Options, csHot, 0);
        SetBackgroundAlpha(Options, csPressed, 0);
        Options.Font[csHot] = Options.Font[csPressed] = Qt::blue;
    }
    update();
}

void TZNButton::SetHighlightLink(bool highlight) {
    if (!link_) return;
    SetLinkButton(true);
    if (!highlight) return;
    for (const TZNState state : {csNormal, csHot, csPressed, csFocused}) {
        Options.Fill[state] = Options.Frame[state] = LightenColor(GetButtonStateColor(csHot), 50);
    }
}

void TZNButton::SetWordWrap(bool wrap) {
    TZNGraphicButton::SetWordWrap(wrap);
    wraps_ = wrap;
    QSizePolicy policy = sizePolicy();
    policy.setHorizontalPolicy(wrap ? QSizePolicy::Preferred : QSizePolicy::Minimum);
    policy.setVerticalPolicy(wrap ? QSizePolicy::Preferred : QSizePolicy::Fixed);
    policy.setHeightForWidth(wrap);
    setSizePolicy(policy);
}

int TZNButton::WidthWithoutCaption() const {
    return sizeHint().width() - fontMetrics().size(Qt::TextShowMnemonic, text()).width();
}

int TZNButton::heightForWidth(int width) const {
    const int height = sizeHint().height();
    if (!wraps_ || !ShowCaption()) return height;
    const QRect room(0, 0, std::max(1, width - WidthWithoutCaption()), QWIDGETSIZE_MAX);
    const int flags = Qt::TextShowMnemonic | Qt::TextWordWrap;
    return std::max(height, fontMetrics().boundingRect(room, flags, text()).height() + 4);
}

QSize TZNButton::minimumSizeHint() const {
    if (!wraps_ || !ShowCaption()) return sizeHint();
    int longest = 0;
    for (const QString& word : text().split(' ')) {
        longest = std::max(longest, fontMetrics().size(Qt::TextShowMnemonic, word).width());
    }
    return {WidthWithoutCaption() + longest, sizeHint().height()};
}

void TZNButton::DrawContent(QPainter& canvas, const QRect& rect, TZNState state) {
    if (link_ && (state == csHot || state == csPressed)) {
        QFont font = canvas.font();
        font.setUnderline(true);
        canvas.setFont(font);
    }
    TZNGraphicButton::DrawContent(canvas, rect, state);
}

// --- TZNCSLed ---

TZNCSLed::TZNCSLed(QWidget* parent) : TZNGraphicButton(parent) {
    setFocusPolicy(Qt::NoFocus);
    setFixedSize(20, 20);
    Options.Fill[csNormal] = Options.Frame[csNormal] = WithAlpha(Qt::white, 120);
}

void TZNCSLed::SetLedStatus(int status) {
    status_ = status;
    update();
}

void TZNCSLed::DrawContent(QPainter& canvas, const QRect&, TZNState) {
    DrawLed(canvas, rect().adjusted(2, 2, -2, -2), status_);
}

// --- TZNFormIcon ---

TZNFormIcon::TZNFormIcon(QWidget* parent) : TZNGraphicButton(parent) {
    setFocusPolicy(Qt::NoFocus);
    setFixedSize(20, 20);
    SetShowCaption(false);
}

void TZNFormIcon::CopyPicture(const TZNGraphicButton& source) {
    SetImage(source.Images(), source.ImageIndex());
}

void TZNFormIcon::DrawBackground(QPainter&, TZNState) {}
