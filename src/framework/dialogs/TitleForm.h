// Windows with the program's own title bar instead of the system's: dialogs, work windows, reports.
//
// The system gives them no frame. They draw their outline themselves, are moved by their title bar
// and resized by their edges, as far as they allow it.
#pragma once

#include "framework/controls/BoundSettings.h"
#include "framework/controls/ZNMenus.h"
#include "framework/controls/ZNPanels.h"
#include "framework/controls/ZNSimpleControls.h"
#include "framework/controls/forms/Forms.h"

class TZNTitleForm : public TZNForm {
public:
    TZNWorkPanel* FormTitle;
    TZNFormIcon* FormIcon;   // can't be seen without a picture
    TZNLabel* FormTitleText; // the window's title, which setWindowTitle sets
    TZNMenuItem* miHilfe = nullptr;
    TZNGraphicButton* btn_MinForm; // hidden; a window that can be minimised shows it
    TZNGraphicButton* btn_MaxForm; // shown by windows that can be resized in every direction
    TZNGraphicButton* btn_CloseForm;

protected:
    TBoundSettings FormSettings; // the controls whose values are remembered

    TZNTitleForm(QWidget* owner, Qt::WindowType kind);

    // Title bar at the top; the window adds what lies below.
    QVBoxLayout* MainLayout;
    // Stands left of the help in the title bar.
    TZNMenuItem* AddTitleItem(const char* name, const QString& caption, const QString& hint,
                              int image);
    // By these the user may resize the window. A corner moves those of its two edges that are
    // allowed.
    virtual Qt::Edges ResizeEdges() const { return {}; }
    virtual bool CanMaximize() const; // by default a window that can be resized in every direction
    // The panel moves the window too when it is dragged.
    void AddDragHandle(QWidget* panel) { dragHandles_.push_back(panel); }

    void miHilfeClick();            // also F1
    virtual void ScreenChanged() {} // to one that may have another scale

    void HandleMessage(TZNMessage& message) override; // closes sub-menus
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

    // Where the system itself can't move and resize windows.
    struct TDrag {
        Qt::Edges Edges; // none: the window moves
        QPoint Mouse;    // both at the beginning
        QRect Place;
    };
    std::optional<TDrag> drag_;

    class TBorder;
    QHBoxLayout* title_;
    TBorder* border_;
    std::vector<QWidget*> dragHandles_;
    bool watchesScreen_ = false;
};
