// Windows with the program's own title bar and outline instead of the system's.
#pragma once

#include "framework/controls/BoundSettings.h"
#include "framework/controls/ZNMenus.h"
#include "framework/controls/ZNPanels.h"
#include "framework/controls/ZNSimpleControls.h"
#include "framework/controls/forms/Forms.h"

class TZNTitleForm : public TZNForm {
public:
    TZNWorkPanel* FormTitle;
    TZNFormIcon* FormIcon;   // hidden if it has no picture
    TZNLabel* FormTitleText; // the window's title, which setWindowTitle sets
    TZNMenuItem* miHilfe = nullptr;
    TZNGraphicButton* btn_MinForm; // hidden; a window that can be minimised shows it
    TZNGraphicButton* btn_MaxForm; // shown by windows that can be resized in every direction
    TZNGraphicButton* btn_CloseForm;

protected:
    TBoundSettings FormSettings; // controls whose values are stored in the settings file

    TZNTitleForm(QWidget* owner, Qt::WindowType kind);

    // Begins with the title bar. The window adds its contents below.
    QVBoxLayout* MainLayout;
    // Adds an item to the title bar, left of miHilfe.
    TZNMenuItem* AddTitleItem(const char* name, const QString& caption, const QString& hint,
                              int image);
    virtual Qt::Edges ResizeEdges() const { return {}; }
    // By default, true if the window can be resized in every direction.
    virtual bool CanMaximize() const;
    // Lets the user also move the window by dragging this panel.
    void AddDragHandle(QWidget* panel) { dragHandles_.push_back(panel); }

    void miHilfeClick();            // also called by F1
    virtual void ScreenChanged() {} // called after a move to another screen

    void HandleMessage(TZNMessage& message) override;
    bool Event(QEvent* e) override;
    void FormActivate() override;
    void FormDeactivate() override;
    void ShowEvent(QShowEvent* e) override;
    void ResizeEvent(QResizeEvent* e) override;
    void KeyPressEvent(QKeyEvent* e) override;
    void MousePressEvent(QMouseEvent* e) override;
    void MouseMoveEvent(QMouseEvent* e) override;
    void MouseReleaseEvent(QMouseEvent* e) override;

private:
    TZNGraphicButton* AddTitleButton(const char* name, int image);
    void ToggleMaximized(); // also by a double click on the title bar
    void UpdateMaxButton();
    void SetTitleActive(bool active);
    void UpdateIconVisibility();
    bool IsOnDragHandle(QPoint place) const;

    // Only used if the system can't move and resize windows itself.
    struct TDrag {
        Qt::Edges Edges; // the edges that move; none: the whole window
        QPoint Mouse;    // when the drag began
        QRect Place;     // of the window, when the drag began
    };
    std::optional<TDrag> drag_;

    class TBorder;
    QHBoxLayout* title_;
    TBorder* border_;
    std::vector<QWidget*> dragHandles_;
    bool watchesScreen_ = false;
};
