/*
 * Draws tab bars and tabbed pages in the program's own look, while Qt keeps the layout, the
 * selection and the scrolling. TZNWorkTab paints its tabs from one state per tab and, as event
 * filter of its scroll buttons, replaces their painting too. TZNPageControl installs such a bar
 * and paints the ground and the frame of the pages behind it.
 */
#include "framework/controls/ZNPageControl.h"

namespace {
constexpr int TabHeight = 25;
constexpr int SideMargin = 10;
} // namespace

// --- TZNWorkTab ---

TZNWorkTab::TZNWorkTab(QWidget* parent) : TGuarded(parent) {
    // Makes Qt repaint the bar when the mouse enters or leaves, because the hover state is only
    // determined while painting.
    setAttribute(Qt::WA_Hover);
    setMouseTracking(true);
    setExpanding(false);
    // EventFilter() draws the buttons with which Qt scrolls tabs that don't fit.
    for (auto* button : findChildren<QToolButton*>()) button->installEventFilter(this);
}

void TZNWorkTab::SetTabVisible(int index, bool visible) {
    if (isTabVisible(index) != visible) setTabVisible(index, visible);
}

// A caption 60 pixels wide gives a tab of 80 x 25. TextShowMnemonic leaves the "&" of a shortcut
// out of the width, as PaintEvent() doesn't draw it either.
QSize TZNWorkTab::tabSizeHint(int index) const {
    return {fontMetrics().size(Qt::TextShowMnemonic, tabText(index)).width() + 2 * SideMargin,
            TabHeight};
}

// The order of the tests matters: a disabled tab never looks selected, and the selected tab
// doesn't change under the mouse.
TZNState TZNWorkTab::TabState(int index) const {
    if (!isEnabled() || !isTabEnabled(index)) return csDisabled;
    if (index == currentIndex()) return csPressed;
    return underMouse() && tabAt(mapFromGlobal(QCursor::pos())) == index ? csHot : csNormal;
}

void TZNWorkTab::PaintEvent(QPaintEvent*) {
    QPainter canvas(this);
    // Drawn before the tabs, so that a filled tab covers its part of the line.
    if (drawBase()) DrawFrame(canvas, rect(), Look::Frame, 1, Qt::BottomEdge);
    for (int i = 0; i < count(); ++i) {
        const QRect tab = tabRect(i);
        const TZNState state = TabState(i);
        if (state == csPressed || state == csHot) {
            FillButtonState(canvas, tab, state);
            DrawFrame(canvas, tab, Look::Frame);
        }
        if (hasFocus() && i == currentIndex()) DrawFrame(canvas, tab, GetFrameStateColor(csHot), 2);
        canvas.setPen(GetEnabledFontColor(state != csDisabled));
        canvas.drawText(tab, Qt::AlignCenter | Qt::TextShowMnemonic, tabText(i));
    }
}

bool TZNWorkTab::EventFilter(QObject* watched, QEvent* e) {
    auto* button = qobject_cast<QToolButton*>(watched);
    if (!button || e->type() != QEvent::Paint) return TGuarded::EventFilter(watched, e);
    TZNState state = csNormal;
    if (!button->isEnabled()) {
        state = csDisabled;
    } else if (button->isDown()) {
        state = csPressed;
    } else if (button->underMouse()) {
        state = csHot;
    }
    QPainter canvas(button);
    FillButtonState(canvas, button->rect(), state);
    DrawArrow(canvas, button->rect(), button->isEnabled(), ChevronSize,
              button->arrowType() == Qt::LeftArrow ? adLeft : adRight);
    // Keeps the button from painting itself over this. Its other events pass through, so Qt still
    // handles the clicks.
    return true;
}

// --- TZNPageControl ---

TZNPageControl::TZNPageControl(QWidget* parent) : TGuarded(parent) {
    auto* tabs = new TZNWorkTab(this);
    setTabBar(tabs);
    tabs->setDrawBase(false); // the pages draw a frame there
    // Removes Qt's name of the page stack, because MLTranslateForm skips controls with Qt's names.
    for (auto* pages : findChildren<QStackedWidget*>()) pages->setObjectName({});
}

void TZNPageControl::PaintEvent(QPaintEvent*) {
    QPainter canvas(this);
    // With a bar 25 pixels high, the frame begins at y = 24, so its top line shares the last pixel
    // row of the bar.
    const QRect pages = rect().adjusted(0, tabBar()->height() - 1, 0, 0);
    canvas.fillRect(pages, Qt::white);
    DrawFrame(canvas, pages, Look::Frame);
}
