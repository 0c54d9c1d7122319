#include "shell/MenuKeys.h"

#include "framework/controls/EnterKey.h"
#include "framework/controls/ZNMenus.h"

namespace {

QPoint PositionInWindow(const QWidget* entry) {
    return entry->mapTo(entry->window(), QPoint());
}

// Returns the entries column by column.
std::vector<QWidget*> SelectableEntriesOf(const TZNSubMenu* subMenu) {
    std::vector<QWidget*> entries;
    for (auto* button : subMenu->findChildren<QAbstractButton*>()) {
        const bool isEntry = dynamic_cast<TZNMenuItem*>(button) || qobject_cast<QCheckBox*>(button);
        if (isEntry && button->isVisible() && button->isEnabled()) entries.push_back(button);
    }
    std::ranges::sort(entries, {}, [](const QWidget* entry) {
        const QPoint place = PositionInWindow(entry);
        return std::pair(place.x(), place.y());
    });
    return entries;
}

// Returns the entry at about the same height in the next column, or nullptr after the last column.
QWidget* EntryInNextColumn(const std::vector<QWidget*>& entries, const QWidget* entry, int step) {
    const QPoint start = PositionInWindow(entry);
    QWidget* nearest = nullptr;
    const auto distance = [&](const QWidget* other) {
        const QPoint offset = PositionInWindow(other) - start;
        return std::pair(offset.x() * step, std::abs(offset.y()));
    };
    for (QWidget* other : entries) {
        if (distance(other).first <= 0) continue;
        if (!nearest || distance(other) < distance(nearest)) nearest = other;
    }
    return nearest;
}

template <class Items>
auto Neighbour(const Items& items, const QWidget* from, int step) {
    const auto count = std::ssize(items);
    const auto here = std::ranges::find(items, from) - items.begin();
    return items[static_cast<std::size_t>((here + step + count) % count)];
}

} // namespace

std::vector<TZNMenuItem*> TMenuKeys::AvailableMenus() const {
    std::vector<TZNMenuItem*> menus;
    for (int i = 0; i < bar_.Items->count(); ++i) {
        menus.push_back(dynamic_cast<TZNMenuItem*>(bar_.Items->itemAt(i)->widget()));
    }
    menus.insert(menus.end(), title_.begin(), title_.end());
    std::erase_if(menus, [](const TZNMenuItem* menu) {
        return !menu || !menu->isVisible() || !menu->isEnabled();
    });
    return menus;
}

bool TMenuKeys::HandleKey(const QKeyEvent& e) {
    const std::vector<TZNMenuItem*> menus = AvailableMenus();
    if (menus.empty() || (e.modifiers() & ~Qt::KeypadModifier)) return false;
    QWidget* const focused = bar_.window()->focusWidget();
    const auto open = std::ranges::find_if(menus, [&](const TZNMenuItem* menu) {
        const TZNSubMenu* const subMenu = menu->SubMenu();
        return menu == focused ||
               (subMenu && (subMenu == focused || subMenu->isAncestorOf(focused)));
    });
    if (open == menus.end()) {
        if (e.key() != Qt::Key_F10) return false;
        FocusMenu(menus.front());
        return true;
    }
    if (e.key() == Qt::Key_F10) {
        bar_.setFocus();
        return true;
    }
    // Ignores a held Enter key: it has opened the menu, and must not also select an entry.
    if (e.isAutoRepeat() && IsEnter(e)) return true;
    return focused == *open ? HandleMenuKey(*open, e.key())
                            : HandleEntryKey(*open, focused, e.key());
}

// Another open menu closes, since it loses the focus.
void TMenuKeys::FocusMenu(TZNMenuItem* menu) {
    menu->setFocus();
    if (bar_.isAncestorOf(menu)) bar_.ensureWidgetVisible(menu);
}

void TMenuKeys::FocusNeighbourMenu(TZNMenuItem* from, int step, bool opensMenu) {
    TZNMenuItem* const next = Neighbour(AvailableMenus(), from, step);
    FocusMenu(next);
    if (opensMenu) Open(next);
}

void TMenuKeys::Open(TZNMenuItem* menu) {
    if (!menu->SubMenu()) return;
    menu->OpenSubMenu();
    const std::vector<QWidget*> entries = SelectableEntriesOf(menu->SubMenu());
    if (!entries.empty()) entries.front()->setFocus();
}

bool TMenuKeys::HandleMenuKey(TZNMenuItem* menu, int key) {
    switch (key) {
    case Qt::Key_Left:
    case Qt::Key_Right:
        FocusNeighbourMenu(menu, key == Qt::Key_Left ? -1 : 1, false);
        return true;
    case Qt::Key_Down:
        Open(menu);
        return true;
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_Space:
        menu->SubMenu() ? Open(menu) : menu->Click(); // a menu item without a sub-menu is a command
        return true;
    case Qt::Key_Escape:
        bar_.setFocus();
        return true;
    default:
        return false;
    }
}

// `entry` is the focused entry of the menu. If the mouse has opened the menu, no entry has the
// focus yet, and `entry` is the submenu itself.
bool TMenuKeys::HandleEntryKey(TZNMenuItem* menu, QWidget* entry, int key) {
    const std::vector<QWidget*> entries = SelectableEntriesOf(menu->SubMenu());
    const bool isEntry = std::ranges::find(entries, entry) != entries.end();
    switch (key) {
    case Qt::Key_Escape:
        FocusMenu(menu);
        return true;
    case Qt::Key_Up:
    case Qt::Key_Down:
        if (!entries.empty()) {
            (isEntry ? Neighbour(entries, entry, key == Qt::Key_Up ? -1 : 1) : entries.front())
                ->setFocus();
        }
        return true;
    case Qt::Key_Left:
    case Qt::Key_Right: {
        const int step = key == Qt::Key_Left ? -1 : 1;
        QWidget* const beside = isEntry ? EntryInNextColumn(entries, entry, step) : nullptr;
        beside ? beside->setFocus() : FocusNeighbourMenu(menu, step, true);
        return true;
    }
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (auto* const item = dynamic_cast<TZNMenuItem*>(entry)) {
            item->Click();
        } else if (auto* const box = qobject_cast<QCheckBox*>(entry)) {
            box->click();
        }
        return true;
    default:
        return false;
    }
}
