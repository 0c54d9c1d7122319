// The program's own menus: items in a menu bar, and the panels that open below them.
//
// A sub-menu is a child widget of its window. So it can contain edits and combo boxes, and the
// window grows if the menu doesn't fit into it. A sub-menu closes when the focus moves elsewhere,
// when an item is clicked, and on TCloseSubMenusMsg. Forms must call HideSubMenus on this message.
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

    QString ShortCutText; // shown in the hint, such as "F5"

    void SetSubMenu(TZNSubMenu* subMenu);
    TZNSubMenu* SubMenu() const { return subMenu_; }
    void OpenSubMenu();

    // Closes open sub-menus, opens the item's own one, then calls OnClick.
    void Click() override;

protected:
    TZNState LookState() const override;
    void KeyPressEvent(QKeyEvent* e) override;

private:
    QPointer<TZNSubMenu> subMenu_;
};

// A row or column of controls, such as the buttons at the bottom of a form.
class TZNMenuPanel : public TZNStyledPanel {
public:
    explicit TZNMenuPanel(Qt::Orientation orientation, QWidget* parent = nullptr);

    QBoxLayout* Items;
};

class TZNSubMenu : public TZNStyledPanel {
public:
    explicit TZNSubMenu(QWidget* window);
    ~TZNSubMenu() override;

    // Adds a column at the right. Most columns contain group boxes.
    TZNMenuPanel* AddColumn();

    // Opens the menu with its upper left corner as near as possible to this position of the window.
    void PopupFromPos(QPoint leftTop);

protected:
    bool Event(QEvent* e) override;
    void HideEvent(QHideEvent* e) override;

private:
    friend class TZNMenuItem;
    void PlaceUnderItem();
    void PlaceAndGrowParent(QPoint leftTop);
    void Show();
    bool Contains(const QWidget* control) const;

    QPointer<TZNMenuItem> menuItem_;
    QHBoxLayout* columns_;
};

class TZNMenuSeparator : public TGuarded<QWidget> {
public:
    // `bar` is the orientation of the bar, not of the line.
    explicit TZNMenuSeparator(Qt::Orientation bar = Qt::Horizontal, QWidget* parent = nullptr);

protected:
    void PaintEvent(QPaintEvent* e) override;
};

// Closes the open sub-menus in the control's window.
void HideSubMenus(const QWidget* control);
// Closes the open sub-menus of all windows, including the control's. Call this when the control is
// clicked.
void HideSubMenusEverywhere(const QWidget* control);
