#include "framework/controls/ZNMenus.h"

#include "framework/config/FormPlacement.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/controls/forms/FormSteps.h"

namespace {
constexpr int Margin = 3; // around and between columns
} // namespace

// --- TZNMenuItem ---

TZNMenuItem::TZNMenuItem(QWidget* parent) : TZNButton(parent) {
    setFocusPolicy(Qt::NoFocus);
    SetAlignment(Qt::AlignLeft);
    SetWordWrap(true);
    Options.FrameWidth = 0;
    for (const TZNState state : {csNormal, csFocused, csDisabled}) {
        Options.Fill[state].setAlpha(0);
    }
    for (const TZNState state : {csHot, csPressed, csFocused}) {
        Options.Font[state] = LightenColor(Options.Font[state], 10);
    }
}

void TZNMenuItem::SetSubMenu(TZNSubMenu* subMenu) {
    if (subMenu_) subMenu_->menuItem_ = nullptr;
    subMenu_ = subMenu;
    if (subMenu) subMenu->menuItem_ = this;
}

void TZNMenuItem::OpenSubMenu() {
    if (!subMenu_ || subMenu_->isVisible()) return;
    subMenu_->PlaceUnderItem();
    subMenu_->Show();
    update();
}

void TZNMenuItem::Click() {
    if (!isEnabled()) return;
    const QPointer<TZNMenuItem> self = this;
    // Takes the focus from an edit, so that the edit accepts the typed value.
    if (isVisible() && parentWidget()) parentWidget()->setFocus();
    ProcessMessages();
    if (!self) return;
    HideSubMenusEverywhere(this);
    ProcessMessages();
    if (!self) return;
    OpenSubMenu();
    TZNButton::Click();
}

TZNState TZNMenuItem::LookState() const {
    const TZNState focused = TZNButton::LookState();
    // An item with the keyboard focus looks as if the mouse were over it.
    const TZNState state = focused == csFocused ? csHot : focused;
    if (!subMenu_ || state == csDisabled) return state;
    return state != csNormal || subMenu_->isVisible() ? csHot : csNormal;
}

void TZNMenuItem::KeyPressEvent(QKeyEvent* e) {
    switch (e->key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_Down:
        OpenSubMenu();
        break;
    case Qt::Key_Up:
        break;
    default:
        TZNButton::KeyPressEvent(e);
    }
}

// --- TZNMenuPanel ---

TZNMenuPanel::TZNMenuPanel(Qt::Orientation orientation, QWidget* parent) : TZNStyledPanel(parent) {
    SetFrame(Look::Frame, {});
    Items = new QBoxLayout(
        orientation == Qt::Horizontal ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom, this);
    Items->setContentsMargins(0, 0, 0, 0);
    Items->setSpacing(Margin);
}

// --- TZNSubMenu ---

TZNSubMenu::TZNSubMenu(QWidget* window)
    : TZNStyledPanel(window->window()), columns_(new QHBoxLayout(this)) {
    hide();
    setFocusPolicy(Qt::ClickFocus);
    SetFill(GetButtonStateColor(csHot));
    SetFrame(Look::Frame, {});
    columns_->setContentsMargins(Margin, Margin, Margin, Margin);
    columns_->setSpacing(Margin);
    // If newFocus is null, the window has become inactive, and closes its menus itself.
    Connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* newFocus) {
        if (newFocus && isVisible() && !Contains(newFocus)) hide();
    });
}

TZNSubMenu::~TZNSubMenu() {
    // Disconnects focusChanged, which would still reach an open menu during its deletion.
    disconnect(qApp, nullptr, this, nullptr);
}

TZNMenuPanel* TZNSubMenu::AddColumn() {
    auto* column = new TZNMenuPanel(Qt::Vertical, this);
    columns_->addWidget(column, 0, Qt::AlignTop);
    return column;
}

// The list of a combo box in the menu belongs to the menu, although it is a separate window.
bool TZNSubMenu::Contains(const QWidget* control) const {
    while (control && control != this) control = control->parentWidget();
    return control;
}

void TZNSubMenu::PopupFromPos(QPoint leftTop) {
    UpdateLayouts(this);
    const QSize size = sizeHint();
    const int lowest = std::max(0, parentWidget()->height() - size.height());
    PlaceAndGrowParent({leftTop.x(), std::min(leftTop.y(), lowest)});
    Show();
}

void TZNSubMenu::PlaceUnderItem() {
    UpdateLayouts(this);
    PlaceAndGrowParent(menuItem_->mapTo(parentWidget(), QPoint(0, menuItem_->height())));
}

// Moves the menu left if necessary. If the window is too low, makes it higher. If the window can't
// grow, moves the menu up.
void TZNSubMenu::PlaceAndGrowParent(QPoint leftTop) {
    QWidget* form = parentWidget();
    const int width = std::min(sizeHint().width(), form->width());
    const int height = hasHeightForWidth() ? heightForWidth(width) : sizeHint().height();
    const int left = std::clamp(leftTop.x(), 0, form->width() - width);
    if (leftTop.y() + height > form->height() && !form->isMaximized() && !form->isFullScreen()) {
        form->resize(form->width(), leftTop.y() + height);
        FitOntoScreen(form);
    }
    const int top = std::clamp(leftTop.y(), 0, std::max(0, form->height() - height));
    setGeometry(left, top, width, height);
}

void TZNSubMenu::Show() {
    show();
    raise();
    setFocus();
}

bool TZNSubMenu::Event(QEvent* e) {
    if (e->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(e)->key() == Qt::Key_Escape) {
        hide();
        return true;
    }
    const bool handled = TZNStyledPanel::Event(e);
    if (e->type() == QEvent::LayoutRequest && isVisible()) PlaceAndGrowParent(pos());
    return handled;
}

void TZNSubMenu::HideEvent(QHideEvent* e) {
    TZNStyledPanel::HideEvent(e);
    if (menuItem_) menuItem_->update();
    // Moves the focus out of the menu. Otherwise Qt would choose the next edit, into which the user
    // would type.
    if (Contains(QApplication::focusWidget())) {
        (menuItem_ ? menuItem_->parentWidget() : parentWidget())->setFocus();
    }
}

// --- TZNMenuSeparator ---

TZNMenuSeparator::TZNMenuSeparator(Qt::Orientation bar, QWidget* parent) : TGuarded(parent) {
    if (bar == Qt::Horizontal) {
        setFixedWidth(6);
    } else {
        setFixedHeight(6);
    }
}

void TZNMenuSeparator::PaintEvent(QPaintEvent*) {
    QPainter canvas(this);
    const bool isVertical = width() < height();
    const QPoint centre = rect().center();
    const QRect line =
        isVertical ? QRect(centre.x(), 2, 1, height() - 4) : QRect(2, centre.y(), width() - 4, 1);
    DrawFrame(canvas, line, Look::Frame, 1, isVertical ? Qt::LeftEdge : Qt::TopEdge);
}

// --- Closing ---

void HideSubMenus(const QWidget* control) {
    std::vector<QPointer<TZNSubMenu>> open;
    for (QObject* child : control->window()->children()) {
        auto* subMenu = dynamic_cast<TZNSubMenu*>(child);
        if (subMenu && subMenu->isVisible()) open.emplace_back(subMenu);
    }
    for (const auto& subMenu : open) {
        if (subMenu) subMenu->hide();
    }
}

void HideSubMenusEverywhere(const QWidget* control) {
    HideSubMenus(control);
    SendMsg(MainForm(), TCloseSubMenusMsg()); // a posted message might close a menu that opens next
}
