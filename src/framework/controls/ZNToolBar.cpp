#include "framework/controls/ZNToolBar.h"

namespace {

constexpr int ButtonSize = 17;
constexpr int ScrollStep = 15;
constexpr int ScrollInterval = 50; // ms

// A button that scrolls as long as it is pressed.
class TScrollButton : public TZNGraphicButton {
public:
    TScrollButton(TArrowDirection direction, QScrollBar* position, QWidget* parent)
        : TZNGraphicButton(parent), direction_(direction) {
        setFocusPolicy(Qt::NoFocus);
        setAutoRepeat(true);
        setAutoRepeatDelay(ScrollInterval);
        setAutoRepeatInterval(ScrollInterval);
        const int step = direction == adLeft || direction == adUp ? -ScrollStep : ScrollStep;
        OnClick = [=] { position->setValue(position->value() + step); };
        hide();
    }

protected:
    void DrawBackground(QPainter& canvas, TZNState state) override {
        FillButtonState(canvas, rect(), state);
    }
    void DrawContent(QPainter& canvas, const QRect&, TZNState) override {
        DrawArrow(canvas, rect(), isEnabled(), ChevronSize, direction_);
    }

private:
    const TArrowDirection direction_;
};

} // namespace

TZNToolBar::TZNToolBar(Qt::Orientation orientation, QWidget* parent)
    : TGuardedArea(parent), orientation_(orientation) {
    const bool horizontal = orientation == Qt::Horizontal;
    setFrameShape(QFrame::NoFrame);
    setFocusPolicy(Qt::NoFocus);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setWidgetResizable(true);
    viewport()->setObjectName({}); // MLTranslateForm skips controls with Qt's names
    viewport()->setAutoFillBackground(false);

    auto* content = new QWidget;
    auto* outerLayout =
        new QBoxLayout(horizontal ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom, content);
    outerLayout->setContentsMargins(0, 0, 0, 0);
    Items = new QBoxLayout(outerLayout->direction());
    Items->setSpacing(0);
    outerLayout->addLayout(Items);
    if (horizontal) {
        // The bar scrolls instead of shrinking its items.
        content->setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Preferred);
        outerLayout->setAlignment(Qt::AlignLeft);
        setFixedHeight(35);
    } else {
        outerLayout->addStretch(1);
    }
    setWidget(content);
    content->setAutoFillBackground(false);

    back_ = new TScrollButton(horizontal ? adLeft : adUp, UsedScrollBar(), this);
    forward_ = new TScrollButton(horizontal ? adRight : adDown, UsedScrollBar(), this);
}

void TZNToolBar::SetFill(const QColor& color) {
    fill_ = color;
    viewport()->update();
}

QScrollBar* TZNToolBar::UsedScrollBar() const {
    return orientation_ == Qt::Horizontal ? horizontalScrollBar() : verticalScrollBar();
}

bool TZNToolBar::Event(QEvent* e) {
    const bool handled = TGuardedArea::Event(e);
    if (e->type() == QEvent::Resize || e->type() == QEvent::LayoutRequest) UpdateScrollButtons();
    return handled;
}

void TZNToolBar::UpdateScrollButtons() {
    if (!forward_) return; // not created yet
    const bool horizontal = orientation_ == Qt::Horizontal;
    const int neededSize = horizontal                      ? widget()->sizeHint().width()
                           : widget()->hasHeightForWidth() ? widget()->heightForWidth(width())
                                                           : widget()->sizeHint().height();
    const bool scrolls = neededSize > (horizontal ? width() : height());
    const int room = scrolls ? ButtonSize : 0;
    if (horizontal) {
        setViewportMargins(room, 0, room, 0);
        back_->setGeometry(0, 0, ButtonSize, height());
        forward_->setGeometry(width() - ButtonSize, 0, ButtonSize, height());
    } else {
        setViewportMargins(0, room, 0, room);
        back_->setGeometry(0, 0, width(), ButtonSize);
        forward_->setGeometry(0, height() - ButtonSize, width(), ButtonSize);
    }
    back_->setVisible(scrolls);
    forward_->setVisible(scrolls);
}

void TZNToolBar::PaintEvent(QPaintEvent*) {
    QPainter canvas(viewport());
    canvas.fillRect(viewport()->rect(), fill_);
}

TZNMenuBar::TZNMenuBar(QWidget* parent) : TZNToolBar(Qt::Horizontal, parent) {
    SetFill(GetButtonStateColor(csNormal));
    setFixedHeight(25);
}
