/*
 * Searches a window depth first: it uses one control, checks the window, then looks again for
 * controls that are visible now. Explore() drives this and calls itself for each tab, so controls
 * that appear on a tab are used before the next tab is chosen. All levels share the set of visited
 * controls, which keeps the search from going round in circles. The window is held by a QPointer,
 * since a click may delete it, and the loops end when it becomes null.
 */
#include "support/app/Walk.h"

#include "framework/work/MenuToggle.h"
#include "support/app/Guide.h"
#include "support/app/Program.h"

namespace {

class TWalk {
public:
    TWalk(QWidget* window, TLooks& looks, const QString& picturePrefix)
        : window_(window), looks_(looks), picturePrefix_(picturePrefix) {}

    // Visits each control that can be reached now and wasn't visited yet.
    void Explore() {
        Look();
        // Takes items with a submenu; entries without one are commands and stay untouched.
        while (auto* item = Next<TZNMenuItem>([](auto* item) { return item->SubMenu(); })) {
            VisitMenu(item);
        }
        while (auto* panel = Next<TZNFoldPanel>()) VisitPanel(panel);
        while (auto* toggle = Next<TMenuToggle>()) VisitToggle(toggle);
        while (auto* tabs = Next<QTabBar>()) VisitTabs(tabs);
    }

private:
    // Searches anew at each call, because the last click may have created or deleted controls. The
    // control is marked before it is used, so one that can't be clicked isn't tried again.
    template <class Control>
    Control* Next(const std::function<bool(Control*)>& isWanted = {}) {
        if (!window_) return nullptr;
        for (Control* control : PartsOf<Control>(window_)) {
            // Hidden and disabled controls aren't marked, so they are found later if a step makes
            // them usable.
            if (!control->isVisible() || !control->isEnabled()) continue;
            if ((isWanted && !isWanted(control)) || visited_.contains(control)) continue;
            visited_ += control;
            return control;
        }
        return nullptr;
    }

    // Each nested layout adapts to a change in an event of its own.
    void Look() {
        for (int level = 0; level < 4; ++level) Settle();
        if (!window_) return;
        looks_.Check(window_);
        CheckHelp();
        if (qEnvironmentVariableIsEmpty("QV_PICTURES")) return;
        // Gives names such as main_01 and main_02 for the prefix "main".
        Picture(window_, QString("%1_%2").arg(picturePrefix_).arg(++pictures_, 2, 10, QChar('0')));
    }

    // Checks the help at each step, since the help context may change with the view.
    void CheckHelp() {
        const auto* form = dynamic_cast<TZNForm*>(window_.data());
        if (!form || form->HelpContext <= 0) return;
        for (const TLanguage language : {German, English}) {
            // Both guides are checked, whatever language the window has. The file number is the
            // text table's column less one: German 2 gives 1, English 3 gives 2.
            EXPECT_TRUE(GuideHasSection(language, form->HelpContext))
                << "resources/Quarvelle" << language - 1 << ".html lacks the id h"
                << form->HelpContext << " for " << NameOf(form).toStdString();
        }
    }

    void VisitMenu(TZNMenuItem* item) {
        if (!ClickLikeAPerson(item)) return;
        Look();
        EXPECT_TRUE(item->SubMenu()->isVisible())
            << "the menu of " << NameOf(item).toStdString() << " isn't open after a click";
        // The menu must close again, since an open one could cover the controls that come next.
        ClickLikeAPerson(FindPart(window_, "FormTitleText"));
        EXPECT_FALSE(item->SubMenu()->isVisible())
            << "the menu of " << NameOf(item).toStdString() << " stays after a click on the title";
    }

    // Folds and unfolds the panel, and leaves it open.
    void VisitPanel(TZNFoldPanel* panel) {
        // Takes the panel's first button as its header; at() throws if there is none.
        QWidget* const header = PartsOf<TZNGraphicButton>(panel).at(0);
        if (header->testAttribute(Qt::WA_TransparentForMouseEvents)) {
            EXPECT_TRUE(panel->IsOpen())
                << NameOf(panel).toStdString() << " is folded and has no button to open it";
            return;
        }
        // An open panel gets two clicks and a folded one gets one, so both end open and their
        // contents can be visited.
        for (int clicks = panel->IsOpen() ? 2 : 1; clicks > 0; --clicks) {
            const bool wasOpen = panel->IsOpen();
            if (!ClickLikeAPerson(header)) return;
            EXPECT_NE(panel->IsOpen(), wasOpen)
                << NameOf(panel).toStdString() << " ignores a click";
            Look();
        }
    }

    // The second click undoes the first. Panels are visited after each, as some may show in one
    // state only.
    void VisitToggle(TMenuToggle* toggle) {
        for (int click = 0; click < 2 && window_ && ClickLikeAPerson(toggle); ++click) {
            Look();
            while (auto* panel = Next<TZNFoldPanel>()) VisitPanel(panel);
        }
    }

    void VisitTabs(QTabBar* tabs) {
        const int first = tabs->currentIndex();
        // Begins after the current tab and ends on it: with three tabs and tab 1 current, the
        // order is 2, 0, 1. The bar is already marked as visited, so the nested Explore() doesn't
        // start it again.
        for (int step = 1; window_ && step <= tabs->count(); ++step) {
            const int tab = (first + step) % tabs->count();
            if (!tabs->isTabVisible(tab) || !tabs->isTabEnabled(tab)) continue;
            ClickAt(tabs, tabs->tabRect(tab).center());
            EXPECT_EQ(tabs->currentIndex(), tab)
                << "the tab \"" << tabs->tabText(tab).toStdString() << "\" ignores a click";
            Explore();
        }
    }

    const QPointer<QWidget> window_;
    TLooks& looks_;
    const QString picturePrefix_;
    // The pointers are compared but not followed, so controls deleted meanwhile do no harm here.
    QSet<const QWidget*> visited_;
    int pictures_ = 0;
};

} // namespace

// Each call starts with no visited controls and picture number 1, so use different prefixes to
// keep picture names apart.
void WalkThrough(QWidget* window, TLooks& looks, const QString& picturePrefix) {
    TWalk(window, looks, picturePrefix).Explore();
}

void CloseByMouse(QWidget* window) {
    // A hidden button counts as none.
    QWidget* const button = FindPart(window, "btn_CloseForm");
    if (button && button->isVisible()) {
        ClickLikeAPerson(button);
    } else {
        window->close();
        Settle();
    }
}
