/*
 * Provides panels that fold when their header is clicked, the group box built on them, and several
 * plain panels with a fixed look. A click on the header calls SetIsOpen(), which hides or shows
 * the contents, adapts the header, lets the derived class limit its size in UpdateSizeLimits() and
 * finally raises OnChangeOpenState. The header keeps no copy of the panel's settings: it asks for
 * height, arrow and caption angle when it is measured or painted. So a setter that changes one of
 * them must also refresh the header.
 */
#include "framework/controls/ZNPanels.h"

#include "framework/controls/GraphicButton.h"
#include "framework/controls/ZNMenus.h"
#include "framework/controls/ZNSimpleControls.h"

// --- The header of panels that open and close ---

class TZNFoldHeader : public TZNGraphicButton {
public:
    // The panel is still under construction here. Only store the reference: its height isn't
    // initialised yet, and its pure virtual methods can't be called.
    explicit TZNFoldHeader(TZNFoldPanel* panel) : TZNGraphicButton(panel), panel_(*panel) {
        setFocusPolicy(Qt::NoFocus);
        setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Preferred);
        OnClick = [this] {
            // If closing the menus leads to the deletion of the panel, this header is deleted with
            // it and panel_ dangles. The pointer is then null and the panel isn't touched.
            const QPointer<QObject> self = this;
            HideSubMenusEverywhere(this);
            if (self) panel_.SetIsOpen(!panel_.IsOpen());
        };
    }

    bool Highlight = false;
    bool WithFrame = true;

    // With a height of 27 and a caption 80 pixels wide, the width is 80 + 6 + 27 = 113 if there is
    // an arrow, and 80 + 6 + 6 = 92 if not.
    QSize sizeHint() const override {
        const int height = panel_.HeaderHeight();
        return {fontMetrics().horizontalAdvance(text()) + SideMargin + RoomAtRight(), height};
    }
    // Less than most captions need, so a narrow layout shortens the caption instead of widening
    // the panel.
    QSize minimumSizeHint() const override {
        return {2 * panel_.HeaderHeight(), panel_.HeaderHeight()};
    }

protected:
    TZNState LookState() const override {
        const TZNState state = TZNGraphicButton::LookState();
        return state == csFocused ? csNormal : state;
    }
    void DrawBackground(QPainter& canvas, TZNState state) override {
        FillHeader(canvas, rect(), Highlight, WithFrame, state);
    }
    void DrawContent(QPainter& canvas, const QRect&, TZNState state) override {
        const int size = panel_.HeaderHeight();
        const int angle = panel_.CaptionAngle();
        if (panel_.CanFold()) {
            // The arrow has a square at the right end. A header with a rotated caption is a narrow
            // strip, and there the square is at the top.
            const QRect button(angle ? 0 : width() - size, 0, size, size);
            DrawArrow(canvas, button, isEnabled(), ChevronSize, panel_.ArrowDirection());
        }
        // A rotated caption begins next to the arrow that opens the panel.
        QRect room = rect().adjusted(SideMargin, 0, -RoomAtRight(), 0);
        Qt::Alignment alignment = Qt::AlignLeft;
        if (angle) {
            canvas.translate(rect().center());
            canvas.rotate(angle);
            // After the rotation, x runs along the height of the header. A header of 27 x 400
            // gives a room of 400 x 27 around the centre. At -90 degrees x points up, so the arrow
            // is at the right end of the room and the caption is aligned to it. At 90 degrees x
            // points down, and the arrow is at the left end.
            room = QRect(-height() / 2, -width() / 2, height(), width());
            if (angle < 0) {
                alignment = Qt::AlignRight;
                room.adjust(SideMargin, 0, -size, 0);
            } else {
                room.adjust(size, 0, -SideMargin, 0);
            }
        }
        canvas.setPen(GetEnabledFontColor(state != csDisabled));
        canvas.drawText(room, alignment | Qt::AlignVCenter | Qt::TextSingleLine,
                        ShortenText(canvas.fontMetrics(), text(), ekEnd, room.width()));
    }

private:
    static constexpr int SideMargin = 6;

    int RoomAtRight() const { return panel_.CanFold() ? panel_.HeaderHeight() : SideMargin; }

    TZNFoldPanel& panel_;
};

// --- TZNFoldPanel ---

TZNFoldPanel::TZNFoldPanel(QWidget* parent)
    : TGuarded(parent),
      Body(new QVBoxLayout),
      Header(new TZNFoldHeader(this)),
      content_(new QWidget(this)) {
    Items = new QVBoxLayout(content_);
    Items->setContentsMargins(3, 3, 3, 5);
    Items->setSpacing(0);
    Body->setContentsMargins(0, 0, 0, 0);
    Body->setSpacing(0);
    Body->addWidget(Header);
    Body->addWidget(content_, 1);
    Header->setFont(GetStdFont());
    // UpdateSizeLimits() is still pure virtual here, so the constructors of the derived classes
    // call it.
    UpdateHeaderHeight();
}

// A closed panel consists of its header only.
void TZNFoldPanel::UpdateHeaderHeight() {
    Header->setMinimumHeight(headerHeight_);
    // In an open panel both limits are equal, and the contents get the remaining height. In a
    // closed one the header may grow, because a slide panel at the side keeps its full height when
    // it closes.
    Header->setMaximumHeight(open_ ? headerHeight_ : QWIDGETSIZE_MAX);
    Header->update();
}

// Does nothing if the state stays the same, so the event reports real changes only. open_ must be
// set before the two updates, which read it. The event comes last, so its handlers find the panel
// in its new state.
void TZNFoldPanel::SetIsOpen(bool open) {
    if (open == open_) return;
    open_ = open;
    content_->setVisible(open);
    UpdateHeaderHeight();
    UpdateSizeLimits();
    OnChangeOpenState();
}

void TZNFoldPanel::SetCaption(const QString& caption) {
    Header->setText(caption);
}

QString TZNFoldPanel::Caption() const {
    return Header->text();
}

void TZNFoldPanel::SetHeaderHeight(int height) {
    headerHeight_ = height;
    UpdateHeaderHeight();
    UpdateSizeLimits();
}

void TZNFoldPanel::SetHeaderFont(const QFont& font) {
    Header->setFont(font);
}

QFont TZNFoldPanel::HeaderFont() const {
    return Header->font();
}

// Without folding, the header ignores the mouse, and its caption gets the room of the arrow. A
// closed panel stays closed; SetUserCanFold() opens it in that case.
void TZNFoldPanel::SetCanFold(bool canFold) {
    canFold_ = canFold;
    Header->setAttribute(Qt::WA_TransparentForMouseEvents, !canFold);
    Header->updateGeometry();
    Header->update();
}

// --- TZNGroupbox ---

TZNGroupbox::TZNGroupbox(QWidget* parent) : TZNGroupbox(QString(), parent) {}

TZNGroupbox::TZNGroupbox(const QString& caption, QWidget* parent) : TZNFoldPanel(parent) {
    setLayout(Body);
    SetCaption(caption);
    SetCanFold(false);
    SetHighlightHeader(true);
    UpdateSizeLimits();
}

void TZNGroupbox::SetUserCanFold(bool show) {
    SetCanFold(show);
    // Must follow SetCanFold(), because HasFrame() depends on it: a white box gets a frame when it
    // can fold and loses it when it can't. Other boxes always have one.
    Header->WithFrame = HasFrame();
    if (!show) SetIsOpen(true);
    update();
}

void TZNGroupbox::SetHighlightHeader(bool highlight) {
    Header->Highlight = highlight;
    Header->update();
}

void TZNGroupbox::SetHasWhiteGround(bool isWhite) {
    hasWhiteGround_ = isWhite;
    Header->WithFrame = HasFrame();
    Header->update();
    update();
}

// A closed box may only be as high as its header, so the layout around it can move the next
// controls up.
void TZNGroupbox::UpdateSizeLimits() {
    setMaximumHeight(IsOpen() ? QWIDGETSIZE_MAX : HeaderHeight());
}

void TZNGroupbox::PaintEvent(QPaintEvent*) {
    QPainter canvas(this);
    canvas.fillRect(rect(), hasWhiteGround_ ? QColor(Qt::white) : Look::BottomPanel);
    if (HasFrame()) DrawFrame(canvas, rect(), Look::Frame);
}

// --- TZNStatusLine ---

TZNStatusLine::TZNStatusLine(QWidget* parent)
    : TZNStyledPanel(parent), items_(new QHBoxLayout(this)) {
    SetFill(GetButtonStateColor(csNormal));
    SetFrame(Look::Frame, Qt::TopEdge);
    setFixedHeight(21);
    items_->setContentsMargins(3, 1, 3, 0);
    items_->setSpacing(3);
    items_->setAlignment(Qt::AlignLeft);
}

// Replaces the earlier arrangement. Only the layout items are deleted, not the widgets, so the
// same fields can be passed again in another order. The status line becomes the parent of the
// fields.
void TZNStatusLine::InitLayout(const std::vector<QWidget*>& fields) {
    while (QLayoutItem* item = items_->takeAt(0)) delete item;
    for (QWidget* field : fields) items_->addWidget(field);
}

// --- Panels of a fixed look ---

TZNWorkPanel::TZNWorkPanel(QWidget* parent) : TZNStyledPanel(parent) {
    SetFill(Qt::white);
}

TZNHeaderPanel::TZNHeaderPanel(QWidget* parent) : TZNStyledPanel(parent) {
    SetFrame(Look::Frame, {});
    SetHighlightHeader(false);
    // Fixed keeps the height of 21 from sizeHint(), while the width follows the layout.
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
}

void TZNHeaderPanel::SetHighlightHeader(bool highlight) {
    const QColor color = GetButtonStateColor(csNormal);
    SetFill(highlight ? LightenColor(color, 25) : color);
}

TZNTextPanel::TZNTextPanel(QWidget* parent) : TZNStyledPanel(parent) {
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
}

// --- TZNScrollbox ---

TZNScrollbox::TZNScrollbox(QWidget* parent) : TGuardedArea(parent) {
    viewport()->setObjectName({}); // MLTranslateForm skips controls with Qt's names
}

// Accepting the event without calling the base class prevents scrolling here and also keeps the
// event from reaching an outer scroll area.
void TZNScrollbox::WheelEvent(QWheelEvent* e) {
    e->accept();
}
