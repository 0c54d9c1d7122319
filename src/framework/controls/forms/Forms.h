// Forms: windows with a result, and with functions to override for opening and closing.
//
// Never use new or delete. CreateForm runs AfterConstruction() after the constructor, and FreeForm
// runs BeforeDestruction() before the destructor, so that both can call overridden functions.
// Handlers may process events, which may delete the form: hold it in a QPointer, or in a TFormPtr
// that deletes it at the end of the scope.
#pragma once

#include "framework/controls/forms/GuardedWidget.h"

#include <QEventLoop>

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

    // The window from which the form was opened, or null.
    QWidget* Owner() const { return owner_; }

    // The number that names the window's settings file and help page.
    int HelpContext = 0;

    // Shows the form in front of all others until it closes, and returns its result. Returns
    // mrCancel if the form is deleted or the program ends before there is a result.
    virtual int ShowModal();
    bool IsModalLoop() const { return loop_ != nullptr; }
    // Setting any result except mrNone closes a modal form after the current handler.
    int ModalResult() const { return modalResult_; }
    void SetModalResult(int result);

    // Closes the form like the window's close button. Returns false if the form refuses. A modal
    // form always returns true, because it decides later.
    bool Close();

    // Called before the focused control gets the key. Return true to keep the key from the control.
    virtual bool FormKeyDown(QKeyEvent* e) { return false; }
    virtual bool FormKeyUp(QKeyEvent* e) { return false; }

protected:
    explicit TZNForm(QWidget* owner, Qt::WindowFlags flags = Qt::Window);

    // Runs after the constructor and may call virtual functions. If it throws, CreateForm frees the
    // form and rethrows the exception.
    virtual void AfterConstruction() {}
    // Runs exactly once before the destructor, however the form ends.
    virtual void BeforeDestruction() {}

    virtual void FormCloseQuery(bool& canClose) {}
    virtual void FormClose(TCloseAction& action) {} // the default action is caHide
    virtual void FormActivate() {}
    virtual void FormDeactivate() {}

    // Handles TRestoreSelectionMsg.
    void HandleMessage(TZNMessage& message) override;
    bool Event(QEvent* e) override;
    void CloseEvent(QCloseEvent* e) override;

private:
    template <class Form, class... Args>
    friend Form* CreateForm(QWidget* owner, Args&&... args);
    friend void FreeForm(QWidget* form);

    void FinishConstructionOrFree();
    void RunBeforeDestruction() noexcept;
    bool TryClose();

    QPointer<QWidget> owner_;
    QEventLoop* loop_ = nullptr; // set while the form is shown modally
    int modalResult_ = mrNone;
    bool destructed_ = false;
};

// Creates a form, which is deleted at the latest with the window that contains `owner`.
template <class Form, class... Args>
Form* CreateForm(QWidget* owner, Args&&... args) {
    auto* form = new Form(owner ? owner->window() : nullptr, std::forward<Args>(args)...);
    static_cast<TZNForm*>(form)->FinishConstructionOrFree();
    return form;
}

// Hides a window, runs BeforeDestruction() of the form and of all forms that it owns, and deletes
// the window after its handlers have returned. Accepts any window, and null.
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

QWidget* MainForm();
void SetMainForm(QWidget* form);
// The window in which the user is working, or else the main window.
QWidget* ActiveOrMainForm();
