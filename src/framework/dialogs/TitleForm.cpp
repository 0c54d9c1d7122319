/*
 * Gives a frameless window its own title bar and outline, and does what the system's frame would
 * otherwise do: move, resize, maximize, and pale the title while another window is active. Mouse
 * events that no control uses reach the window. A press records a drag, and the next move hands it
 * to the system or, if the system refuses, carries it out here. ResizeEdges() decides which edges
 * react and, through CanMaximize(), whether the window can fill the screen. The outline is
 * refitted at each show and resize.
 */
#include "framework/dialogs/TitleForm.h"

#include "framework/config/FormPlacement.h"
#include "framework/dialogs/ShowHelp.h"

namespace {

constexpr int TitleHeight = 27;
constexpr int BorderWidth = 4; // pixels at an edge where the mouse can drag it
constexpr int InactiveFill = 120;
constexpr double InactiveOpacity = 150 / 255.0;
constexpr int MaximizeImage = 8, RestoreImage = 9;

// A button that is paler while another window is active.
class TTitleButton : public TZNGraphicButton {
public:
    TTitleButton() {
        // A click on the title bar's buttons must not take the focus from the control in which the
        // user is working.
        setFocusPolicy(Qt::NoFocus);
        setFixedSize(25, 23);
        InitFlatButtonOptions(Options);
    }

protected:
    void DrawContent(QPainter& canvas, const QRect& rect, TZNState) override {
        Images()->Draw(canvas, rect, ImageIndex(), isActiveWindow() ? 1 : InactiveOpacity);
    }
};

// Opposite corners share a diagonal cursor. Call this only with at least one edge, since no edges
// would give the vertical cursor.
Qt::CursorShape ResizeCursor(Qt::Edges edges) {
    if (edges == (Qt::TopEdge | Qt::LeftEdge) || edges == (Qt::BottomEdge | Qt::RightEdge)) {
        return Qt::SizeFDiagCursor;
    }
    if (edges == (Qt::TopEdge | Qt::RightEdge) || edges == (Qt::BottomEdge | Qt::LeftEdge)) {
        return Qt::SizeBDiagCursor;
    }
    return edges & (Qt::LeftEdge | Qt::RightEdge) ? Qt::SizeHorCursor : Qt::SizeVerCursor;
}

// Near a corner, two edges are returned. In a window of 200 x 100 pixels, the point (198, 1) gives
// the right edge, because 198 >= 196, and the top edge, because 1 < 4.
Qt::Edges EdgesAt(QPoint place, QSize window) {
    Qt::Edges edges;
    if (place.x() < BorderWidth) edges |= Qt::LeftEdge;
    if (place.y() < BorderWidth) edges |= Qt::TopEdge;
    if (place.x() >= window.width() - BorderWidth) edges |= Qt::RightEdge;
    if (place.y() >= window.height() - BorderWidth) edges |= Qt::BottomEdge;
    return edges;
}

} // namespace

// Draws the window's outline, and shows a resize cursor where the window can be resized. Passes
// clicks on to the window.
class TZNTitleForm::TBorder : public TGuarded<QWidget> {
public:
    // Without mouse tracking, moves would arrive only while a button is pressed, and the cursor
    // couldn't change beforehand.
    explicit TBorder(TZNTitleForm* form) : TGuarded(form), form_(*form) { setMouseTracking(true); }

    void Fit() {
        const QRect all = form_.rect();
        setGeometry(all);
        // Cuts out the middle, so that only a ring of BorderWidth pixels is drawn and gets the
        // mouse. The controls inside stay usable although this widget covers the whole window.
        setMask(QRegion(all) - all.adjusted(BorderWidth, BorderWidth, -BorderWidth, -BorderWidth));
        // If no edge can be dragged, the mouse reaches the controls under the ring too.
        setAttribute(Qt::WA_TransparentForMouseEvents, !form_.ResizeEdges() || form_.isMaximized());
        // Controls that were added after the border would otherwise lie above it.
        raise();
    }

protected:
    void PaintEvent(QPaintEvent*) override {
        QPainter canvas(this);
        DrawFrame(canvas, rect(), GetFrameStateColor(csFocused));
    }
    void MouseMoveEvent(QMouseEvent* e) override {
        const Qt::Edges edges = EdgesAt(e->pos(), size()) & form_.ResizeEdges();
        if (edges) {
            setCursor(ResizeCursor(edges));
        } else {
            unsetCursor();
        }
        // An ignored event goes on to the parent, so the window's MouseMoveEvent() also gets the
        // moves of a drag that began on the border.
        e->ignore();
    }

private:
    TZNTitleForm& form_;
};

TZNTitleForm::TZNTitleForm(QWidget* owner, Qt::WindowType kind)
    : TZNForm(owner, kind | Qt::FramelessWindowHint) {
    MainLayout = new QVBoxLayout(this);
    MainLayout->setContentsMargins(1, 1, 1, 1);
    MainLayout->setSpacing(0);
    // By default, the layout of a top-level window sets the window's minimum size from its
    // contents. Here, the window decides its size itself.
    MainLayout->setSizeConstraint(QLayout::SetNoConstraint);

    FormTitle = Named("FormTitle", new TZNWorkPanel(this));
    FormTitle->SetFill(Look::TitleBar);
    FormTitle->SetFrame(Look::Frame, Qt::BottomEdge);
    FormTitle->setFixedHeight(TitleHeight);
    MainLayout->addWidget(FormTitle);
    AddDragHandle(FormTitle);

    title_ = new QHBoxLayout(FormTitle);
    title_->setContentsMargins(5, 1, 1, 2);
    title_->setSpacing(3);
    FormIcon = Named("FormIcon", new TZNFormIcon(FormTitle));
    FormIcon->hide();
    title_->addWidget(FormIcon);
    FormTitleText = Named("FormTitleText", new TZNLabel);
    title_->addWidget(FormTitleText, 1);
    miHilfe = AddTitleItem("miHilfe", "Hilfe", "Hilfe zu dieser Funktion", 2);
    miHilfe->OnClick = [this] { miHilfeClick(); };
    btn_MinForm = AddTitleButton("btn_MinForm", 1);
    btn_MinForm->hide();
    btn_MaxForm = AddTitleButton("btn_MaxForm", MaximizeImage);
    btn_MaxForm->OnClick = [this] { ToggleMaximized(); };
    btn_CloseForm = AddTitleButton("btn_CloseForm", 0);
    btn_CloseForm->setToolTip("Schliessen");
    btn_CloseForm->OnClick = [this] { Close(); };

    border_ = new TBorder(this);
}

TZNMenuItem* TZNTitleForm::AddTitleItem(const char* name, const QString& caption,
                                        const QString& hint, int image) {
    auto* item = Named(name, new TZNMenuItem(FormTitle));
    item->setText(caption);
    item->setToolTip(hint);
    item->SetImage(&ImageModul().imlNCButtons, image);
    item->SetWordWrap(false);
    // While miHilfe itself is being added, it is still null, so indexOf() returns -1 and
    // insertWidget() appends. Later items go directly to the left of miHilfe, and thus to the
    // right of those added before them.
    const int help = title_->indexOf(miHilfe);
    title_->insertWidget(help, item);
    return item;
}

TZNGraphicButton* TZNTitleForm::AddTitleButton(const char* name, int image) {
    auto* button = Named(name, new TTitleButton);
    button->SetImage(&ImageModul().imlNCButtons, image);
    title_->addWidget(button);
    return button;
}

// --- The look ---

void TZNTitleForm::SetTitleActive(bool active) {
    FormTitle->SetFill(WithAlpha(Look::TitleBar, active ? 255 : InactiveFill));
    // An active window gets an empty palette, which removes the paler text colour set before.
    QPalette colors;
    if (!active) colors.setColor(QPalette::WindowText, Look::DisabledText);
    FormTitleText->setPalette(colors);
    FormTitle->update();
}

void TZNTitleForm::FormActivate() {
    SetTitleActive(true);
}

void TZNTitleForm::FormDeactivate() {
    SetTitleActive(false);
}

void TZNTitleForm::UpdateIconVisibility() {
    FormIcon->setVisible(FormIcon->ImageIndex() >= 0);
}

void TZNTitleForm::ShowEvent(QShowEvent* e) {
    TZNForm::ShowEvent(e);
    UpdateIconVisibility();
    border_->Fit();
    // Connects only at the first show. The constructor is too early, because windowHandle() is
    // null until the native window exists, and a second connection would call ScreenChanged()
    // twice for each move.
    if (std::exchange(watchesScreen_, true)) return;
    Connect(windowHandle(), &QWindow::screenChanged, this, [this] { ScreenChanged(); });
}

void TZNTitleForm::ResizeEvent(QResizeEvent* e) {
    TZNForm::ResizeEvent(e);
    border_->Fit();
}

// --- The whole screen ---

bool TZNTitleForm::CanMaximize() const {
    // Windows of another type, such as Qt::Dialog, and windows with a limited width can't be
    // maximized.
    return windowType() == Qt::Window && ResizeEdges() == TZNStyledPanel::AllSides &&
           maximumWidth() == QWIDGETSIZE_MAX;
}

void TZNTitleForm::ToggleMaximized() {
    isMaximized() ? showNormal() : showMaximized();
}

void TZNTitleForm::UpdateMaxButton() {
    btn_MaxForm->SetImage(&ImageModul().imlNCButtons, isMaximized() ? RestoreImage : MaximizeImage);
    btn_MaxForm->setToolTip(MLText(isMaximized() ? "Vorherige Groesse" : "Maximieren"));
    btn_MaxForm->setVisible(CanMaximize());
}

// --- Messages and keys ---

void TZNTitleForm::HandleMessage(TZNMessage& message) {
    TZNForm::HandleMessage(message);
    if (message.As<TCloseSubMenusMsg>()) HideSubMenus(this);
    if (message.As<TIconLockedMsg>()) UpdateIconVisibility();
}

bool TZNTitleForm::Event(QEvent* e) {
    if (e->type() == QEvent::WindowTitleChange) FormTitleText->setText(windowTitle());
    if (e->type() == QEvent::Show || e->type() == QEvent::WindowStateChange) UpdateMaxButton();
    // Handled before the base class sees it. The position and the title bar's geometry are both
    // relative to the window, so they can be compared directly.
    if (e->type() == QEvent::MouseButtonDblClick && CanMaximize()) {
        const auto* mouse = static_cast<QMouseEvent*>(e);
        const bool isOnTitle = FormTitle->geometry().contains(mouse->position().toPoint());
        if (isOnTitle && mouse->button() == Qt::LeftButton) {
            ToggleMaximized();
            return true;
        }
    }
    // Handling the event can destroy the window, so members may be used afterwards only if self is
    // still set. Spontaneous show events, such as after minimising, don't move the window again.
    const QPointer<QWidget> self = this;
    const bool handled = TZNForm::Event(e);
    // This comes after Event(), since windows set their size when they are shown.
    if (self && e->type() == QEvent::Show && !e->spontaneous()) FitOntoScreen(this);
    return handled;
}

void TZNTitleForm::KeyPressEvent(QKeyEvent* e) {
    if (e->key() == Qt::Key_F1) {
        miHilfeClick();
    } else {
        TZNForm::KeyPressEvent(e);
    }
}

void TZNTitleForm::miHilfeClick() {
    ShowHelp(this, HelpContext);
}

// --- Moving and resizing ---

bool TZNTitleForm::IsOnDragHandle(QPoint place) const {
    // Maps the place into the coordinates of each panel, so a handle can also lie deep inside
    // other widgets. Hidden panels keep their rectangle and must be skipped.
    return std::any_of(dragHandles_.begin(), dragHandles_.end(), [&](const QWidget* panel) {
        return panel->isVisible() && panel->rect().contains(panel->mapFrom(this, place));
    });
}

// Gets the mouse events that no control has used.
void TZNTitleForm::MousePressEvent(QMouseEvent* e) {
    // Closing the submenus can destroy this window, hence the check of self before any member is
    // used.
    const QPointer<QWidget> self = this;
    HideSubMenusEverywhere(this);
    if (!self || e->button() != Qt::LeftButton || isMaximized()) return;
    // An edge takes precedence over a drag handle: at the top edge of the title bar, the window is
    // resized if it allows that, and moved otherwise.
    const Qt::Edges edges = EdgesAt(e->pos(), size()) & ResizeEdges();
    if (!edges && !IsOnDragHandle(e->pos())) return;
    // The mouse is stored in screen coordinates, because positions relative to the window would
    // shift as the window moves.
    drag_ = {.Edges = edges, .Mouse = e->globalPosition().toPoint(), .Place = geometry()};
}

void TZNTitleForm::MouseMoveEvent(QMouseEvent* e) {
    if (!drag_) return;
    // Starts the system's drag when the mouse moves, not at the press. Otherwise, the system would
    // miss the release of a quick click, and the window would stick to the mouse.
    QWindow* const system = windowHandle();
    // Once the system has taken over, drag_ must be empty, or later moves would also be handled
    // here. If the system refuses, the code below runs at each move.
    if (drag_->Edges ? system->startSystemResize(drag_->Edges) : system->startSystemMove()) {
        drag_.reset();
        return;
    }
    // Measured from the start of the drag, not from the previous move, so that limits and rounding
    // don't add up.
    const QPoint distance = e->globalPosition().toPoint() - drag_->Mouse;
    QRect place = drag_->Place;
    if (!drag_->Edges) {
        move(place.topLeft() + distance);
        return;
    }
    const QSize minSize = minimumSize().expandedTo({1, 1});
    if (drag_->Edges & Qt::LeftEdge) {
        // The right edge must stay in place. For a window from x = 100 to 499 with a minimum width
        // of 300, the left edge stops at 499 + 1 - 300 = 200. Without this limit, a further drag
        // would push the whole window to the right.
        place.setLeft(std::min(place.left() + distance.x(), place.right() + 1 - minSize.width()));
    }
    if (drag_->Edges & Qt::TopEdge) {
        place.setTop(std::min(place.top() + distance.y(), place.bottom() + 1 - minSize.height()));
    }
    // Needs no limit, because setGeometry() itself keeps to the minimum size and the top left
    // corner stays in place.
    if (drag_->Edges & Qt::RightEdge) place.setRight(place.right() + distance.x());
    if (drag_->Edges & Qt::BottomEdge) place.setBottom(place.bottom() + distance.y());
    setGeometry(place);
}

void TZNTitleForm::MouseReleaseEvent(QMouseEvent*) {
    drag_.reset();
}
