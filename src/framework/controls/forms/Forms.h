// Forms: windows with functions to override for opening and closing, and with a result.
//
// A C++ constructor can't call functions that a derived class overrides. So create a form with
// CreateForm, which runs Construct() after the constructor. Delete it with FreeForm, which runs
// Destruct() before the destructor. Never use new or delete. Handlers may process events, and the
// form may be deleted meanwhile: hold it in a QPointer, or in a TFormPtr that deletes it at the end
// of the scope.
#pragma once

#include "framework/controls/forms/GuardedWidget.h"

#include <QEventLoop>

// The results of dialogs.
enum TModalResult {
    mrNone = 0,
    mrOk = 1,
    mrCancel = 2,
    mrYes = 6,
    mrNo = 7,
    mrAll = 12,
};

enum TCloseAction { caNone, caHide, caFree };

class TZNForm : public TGuarded<QWidget> {
public:
    ~TZNForm() override;

    // The window from which the form was opened. Null if there was none or it has been deleted.
    QWidget* Owner() const { return owner_; }

    // The number that names the window's settings file and help page.
    int HelpContext = 0;

    // Shows the form in front of all others until it is closed, and returns its result. If the user
    // closes the form without a result, or the form or the program ends, the result is mrCancel.
    virtual int ShowModal();
    bool IsModalLoop() const { return loop_ != nullptr; }
    // Setting any result except mrNone closes a modal form as soon as the current handler has
    // returned.
    int ModalResult() const { return modalResult_; }
    void SetModalResult(int result);

    // Closes the form like the window's close button. Returns false if the form refuses. For a
    // modal form it always returns true, because the form decides later, after its handlers have
    // returned.
    bool Close();

    // Get the keys before the focused control does. Return true to keep a key from the control.
    virtual bool FormKeyDown(QKeyEvent* e) { return false; }
    virtual bool FormKeyUp(QKeyEvent* e) { return false; }

protected:
    explicit TZNForm(QWidget* owner, Qt::WindowFlags flags = Qt::Window);

    // The second part of the construction. Base forms call their own virtual functions here. If it
    // throws, CreateForm frees the form and rethrows the exception.
    virtual void Construct() {}
    // The first part of the destruction. It runs exactly once, however the form ends.
    virtual void Destruct() {}

    virtual void FormCloseQuery(bool& canClose) {}
    virtual void FormClose(TCloseAction& action) {} // the default action is caHide
    virtual void FormActivate() {}
    virtual void FormDeactivate() {}

    // Handles TRestoreSelectionMsg. Derived forms handle the other messages.
    void HandleMessage(TZNMessage& message) override;
    bool Event(QEvent* e) override;
    void CloseEvent(QCloseEvent* e) override;

private:
    template <class Form, class... Args>
    friend Form* CreateForm(QWidget* owner, Args&&... args);
    friend void FreeForm(QWidget* form);

    void RunConstruct();
    void RunDestruct() noexcept;
    bool TryClose();

    QPointer<QWidget> owner_;
    QEventLoop* loop_ = nullptr; // set while the form is shown modally
    int modalResult_ = mrNone;
    bool destructed_ = false;
};

// Creates a form. If nobody frees it earlier, it is deleted together with its owner. If `owner` is
// a control, the control's window becomes the owner.
template <class Form, class... Args>
Form* CreateForm(QWidget* owner, Args&&... args) {
    auto* form = new Form(owner ? owner->window() : nullptr, std::forward<Args>(args)...);
    static_cast<TZNForm*>(form)->RunConstruct();
    return form;
}

// Hides a window, and deletes it after its handlers have returned. Before that, runs Destruct() of
// a form and of all forms that it owns. Accepts any window, and null.
void FreeForm(QWidget* form);

// A pointer that frees its window at the end of the scope:
//     TFormPtr dialog(CreateForm<TZNNummernForm>(this, …));
// It becomes null if the window is deleted earlier.
template <class Window>
class TFormPtr {
public:
    TFormPtr() = default;
    explicit TFormPtr(Window* window) : window_(window) {}
    ~TFormPtr() { FreeForm(window_); }
    TFormPtr(TFormPtr&& other) noexcept : window_(std::exchange(other.window_, nullptr)) {}
    TFormPtr& operator=(TFormPtr&& other) noexcept {
        std::swap(window_, other.window_);
        return *this;
    }

    Window* get() const { return window_; }
    Window* operator->() const { return window_; }
    explicit operator bool() const { return !window_.isNull(); }
    void reset() { FreeForm(std::exchange(window_, nullptr)); }

private:
    QPointer<Window> window_;
};

// The program's main window. Null until SetMainForm() has been called.
QWidget* MainForm();
void SetMainForm(QWidget* form);
// The window in which the user is working, or else the main window.
QWidget* ActiveForm();
