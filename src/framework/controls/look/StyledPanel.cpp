#include "framework/controls/look/StyledPanel.h"

TZNStyledPanel::TZNStyledPanel(QWidget* parent) : TGuarded(parent) {}

void TZNStyledPanel::SetFill(const QColor& color) {
    fill_ = color;
    update();
}

void TZNStyledPanel::SetFrame(const QColor& color, Qt::Edges sides, int width) {
    frame_ = color;
    sides_ = sides;
    frameWidth_ = width;
    update();
}

void TZNStyledPanel::SetCaption(const QString& caption) {
    caption_ = caption;
    updateGeometry();
    update();
}

void TZNStyledPanel::SetCaptionAlignment(Qt::Alignment alignment) {
    alignment_ = alignment;
    update();
}

int TZNStyledPanel::CaptionWidth() const {
    return fontMetrics().horizontalAdvance(caption_);
}

std::vector<IMLTexts::Text> TZNStyledPanel::MLTexts() {
    return {{"Caption", [this] { return caption_; }, [this](const QString& t) { SetCaption(t); }}};
}

void TZNStyledPanel::PaintEvent(QPaintEvent*) {
    QPainter canvas(this);
    canvas.fillRect(rect(), fill_);
    if (sides_) DrawFrame(canvas, rect(), frame_, frameWidth_, sides_);
    canvas.setPen(GetEnabledFontColor(isEnabled()));
    canvas.drawText(rect().adjusted(6, 0, -6, 0), alignment_ | Qt::AlignVCenter, caption_);
}
