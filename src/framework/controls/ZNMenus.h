// The program's own menus: items in a bar, and the panels that open below them.
//
// A sub-menu is a child of its window, not a window itself. So it can hold edits and combo boxes,
// and the window grows when the menu doesn't fit into it. It closes when the focus goes elsewhere,
// when an item is clicked, and on TCloseSubMenusMsg: forms call HideSubMenus when they receive it.
//
//     smFormate = Named("smFormate", new TZNSubMenu(this));
//     smFormate->AddColumn()->Items->addWidget(gb_NameLayout);
//     miFormate->SetSubMenu(smFormate);
#pragma once

#include "framework/controls/ZNButtons.h"
#include "framework/controls/look/StyledPanel.h"

class TZNSubMenu;

class TZNMenuItem : public TZNButton {
public:
    explicit TZNMenuItem(QWidget* parent = nullptr);

    QString ShortCutText; // for its hint, such as "F5"

    void SetSubMenu(TZNSubMenu* subMenu);
    TZNSubMenu* SubMenu() const { return subMenu_; }
    void OpenSubMenu();

    // Closes open sub-menus, opens its own, then tells OnClick.
    void Click() override;

protected:
    TZNState State() const override;
    void KeyPressEvent(QKeyEvent* e) override;

private:
    QPointer<TZNSubMenu> subMenu_;
};

// Holds controls side by side or one below the other: a column of a sub-menu, a group of controls
// in a menu bar, the bar with the buttons at the bottom of a form.
class TZNMenuPanel : public TZNStyledPanel {
public:
    explicit TZNMenuPanel(Qt::Orientation orientation, QWidget* parent = nullptr);

    QBoxLayout* Items;
};

class TZNSubMenu : public TZNStyledPanel {
public:
    explicit TZNSubMenu(QWidget* window);
    ~TZNSubMenu() override;

    // Further to the right; mostly it holds group boxes.
    TZNMenuPanel* AddColumn();

    // With its upper left corner at that place of the window, or as near to it as it fits.
    void PopupFromPos(QPoint leftTop);

protected:
    bool Event(QEvent* e) override;
    void HideEvent(QHideEvent* e) override;

private:
    friend class TZNMenuItem;
    void PlaceUnderItem();
    void FitIntoWindowAt(QPoint leftTop);
    void Show();
    bool Contains(const QWidget* control) const;

    QPointer<TZNMenuItem> menuItem_;
    QHBoxLayout* columns_;
};

// A thin line between items of a bar or of a column.
class TZNMenuSeparator : public TGuarded<QWidget> {
public:
    // The orientation of the bar, not of the line.
    explicit TZNMenuSeparator(Qt::Orientation bar = Qt::Horizontal, QWidget* parent = nullptr);

protected:
    void PaintEvent(QPaintEvent* e) override;
};

// Closes the open sub-menus of the window that the control lies in.
void HideSubMenus(const QWidget* control);
// The same, and has the main window do it for the others: what a click outside of them does.
void CloseSubMenus(const QWidget* clicked);
