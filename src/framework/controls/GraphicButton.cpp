#include "framework/controls/GraphicButton.h"

#include "framework/controls/forms/Forms.h"

namespace {
constexpr int TextFlags = Qt::TextShowMnemonic;
constexpr int SideMargin = 5;
} // namespace

TZNGraphicButton::TZNGraphicButton(QWidget* parent) : TGuarded(parent) {
    InitButtonOptions(Options, true);
    Connect(this, &QPushButton::clicked, this, [this] { Click(); });
}

void TZNGraphicButton::Click() {
    if (!isEnabled()) return;
    if (auto* form = dynamic_cast<TZNForm*>(window()); form && ModalResult != mrNone) {
        form->SetModalResult(ModalResult);
    }
    OnClick();
}

void TZNGraphicButton::SetImage(const TZNImageList* list, int index) {
    images_ = list;
    imageIndex_ = index;
    updateGeometry();
    update();
}

void TZNGraphicButton::SetShowCaption(bool show) {
    showCaption_ = show;
    updateGeometry();
    update();
}

void TZNGraphicButton::SetAlignment(Qt::Alignment alignment) {
    alignment_ = alignment;
    update();
}

void TZNGraphicButton::SetWordWrap(bool wrap) {
    wordWrap_ = wrap;
    update();
}

void TZNGraphicButton::SetDefaultButton(bool isDefault) {
    default_ = isDefault;
    disconnect(qApp, nullptr, this, nullptr);
    if (isDefault) Connect(qApp, &QApplication::focusChanged, this, [this] { update(); });
    update();
}

QSize TZNGraphicButton::sizeHint() const {
    const bool image = images_ && imageIndex_ >= 0;
    const bool caption = showCaption_ && !text().isEmpty();
    int width = 0, height = 0;
    if (caption) {
        const QSize size = fontMetrics().size(TextFlags, text());
        width = size.width();
        height = size.height();
    }
    if (image) {
        width += images_->Size.width() + (caption ? Spacing : 0);
        height = std::max(height, images_->Size.height());
    }
    return {width + 2 * SideMargin, std::max(25, height + 4)};
}

TZNState TZNGraphicButton::LookState() const {
    if (!isEnabled()) return csDisabled;
    if (isDown()) return csPressed;
    if (underMouse()) return csHot;
    // The default button looks focused only while no other button has the focus.
    const auto* focused = dynamic_cast<const TZNGraphicButton*>(window()->focusWidget());
    return hasFocus() || (default_ && (!focused || focused == this)) ? csFocused : csNormal;
}

void TZNGraphicButton::MouseDoubleClickEvent(QMouseEvent* e) {
    if (CountsQuickClicks || autoRepeat()) TGuarded::MouseDoubleClickEvent(e);
}

void TZNGraphicButton::PaintEvent(QPaintEvent*) {
    QPainter canvas(this);
    const TZNState state = LookState();
    DrawBackground(canvas, state);
    DrawContent(canvas, rect().adjusted(SideMargin, 1, -SideMargin, -1), state);
}

void TZNGraphicButton::DrawBackground(QPainter& canvas, TZNState state) {
    canvas.fillRect(rect(), Options.Fill[state]);
    if (Options.FrameWidth > 0) {
        DrawFrame(canvas, rect(), Options.Frame[state], Options.FrameWidth);
    }
}

void TZNGraphicButton::DrawContent(QPainter& canvas, const QRect& rect, TZNState state) {
    const bool image = images_ && imageIndex_ >= 0;
    const bool caption = showCaption_ && !text().isEmpty();
    const int imageWidth = image ? images_->Size.width() + (caption ? Spacing : 0) : 0;
    const int flags = TextFlags | (wordWrap_ ? Qt::TextWordWrap : 0);
    const QRect room = rect.adjusted(imageWidth, 0, 0, 0);
    const QSize textSize =
        caption ? canvas.fontMetrics().boundingRect(room, flags, text()).size() : QSize(0, 0);

    const QSize size(std::min(imageWidth + textSize.width(), rect.width()), rect.height());
    const QRect content =
        QStyle::alignedRect(layoutDirection(), alignment_ | Qt::AlignVCenter, size, rect);
    if (image) {
        const QRect place(content.topLeft(), QSize(images_->Size.width(), content.height()));
        images_->Draw(canvas, caption ? place : rect, imageIndex_,
                      state == csDisabled ? DisabledOpacity : 1);
    }
    if (caption) {
        canvas.setPen(Options.Font[state]);
        QRect place = content.adjusted(imageWidth, 0, 0, 0);
        // Widens the rectangle, because the measured width is rounded and the last word could wrap.
        if (wordWrap_) place.setRight(rect.right());
        canvas.drawText(place, flags | Qt::AlignVCenter | Qt::AlignLeft, text());
    }
}

void TZNGraphicButton::EnterEvent(QEnterEvent* e) {
    TGuarded::EnterEvent(e);
    update();
}

void TZNGraphicButton::LeaveEvent(QEvent* e) {
    TGuarded::LeaveEvent(e);
    update();
}
